import type { ListingSubmission } from "#core/api/records/listings.ts";
import { showOutcomeToast } from "#ui/status/failure-toasts.ts";
import { RESPONSE_LOST_MESSAGE } from "./format.ts";
import { isAccepted } from "./statuses.ts";

/** Shows the result of a request to Amazon as a toast. If Amazon's response was lost, the result is unknown. */
export function showSubmissionResult(
  submission: ListingSubmission,
  acceptedMessage: string,
  rejectedMessage = `Amazon answered ${submission.amazon_status ?? "without a status"}.`,
): void {
  if (submission.status === "unknown") showOutcomeToast(submission.sku, "warning", RESPONSE_LOST_MESSAGE);
  else if (isAccepted(submission)) showOutcomeToast(submission.sku, "success", acceptedMessage);
  else showOutcomeToast(submission.sku, "error", rejectedMessage);
}
