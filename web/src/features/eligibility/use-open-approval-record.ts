/*
 * Opens a product's approval record by sending a request and then navigating to the ungating page
 * with the record ID from the response.
 */
import { qk } from "#core/api/endpoints.ts";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { ApprovalWorkflowRequest } from "#core/api/records/eligibility.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/**
 * Encoding keeps an ID such as `a&b` in one parameter: `record=a%26b`.
 */
export const getApprovalRecordPath = (id: string) => `/ungating?record=${encodeURIComponent(id)}`;

/** Opens the approval record of a product, and creates it if necessary. */
export function useOpenApprovalRecord(navigate: (path: string) => void) {
  const { run, pending } = useWrite({
    send: ungatingApi.openWorkflow,
    invalidates: [qk.approvals, ungatingKeys.inventory],
    // Only a newly created record gets a message text.
    successMessage: ({ created }) =>
      created ? "Approval record created with the invoice checklist" : undefined,
    errorMessage: "Couldn't open the approval record",
  });
  return {
    pending,
    run: (request: ApprovalWorkflowRequest) =>
      run(request, { onSuccess: ({ record_id }) => navigate(getApprovalRecordPath(record_id)) }),
  };
}
