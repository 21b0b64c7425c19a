import { iso } from "#service/kernel/clock.ts";
import type { Submission, Wish } from "./amazon.ts";

/** The fields of a submission that hasn't been sent to Amazon. */
export const UNSENT = {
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

export function newSubmission(
  id: string,
  about: Pick<Submission, "sku" | "asin" | "fulfillment" | "product_type" | "currency">,
  wish: Wish,
  at: number,
): Submission {
  return {
    id,
    ...about,
    ...wish,
    ...UNSENT,
    issues: [],
    preview_issues: [],
    listing_statuses: [],
    batch_row: null,
    created_at: iso(at),
    updated_at: iso(at),
  };
}

/** Whether Amazon has the submission, or may have it. If so, it is never sent again. */
export const isWithAmazon = ({ status }: Submission) =>
  status === "processing" || status === "completed" || status === "unknown";
