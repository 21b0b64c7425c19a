import type { KeepaHistoryRange, KeepaSeriesMap } from "#core/api/records/keepa.ts";
import { DAY_MS } from "#shared/durations.ts";
import { getExtent, isFiniteNumber, toEpochMs } from "#ui/chart/chart-series.ts";
import type { ChartSeries } from "#ui/chart/time-series-model.ts";

/** In days, or null for the whole history. */
export const KEEPA_HISTORY_RANGES: Record<KeepaHistoryRange, number | null> = {
  "30d": 30,
  "90d": 90,
  "180d": 180,
  "1y": 365,
  all: null,
};

/** The chart emphasizes the first of these series that it contains. */
const KEEPA_PRIMARY_SERIES = ["BUY_BOX_SHIPPING", "SALES", "COUNT_NEW"];

/** Hidden until the user turns them on. */
const KEEPA_CONTEXT_SERIES = [
  "NEW_FBA",
  "NEW_FBM",
  "USED",
  "COLLECTIBLE",
  "REFURBISHED",
  "COUNT_NEW_FBM",
  "COUNT_USED",
];

/** Returns the lines, time span and axes of a chart, or null if there is no time span to draw. */
export function buildHistoryChart(history: KeepaSeriesMap, keys: readonly string[], days: number | null) {
  const drawnSeries = keys
    .filter((key) => history[key]?.points.length)
    .map((key) => ({ key, ...history[key]! }));
  const times = drawnSeries.flatMap(({ points }) => points.map(([time]) => toEpochMs(time)));
  const [earliest, end] = getExtent(times.filter(isFiniteNumber));
  const start = days === null ? earliest : Math.max(earliest, end - days * DAY_MS);
  if (!(end > start)) return null;

  const hasPrice = drawnSeries.some(({ unit }) => unit === "dollars");
  const hasRank = drawnSeries.some(({ unit }) => unit === "rank");
  const series = drawnSeries.map(
    (item): ChartSeries => ({
      ...item,
      label: item.unit === "rank" && drawnSeries.length > 1 ? `${item.label} (lower is better)` : item.label,
      axis: hasPrice && item.unit !== "dollars" ? "right" : "left",
      defaultOn: !KEEPA_CONTEXT_SERIES.includes(item.key),
    }),
  );
  return {
    series,
    start,
    end,
    primary: KEEPA_PRIMARY_SERIES.find((key) => drawnSeries.some((item) => item.key === key)),
    reverseLeft: hasRank && !hasPrice,
    reverseRight: hasRank && hasPrice,
  };
}
