import type { ProfitComparisonItem, ProfitTrendPoint } from "#core/api/records/profit-analytics.ts";
import { toNumberOrNull } from "#ui/format.ts";
import { BREAKDOWN_FIGURES, type BreakdownFigure } from "./breakdown-rows.ts";

export const COMPARE_FIGURES: readonly BreakdownFigure[] = [
  { key: "revenue", label: "Revenue", kind: "money" },
  { key: "units", label: "Units sold", kind: "count" },
  { key: "orders", label: "Orders", kind: "count" },
  { key: "net_profit", label: "Net profit", kind: "money" },
  ...BREAKDOWN_FIGURES.slice(3),
  { key: "fees", label: "Amazon fees", kind: "money" },
];

/** The place of the best value. It takes two known ones to have a best. */
export function bestCompareIndex(
  values: readonly (number | null)[],
  { lowerIsBetter, firstWinsTie }: { lowerIsBetter?: boolean; firstWinsTie: boolean },
): number | null {
  const known = values.filter((value) => value !== null);
  if (known.length < 2) return null;
  const best = lowerIsBetter ? Math.min(...known) : Math.max(...known);
  const first = values.indexOf(best);
  return firstWinsTie || first === values.lastIndexOf(best) ? first : null;
}

export type CompareSeries = "revenue" | "profit" | "units";

/** Buckets are paired by position; an item's values stand under `s<its place>`. */
export function compareChartRows(
  items: readonly ProfitComparisonItem[],
  series: CompareSeries,
  countsPartial: boolean,
) {
  function pick(point: ProfitTrendPoint) {
    if (series !== "profit") return point[series];
    if (countsPartial) return point.net_profit ?? point.net_profit_partial;
    return point.cogs_complete ? point.net_profit : null;
  }
  return (items[0]?.points ?? []).map(({ label }, at) => ({
    label,
    ...Object.fromEntries(
      items.map(({ points }, i) => [`s${i}`, points[at] ? toNumberOrNull(pick(points[at])) : null]),
    ),
  }));
}
