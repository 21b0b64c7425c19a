import { useQueryClient } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { ApprovalRecord, ChecklistStep } from "#core/api/records/eligibility.ts";
import { readListed, sendWhole } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { normalizeChecklist } from "./approval-record.ts";

/**
 * The queries to refetch after a change. The inventory is one of them, because it also shows the state of approval
 * records.
 */
export const APPROVAL_READERS = [qk.approvals, ungatingKeys.inventory];

type Checklist = ApprovalRecord["checklist"];

interface Tick {
  index: number;
  step: ChecklistStep;
}

/**
 * Returns the checklist with the changed step. Finds the step by its label, because a colleague may have moved or
 * removed it.
 */
function ticked(checklist: Checklist, { index, step }: Tick): ChecklistStep[] {
  const steps = normalizeChecklist(checklist);
  const place =
    steps[index]?.label === step.label ? index : steps.findIndex(({ label }) => label === step.label);
  return place < 0 ? steps : steps.with(place, step);
}

/**
 * Checks or unchecks a step immediately, and reverts it if the change can't be saved. Each record saves one step at a
 * time.
 */
export function useChecklistTick({ id, checklist }: ApprovalRecord) {
  const cache = useQueryClient();
  const show = (checklist: Checklist) =>
    cache.setQueryData<ApprovalRecord[]>(qk.approvals, (records) =>
      records?.map((record) => (record.id === id ? { ...record, checklist } : record)),
    );

  const key = ["approvals", id, "tick"];
  const { run, pending } = useWrite({
    key,
    send({ before, ...change }: Tick & { before: Checklist }) {
      void cache.cancelQueries({ queryKey: qk.approvals });
      show(ticked(before, change));
      const read = readListed(endpoints.approvals, id, (record) => record.checklist);
      return sendWhole(
        id,
        async () => (await read()) ?? before,
        (checklist) => endpoints.patchApproval(id, { checklist: normalizeChecklist(checklist) }),
      )((stored) => ticked(stored, change));
    },
    onError: (_, { before }) => show(before),
    fails: "Couldn't update the checklist",
    refreshes: APPROVAL_READERS,
  });

  function tick(index: number) {
    const step = normalizeChecklist(checklist)[index];
    if (step && !cache.isMutating({ mutationKey: key }))
      run({ before: checklist, index, step: { ...step, done: !step.done } });
  }
  return { tick, pending };
}
