/*
 * Looks for the latest pair of neighboring checks that went from eligible to restricted, and
 * describes how far apart they were.
 */
import type { PastEligibilityCheck, RegatingSummary } from "#core/api/records/eligibility.ts";
import { DAY } from "#service/kernel/clock.ts";

/** Finds out whether a product ever went from eligible to restricted. `history` is newest first. */
export function summarizeRegating(history: readonly PastEligibilityCheck[], quickDays = 30): RegatingSummary {
  // Checks without an answer are dropped first, so restricted, unknown, eligible still counts as a
  // direct change.
  const knownChecks = history.filter(({ status }) => status !== "unknown");
  if (knownChecks.length < 2) {
    return {
      level: "unknown",
      label: "Not enough checks",
      summary:
        "It takes at least two checks with a result to see whether Amazon has restricted this product again.",
    };
  }
  // The list is newest first, so `i + 1` is the older check. The oldest one has no neighbor and
  // never matches.
  const index = knownChecks.findIndex(
    ({ status }, i) => status === "restricted" && knownChecks[i + 1]?.status === "eligible",
  );
  // Without the test for -1, `slice(-1)` would return the oldest check.
  const [restrictedCheck, eligibleCheck] = index < 0 ? [] : knownChecks.slice(index);
  if (!restrictedCheck || !eligibleCheck) {
    return {
      level: "none_observed",
      label: "None observed",
      summary: `In ${knownChecks.length} checks, this product never went from eligible to restricted.`,
    };
  }
  // Partial days round up, so 36 hours count as 2 days, and the minimum is 1.
  const days = Math.max(
    1,
    Math.ceil((Date.parse(restrictedCheck.checked_at) - Date.parse(eligibleCheck.checked_at)) / DAY),
  );
  return {
    level: "verified",
    label: days <= quickDays ? "Re-gated quickly" : "Re-gated",
    summary: `A check said eligible, and the next one, ${days === 1 ? "within a day" : `${days} days later`}, said restricted.`,
  };
}
