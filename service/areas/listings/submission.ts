import { toIsoString } from "#service/kernel/clock.ts";
import type { AmazonRequest, Submission } from "./amazon.ts";

/** The fields of a submission that hasn't been sent to Amazon. */
export const UNSENT_FIELDS = {
  status: "draft",
  amazon_status: null,
  preview_status: null,
  submission_id: null,
  error: null,
  submitted_at: null,
  previewed_at: null,
  checked_at: null,
  completed_at: null,
} as const;

export function createSubmission(
  id: string,
  details: Pick<Submission, "sku" | "asin" | "fulfillment" | "product_type" | "currency">,
  request: AmazonRequest,
  time: number,
): Submission {
  return {
    id,
    ...details,
    ...request,
    ...UNSENT_FIELDS,
    issues: [],
    preview_issues: [],
    listing_statuses: [],
    batch_row: null,
    created_at: toIsoString(time),
    updated_at: toIsoString(time),
  };
}

/** Whether Amazon has the submission, or may have it. If so, it is never sent again. */
export const isWithAmazon = ({ status }: Submission) =>
  status === "processing" || status === "completed" || status === "unknown";
