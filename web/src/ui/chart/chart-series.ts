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
const MAX_BUCKET_WIDTH = BUCKET_WIDTHS.at(-1)!;

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

/** Returns the lowest and highest values. Unlike `Math.min(...values)`, it also works for very long lists. */
export const getExtent = (values: readonly number[]): [low: number, high: number] => [
  values.reduce((a, b) => Math.min(a, b), Infinity),
  values.reduce((a, b) => Math.max(a, b), -Infinity),
];

export const toEpochMs = (time: number | string): number =>
  typeof time === "number" ? time : Date.parse(time);

/** Returns a bucket width that divides a time span into at most `maxBuckets` buckets. */
export function pickBucketMs(span: number, maxBuckets = 200): number {
  if (!(span > 0)) return DAY_MS;
  const idealWidth = span / Math.max(1, maxBuckets);
  return (
    BUCKET_WIDTHS.find((width) => width >= idealWidth) ??
    Math.ceil(idealWidth / MAX_BUCKET_WIDTH) * MAX_BUCKET_WIDTH
  );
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
    fillBuckets(rows, key, toSortedChanges(points), end, gapShare);
  return [...rows, { ...rows.at(-1)!, t: end }];
}

interface Change {
  time: number;
  value: number | null;
}

const toSortedChanges = (points: readonly SeriesPoint[]): Change[] =>
  points
    .map(([time, value]) => ({
      time: toEpochMs(time),
      value: isFiniteNumber(value) ? value : null,
    }))
    .filter(({ time }) => Number.isFinite(time))
    .sort((a, b) => a.time - b.time);

/** Adds the last, lowest and highest values of a series to each row, or null for a gap. */
function fillBuckets(rows: BucketRow[], key: string, changes: Change[], end: number, gapShare: number) {
  let lastIndex = changes.findLastIndex(({ time }) => time <= rows[0]!.t);
  rows.forEach((row, rowIndex) => {
    const bucketEnd = rows[rowIndex + 1]?.t ?? end;
    const bucketChanges = [{ time: row.t, value: changes[lastIndex]?.value ?? null }];
    while (lastIndex + 1 < changes.length && changes[lastIndex + 1]!.time < bucketEnd) {
      lastIndex++;
      bucketChanges.push(changes[lastIndex]!);
    }

    const values = bucketChanges.map(({ value }) => value).filter((value) => value !== null);
    const missingShare = measureMissingTime(bucketChanges, bucketEnd) / Math.max(1, bucketEnd - row.t);
    const isGap = values.length === 0 || missingShare > gapShare;
    const [low, high] = getExtent(values);
    row[key] = isGap ? null : values.at(-1)!;
    row[`${key}~lo`] = isGap ? null : low;
    row[`${key}~hi`] = isGap ? null : high;
  });
}

/** Returns how long there is no value, in milliseconds. */
function measureMissingTime(changes: Change[], end: number): number {
  let missingMs = 0;
  changes.forEach(({ time, value }, index) => {
    if (value === null) missingMs += (changes[index + 1]?.time ?? end) - time;
  });
  return missingMs;
}

/**
 * Repeats the last values right before each gap. Otherwise, the step line would end at the start of the last bucket
 * before the gap, instead of at its end.
 */
export const extendLinesToGaps = (rows: readonly BucketRow[], keys: readonly string[]): BucketRow[] =>
  rows.flatMap((row, index) => {
    const previous = rows[index - 1];
    const startsGap = previous && keys.some((key) => previous[key] !== null && row[key] === null);
    return startsGap ? [{ ...previous, t: row.t - 1 }, row] : [row];
  });
