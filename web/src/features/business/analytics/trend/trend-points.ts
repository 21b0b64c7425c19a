/*
 * Converts a profit trend response into flat chart points, and provides the checks and texts that
 * go with them. `trendChartPoints` decides for each bucket which figures are known. The helpers
 * that take a point rely on that decision: null means unknown, while 0 is a real figure.
 */
import type { ProfitTrend } from "#core/api/records/business-analytics.ts";
import { formatCurrency, formatInteger, formatPercent, toNumberOrNull } from "#shared/format.ts";
import { isAfterLatestPostedDay, latestPostedDay } from "../provenance.ts";

export type TrendChartPoint = ReturnType<typeof trendChartPoints>[number];

/**
 * Buckets that aren't posted yet become gaps, even if the service sent figures for them. `partialMark` is added to the
 * labels of partial buckets.
 */
export function trendChartPoints({ points, comparison_points, provenance }: ProfitTrend, partialMark = "") {
  const latestDay = latestPostedDay(provenance);
  return points.map((point, index) => {
    const { bucket_start: start, bucket_end: end } = point;
    const notPosted = isAfterLatestPostedDay(start, latestDay);
    // A bucket that began on a posted day but ends after the latest one is partial, even if the
    // service didn't flag it. With March 5 as the latest day, March 3–9 is partial, while March
    // 6–12 isn't posted at all.
    const partial = point.partial || (!notPosted && isAfterLatestPostedDay(end, latestDay));
    const getPostedValue = (value: unknown) => (notPosted ? null : toNumberOrNull(value));
    // Only an explicit `false` hides the net profit. If the flag is missing, the costs count as
    // complete.
    const profit = point.cogs_complete === false ? null : getPostedValue(point.net_profit);
    const costedOnly = profit === null ? getPostedValue(point.net_profit_partial) : null;
    // Pairs the periods by position, not by date. Without a counterpart, the previous figures are
    // null.
    const comparisonPoint = comparison_points?.[index];
    return {
      label: partial ? `${point.label}${partialMark}` : point.label,
      range: start === end ? start : `${start} – ${end}`,
      partial,
      notPosted,
      revenue: getPostedValue(point.revenue),
      margin: getPostedValue(point.margin_pct),
      units: getPostedValue(point.units),
      profit,
      /** The profit after subtracting only the known buy costs. Null if all buy costs are known. */
      costedOnly,
      profitAll: profit ?? costedOnly,
      prevLabel: comparisonPoint?.label ?? null,
      prevRevenue: toNumberOrNull(comparisonPoint?.revenue),
      prevUnits: toNumberOrNull(comparisonPoint?.units),
    };
  });
}

/**
 * Zeros count as no data, just like nulls, but a loss counts as data.
 */
export const hasChartData = (points: readonly TrendChartPoint[]) =>
  points.some(({ revenue, units, profitAll }) => revenue || units || profitAll);

export const getCostedOnlySuffix = ({ costedOnly }: TrendChartPoint) =>
  costedOnly === null ? "" : " (costed units only)";

export function describePoint(name: string, point: TrendChartPoint, currency?: string): string {
  const formatMoney = (amount: number | null) => formatCurrency(amount, currency) ?? "Unknown";
  return [
    `${name}: revenue ${formatMoney(point.revenue)}`,
    `net profit ${formatMoney(point.profitAll)}${getCostedOnlySuffix(point)}`,
    `margin ${formatPercent(point.margin) ?? "Unknown"}`,
    `${formatInteger(point.units) ?? "unknown"} units`,
  ].join(", ");
}

export const getAmounts = ({ revenue, prevRevenue, profitAll }: TrendChartPoint) => [
  revenue,
  prevRevenue,
  profitAll,
];

export const formatPercentTick = (value: number) => `${Math.round(value)}%`;
