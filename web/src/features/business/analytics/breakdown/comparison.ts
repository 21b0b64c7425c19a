import type { ProfitComparisonItem, ProfitComparisonPoint } from "#core/api/records/business-analytics.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { BREAKDOWN_FIGURES, type BreakdownFigure } from "./breakdown-rows.ts";

export const COMPARE_FIGURES: readonly BreakdownFigure[] = [
  { key: "revenue", label: "Revenue", kind: "money" },
  { key: "units", label: "Units sold", kind: "count" },
  { key: "orders", label: "Orders", kind: "count" },
  { key: "net_profit", label: "Net profit", kind: "money" },
  ...BREAKDOWN_FIGURES.filter(({ key }) => !["revenue", "units", "net_profit"].includes(key)),
  { key: "fees", label: "Amazon fees", kind: "money" },
];

type FindBestIndex = (values: readonly (number | null)[], lowerIsBetter?: boolean) => number | null;

/**
 * Returns the index of the best value. If there is a tie, returns the first of the tied indexes. Returns null unless at
 * least two values are known.
 */
export const bestCompareKey: FindBestIndex = (values, lowerIsBetter) => {
  const knownValues = values.filter((value) => value !== null);
  if (knownValues.length < 2) return null;
  const bestValue = lowerIsBetter ? Math.min(...knownValues) : Math.max(...knownValues);
  return values.indexOf(bestValue);
};

/** Like `bestCompareKey`, but returns null if there is a tie. */
export const bestCompareIndex: FindBestIndex = (values, lowerIsBetter) => {
  const bestIndex = bestCompareKey(values, lowerIsBetter);
  if (bestIndex === null) return null;
  const isTied = values.lastIndexOf(values[bestIndex]!) !== bestIndex;
  return isTied ? null : bestIndex;
};

export type CompareSeries = "revenue" | "profit" | "units";

/** Pairs the buckets by position. The values of the first item are in `s0`, those of the second in `s1`, and so on. */
export function compareChartRows(
  items: readonly ProfitComparisonItem[],
  series: CompareSeries,
  includesPartial: boolean,
) {
  function getValue(point: ProfitComparisonPoint) {
    if (series !== "profit") return point[series];
    if (includesPartial) return point.net_profit ?? point.net_profit_partial;
    return point.cogs_complete ? point.net_profit : null;
  }
  return (items[0]?.points ?? []).map(({ label }, index) => ({
    label,
    ...Object.fromEntries(
      items.map(({ points }, i) => [`s${i}`, points[index] ? toNumberOrNull(getValue(points[index])) : null]),
    ),
  }));
}
