/*
 * Checks how time series become buckets: the choice of width, the values and gaps in each bucket,
 * and the extra rows that extend lines to gaps.
 */
import { expect, test } from "vitest";
import { DAY_MS } from "#shared/durations.ts";
import { bucketStepSeries, extendLinesToGaps, pickBucketMs } from "./chart-series.ts";

// With at most 200 buckets, 30 days need 0.15 days each, so the next listed width is 0.25. For
// 36,500 days, 182.5 exceeds the largest width, 91, and is rounded up to a multiple: 3 × 91 = 273.
test.each([
  [0, 1],
  [-5, 1],
  [30, 0.25],
  [365, 2],
  [3650, 30],
  [36_500, 273],
])("divides %d days into buckets of %d days", (days, width) => {
  expect(pickBucketMs(days * DAY_MS)).toBe(width * DAY_MS);
});

const describeBuckets = (points: [number, number | null][], end: number, bucketMs: number) =>
  bucketStepSeries({ a: points }, { start: 0, end, bucketMs }).map((row) =>
    row.a === null ? `${row.t} gap` : `${row.t} ${row["a~lo"]}<${row.a}<${row["a~hi"]}`,
  );

test("keeps each value until the next point, and measures gaps by their duration", () => {
  const points: [number, number | null][] = [
    [28, 4],
    [-5, 7],
    [10, 9],
    [25, null],
    [45, null],
  ];
  // In the bucket at 20, the value is missing only from 25 to 28. From 40, it's missing for 15 of
  // 20, so that's a gap.
  expect(describeBuckets(points, 60, 20)).toEqual(["0 7<9<9", "20 4<4<9", "40 gap", "60 gap"]);
});

test("doesn't treat a half-empty bucket as a gap, and allows a short last bucket", () => {
  const points: [number, number | null][] = [
    [5, 3],
    [12, null],
    [21, 8],
  ];
  // The first bucket lacks a value for exactly half its length, which is still allowed. The second
  // lacks 8 of 10.
  expect(describeBuckets(points, 23, 10)).toEqual(["0 3<3<3", "10 gap", "20 8<8<8", "23 8<8<8"]);
});

test("parses dates, and ignores invalid ones", () => {
  const series = { a: [["2024-03-02", 5] as const, ["soon", 9] as const, [0, "7"] as const] };
  const start = Date.UTC(2024, 2, 1);
  const rows = bucketStepSeries(series, { start, end: start + 2 * DAY_MS, bucketMs: DAY_MS });
  expect(rows.map((row) => row.a)).toEqual([null, 5, 5]);
  expect(bucketStepSeries(series, { start, end: start })).toEqual([]);
});

test("extends a line up to the gap that follows it", () => {
  const rows = [
    { t: 0, a: 1, b: 5 },
    { t: 10, a: null, b: 6 },
    { t: 20, a: 2, b: 6 },
  ];
  // Only `a` starts a gap at 10, yet the whole row is repeated at 9.
  expect(extendLinesToGaps(rows, ["a", "b"])).toEqual([rows[0], { t: 9, a: 1, b: 5 }, rows[1], rows[2]]);
});
