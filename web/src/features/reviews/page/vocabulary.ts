/*
 * Holds the wording and day limits for review requests, along with small text helpers. The two
 * maps turn a request state or a window state into a label, a tone and a hint, so a state reads
 * the same wherever it is looked up. The helpers turn an unknown error into one readable message,
 * split pasted text into unique entries and shorten long lists.
 */
import { asString, isApiError, isRecord } from "#core/api/api-error.ts";
import type { ReviewRequestState, ReviewWindowState } from "#core/api/records/reviews.ts";
import type { Tone } from "#ui/display/tone.tsx";

/** In days. `open` and `close` are counted from the delivery, the others from the order. */
export const REVIEW_WINDOW = {
  open: 5,
  close: 30,
  checkUntil: 45,
  stored: 60,
  minDelay: 5,
  maxDelay: 30,
  defaultDelay: 10,
};

export interface StateDescription {
  label: string;
  tone: Tone;
  hint: string;
}

/**
 * The key type rejects a misspelled state, but a `Map` doesn't require an entry for every state. A
 * lookup can therefore return undefined, and a newly added state needs its entry here.
 */
export const REQUEST_STATES = new Map<ReviewRequestState, StateDescription>([
  ["scheduled", { label: "Scheduled", tone: "unknown", hint: "Waiting for its send day" }],
  ["sending", { label: "Sending", tone: "neutral", hint: "Being sent to Amazon now" }],
  ["sent", { label: "Sent", tone: "pass", hint: "Amazon accepted the review request" }],
  ["ineligible", { label: "Ineligible", tone: "warn", hint: "Amazon didn't offer a review request" }],
  ["failed", { label: "Failed", tone: "fail", hint: "Not sent: see the reason" }],
  [
    "unknown",
    {
      label: "Outcome unknown",
      tone: "fail",
      hint: "Amazon may have received it: re-check it, Zanquill won't resend it",
    },
  ],
  ["skipped", { label: "Skipped", tone: "neutral", hint: "Excluded by a campaign rule" }],
  ["blocked", { label: "Blocked", tone: "neutral", hint: "On your order blocklist" }],
]);

/**
 * The hints spell out 5, 30 and 45 days as plain text, so they don't follow `REVIEW_WINDOW` when a
 * limit changes there.
 */
export const WINDOW_STATES = new Map<ReviewWindowState, StateDescription>([
  [
    "too_early",
    {
      label: "Too early",
      tone: "unknown",
      hint: "Amazon's window opens 5 days after delivery at the earliest",
    },
  ],
  ["likely_open", { label: "In window", tone: "pass", hint: "Inside 5–30 days of the order date" }],
  [
    "maybe_open",
    {
      label: "May be open",
      tone: "warn",
      hint: "Past 30 days from ordering: open only if delivery was late",
    },
  ],
  [
    "closed",
    { label: "Closed", tone: "neutral", hint: "Past 45 days from ordering: Amazon's window has passed" },
  ],
]);

export const CONNECT_ACCOUNT_HINT = "Connect your Amazon seller account first";

export const REVIEW_ROLES_ADVICE =
  "Your Amazon app needs the Product Listing or Buyer Solicitation role. Add it in Solution Provider Portal (Edit App → Roles), then re-authorize your seller account under Integrations.";

/**
 * Tries the most specific text first: the message in the API error's detail, then the role advice,
 * then the error's own message, then `fallback`. An empty message counts as missing. A 403 with
 * the code "role_missing" gives the advice only if its detail has no message.
 */
export function reviewErrorText(error: unknown, fallback = "Something went wrong"): string {
  if (isApiError(error) && isRecord(error.detail)) {
    const message = asString(error.detail.message);
    if (message) return message;
    if (error.status === 403 && error.detail.code === "role_missing") return REVIEW_ROLES_ADVICE;
  }
  return (error instanceof Error && error.message) || fallback;
}

/** Splits a pasted list and removes duplicates. */
export const splitReviewList = (text: string): string[] => [
  ...new Set(text.split(/[\s,;]+/).filter(Boolean)),
];

/** The first entries of a list, for a message. */
export const formatFirstEntries = (entries: readonly string[], maxCount: number) =>
  entries.slice(0, maxCount).join(", ") + (entries.length > maxCount ? "…" : "");
