import type { ListingSubmission } from "#core/api/records/listings.ts";
import { tellOutcome } from "#ui/status/failure-toasts.ts";
import { isAccepted } from "./statuses.ts";
import { ANSWER_LOST } from "./words.ts";

/** Shows the result of a request to Amazon as a toast. If Amazon's response was lost, the result is unknown. */
export function tellSent(
  answer: ListingSubmission,
  accepted: string,
  refused = `Amazon answered ${answer.amazon_status ?? "without a status"}.`,
): void {
  if (answer.status === "unknown") tellOutcome(answer.sku, "warning", ANSWER_LOST);
  else if (isAccepted(answer)) tellOutcome(answer.sku, "success", accepted);
  else tellOutcome(answer.sku, "error", refused);
}
