import { clamp } from "#shared/arithmetic.ts";
import {
  type BucketRow,
  bucketStepSeries,
  extendLinesToGaps,
  getExtent,
  isFiniteNumber,
  pickBucketMs,
  type SeriesPoint,
  toEpochMs,
} from "./chart-series.ts";
import type { SeriesUnit } from "./series-format.ts";
import { robustDomain, type ValueDomain } from "./value-axis.ts";

export interface ChartSeries {
  key: string;
  label: string;
  points: readonly SeriesPoint[];
  unit?: SeriesUnit;
  axis?: "left" | "right";
  /** Whether the series is visible at first. By default, the first three are. */
  defaultOn?: boolean;
  /** Highlights the series with this color, and draws it above the others. */
  color?: string;
}

interface ChartData {
  start: number;
  end: number;
  buckets: BucketRow[];
  /** The points of the lines. These are the buckets, with extra rows before gaps and at the end. */
  rows: BucketRow[];
  bucketMs: number;
  /** Returns the start of the bucket that contains a time. */
  getBucketStart: (time: number) => number;
}

/** Divides the series into about 200 buckets that start at round times. Returns null if they don't cover any time. */
export function createChartData(
  series: readonly ChartSeries[],
  from?: number | string,
  until?: number | string,
): ChartData | null {
  const times = series
    .flatMap(({ points }) => points.map(([time]) => toEpochMs(time)))
    .filter(isFiniteNumber);
  const [earliest, latest] = getExtent(times);
  const start = toEpochMs(from ?? earliest);
  const end = toEpochMs(until ?? latest);
  if (!(end > start)) return null;

  const bucketMs = pickBucketMs(end - start);
  const firstBucketStart = Math.floor(start / bucketMs) * bucketMs;
  const lastBucketStart = Math.ceil(end / bucketMs - 1) * bucketMs;
  const pointsByKey = Object.fromEntries(series.map((item) => [item.key, item.points]));
  const buckets = bucketStepSeries(pointsByKey, { start: firstBucketStart, end, bucketMs });
  const lastRow = addValuesAtEnd(buckets.pop()!, pointsByKey);
  return {
    start,
    end,
    buckets,
    rows: extendLinesToGaps([...buckets, lastRow], Object.keys(pointsByKey)),
    bucketMs,
    getBucketStart: (time) => Math.min(lastBucketStart, Math.floor(time / bucketMs) * bucketMs),
  };
}

/** A change exactly at the end isn't in any bucket. Adds it to the last row, because it's the newest value. */
function addValuesAtEnd(lastRow: BucketRow, pointsByKey: Record<string, readonly SeriesPoint[]>): BucketRow {
  // A bucket of one millisecond contains the values at exactly this time.
  const [newestRow] = bucketStepSeries(pointsByKey, { start: lastRow.t, end: lastRow.t + 1, bucketMs: 1 });
  const knownValues = Object.entries(newestRow!).filter(([, value]) => value !== null);
  return { ...lastRow, ...Object.fromEntries(knownValues) };
}

interface ValueAxis {
  side: "left" | "right";
  unit: SeriesUnit;
  /** Null if no visible series has a value. */
  domain: ValueDomain | null;
}

/** Returns the axes that the series need. Only visible series affect their ranges. */
export function createValueAxes(
  series: readonly ChartSeries[],
  isShown: (series: ChartSeries) => boolean,
  rows: readonly BucketRow[],
): ValueAxis[] {
  const seriesBySide = Map.groupBy(series, ({ axis = "left" }) => axis);
  const sides = (["left", "right"] as const).filter((side) => seriesBySide.has(side));
  return sides.map((side) => {
    const axisSeries = seriesBySide.get(side)!;
    const shownSeries = axisSeries.filter(isShown);
    const unit = (shownSeries[0] ?? axisSeries[0]!).unit ?? "number";
    const values = shownSeries.flatMap(({ key }) => rows.map((row) => row[key])).filter(isFiniteNumber);
    const [low, high] = getExtent(values);
    const includeZero = unit === "count" && low < 0.4 * high;
    const domain = robustDomain(values, { includeZero, ceiling: unit === "percent" ? 100 : undefined });
    return { side, unit, domain: unit === "count" && domain ? toWholeSteps(domain) : domain };
  });
}

/** Uses whole numbers for counts. Otherwise, the axis of a nearly constant count could go from 1.99 to 2.02. */
function toWholeSteps(domain: ValueDomain): ValueDomain {
  if (domain.ticks.every(Number.isInteger)) return domain;
  const [first = 0, second = 1] = domain.ticks;
  const step = Math.max(1, Math.floor(second - first));
  const min = Math.floor(domain.min / step) * step;
  const max = Math.ceil(domain.max / step) * step;
  return {
    ...domain,
    min,
    max,
    ticks: Array.from({ length: (max - min) / step + 1 }, (_, n) => min + n * step),
  };
}

/** Values in a bucket that the step line doesn't show, because they were too brief or are outside the axis range. */
export interface Extreme {
  t: number;
  low: number;
  high: number;
  isAbove: boolean;
  isBelow: boolean;
}

export function findExtremes(
  buckets: readonly BucketRow[],
  key: string,
  domain: Pick<ValueDomain, "min" | "max"> | null,
): Extreme[] {
  const { min, max } = domain ?? { min: -Infinity, max: Infinity };
  const clampToPlot = (value: number) => clamp(value, min, max);
  const extremes: Extreme[] = [];
  buckets.forEach((bucket, index) => {
    const value = bucket[key] ?? null;
    if (value === null) return;
    const low = bucket[`${key}~lo`]!;
    const high = bucket[`${key}~hi`]!;
    // Ignore the range between the previous value and this one, because the line itself covers it.
    const previous = buckets[index - 1]?.[key] ?? value;
    const goesLower = low < Math.min(previous, value);
    const goesHigher = high > Math.max(previous, value);
    const isAbove = value > max || (goesHigher && high > max);
    const isBelow = value < min || (goesLower && low < min);
    if (goesLower || goesHigher || isAbove || isBelow)
      extremes.push({ t: bucket.t, low: clampToPlot(low), high: clampToPlot(high), isAbove, isBelow });
  });
  return extremes;
}
