/*
 * Binds the four mutations for a submission to keys, failure texts and success toasts. Once a
 * check, validation or submit succeeds, the returned submission goes to the matching function in
 * `TELL`, which has one set of wordings per layout. `remove` needs no such function, because its
 * message depends on the SKU alone.
 */
import { toast } from "sonner";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { tellOutcome } from "#ui/status/failure-toasts.ts";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { SUBMISSION_STATUSES } from "../../parts/statuses.ts";
import { tellSent } from "../../parts/tell-sent.ts";
import { humanizeCode } from "../../parts/words.ts";

const TELL = byLayout<Record<"checked" | "validated" | "submitted", (answer: ListingSubmission) => unknown>>(
  {
    checked: ({ sku, status }) => toast.success(`${sku}: ${humanizeCode(status)}.`),
    // Success requires exactly "VALID"; another status, or none, is told as an error.
    validated: ({ sku, preview_status }) =>
      preview_status === "VALID"
        ? tellOutcome(sku, "success", `Amazon validated ${sku}. Nothing changed at Amazon.`)
        : tellOutcome(sku, "error", `Amazon found problems with ${sku}. Nothing changed at Amazon.`),
    submitted: (answer) =>
      tellSent(
        answer,
        `Amazon accepted ${answer.sku}.`,
        `Amazon didn't accept ${answer.sku}. See the issues.`,
      ),
  },
  {
    // The label falls back to `humanizeCode` for a status that the table of statuses lacks.
    checked: ({ sku, status }) =>
      toast.success(
        `Amazon's status for ${sku}: ${SUBMISSION_STATUSES[status]?.label ?? humanizeCode(status)}.`,
      ),
    validated: ({ preview_status }) =>
      toast.success(`Validation: ${preview_status ?? "no status"}. Nothing changed at Amazon.`),
    // Unlike the first layout, this passes only the text for acceptance, so `tellSent` decides
    // what a refusal says.
    submitted: (answer) => tellSent(answer, `Amazon accepted SKU ${answer.sku}.`),
  },
);

/** The four actions on a submission. Its row and its details share their state, so that nothing is sent twice. */
export function useSubmissionSteps({ id, sku }: ListingSubmission) {
  const { checkStatus, validateDraft, submitDraft, deleteDraft } = listingsMutations;
  // The key consists of the step and the submission's id, so a row and a detail panel for the same
  // submission arrive at the same key. Adding something that differs between them would separate
  // their state.
  const key = (step: string) => ["listings", step, id];
  return {
    check: useListingsMutation(checkStatus, {
      key: key("check"),
      fallback: "Check failed",
      onSuccess: TELL.checked,
    }),
    validate: useListingsMutation(validateDraft, {
      key: key("validate"),
      fallback: "Validation failed",
      onSuccess: TELL.validated,
    }),
    submit: useListingsMutation(submitDraft, {
      key: key("submit"),
      fallback: "Submit failed",
      onSuccess: TELL.submitted,
    }),
    remove: useListingsMutation(deleteDraft, {
      key: key("remove"),
      fallback: "Couldn't delete the draft",
      says: `Draft ${sku} deleted.`,
    }),
  };
}
