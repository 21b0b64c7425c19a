import type {
  Listing,
  ListingIssue,
  ListingStatus,
  ListingSubmission,
  SubmissionStatus,
} from "#core/api/records/listings.ts";
import type { Tone } from "#ui/display/tone.tsx";

export const LISTING_TONE_STATUS = {
  positive: "pass",
  negative: "fail",
  warning: "warn",
  neutral: "neutral",
  info: "neutral",
} satisfies Record<string, Tone>;

export interface StatusLook {
  label: string;
  tone: keyof typeof LISTING_TONE_STATUS;
  help?: string;
}

const look = (label: string, tone: StatusLook["tone"], help?: string): StatusLook => ({ label, tone, help });

export const SUBMISSION_STATUSES: Record<SubmissionStatus, StatusLook> = {
  draft: look("Draft", "neutral", "Saved here; not sent to Amazon yet."),
  processing: look("Processing", "info", "Amazon accepted it and is processing it. Check status later."),
  completed: look("Completed", "positive", "Amazon has the listing and reports no blocking issue."),
  needs_attention: look(
    "Needs attention",
    "negative",
    "Amazon rejected it or reports an issue that blocks the listing.",
  ),
  failed: look("Failed", "negative", "The request to Amazon failed. Zanquill didn't retry it."),
  not_sent: look("Not sent", "warning", "Skipped because the run stopped earlier. Retry to send it."),
  unknown: look(
    "Outcome unknown",
    "warning",
    "Sent, but Amazon's answer never arrived, so Amazon may or may not have applied it. Check the outcome before sending it again.",
  ),
};

export const LISTING_STATUSES: Record<ListingStatus, StatusLook> = {
  buyable: look("Buyable", "positive", "Shoppers can buy it (BUYABLE)."),
  discoverable: look("Discoverable", "info", "Visible to shoppers but not buyable (DISCOVERABLE)."),
  inactive: look("Inactive", "warning", "Neither buyable nor discoverable (e.g. no FBA stock)."),
  unknown: look("Pending check", "neutral", "Submitted; run “Check status” to read Amazon's status."),
};

export function listingStatusOf({
  removed_at,
  error_count,
  status,
}: Pick<Listing, "removed_at" | "error_count" | "status">): StatusLook {
  if (removed_at) return look("Removed", "neutral", "Not in your latest complete import.");
  if (error_count > 0) return look("Needs attention", "negative", "Amazon reports at least one ERROR issue.");
  return LISTING_STATUSES[status ?? "unknown"] ?? LISTING_STATUSES.unknown;
}

export const AMAZON_ANSWER_STATUSES = [
  look("ACCEPTED", "positive", "Amazon accepted the request and is processing it."),
  look("INVALID", "negative", "Amazon rejected the request. See the issues."),
  look("VALID", "positive", "Validation only: Amazon found no blocking issue. Nothing changed at Amazon."),
];

export const isAccepted = ({ amazon_status }: ListingSubmission) => amazon_status === "ACCEPTED";

/** Most severe first. */
export const ISSUE_SEVERITIES = {
  ERROR: look("Error", "negative"),
  WARNING: look("Warning", "warning"),
  INFO: look("Info", "info"),
};

export const severityOf = ({ severity }: ListingIssue) =>
  severity === "ERROR" || severity === "WARNING" ? severity : "INFO";

export function issueCounts(issues: readonly ListingIssue[]) {
  const count = (severity: string) => issues.filter((issue) => severityOf(issue) === severity).length;
  return { errors: count("ERROR"), warnings: count("WARNING"), info: count("INFO") };
}

export const issuesOrPreview = ({ issues, preview_issues }: ListingSubmission) =>
  issues.length > 0 ? issues : preview_issues;
