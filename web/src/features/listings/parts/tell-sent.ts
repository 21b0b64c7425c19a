import { toast } from "sonner";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { isAccepted } from "./statuses.ts";
import { ANSWER_LOST } from "./words.ts";

/** The toast for a request that went to Amazon. One whose answer was lost is neither accepted nor refused. */
export function tellSent(
  answer: ListingSubmission,
  accepted: string,
  refused = `Amazon answered ${answer.amazon_status ?? "without a status"}.`,
): void {
  if (answer.status === "unknown") toast.warning(ANSWER_LOST);
  else if (isAccepted(answer)) toast.success(accepted);
  else toast.error(refused);
}
