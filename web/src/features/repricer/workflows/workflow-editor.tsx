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

/** Leaves out nulls, so that setting a field and clearing it again doesn't count as a change. */
const textOf = (body: WorkflowBody) => JSON.stringify(body, (_, value) => value ?? undefined);

const draftOf = ({ trigger, ...rest }: WorkflowBody): WorkflowBody => ({
  ...rest,
  trigger: { ...trigger, schedule: trigger.schedule && migrateLegacySchedule(trigger.schedule) },
});

/**
 * Saves the trigger as a single value, and the filters as another. If two people's edits to them were merged, the
 * result could be a trigger that neither person chose, or no filters at all, which would match every listing.
 */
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
    // If no price was edited, the minimum is Infinity, so no confirmation dialog opens.
    void lowPrice.confirm(Math.min(...edited), readHighest, submit);
  }

  // A time of day is in the time zone of the person who set it, who may be a colleague.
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
