import type { TrackingOverview } from "#core/api/records/seller-tracking.ts";
import { plural } from "#shared/format.ts";

type Checks = Pick<
  TrackingOverview,
  "keepa_available" | "storefront" | "storefront_on_schedule" | "budget_short"
>;

export function dailyChecksSummary({
  keepa_available,
  storefront,
  storefront_on_schedule,
  budget_short,
}: Checks) {
  if (!keepa_available || storefront === 0) return null;
  const onSchedule = Math.min(storefront_on_schedule, storefront);
  return {
    text: `${onSchedule} of ${storefront} ${plural(storefront, "seller")} on schedule`,
    short: budget_short || onSchedule < storefront,
  };
}
