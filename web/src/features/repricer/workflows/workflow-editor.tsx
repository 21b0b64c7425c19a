/*
 * Lets the user create or edit a workflow in a sheet and saves it. The body passed in becomes a
 * draft, the trigger, filter and action fields each replace their own part of it, and the sheet
 * compares it with the initial draft to detect changes. Saving first goes through a check for
 * prices that look too low, and only then submits. The saver and the draft share the same merge
 * options, so they agree on which parts are indivisible when someone else has changed the workflow
 * meanwhile.
 */
import { useState } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { WorkflowBody } from "#core/api/records/repricer-workflows.ts";
import { useLowPriceConfirm } from "#features/listings/use-low-price-confirm.tsx";
import { createRecordSaver } from "#ui/form/read-then-write.ts";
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
import { getPrices, getRangeErrors, workflowBody } from "./workflow-model.ts";

/**
 * Without an id, the body is the starting point for a new workflow, and the run log is left out.
 */
export interface InitialWorkflow {
  id?: string;
  body: WorkflowBody;
}

/** Leaves out nulls, so that setting a field and clearing it again doesn't count as a change. */
const serializeBody = (body: WorkflowBody) => JSON.stringify(body, (_, value) => value ?? undefined);

/**
 * Converts an old schedule when a workflow is opened and again when the stored record is read for
 * saving. Both sides then have the same form, and the conversion itself doesn't look like
 * somebody's edit. A trigger without a schedule keeps its empty value.
 */
const toDraft = ({ trigger, ...rest }: WorkflowBody): WorkflowBody => ({
  ...rest,
  trigger: { ...trigger, schedule: trigger.schedule && migrateLegacySchedule(trigger.schedule) },
});

/**
 * Saves the trigger as a single value, and the filters as another. If two people's edits to them were merged, the
 * result could be a trigger that neither person chose, or no filters at all, which would match every listing.
 */
const MERGE_OPTIONS = { isOneField: (part: object) => "schedule" in part || "skus" in part };

const createWorkflowSaver = (openedId?: string) =>
  createRecordSaver(openedId, {
    fetchAll: repricerApi.workflows,
    toFullRecord: (stored) => toDraft(workflowBody(stored)),
    create: repricerApi.createWorkflow,
    update: repricerApi.updateWorkflow,
    mergeOptions: MERGE_OPTIONS,
  });

export function WorkflowEditor({ id, body, onDone }: InitialWorkflow & { onDone: () => void }) {
  // The initializer runs on the first render only, so the same saver is kept while the sheet is
  // open. A different id passed later wouldn't replace it, so the editor has to be mounted anew
  // for another workflow.
  const [send] = useState(() => createWorkflowSaver(id));
  const save = useRepricerWrite({
    send,
    successMessage: (_, { edited: { name } }) => `Saved “${name}”.`,
    errorMessage: "Not saved",
  });
  const { initialDraft, draft, updateDraft, submit } = useDraft(() => toDraft(body), save, onDone, {
    unsavedName: "your workflow",
    recordId: id,
    mergeOptions: MERGE_OPTIONS,
  });
  // Computed from the draft on each render, so the message appears while typing, and saving is
  // blocked until the range is in order.
  const rangeErrors = getRangeErrors(draft.filters);
  const lowPriceConfirm = useLowPriceConfirm("highest price among its listings", useCurrency());

  function confirmAndSave() {
    const initialPrices = getPrices(initialDraft.actions);
    // Compares by value, not by position, so moving an action doesn't count as a price edit. If
    // the price was 25 and is now 24, the list is [24]; if just the name changed, it is empty.
    const editedPrices = getPrices(draft.actions).filter((price) => !initialPrices.includes(price));
    // Passed as a function, so the preview request is made only when the check asks for the price.
    // It uses the filters in the draft, because they decide which listings would get the new
    // price.
    const fetchHighestPrice = async () => (await repricerApi.previewWorkflow(draft.filters)).highest_price;
    // If no price was edited, the minimum is Infinity, so no confirmation dialog opens.
    void lowPriceConfirm.confirm(Math.min(...editedPrices), fetchHighestPrice, submit);
  }

  // A time of day is in the time zone of the person who set it, who may be a colleague.
  const { schedule } = initialDraft.trigger;
  const localZone = localTimeZone();
  // The stored zone counts only for schedules that run at a time of day. Other triggers, and
  // schedules without a zone, use the zone of the person editing.
  const zone = (schedule && runsAtTimeOfDay(schedule) && schedule.timezone) || localZone;

  return (
    <EditorSheet
      recordType="workflow"
      name={id && body.name}
      description={`A trigger, filters and actions. Times are in ${zone === localZone ? "your own" : "this workflow's"} time zone (${timeZoneLabel(zone)}); runs are checked every 5 minutes.`}
      problems={rangeErrors.map((message) => (
        <Callout key={message} variant="down">
          {message}
        </Callout>
      ))}
      hasChanges={serializeBody(draft) !== serializeBody(initialDraft)}
      canSave={draft.name.trim() !== "" && rangeErrors.length === 0}
      saveState={{ pending: save.pending || lowPriceConfirm.isReading, error: save.error }}
      onSave={confirmAndSave}
      onDone={onDone}
    >
      <div className="*:border-rule *:py-5 *:not-first:border-t">
        <div className="flex items-end gap-5">
          <TextControl
            label="Name"
            maxLength={120}
            value={draft.name}
            onChange={(name) => updateDraft({ name })}
            className="flex-1"
          />
          <SwitchControl
            label="Enabled"
            value={draft.enabled !== false}
            onChange={(enabled) => updateDraft({ enabled })}
            className="h-field content-center"
          />
        </div>
        <div>
          <TriggerFields
            trigger={draft.trigger}
            zone={zone}
            onChange={(trigger) => updateDraft({ trigger })}
          />
        </div>
        <div>
          <FilterFields filters={draft.filters} onChange={(filters) => updateDraft({ filters })} />
        </div>
        <div>
          <ActionFields actions={draft.actions} onChange={(actions) => updateDraft({ actions })} />
        </div>
        {lowPriceConfirm.dialog}
        {id && (
          <Section title="Run log">
            <WorkflowRunLog id={id} />
          </Section>
        )}
      </div>
    </EditorSheet>
  );
}
