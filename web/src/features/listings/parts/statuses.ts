/*
 * Defines how listing, submission, answer and issue states are labeled, colored and explained, and
 * derives such states from records. The tables hold `StatusDisplay` entries whose tones are keys
 * of the tone map, so badges can render any of them in the same way. Functions that read a record
 * settle precedence and unlisted values, which keeps lists, counts and badges consistent.
 */
import type {
  Listing,
  ListingIssue,
  ListingStatus,
  ListingSubmission,
  SubmissionStatus,
} from "#core/api/records/listings.ts";
import type { Tone } from "#ui/display/tone.tsx";

/**
 * `satisfies` checks the values but keeps the exact keys, from which the type of
 * `StatusDisplay.tone` is derived. `info` and `neutral` look the same.
 */
export const LISTING_TONE_STATUS = {
  positive: "pass",
  negative: "fail",
  warning: "warn",
  neutral: "neutral",
  info: "neutral",
} satisfies Record<string, Tone>;

export interface StatusDisplay {
  label: string;
  tone: keyof typeof LISTING_TONE_STATUS;
  help?: string;
}

const createStatus = (label: string, tone: StatusDisplay["tone"], help?: string): StatusDisplay => ({
  label,
  tone,
  help,
});

/**
 * The Record type makes a new submission status a type error until it has an entry here.
 */
export const SUBMISSION_STATUSES: Record<SubmissionStatus, StatusDisplay> = {
  draft: createStatus("Draft", "neutral", "Saved here; not sent to Amazon yet."),
  processing: createStatus(
    "Processing",
    "info",
    "Amazon accepted it and is processing it. Check status later.",
  ),
  completed: createStatus("Completed", "positive", "Amazon has the listing and reports no blocking issue."),
  needs_attention: createStatus(
    "Needs attention",
    "negative",
    "Amazon rejected it or reports an issue that blocks the listing.",
  ),
  failed: createStatus("Failed", "negative", "The request to Amazon failed. Zanquill didn't retry it."),
  not_sent: createStatus("Not sent", "warning", "Skipped because the run stopped earlier. Retry to send it."),
  unknown: createStatus(
    "Outcome unknown",
    "warning",
    "Sent, but Amazon's answer never arrived, so Amazon may or may not have applied it. Check the outcome before sending it again.",
  ),
};

export const LISTING_STATUSES: Record<ListingStatus, StatusDisplay> = {
  buyable: createStatus("Buyable", "positive", "Shoppers can buy it (BUYABLE)."),
  discoverable: createStatus("Discoverable", "info", "Visible to shoppers but not buyable (DISCOVERABLE)."),
  inactive: createStatus("Inactive", "warning", "Neither buyable nor discoverable (e.g. no FBA stock)."),
  unknown: createStatus("Pending check", "neutral", "Submitted; run “Check status” to read Amazon's status."),
};

/**
 * The first match wins. A removed listing is shown as removed even if it has errors, and a buyable
 * listing with an `error_count` of 2 needs attention.
 */
export function listingStatusOf({
  removed_at,
  error_count,
  status,
}: Pick<Listing, "removed_at" | "error_count" | "status">): StatusDisplay {
  if (removed_at) return createStatus("Removed", "neutral", "Not in your latest complete import.");
  if (error_count > 0)
    return createStatus("Needs attention", "negative", "Amazon reports at least one ERROR issue.");
  // A null status and one that isn't in the table both end as "Pending check".
  return LISTING_STATUSES[status ?? "unknown"] ?? LISTING_STATUSES.unknown;
}

/**
 * Answers are looked up by label, so the labels have to equal Amazon's codes, including their
 * case.
 */
export const AMAZON_ANSWER_STATUSES = [
  createStatus("ACCEPTED", "positive", "Amazon accepted the request and is processing it."),
  createStatus("INVALID", "negative", "Amazon rejected the request. See the issues."),
  createStatus(
    "VALID",
    "positive",
    "Validation only: Amazon found no blocking issue. Nothing changed at Amazon.",
  ),
];

/**
 * VALID doesn't count, because a validation changes nothing at Amazon.
 */
export const isAccepted = ({ amazon_status }: ListingSubmission) => amazon_status === "ACCEPTED";

/** Most severe first. */
export const ISSUE_SEVERITIES = {
  ERROR: createStatus("Error", "negative"),
  WARNING: createStatus("Warning", "warning"),
  INFO: createStatus("Info", "info"),
};

/**
 * The result is a key of ISSUE_SEVERITIES for any input, so it can index that table without a
 * check.
 */
export const getSeverity = ({ severity }: ListingIssue) =>
  severity === "ERROR" || severity === "WARNING" ? severity : "INFO";

/**
 * The three counts add up to the number of issues. Two ERROR issues and one with an unlisted
 * severity give 2, 0 and 1.
 */
export function issueCounts(issues: readonly ListingIssue[]) {
  const countSeverity = (severity: string) =>
    issues.filter((issue) => getSeverity(issue) === severity).length;
  return { errors: countSeverity("ERROR"), warnings: countSeverity("WARNING"), info: countSeverity("INFO") };
}

/**
 * The two lists are never merged: preview issues appear only while the submission has none of its
 * own.
 */
export const issuesOrPreview = ({ issues, preview_issues }: ListingSubmission) =>
  issues.length > 0 ? issues : preview_issues;
