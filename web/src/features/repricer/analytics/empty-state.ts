import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { toNumberOrNull } from "#shared/format.ts";

/** Returns why there is nothing to show, or null if there is something. */
export function analyticsEmptyState({
  inventory,
  products,
  activity,
  totals,
}: RepricerAnalytics): "no_listings" | "no_data" | null {
  const isInactive =
    products.length + activity.length + totals.decisions + totals.price_updates === 0 &&
    totals.buy_box_pct === null;
  if (!isInactive) return null;
  if (!Object.values(inventory ?? {}).some(Boolean)) return "no_listings";
  return toNumberOrNull(totals.revenue) || totals.units ? null : "no_data";
}
