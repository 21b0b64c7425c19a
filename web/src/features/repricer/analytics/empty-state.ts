/*
 * Decides whether an analytics response has anything to show. Activity is checked first, so past
 * results appear even when no listing remains, whereas totals with sales alone count only if the
 * inventory has a listing.
 */
import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { toNumberOrNull } from "#shared/format.ts";

/** Returns why there is nothing to show, or null if there is something. */
export function analyticsEmptyState({
  inventory,
  products,
  activity,
  totals,
}: RepricerAnalytics): "no_listings" | "no_data" | null {
  // A Buy Box share of 0 is still an observation, hence the comparison with null.
  const hasActivity =
    products.length + activity.length + totals.decisions + totals.price_updates > 0 ||
    totals.buy_box_pct !== null;
  if (hasActivity) return null;
  const hasListings = Object.values(inventory ?? {}).some(Boolean);
  if (!hasListings) return "no_listings";
  const hasSales = Boolean(toNumberOrNull(totals.revenue) || totals.units);
  return hasSales ? null : "no_data";
}
