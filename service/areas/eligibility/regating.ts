import type { PastEligibilityCheck, RegatingSummary } from "#core/api/records/eligibility.ts";
import { DAY } from "#service/kernel/clock.ts";

/** Finds out whether a product ever went from eligible to restricted. `history` is newest first. */
export function regatingOf(history: readonly PastEligibilityCheck[], quickDays = 30): RegatingSummary {
  const settled = history.filter(({ status }) => status !== "unknown");
  if (settled.length < 2) {
    return {
      level: "unknown",
      label: "Not enough checks",
      summary:
        "It takes at least two checks with a result to see whether Amazon has restricted this product again.",
    };
  }
  const at = settled.findIndex(
    ({ status }, i) => status === "restricted" && settled[i + 1]?.status === "eligible",
  );
  const [after, before] = at < 0 ? [] : settled.slice(at);
  if (!after || !before) {
    return {
      level: "none_observed",
      label: "None observed",
      summary: `In ${settled.length} checks, this product never went from eligible to restricted.`,
    };
  }
  const days = Math.max(1, Math.ceil((Date.parse(after.checked_at) - Date.parse(before.checked_at)) / DAY));
  return {
    level: "verified",
    label: days <= quickDays ? "Re-gated quickly" : "Re-gated",
    summary: `A check said eligible, and the next one, ${days === 1 ? "within a day" : `${days} days later`}, said restricted.`,
  };
}
