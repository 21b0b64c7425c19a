import { clamp } from "#shared/arithmetic.ts";
import {
  type BucketRow,
  bucketStepSeries,
  extentOf,
  holdUntilGaps,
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

interface TimeWindow {
  start: number;
  end: number;
  buckets: BucketRow[];
  /** The points of the lines. These are the buckets, with extra rows before gaps and at the end. */
  rows: BucketRow[];
  bucketMs: number;
  /** Returns the start of the bucket that contains a time. */
  bucketOf: (time: number) => number;
}

/** Divides the series into about 200 buckets that start at round times. Returns null if they don't cover any time. */
export function timeWindow(
  series: readonly ChartSeries[],
  from?: number | string,
  until?: number | string,
): TimeWindow | null {
  const times = series
    .flatMap(({ points }) => points.map(([time]) => toEpochMs(time)))
    .filter(isFiniteNumber);
  const [earliest, latest] = extentOf(times);
  const start = toEpochMs(from ?? earliest);
  const end = toEpochMs(until ?? latest);
  if (!(end > start)) return null;

  const bucketMs = pickBucketMs(end - start);
  const first = Math.floor(start / bucketMs) * bucketMs;
  const last = Math.ceil(end / bucketMs - 1) * bucketMs;
  const points = Object.fromEntries(series.map((one) => [one.key, one.points]));
  const buckets = bucketStepSeries(points, { start: first, end, bucketMs });
  const closing = buckets.pop()!;
  // A change exactly at the end isn't in any bucket. Add it to the last row, because it's the newest value.
  const [newest] = bucketStepSeries(points, { start: end, end: end + 1, bucketMs: 1 });
  for (const [field, value] of Object.entries(newest!)) closing[field] = value ?? closing[field]!;
  return {
    start,
    end,
    buckets,
    rows: holdUntilGaps([...buckets, closing], Object.keys(points)),
    bucketMs,
    bucketOf: (time) => Math.min(last, Math.floor(time / bucketMs) * bucketMs),
  };
}

interface ValueAxis {
  side: "left" | "right";
  unit: SeriesUnit;
  /** Null if no visible series has a value. */
  domain: ValueDomain | null;
}

/** Returns the axes that the series need. Only visible series affect their ranges. */
export function valueAxes(
  series: readonly ChartSeries[],
  isShown: (series: ChartSeries) => boolean,
  rows: readonly BucketRow[],
): ValueAxis[] {
  return (["left", "right"] as const).flatMap((side) => {
    const members = series.filter(({ axis = "left" }) => axis === side);
    if (!members.length) return [];
    const shown = members.filter(isShown);
    const unit = (shown[0] ?? members[0]!).unit ?? "number";
    const values = shown.flatMap(({ key }) => rows.map((row) => row[key])).filter(isFiniteNumber);
    const [low, high] = extentOf(values);
    const includeZero = unit === "count" && low < 0.4 * high;
    const domain = robustDomain(values, { includeZero, ceiling: unit === "percent" ? 100 : undefined });
    return [{ side, unit, domain: unit === "count" && domain ? inWholeSteps(domain) : domain }];
  });
}

/** Uses whole numbers for counts. Otherwise, the axis of a nearly constant count could go from 1.99 to 2.02. */
function inWholeSteps(domain: ValueDomain): ValueDomain {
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

export function extremesOf(
  buckets: readonly BucketRow[],
  key: string,
  domain: Pick<ValueDomain, "min" | "max"> | null,
): Extreme[] {
  const { min, max } = domain ?? { min: -Infinity, max: Infinity };
  const inPlot = (value: number) => clamp(value, min, max);
  return buckets.flatMap((bucket, n) => {
    const value = bucket[key] ?? null;
    if (value === null) return [];
    const low = bucket[`${key}~lo`]!;
    const high = bucket[`${key}~hi`]!;
    // Ignore the range between the previous value and this one, because the line itself covers it.
    const before = buckets[n - 1]?.[key] ?? value;
    const goesLower = low < Math.min(before, value);
    const goesHigher = high > Math.max(before, value);
    const isAbove = value > max || (goesHigher && high > max);
    const isBelow = value < min || (goesLower && low < min);
    if (!goesLower && !goesHigher && !isAbove && !isBelow) return [];
    return [{ t: bucket.t, low: inPlot(low), high: inPlot(high), isAbove, isBelow }];
  });
}
