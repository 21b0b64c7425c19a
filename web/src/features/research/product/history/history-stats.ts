/** What the series of a product's history come to. Each value holds until the next point; null starts a gap. */

import type { ProductHistory } from "#core/api/records/research.ts";
import { meanToCents, sumOf } from "#shared/arithmetic.ts";
import { DAY_MS } from "#shared/durations.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { extentOf } from "#ui/chart/chart-series.ts";

export type SeriesKey = keyof ProductHistory["series"];
type Series = Pick<ProductHistory, "series">;

export const pointsOf = ({ series }: Series, key: SeriesKey): [time: number, value: number | null][] =>
  (series[key] ?? [])
    .map(({ t, v }): [number, number | null] => [Date.parse(t), toNumberOrNull(v)])
    .filter(([time]) => !Number.isNaN(time))
    .sort(([a], [b]) => a - b);

/** The window follows the data, not the clock. Nothing without any point. */
export function historyWindow({ series }: Series, days = 0): { start: number; end: number } | null {
  const times = Object.values(series).flatMap((points) => (points ?? []).map(({ t }) => Date.parse(t)));
  const [, end] = extentOf(times.filter(Number.isFinite));
  return Number.isFinite(end) ? { start: end - days * DAY_MS, end } : null;
}

export interface SeriesStats {
  /** In the order of time, without the gaps. */
  values: number[];
  latest: number;
  low: number;
  high: number;
  /** Each value counts for as long as it held. */
  average: number;
}

/** Nothing for a series without a value. */
export function seriesStats(history: Series, key: SeriesKey): SeriesStats | null {
  const points = pointsOf(history, key);
  const end = historyWindow(history)?.end ?? 0;
  const held = points.flatMap(([time, value], i) =>
    value === null ? [] : { value, ms: (points[i + 1]?.[0] ?? end) - time },
  );
  const values = held.map(({ value }) => value);
  const latest = values.at(-1);
  if (latest === undefined) return null;

  const [low, high] = extentOf(values);
  const total = sumOf(held, ({ ms }) => ms);
  const average = total > 0 ? sumOf(held, ({ value, ms }) => value * (ms / total)) : latest;
  return { values, latest, low, high, average: meanToCents(average) };
}

export const priceRange = ({ low, high }: SeriesStats) => `${formatCurrency(low)}–${formatCurrency(high)}`;

export const historyCaption = (buyBox: SeriesStats | null, days: number) =>
  buyBox
    ? `Buy box price over ${days} days ranged from ${formatCurrency(buyBox.low)} to ${formatCurrency(buyBox.high)}; latest ${formatCurrency(buyBox.latest)}.`
    : "No price history available.";

/** A line on which each value holds until the next, within a margin of 1. */
export function stepSparklinePath(values: readonly number[], width: number, height: number): string | null {
  if (values.length < 2) return null;
  const [low, high] = extentOf(values);
  const steps = values.map((value, i) => {
    const x = ((i / (values.length - 1)) * (width - 2) + 1).toFixed(1);
    const y = (
      high === low ? height / 2 : height - 1 - ((value - low) / (high - low)) * (height - 2)
    ).toFixed(1);
    return i === 0 ? `M${x},${y}` : `H${x}V${y}`;
  });
  return steps.join("");
}
