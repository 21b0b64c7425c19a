import type { ListingSubmission } from "#core/api/records/listings.ts";
import { tellOutcome } from "#ui/status/failure-toasts.ts";
import { isAccepted } from "./statuses.ts";
import { ANSWER_LOST } from "./words.ts";

/** The toast for a request that went to Amazon. One whose answer was lost is neither accepted nor refused. */
export function tellSent(
  answer: ListingSubmission,
  accepted: string,
  refused = `Amazon answered ${answer.amazon_status ?? "without a status"}.`,
): void {
  if (answer.status === "unknown") tellOutcome(answer.sku, "warning", ANSWER_LOST);
  else if (isAccepted(answer)) tellOutcome(answer.sku, "success", accepted);
  else tellOutcome(answer.sku, "error", refused);
}
