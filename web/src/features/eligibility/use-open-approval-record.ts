import { qk } from "#core/api/endpoints.ts";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { ApprovalWorkflowRequest } from "#core/api/records/eligibility.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

export const approvalRecordLink = (id: string) => `/ungating?record=${encodeURIComponent(id)}`;

/** Opens the approval record of a product, and creates it if necessary. */
export function useOpenApprovalRecord(navigate: (path: string) => void) {
  const { run, pending } = useWrite({
    send: ungatingApi.openWorkflow,
    refreshes: [qk.approvals, ungatingKeys.inventory],
    says: ({ created }) => (created ? "Approval record created with the invoice checklist" : undefined),
    fails: "Couldn't open the approval record",
  });
  return {
    pending,
    run: (answer: ApprovalWorkflowRequest) =>
      run(answer, { onSuccess: ({ record_id }) => navigate(approvalRecordLink(record_id)) }),
  };
}
