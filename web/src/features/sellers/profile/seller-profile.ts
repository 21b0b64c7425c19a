import type { KeepaSellerProfile, ObservedSeller, SellerResearch } from "#core/api/records/sellers.ts";
import { formatInteger, formatRelativeTime, toNumberOrNull } from "#shared/format.ts";
import { oneOf } from "#ui/controls/choices.ts";
import type { MetricItem } from "#ui/money/metric-line.tsx";
import { countOrUnknown, percentAsSent } from "../entity-format.ts";

export const SELLER_TABS = ["overview", "products", "changes", "tracking"] as const;
export type SellerTab = (typeof SELLER_TABS)[number];

/** Returns the tab that a URL refers to. Older links contain the name of a section instead. */
export const normalizeSellerTab = (text: string | null): SellerTab =>
  oneOf(SELLER_TABS, text) ?? (text === "history" ? "changes" : "overview");

export function profileSentence(profile: KeepaSellerProfile | null | undefined): string {
  if (!profile)
    return "Seller research: Keepa profile and what your Amazon connection observed, shown separately.";
  const rating = percentAsSent(profile.rating_pct);
  const fetched = formatRelativeTime(profile.fetched_at);
  return [
    profile.country && `Business address: ${profile.country}`,
    rating && `${rating} positive of ${formatInteger(profile.rating_count ?? 0)} ratings`,
    fetched && `Keepa profile fetched ${fetched}`,
  ]
    .filter(Boolean)
    .join(" · ");
}

/** Returns the Keepa figures for the header. Each figure's caption names its source. */
export function keepaMetrics({ keepa, keepa_available }: SellerResearch): MetricItem[] {
  const ratings = formatInteger(keepa?.rating_count);
  const storefront = formatInteger(keepa?.storefront_asins);
  const competitors = keepa?.avg_buybox_competitors?.toFixed(1);
  const items = [
    {
      label: "Positive rating",
      value: percentAsSent(keepa?.rating_pct),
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
  const noProfile = keepa_available ? "No Keepa profile yet" : "Keepa is awaiting authorization";
  return keepa ? items : items.map(({ label }) => ({ label, unknownReason: noProfile, caption: noProfile }));
}

export function observedMetric(summary: ObservedSeller["summary"] | undefined, failed: boolean): MetricItem {
  const seen = summary
    ? `${countOrUnknown(summary.offers)} offers across ${formatInteger(summary.brands)} brands`
    : "not observed";
  return {
    label: "Products observed",
    value: formatInteger(summary?.products),
    unknownReason: failed ? "Couldn't load what your connection observed" : "Not observed by your connection",
    caption: `Your Amazon connection · ${failed ? "couldn't load" : seen}`,
  };
}

/** Returns a string such as "+20.0%", or null if there is no change to show. */
export function priceChangeMark(old: unknown, now: unknown): string | null {
  const [from, to] = [toNumberOrNull(old), toNumberOrNull(now)];
  if (!from || to === null || to === from) return null;
  return `${to > from ? "+" : ""}${(((to - from) / from) * 100).toFixed(1)}%`;
}
