import { useQueryClient } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { ApprovalRecord, ChecklistStep } from "#core/api/records/eligibility.ts";
import { createPartialUpdate, createRecordReader } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { normalizeChecklist } from "./approval-record.ts";

/**
 * The queries to refetch after a change. The inventory is one of them, because it also shows the state of approval
 * records.
 */
export const APPROVAL_QUERIES = [qk.approvals, ungatingKeys.inventory];

type Checklist = ApprovalRecord["checklist"];

interface StepChange {
  index: number;
  step: ChecklistStep;
}

/**
 * Returns the checklist with the changed step. Finds the step by its label, because a colleague may have moved or
 * removed it.
 */
function applyStepChange(checklist: Checklist, { index, step }: StepChange): ChecklistStep[] {
  const steps = normalizeChecklist(checklist);
  const position =
    steps[index]?.label === step.label ? index : steps.findIndex(({ label }) => label === step.label);
  return position < 0 ? steps : steps.with(position, step);
}

/** `shownChecklist` is saved if the record has been deleted, so that the service responds with the right error. */
function saveStepChange(id: string, change: StepChange, shownChecklist: Checklist): Promise<unknown> {
  const fetchChecklist = createRecordReader(endpoints.approvals, id, (record) => record.checklist);
  const updateChecklist = createPartialUpdate(
    id,
    async () => (await fetchChecklist()) ?? shownChecklist,
    (checklist) => endpoints.patchApproval(id, { checklist: normalizeChecklist(checklist) }),
  );
  return updateChecklist((savedChecklist) => applyStepChange(savedChecklist, change));
}

/**
 * Checks or unchecks a step immediately, and reverts it if the change can't be saved. Each record saves one step at a
 * time.
 */
export function useChecklistToggle({ id, checklist }: ApprovalRecord) {
  const queryClient = useQueryClient();
  const updateCache = (checklist: Checklist) =>
    queryClient.setQueryData<ApprovalRecord[]>(qk.approvals, (records) =>
      records?.map((record) => (record.id === id ? { ...record, checklist } : record)),
    );

  const key = ["approvals", id, "tick"];
  const { run, pending } = useWrite({
    key,
    send({ previous, ...change }: StepChange & { previous: Checklist }) {
      void queryClient.cancelQueries({ queryKey: qk.approvals });
      updateCache(applyStepChange(previous, change));
      return saveStepChange(id, change, previous);
    },
    onError: (_, { previous }) => updateCache(previous),
    errorMessage: "Couldn't update the checklist",
    invalidates: APPROVAL_QUERIES,
  });

  function toggleStep(index: number) {
    const step = normalizeChecklist(checklist)[index];
    if (step && !queryClient.isMutating({ mutationKey: key }))
      run({ previous: checklist, index, step: { ...step, done: !step.done } });
  }
  return { toggleStep, pending };
}
