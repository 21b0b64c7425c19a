/*
 * Provides the check, validate, submit and delete mutations of one submission, each with its own
 * key and failure text. The first three pass the submission they get back to `RESULT_TOASTS`,
 * which words the outcome for the current layout. Deleting has a fixed success message instead,
 * built from the SKU.
 */
import { toast } from "sonner";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { showOutcomeToast } from "#ui/status/failure-toasts.ts";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { humanizeCode } from "../../parts/format.ts";
import { showSubmissionResult } from "../../parts/show-submission-result.ts";
import { SUBMISSION_STATUSES } from "../../parts/statuses.ts";

const RESULT_TOASTS = byLayout<
  Record<"checked" | "validated" | "submitted", (submission: ListingSubmission) => unknown>
>(
  {
    checked: ({ sku, status }) => toast.success(`${sku}: ${humanizeCode(status)}.`),
    // A missing `preview_status` takes the error branch as well, since only "VALID" counts as
    // success.
    validated: ({ sku, preview_status }) =>
      preview_status === "VALID"
        ? showOutcomeToast(sku, "success", `Amazon validated ${sku}. Nothing changed at Amazon.`)
        : showOutcomeToast(sku, "error", `Amazon found problems with ${sku}. Nothing changed at Amazon.`),
    submitted: (submission) =>
      showSubmissionResult(
        submission,
        `Amazon accepted ${submission.sku}.`,
        `Amazon didn't accept ${submission.sku}. See the issues.`,
      ),
  },
  {
    // A status without an entry in `SUBMISSION_STATUSES` is shown as its humanized code.
    checked: ({ sku, status }) =>
      toast.success(
        `Amazon's status for ${sku}: ${SUBMISSION_STATUSES[status]?.label ?? humanizeCode(status)}.`,
      ),
    validated: ({ preview_status }) =>
      toast.success(`Validation: ${preview_status ?? "no status"}. Nothing changed at Amazon.`),
    // No text for a refused submission is passed here, so that wording is left to
    // `showSubmissionResult`.
    submitted: (submission) => showSubmissionResult(submission, `Amazon accepted SKU ${submission.sku}.`),
  },
);

/** The four actions on a submission. Its row and its details share their state, so that nothing is sent twice. */
export function useSubmissionActions({ id, sku }: ListingSubmission) {
  const { checkStatus, validateDraft, submitDraft, deleteDraft } = listingsMutations;
  // Callers with the same submission get equal keys, such as `["listings", "submit", id]`, and the
  // sharing between row and details rests on that. The action name keeps the four apart, and the
  // id separates one submission from another.
  const createKey = (action: string) => ["listings", action, id];
  return {
    check: useListingsMutation(checkStatus, {
      key: createKey("check"),
      fallbackMessage: "Check failed",
      onSuccess: RESULT_TOASTS.checked,
    }),
    validate: useListingsMutation(validateDraft, {
      key: createKey("validate"),
      fallbackMessage: "Validation failed",
      onSuccess: RESULT_TOASTS.validated,
    }),
    submit: useListingsMutation(submitDraft, {
      key: createKey("submit"),
      fallbackMessage: "Submit failed",
      onSuccess: RESULT_TOASTS.submitted,
    }),
    remove: useListingsMutation(deleteDraft, {
      key: createKey("remove"),
      fallbackMessage: "Couldn't delete the draft",
      successMessage: `Draft ${sku} deleted.`,
    }),
  };
}
