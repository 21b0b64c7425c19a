/*
 * Holds the tab names and the wording of a seller's figures, kept as functions that depend only on
 * their arguments, apart from relative ages. The header turns their results into its description
 * and metric line. Missing values aren't replaced with invented numbers in the metrics: each
 * figure carries a reason and a caption saying why it is unknown.
 */
import type { KeepaSellerProfile, ObservedSeller, SellerResearch } from "#core/api/records/sellers.ts";
import { formatInteger, formatRelativeTime, toNumberOrNull } from "#shared/format.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import type { MetricItem } from "#ui/money/metric-line.tsx";
import { countOrUnknown, formatExactPercent } from "../entity-format.ts";

/**
 * The order here is the order of the tabs in the header. The SellerTab type and the check of URL
 * values derive from the same array, so a new tab also needs its own content on the page.
 */
export const SELLER_TABS = ["overview", "products", "changes", "tracking"] as const;
export type SellerTab = (typeof SELLER_TABS)[number];

/** Returns the tab that a URL refers to. Older links contain the name of a section instead. */
export const normalizeSellerTab = (text: string | null): SellerTab =>
  findKnownValue(SELLER_TABS, text) ?? (text === "history" ? "changes" : "overview");

/**
 * Joins only the parts that have a value, so a missing country or rating leaves no stray
 * separator. A rating without a count reads as "of 0 ratings".
 */
export function describeProfile(profile: KeepaSellerProfile | null | undefined): string {
  if (!profile)
    return "Seller research: Keepa profile and what your Amazon connection observed, shown separately.";
  const rating = formatExactPercent(profile.rating_pct);
  const fetchedAge = formatRelativeTime(profile.fetched_at);
  return [
    profile.country && `Business address: ${profile.country}`,
    rating && `${rating} positive of ${formatInteger(profile.rating_count ?? 0)} ratings`,
    fetchedAge && `Keepa profile fetched ${fetchedAge}`,
  ]
    .filter(Boolean)
    .join(" · ");
}

/** Returns the Keepa figures for the header. Each figure's caption names its source. */
export function getKeepaMetrics({ keepa, keepa_available }: SellerResearch): MetricItem[] {
  const ratings = formatInteger(keepa?.rating_count);
  const storefront = formatInteger(keepa?.storefront_asins);
  // An average of 3.14 becomes "3.1". Zero becomes "0.0", which is a non-empty string, so it still
  // counts as reported in the caption below.
  const competitors = keepa?.avg_buybox_competitors?.toFixed(1);
  const items = [
    {
      label: "Positive rating",
      value: formatExactPercent(keepa?.rating_pct),
      unknownReason: "Keepa has no rating for this seller",
      caption: `Keepa · ${ratings ? `of ${ratings} lifetime ratings` : "no rating count"}`,
    },
    {
      label: "Storefront ASINs",
      value: storefront,
      unknownReason: "Not counted yet",
      caption: `Keepa · ${storefront ? "verified listings" : "not counted yet"}`,
    },
    {
      label: "Buy Box ownership",
      value: formatInteger(keepa?.buybox_new_rate)?.concat("%"),
      unknownReason: "Not reported",
      caption: `Keepa · ${competitors ? `avg ${competitors} Buy Box competitors` : "not reported"}`,
    },
  ];
  // Without a profile, the same three labels are kept but each value is dropped, and this reason
  // replaces the individual ones.
  const missingReason = keepa_available ? "No Keepa profile yet" : "Keepa is awaiting authorization";
  return keepa
    ? items
    : items.map(({ label }) => ({ label, unknownReason: missingReason, caption: missingReason }));
}

/**
 * The summary is undefined both when nothing was observed and when loading failed, so hasFailed is
 * needed to choose between the two messages.
 */
export function getObservedMetric(
  summary: ObservedSeller["summary"] | undefined,
  hasFailed: boolean,
): MetricItem {
  const summaryText = summary
    ? `${countOrUnknown(summary.offers)} offers across ${formatInteger(summary.brands)} brands`
    : "not observed";
  return {
    label: "Products observed",
    value: formatInteger(summary?.products),
    unknownReason: hasFailed
      ? "Couldn't load what your connection observed"
      : "Not observed by your connection",
    caption: `Your Amazon connection · ${hasFailed ? "couldn't load" : summaryText}`,
  };
}

/** Returns a string such as "+20.0%", or null if there is no change to show. */
export function formatPriceChange(oldPrice: unknown, newPrice: unknown): string | null {
  const from = toNumberOrNull(oldPrice);
  const to = toNumberOrNull(newPrice);
  // A missing or zero old price can't be divided by, so it gives null. A new price of zero is
  // valid: from 10 to 0 gives "-100.0%".
  if (!from || to === null || to === from) return null;
  // Only the plus sign is added by hand, since toFixed already writes the minus: from 10 to 8 is
  // -2 / 10, or "-20.0%".
  return `${to > from ? "+" : ""}${(((to - from) / from) * 100).toFixed(1)}%`;
}
