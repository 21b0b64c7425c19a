import { DAY_MS, HOUR_MS } from "#shared/durations.ts";

/** The time is a date string or milliseconds since the epoch. A value that isn't a finite number starts a gap. */
export type SeriesPoint = readonly [time: number | string, value: unknown];

/**
 * A time range with the last value of each series, by key. `<key>~lo` and `<key>~hi` are the lowest and highest values
 * in that range.
 */
export interface BucketRow {
  /** The start of the bucket, in milliseconds. */
  t: number;
  [field: string]: number | null;
}

const BUCKET_WIDTHS = [
  ...[0.25, 0.5, 1, 2, 3, 6, 12].map((hours) => hours * HOUR_MS),
  ...[1, 2, 3, 7, 14, 30, 61, 91].map((days) => days * DAY_MS),
];
const WIDEST = BUCKET_WIDTHS.at(-1)!;

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

/** Returns the lowest and highest values. Unlike `Math.min(...values)`, it also works for very long lists. */
export const extentOf = (values: readonly number[]): [low: number, high: number] => [
  values.reduce((a, b) => Math.min(a, b), Infinity),
  values.reduce((a, b) => Math.max(a, b), -Infinity),
];

export const toEpochMs = (time: number | string): number =>
  typeof time === "number" ? time : Date.parse(time);

/** Returns a bucket width that divides a time span into at most `target` buckets. */
export function pickBucketMs(span: number, target = 200): number {
  if (!(span > 0)) return DAY_MS;
  const ideal = span / Math.max(1, target);
  return BUCKET_WIDTHS.find((width) => width >= ideal) ?? Math.ceil(ideal / WIDEST) * WIDEST;
}

interface BucketOptions {
  start: number;
  end: number;
  bucketMs?: number;
  /** A bucket is a gap if more than this fraction of it has no value. */
  gapShare?: number;
}

/**
 * Divides series into buckets. Each value lasts until the next point. An extra row at `end` closes the last
 * bucket.
 */
export function bucketStepSeries(
  series: Readonly<Record<string, readonly SeriesPoint[]>>,
  { start, end, bucketMs = pickBucketMs(end - start), gapShare = 0.5 }: BucketOptions,
): BucketRow[] {
  if (!(end > start)) return [];
  const count = Math.max(1, Math.ceil((end - start) / bucketMs));
  const rows = Array.from({ length: count }, (_, n): BucketRow => ({ t: start + n * bucketMs }));
  for (const [key, points] of Object.entries(series))
    fillBuckets(rows, key, changesOf(points), end, gapShare);
  return [...rows, { ...rows.at(-1)!, t: end }];
}

interface Change {
  time: number;
  value: number | null;
}

const changesOf = (points: readonly SeriesPoint[]): Change[] =>
  points
    .map(([time, value]) => ({
      time: toEpochMs(time),
      value: isFiniteNumber(value) ? value : null,
    }))
    .filter(({ time }) => Number.isFinite(time))
    .sort((a, b) => a.time - b.time);

function fillBuckets(rows: BucketRow[], key: string, changes: Change[], end: number, gapShare: number) {
  let next = 0;
  let held: number | null = null;
  for (; next < changes.length && changes[next]!.time <= rows[0]!.t; next++) held = changes[next]!.value;

  rows.forEach((row, n) => {
    const until = rows[n + 1]?.t ?? end;
    let since = row.t;
    let missing = 0;
    const seen = held === null ? [] : [held];
    for (; next < changes.length && changes[next]!.time < until; next++) {
      const { time, value } = changes[next]!;
      if (held === null) missing += time - since;
      if (value !== null) seen.push(value);
      since = time;
      held = value;
    }
    if (held === null) missing += until - since;

    const isGap = seen.length === 0 || missing / Math.max(1, until - row.t) > gapShare;
    const [low, high] = extentOf(seen);
    row[key] = isGap ? null : seen.at(-1)!;
    row[`${key}~lo`] = isGap ? null : low;
    row[`${key}~hi`] = isGap ? null : high;
  });
}

/**
 * Repeats the last values right before each gap. Otherwise, the step line would end at the start of the last bucket
 * before the gap, instead of at its end.
 */
export const holdUntilGaps = (rows: readonly BucketRow[], keys: readonly string[]): BucketRow[] =>
  rows.flatMap((row, n) => {
    const before = rows[n - 1];
    const breaksOff = before && keys.some((key) => before[key] !== null && row[key] === null);
    return breaksOff ? [{ ...before, t: row.t - 1 }, row] : [row];
  });
