/** Statistics for a product's history. Each value lasts until the next point, and null starts a gap. */

import type { ProductHistory } from "#core/api/records/research.ts";
import { roundMeanToCents, sumBy } from "#shared/arithmetic.ts";
import { DAY_MS } from "#shared/durations.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { getExtent } from "#ui/chart/chart-series.ts";

export type SeriesKey = keyof ProductHistory["series"];
type Series = Pick<ProductHistory, "series">;

export const getPoints = ({ series }: Series, key: SeriesKey): [time: number, value: number | null][] =>
  (series[key] ?? [])
    .map(({ t, v }): [number, number | null] => [Date.parse(t), toNumberOrNull(v)])
    .filter(([time]) => !Number.isNaN(time))
    .sort(([a], [b]) => a - b);

/**
 * Returns the time range of the last `days` days. It ends at the latest point instead of the current time. Returns null
 * if there are no points.
 */
export function getTimeRange({ series }: Series, days = 0): { start: number; end: number } | null {
  const times = Object.values(series).flatMap((points) => (points ?? []).map(({ t }) => Date.parse(t)));
  const [, end] = getExtent(times.filter(Number.isFinite));
  return Number.isFinite(end) ? { start: end - days * DAY_MS, end } : null;
}

export interface SeriesStats {
  /** In chronological order, without gaps. */
  values: number[];
  latest: number;
  low: number;
  high: number;
  /** Weighted by how long each value lasted. */
  average: number;
}

/** Returns null if the series has no values. */
export function seriesStats(history: Series, key: SeriesKey): SeriesStats | null {
  const points = getPoints(history, key);
  const end = getTimeRange(history)?.end ?? 0;
  const valueDurations = points.flatMap(([time, value], i) => {
    const [nextTime = end] = points[i + 1] ?? [];
    return value === null ? [] : { value, ms: nextTime - time };
  });
  const values = valueDurations.map(({ value }) => value);
  const latest = values.at(-1);
  if (latest === undefined) return null;

  const [low, high] = getExtent(values);
  const total = sumBy(valueDurations, ({ ms }) => ms);
  const average = total > 0 ? sumBy(valueDurations, ({ value, ms }) => value * (ms / total)) : latest;
  return { values, latest, low, high, average: roundMeanToCents(average) };
}

export const formatPriceRange = ({ low, high }: SeriesStats) =>
  `${formatCurrency(low)}–${formatCurrency(high)}`;

export const historyCaption = (buyBox: SeriesStats | null, days: number) =>
  buyBox
    ? `Buy box price over ${days} days ranged from ${formatCurrency(buyBox.low)} to ${formatCurrency(buyBox.high)}; latest ${formatCurrency(buyBox.latest)}.`
    : "No price history available.";

/** Returns the SVG path of a step chart, with a margin of 1. */
export function stepSparklinePath(values: readonly number[], width: number, height: number): string | null {
  if (values.length < 2) return null;
  const [low, high] = getExtent(values);
  const steps = values.map((value, i) => {
    const xShare = i / (values.length - 1);
    const yShare = high === low ? 0.5 : (value - low) / (high - low);
    const x = (xShare * (width - 2) + 1).toFixed(1);
    const y = (height - 1 - yShare * (height - 2)).toFixed(1);
    return i === 0 ? `M${x},${y}` : `H${x}V${y}`;
  });
  return steps.join("");
}
