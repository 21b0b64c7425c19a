/** Labels for the inventory and the ungating pages. Product tables use the shorter ones in `cell-status.ts`. */

import type { ApprovalState, EligibilityState } from "#core/api/records/eligibility.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";

export const ELIGIBILITY_STATES = [
  "eligible",
  "approval_required",
  "not_eligible",
  "unknown",
  "not_checked",
] as const satisfies EligibilityState[];

export const ELIGIBILITY_STATE_LABELS: Record<EligibilityState, string> = {
  eligible: "Eligible",
  approval_required: "Approval required",
  not_eligible: "Restricted (not available)",
  unknown: "Unknown",
  not_checked: "Not checked",
};

export const ELIGIBILITY_STATE_TONES = {
  eligible: "pass",
  approval_required: "warn",
  not_eligible: "fail",
  unknown: "unknown",
  not_checked: "unknown",
} as const;

export const ELIGIBILITY_STATE_HELP: Record<EligibilityState, string> = {
  eligible: "Amazon reported no listing restriction for your account (condition New).",
  approval_required: "Amazon asks you to apply for approval before you can list this product.",
  not_eligible:
    "Amazon reports your account can't list this product; there is no approval route to apply for.",
  unknown: "Amazon couldn't say, or the check didn't complete. Check again later.",
  not_checked: "Not checked with your Amazon account yet.",
};

/** Returns the tone for an eligibility status from an analysis. */
export function getObservedEligibilityTone(status: string) {
  if (status === "eligible") return "pass";
  return status === "restricted" ? "warn" : "neutral";
}

export const APPROVAL_STATE_LABELS: Record<ApprovalState, string> = {
  not_started: "Not started",
  gathering_documents: "Gathering documents",
  submitted: "Submitted to Amazon",
  approved: "Approved by Amazon",
  denied: "Denied by Amazon",
  expired: "Expired",
};

/** The maximum number of products in a bulk check. */
export const BULK_CHECK_MAX = 2000;

export const ANALYSTS_ONLY = "Analysts and above can run eligibility checks";

export const eligibilityStateOf = (item?: { state?: string } | null): EligibilityState =>
  findKnownValue(ELIGIBILITY_STATES, item?.state) ?? "not_checked";

/** Whether Amazon returned a definite result. */
export const isFreshState = (state: EligibilityState) => state !== "unknown" && state !== "not_checked";

export type EligibilityFilter = EligibilityState | "all";
export type EligibilityCounts = Record<EligibilityFilter, number>;

/** Counts the items in each state. Items without a state are only included in `all`. */
export function countByEligibility<Item>(
  items: readonly Item[],
  getState: (item: Item) => EligibilityState | null,
): EligibilityCounts {
  const counts = {
    all: items.length,
    eligible: 0,
    approval_required: 0,
    not_eligible: 0,
    unknown: 0,
    not_checked: 0,
  };
  for (const item of items) {
    const state = getState(item);
    if (state) counts[state]++;
  }
  return counts;
}
