/*
 * Condenses the check figures into a short text and a flag, or null if there is nothing to check.
 */
import type { TrackingOverview } from "#core/api/records/seller-tracking.ts";
import { pluralize } from "#shared/format.ts";

type CheckFigures = Pick<
  TrackingOverview,
  "keepa_available" | "storefront" | "storefront_on_schedule" | "budget_short"
>;

export function dailyChecksSummary({
  keepa_available,
  storefront,
  storefront_on_schedule,
  budget_short,
}: CheckFigures) {
  if (!keepa_available || storefront === 0) return null;
  // Capped at the total, so 6 on schedule out of 5 reads "5 of 5".
  const onScheduleCount = Math.min(storefront_on_schedule, storefront);
  return {
    text: `${onScheduleCount} of ${storefront} ${pluralize(storefront, "seller")} on schedule`,
    isBehind: budget_short || onScheduleCount < storefront,
  };
}
