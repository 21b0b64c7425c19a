/*
 * Holds the feed's filter options and turns its numbers and progress into short texts. The option
 * lists pair the value stored in the filters with the label shown, and the stricter filter types
 * are derived from them. The number formatters return null for a missing value, which the product
 * row turns into its placeholder.
 */
import type { StorefrontFeedItem } from "#core/api/records/seller-tracking.ts";
import type { EligibilityCellInfo } from "#features/eligibility/cell-status.ts";
import { formatInteger } from "#shared/format.ts";

export const FEED_SORT_OPTIONS = [
  ["first_observed", "Newest in storefront"],
  ["rank", "Best sales rank"],
  ["monthly_sold", "Most sold per month"],
  ["offers", "Fewest offers"],
  ["price", "Highest Buy Box"],
  ["rating", "Highest rating"],
  ["listed_since", "Newest listing"],
  ["title", "Title"],
] as const;

export const FEED_STATE_OPTIONS = [
  ["observed", "In storefront"],
  ["new", "New since baseline"],
  ["missing", "Confirming removal"],
  ["removed", "No longer listed"],
] as const;

export const FEED_AMAZON_OPTIONS = [
  ["any", "Amazon: any"],
  ["off", "Amazon not selling"],
  ["on", "Amazon selling"],
] as const;

export const FEED_ELIGIBILITY_OPTIONS = [
  ["any", "Eligibility: any"],
  ["ungated", "Ungated only"],
  ["gated", "Gated only"],
] as const;

/**
 * Derived from the options, so a new option extends the type by itself. This needs `as const` on
 * the list, without which the values would widen to string.
 */
export type EligibilityFilter = (typeof FEED_ELIGIBILITY_OPTIONS)[number][0];

export interface FeedFilters {
  seller: string | null;
  q: string;
  sort: string;
  state: string;
  amazon: (typeof FEED_AMAZON_OPTIONS)[number][0];
  eligibility: EligibilityFilter;
}

/**
 * "Gated" covers both a product that needs approval and one that can't be sold. A product with
 * another status, such as one without a result yet, matches only "any", so neither narrower filter
 * shows it.
 */
export const matchesEligibilityFilter = (
  { status }: Pick<EligibilityCellInfo, "status">,
  filter: EligibilityFilter,
) =>
  filter === "any" ||
  (filter === "ungated"
    ? status === "eligible"
    : status === "approval_required" || status === "not_eligible");

/**
 * `total` is the size of the list being checked, while `feedTotal` also counts the products beyond
 * a cut-off.
 */
export interface FeedSweepProgress {
  checked: number;
  total: number;
  matched: number;
  remaining: number;
  done: boolean;
  /** True if the service cut off the list after `total` of `feedTotal` products. */
  truncated: boolean;
  feedTotal: number;
}

/**
 * The filter's value is printed as a word, so this reads well only for "ungated" and "gated". With
 * 50 of 200 checked and 12 matches it gives "Checked 50 of 200 · 12 ungated so far". If the list
 * was cut off from 900, a note about the first 200 of 900 products follows, even when the check is
 * done.
 */
export function feedSweepText(progress: FeedSweepProgress, filter: EligibilityFilter): string {
  const total = formatInteger(progress.total);
  const matched = formatInteger(progress.matched);
  const progressText = progress.done
    ? `All ${total} products checked · ${matched} ${filter}`
    : `Checked ${formatInteger(progress.checked)} of ${total} · ${matched} ${filter} so far`;
  return progress.truncated
    ? `${progressText} · the first ${total} of ${formatInteger(progress.feedTotal)} products (narrow the search for the rest)`
    : progressText;
}

/**
 * Not done but with nothing remaining means that the last checks are still running, so the text
 * asks the user to continue only if `remaining` is above 0.
 */
export function describeNoMatches({ done, remaining }: FeedSweepProgress, filter: EligibilityFilter): string {
  if (done) return `No product in this list is ${filter}.`;
  return remaining > 0
    ? `None ${filter} among the products checked so far. Check the rest to finish the list.`
    : `None ${filter} yet: the products are still being checked.`;
}

/**
 * Converting back to a number drops trailing zeros, so 2.0 becomes 2.
 */
const roundTo = (value: number, decimals: number) => Number(value.toFixed(decimals));

/**
 * Uses fewer decimals as the percentage grows: 0.256 gives "Top 0.26%", 4.26 gives "Top 4.3%" and
 * 37.6 gives "Top 38%". Values below 0.01, including 0, share one text, since rounding could turn
 * them into "Top 0%".
 */
export function formatTopPercent(percent: number | null | undefined): string | null {
  if (typeof percent !== "number") return null;
  if (percent < 0.01) return "Top <0.01%";
  if (percent < 1) return `Top ${roundTo(percent, 2)}%`;
  return `Top ${roundTo(percent, percent < 10 ? 1 : 0)}%`;
}

/**
 * Keeps one decimal below 10,000 and none from there up to a million: 950 stays "950", 1,234 gives
 * "1.2k", 12,345 gives "12k" and 2,500,000 gives "2.5M". Zero gives "0", not null.
 */
export function formatCompactCount(count: number | null | undefined): string | null {
  if (typeof count !== "number") return null;
  if (count >= 1_000_000) return `${roundTo(count / 1_000_000, 1)}M`;
  return count >= 1000 ? `${roundTo(count / 1000, count >= 10_000 ? 0 : 1)}k` : String(count);
}

/**
 * The split is shown only if the FBA count is known, and a missing FBM count then reads as 0: a
 * total of 7 with 5 FBA gives "7 · 5 FBA / 0 FBM". The total isn't recalculated from the two
 * parts.
 */
export function formatOfferCounts(
  item: Pick<StorefrontFeedItem, "offer_count" | "offer_count_fba" | "offer_count_fbm">,
) {
  const { offer_count: total, offer_count_fba: fba, offer_count_fbm: fbm } = item;
  if (typeof total !== "number") return null;
  return typeof fba === "number" ? `${total} · ${fba} FBA / ${fbm ?? 0} FBM` : String(total);
}
