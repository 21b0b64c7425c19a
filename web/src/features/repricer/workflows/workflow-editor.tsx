import { useState } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { WorkflowBody } from "#core/api/records/repricer-workflows.ts";
import { useLowPriceConfirm } from "#features/listings/use-low-price-confirm.tsx";
import { saveListed } from "#ui/form/read-then-write.ts";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { Section } from "#ui/page/section.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { SwitchControl, TextControl } from "../parts/controls.tsx";
import { EditorSheet } from "../parts/editor-sheet.tsx";
import { useRepricerWrite } from "../parts/requests.ts";
import { useDraft } from "../parts/use-draft.ts";
import { localTimeZone, migrateLegacySchedule, runsAtTimeOfDay, timeZoneLabel } from "../time-zones.ts";
import { ActionFields } from "./action-fields.tsx";
import { FilterFields } from "./filter-fields.tsx";
import { WorkflowRunLog } from "./run-log.tsx";
import { TriggerFields } from "./trigger-fields.tsx";
import { pricesIn, rangeMessages, workflowBody } from "./workflow-model.ts";

export interface WorkflowStart {
  id?: string;
  spec: WorkflowBody;
}

/** A field that was emptied again is the same as one that was never set. */
const textOf = (body: WorkflowBody) => JSON.stringify(body, (_, value) => value ?? undefined);

const draftOf = ({ trigger, ...rest }: WorkflowBody): WorkflowBody => ({
  ...rest,
  trigger: { ...trigger, schedule: trigger.schedule && migrateLegacySchedule(trigger.schedule) },
});

/** Halves of two people's triggers would make a third. Two merged edits of the filters could leave none: every listing. */
const PARTS = { isOneField: (part: object) => "schedule" in part || "skus" in part };

const workflowSaver = (opened?: string) =>
  saveListed(opened, {
    list: repricerApi.workflows,
    wholeOf: (stored) => draftOf(workflowBody(stored)),
    create: repricerApi.createWorkflow,
    update: repricerApi.updateWorkflow,
    parts: PARTS,
  });

export function WorkflowEditor({ id, spec, onDone }: WorkflowStart & { onDone: () => void }) {
  const [send] = useState(() => workflowSaver(id));
  const save = useRepricerWrite({
    send,
    says: (_, { edited: { name } }) => `Saved “${name}”.`,
    fails: "Not saved",
  });
  const { opening, draft, edit, submit } = useDraft(() => draftOf(spec), save, onDone, {
    unsaved: "your workflow",
    record: id,
    parts: PARTS,
  });
  const messages = rangeMessages(draft.filters);
  const lowPrice = useLowPriceConfirm("highest price among its listings", useCurrency());

  function saveAsked() {
    const earlier = pricesIn(opening.actions);
    const edited = pricesIn(draft.actions).filter((price) => !earlier.includes(price));
    const readHighest = async () => (await repricerApi.previewWorkflow(draft.filters)).highest_price;
    // Without any price the lowest is infinite, and nothing asks.
    void lowPrice.confirm(Math.min(...edited), readHighest, submit);
  }

  // A time of day belongs to the zone of whoever set it, which may be a colleague's.
  const { schedule } = opening.trigger;
  const ownZone = localTimeZone();
  const zone = (schedule && runsAtTimeOfDay(schedule) && schedule.timezone) || ownZone;

  return (
    <EditorSheet
      thing="workflow"
      name={id && spec.name}
      description={`A trigger, filters and actions. Times are in ${zone === ownZone ? "your own" : "this workflow's"} time zone (${timeZoneLabel(zone)}); runs are checked every 5 minutes.`}
      problems={messages.map((message) => (
        <Callout key={message} variant="down">
          {message}
        </Callout>
      ))}
      changed={textOf(draft) !== textOf(opening)}
      canSave={draft.name.trim() !== "" && messages.length === 0}
      save={{ pending: save.pending || lowPrice.isReading, error: save.error }}
      onSave={saveAsked}
      onDone={onDone}
    >
      <div className="*:border-rule *:py-5 *:not-first:border-t">
        <div className="flex items-end gap-5">
          <TextControl
            label="Name"
            maxLength={120}
            value={draft.name}
            onChange={(name) => edit({ name })}
            className="flex-1"
          />
          <SwitchControl
            label="Enabled"
            value={draft.enabled !== false}
            onChange={(enabled) => edit({ enabled })}
            className="h-field content-center"
          />
        </div>
        <div>
          <TriggerFields trigger={draft.trigger} zone={zone} onChange={(trigger) => edit({ trigger })} />
        </div>
        <div>
          <FilterFields filters={draft.filters} onChange={(filters) => edit({ filters })} />
        </div>
        <div>
          <ActionFields actions={draft.actions} onChange={(actions) => edit({ actions })} />
        </div>
        {lowPrice.dialog}
        {id && (
          <Section title="Run log">
            <WorkflowRunLog id={id} />
          </Section>
        )}
      </div>
    </EditorSheet>
  );
}
