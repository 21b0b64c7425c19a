/*
 * Sorts a seller's stored check fields into one state, then turns that state into short text about
 * the next check. The caller passes in the time to judge by, so the text function can judge the
 * same seller twice: at fetch time and at the current time.
 */
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { ensureFullStop, formatRelativeTime, parseServerTime } from "#shared/format.ts";

type StorefrontCheckState =
  | { kind: "paused" | "off" | "baseline" }
  | { kind: "blocked"; reason: string }
  | { kind: "overdue"; since: string }
  | { kind: "scheduled"; at: string | null };

type CheckedSeller = Pick<
  TrackedSeller,
  "status" | "storefront_enabled" | "sf_status" | "sf_last_error" | "sf_next_check_at" | "sf_baseline_at"
>;

/**
 * Ten minutes of grace: a check due at 12:00 is overdue only when the time passed in is later than
 * 12:10.
 */
const OVERDUE_MS = 600_000;

/**
 * `fetchedAt` is when the data was fetched. If that was before a check was due, the data can't show whether the check
 * has run.
 */
export function storefrontCheckStatus(
  seller: CheckedSeller,
  fetchedAt: number,
  workspaceReason?: string | null,
): StorefrontCheckState {
  const nextCheckAt = seller.sf_next_check_at;
  if (seller.status !== "active") return { kind: "paused" };
  if (!seller.storefront_enabled) return { kind: "off" };
  // Tested before the due time, so a blocked seller with an old due time shows its reason, not
  // "overdue".
  if (seller.sf_status === "blocked")
    return {
      kind: "blocked",
      reason: ensureFullStop(seller.sf_last_error || workspaceReason || "Checks can't run yet."),
    };
  if (nextCheckAt && fetchedAt - parseServerTime(nextCheckAt) > OVERDUE_MS)
    return { kind: "overdue", since: nextCheckAt };
  return seller.sf_baseline_at ? { kind: "scheduled", at: nextCheckAt ?? null } : { kind: "baseline" };
}

const hasSchedule = ({ kind }: StorefrontCheckState) =>
  kind === "overdue" || kind === "scheduled" || kind === "baseline";

export function nextCheckText(seller: CheckedSeller, fetchedAt: number, now = Date.now()): string {
  const state = storefrontCheckStatus(seller, fetchedAt);
  if (state.kind === "overdue") return "Overdue";
  if (!hasSchedule(state)) return "Not scheduled";
  // Data fetched at 12:05 for a check due at 12:00 isn't overdue, but by 12:20 it would be. The
  // check may have run since the fetch, so the text falls back to "Next run" instead of a past
  // time.
  const isOverdueSinceFetch = storefrontCheckStatus(seller, now).kind === "overdue";
  const relativeTime = isOverdueSinceFetch ? null : formatRelativeTime(seller.sf_next_check_at, now);
  return relativeTime || "Next run";
}
