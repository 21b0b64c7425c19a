import { useQueryClient } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { ungatingKeys } from "#core/api/operations/ungating.ts";
import type { ApprovalRecord, ChecklistStep } from "#core/api/records/eligibility.ts";
import { useWrite } from "#ui/use-write.ts";
import { normalizeChecklist } from "./approval-record.ts";

/** Inventory names each product's record and its state. */
export const APPROVAL_READERS = [qk.approvals, ungatingKeys.inventory];

type Checklist = ApprovalRecord["checklist"];

/** Ticks a step at once, and takes that back if it can't be saved. One at a time for each record. */
export function useChecklistTick({ id, checklist }: ApprovalRecord) {
  const cache = useQueryClient();
  const show = (checklist: Checklist) =>
    cache.setQueryData<ApprovalRecord[]>(qk.approvals, (records) =>
      records?.map((record) => (record.id === id ? { ...record, checklist } : record)),
    );

  const key = ["approvals", id, "tick"];
  const { run, pending } = useWrite({
    key,
    async send({ next }: { before: Checklist; next: ChecklistStep[] }) {
      await cache.cancelQueries({ queryKey: qk.approvals });
      show(next);
      return endpoints.patchApproval(id, { checklist: next });
    },
    onError: (_, { before }) => show(before),
    fails: "Couldn't update the checklist",
    refreshes: APPROVAL_READERS,
  });

  function tick(index: number) {
    if (cache.isMutating({ mutationKey: key })) return;
    const next = normalizeChecklist(checklist).map((step, i) =>
      i === index ? { ...step, done: !step.done } : step,
    );
    run({ before: checklist, next });
  }
  return { tick, pending };
}
