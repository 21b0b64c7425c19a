import type { ProfitTrend } from "#core/api/records/business-analytics.ts";
import { formatCurrency, formatInteger, formatPercent, toNumberOrNull } from "#shared/format.ts";
import { isAfterLatestPostedDay, latestPostedDay } from "../provenance.ts";

export type TrendChartPoint = ReturnType<typeof trendChartPoints>[number];

/**
 * Buckets that aren't posted yet become gaps, even if the service sent figures for them. `partialMark` is added to the
 * labels of partial buckets.
 */
export function trendChartPoints({ points, comparison_points, provenance }: ProfitTrend, partialMark = "") {
  const latest = latestPostedDay(provenance);
  return points.map((point, index) => {
    const { bucket_start: start, bucket_end: end } = point;
    const notPosted = isAfterLatestPostedDay(start, latest);
    const partial = point.partial || (!notPosted && isAfterLatestPostedDay(end, latest));
    const posted = (value: unknown) => (notPosted ? null : toNumberOrNull(value));
    const profit = point.cogs_complete === false ? null : posted(point.net_profit);
    const costedOnly = profit === null ? posted(point.net_profit_partial) : null;
    const earlier = comparison_points?.[index];
    return {
      label: partial ? `${point.label}${partialMark}` : point.label,
      range: start === end ? start : `${start} – ${end}`,
      partial,
      notPosted,
      revenue: posted(point.revenue),
      margin: posted(point.margin_pct),
      units: posted(point.units),
      profit,
      /** The profit after subtracting only the known buy costs. Null if all buy costs are known. */
      costedOnly,
      profitAll: profit ?? costedOnly,
      prevLabel: earlier?.label ?? null,
      prevRevenue: toNumberOrNull(earlier?.revenue),
      prevUnits: toNumberOrNull(earlier?.units),
    };
  });
}

export const hasSomethingToDraw = (points: readonly TrendChartPoint[]) =>
  points.some(({ revenue, units, profitAll }) => revenue || units || profitAll);

export const costedOnlyMark = ({ costedOnly }: TrendChartPoint) =>
  costedOnly === null ? "" : " (costed units only)";

export function readoutOf(name: string, point: TrendChartPoint, currency?: string): string {
  const money = (amount: number | null) => formatCurrency(amount, currency) ?? "Unknown";
  return [
    `${name}: revenue ${money(point.revenue)}`,
    `net profit ${money(point.profitAll)}${costedOnlyMark(point)}`,
    `margin ${formatPercent(point.margin) ?? "Unknown"}`,
    `${formatInteger(point.units) ?? "unknown"} units`,
  ].join(", ");
}

export const amountsOf = ({ revenue, prevRevenue, profitAll }: TrendChartPoint) => [
  revenue,
  prevRevenue,
  profitAll,
];

export const percentTick = (value: number) => `${Math.round(value)}%`;
