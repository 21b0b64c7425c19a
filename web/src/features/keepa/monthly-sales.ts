/*
 * Turns raw sales figures into short display texts with an explanation. For a product row,
 * Amazon's own count is preferred, then the rank drops of 30 or 90 days. For the service's
 * estimate, the method decides between a rough range and an exact number. Input goes through a
 * lenient number conversion first, and null as a result means that there is nothing to show.
 */
import type { Decimal } from "#core/api/records/common.ts";
import { formatCompact, formatInteger, toNumberOrNull } from "#shared/format.ts";

type SalesFigures<Name extends string> = Partial<Record<Name, Decimal | null>>;

/** Formats Amazon's "bought in past month" figure, for example as "300+" or "1.5K+". It's the lower end of a range. */
export function formatBoughtCount(value: unknown): string | null {
  const count = toNumberOrNull(value);
  // Zero gives null as well, so callers fall back to another source instead of showing "0+".
  if (count === null || count <= 0) return null;
  return `${count >= 1000 ? formatCompact(count) : formatInteger(count)}+`;
}

/**
 * From 100 up, keeps two significant digits: 1234 becomes 1200, and 99.6 is simply rounded to 100.
 */
export const roundRoughEstimate = (value: number): number =>
  value < 100 ? Math.round(value) : Number(value.toPrecision(2));

/** If there are fewer rank drops than this in 30 days, use the 90-day figure, because it's more reliable. */
const MIN_RELIABLE_DROPS = 5;

/**
 * Negative counts such as -1 mean "no data" here, while 0 is kept as a valid count.
 */
function parseDropCount(value: unknown): number | null {
  const count = toNumberOrNull(value);
  return count !== null && count >= 0 ? count : null;
}

/**
 * The count is the total for the whole period, not a monthly rate, so a 90-day title can say 30
 * while the value shown beside it is ≈10.
 */
const describeRankDrops = (count: number, days: number, comparison: string) =>
  `Keepa counted ${formatInteger(count)} sales-rank drops in the last ${days} days${comparison}. Each drop is usually at least one sale, so this is a floor.`;

interface MonthlySales {
  value: string;
  detail: string;
  title: string;
}

const describeBoughtCount = (boughtCount: string): MonthlySales => ({
  value: boughtCount,
  detail: "bought last month",
  title: `Amazon's "bought in past month" figure as Keepa reports it: ${boughtCount} means at least ${boughtCount.replace("+", "")}.`,
});

function describe30DayDrops(drops30Days: number, drops90Days: number | null): MonthlySales {
  const comparison = drops90Days === null ? "" : ` (${formatInteger(drops90Days)} in 90 days)`;
  return {
    value: `≈${formatInteger(drops30Days)}`,
    detail: "sales (rank drops, 30 d)",
    title: describeRankDrops(drops30Days, 30, comparison),
  };
}

function describe90DayDrops(drops90Days: number, drops30Days: number | null): MonthlySales {
  const monthlyDrops = drops90Days / 3;
  const comparison =
    drops30Days === null ? "" : ` (${formatInteger(drops30Days)} in the last 30, too few to go on alone)`;
  // A rate between 0 and 1 would round to a misleading 0 or 1. So 2 drops in 90 days give 0.67 and
  // show "<1", while 0 drops show "≈0".
  return {
    value: monthlyDrops > 0 && monthlyDrops < 1 ? "<1" : `≈${formatInteger(monthlyDrops)}`,
    detail: "sales (rank drops, 90 d ÷ 3)",
    title: describeRankDrops(drops90Days, 90, comparison),
  };
}

/**
 * Describes a product's monthly sales. Uses Amazon's own figure if there is one, and the number of sales rank drops
 * otherwise.
 */
export function describeMonthlySales(
  row: SalesFigures<"monthly_sold" | "rank_drops_30d" | "rank_drops_90d"> | null | undefined,
): MonthlySales | null {
  const boughtCount = formatBoughtCount(row?.monthly_sold);
  if (boughtCount) return describeBoughtCount(boughtCount);

  const drops30Days = parseDropCount(row?.rank_drops_30d);
  const drops90Days = parseDropCount(row?.rank_drops_90d);
  // A low 30-day count is still used if there is no 90-day count to replace it: 3 and null give
  // ≈3, but 3 and 30 give ≈10.
  if (drops30Days !== null && (drops30Days >= MIN_RELIABLE_DROPS || drops90Days === null))
    return describe30DayDrops(drops30Days, drops90Days);
  return drops90Days === null ? null : describe90DayDrops(drops90Days, drops30Days);
}

const formatRange = (low: number, high: number) => `${formatInteger(low)}–${formatInteger(high)}`;

/** Describes the service's estimate. If it was derived from the sales rank, only a rough range is shown. */
export function describeSalesEstimate(
  estimate: (SalesFigures<"monthly_units" | "low" | "high"> & { method?: string | null }) | null | undefined,
  monthlyUnits: unknown = estimate?.monthly_units,
): { value: string; detail: string | null; isRough: boolean } | null {
  // The default for this parameter only applies to undefined. A caller that passes null gets no
  // units, even if the estimate has its own.
  const units = toNumberOrNull(monthlyUnits);
  const low = toNumberOrNull(estimate?.low);
  const high = toNumberOrNull(estimate?.high);

  // Each missing bound is filled in separately from the units, as half or double. A low of 3
  // without a high or units leaves the upper bound null, so no range is shown.
  const minUnits = low ?? (units === null ? null : units * 0.5);
  const maxUnits = high ?? (units === null ? null : units * 2);
  if (estimate?.method === "rank_curve" && minUnits !== null && maxUnits !== null) {
    const roundedMin = roundRoughEstimate(minUnits);
    // Keeps the upper bound from falling below the lower one. If the two meet, one "≈" value
    // replaces the range.
    const roundedMax = Math.max(roundedMin, roundRoughEstimate(maxUnits));
    const value =
      roundedMin === roundedMax ? `≈${formatInteger(roundedMin)}` : formatRange(roundedMin, roundedMax);
    return { value, detail: "rough estimate from rank", isRough: true };
  }

  // Reached for other methods, and for rank-based estimates that lack a bound.
  const value = formatInteger(units);
  if (value === null) return null;
  return {
    value,
    detail: low !== null && high !== null ? `range ${formatRange(low, high)}` : null,
    isRough: false,
  };
}
