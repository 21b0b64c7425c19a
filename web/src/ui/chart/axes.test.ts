/*
 * Checks the calculations behind the chart's axes and event marks: round ticks, ranges that leave
 * out extreme values, labels for times and buckets, and the grouping of marks. Each test passes
 * plain numbers or dates to the functions and compares their results, without rendering a chart.
 */
import { expect, test } from "vitest";
import { DAY_MS } from "#shared/durations.ts";
import { groupByPixelDistance, mergeIntervals } from "./event-marks.ts";
import { bucketLabel, timeAxisTicks } from "./time-axis.ts";
import { clipMarkers, niceTicks, robustDomain } from "./value-axis.ts";

// Equal bounds still give ticks on both sides of the value. Reversed bounds work too: 13 and -7
// give -10 to 15. A bound that isn't a number gives none.
test.each([
  [0, 100, [0, 25, 50, 75, 100]],
  [5, 5, [4.6, 4.8, 5, 5.2, 5.4]],
  [0, 0, [-1, -0.5, 0, 0.5, 1]],
  [13, -7, [-10, -5, 0, 5, 10, 15]],
  [0, Number.NaN, []],
])("finds round ticks between %d and %d", (low, high, ticks) => {
  expect(niceTicks(low, high)).toEqual(ticks);
});

const oneToHundred = Array.from({ length: 100 }, (_, i) => i + 1);

// The spike of 1000 lies far above the last tick, 150, so it's reported as clipped. The string "7"
// doesn't count as a number.
test.each<[string, unknown[], object | null]>([
  ["one value", [5], { ticks: [4.96, 4.98, 5, 5.02, 5.04], clippedHigh: false, clippedLow: false }],
  ["a spike", [...oneToHundred, 1000], { ticks: [0, 50, 100, 150], clippedHigh: true, clippedLow: false }],
  ["zeros", [0, 0, 0], { min: 0, max: 0.06, ticks: [0, 0.02, 0.04, 0.06] }],
  ["no numbers", [null, "7", Number.NaN], null],
])("finds the range of %s", (_, values, expected) => {
  const domain = robustDomain(values);
  if (expected) expect(domain).toMatchObject(expected);
  else expect(domain).toBeNull();
});

test("ends the axis at the ceiling, unless the data goes beyond it", () => {
  expect(robustDomain([99, 100], { ceiling: 100 })?.max).toBe(100);
  expect(robustDomain([99, 140], { ceiling: 100 })?.max).toBeGreaterThan(140);
});

test("marks values beyond the range", () => {
  const rows = [12, 5, -1, null].map((a, t) => ({ t, a }));
  const marked = clipMarkers(rows, ["a"], { min: 0, max: 10 });
  // With a range from 0 to 10, 12 gets a marker at the upper edge and -1 one at the lower edge. 5
  // and null get none.
  expect(marked.map((row) => [row["a^"], row.a_])).toEqual([
    [10, null],
    [null, null],
    [null, 0],
    [null, null],
  ]);
});

// Ticks get sparser as the range grows, from every second day to every second year. The last range
// contains no midnight, so it has no ticks.
test.each([
  ["2024-03-05", "2024-03-18", "Mar 5, Mar 7, Mar 9, Mar 11, Mar 13, Mar 15, Mar 17"],
  ["2024-03-05", "2024-04-20", "Mar 11, Mar 18, Mar 25, Apr 1, Apr 8, Apr 15"],
  ["2024-03-05", "2025-03-01", "May, Jul, Sep, Nov, Jan '25, Mar"],
  ["2021-03-05", "2025-03-01", "Jan '22, Jan '23, Jan '24, Jan '25"],
  ["2015-03-05", "2025-03-01", "2016, 2018, 2020, 2022, 2024"],
  ["2024-03-05T01:00Z", "2024-03-05T20:00Z", ""],
])("places ticks from %s to %s", (start, end, labels) => {
  const { ticks, format } = timeAxisTicks(Date.parse(start), Date.parse(end));
  expect(ticks.map(format).join(", ")).toBe(labels);
});

// The last day is included: 7 days from Mar 4 end on Mar 10. A 30-day bucket is named after the
// month in which it starts.
test.each([
  ["2024-03-05", 1, "Mar 5, 2024"],
  ["2024-03-04", 7, "Mar 4–10, 2024"],
  ["2024-02-26", 7, "Feb 26–Mar 3, 2024"],
  ["2024-02-26", 30, "Feb 2024"],
  ["2024-03-05", 1 / 24, "Mar 5, 2024, 12 AM UTC"],
  ["2024-03-05T12:00Z", 1 / 24, "Mar 5, 2024, 12 PM UTC"],
])("names the bucket that starts at %s and lasts %d days", (start, days, label) => {
  expect(bucketLabel(Date.parse(start), days * DAY_MS)).toBe(label);
});

test("groups marks by their distance from the first one, and merges intervals that touch", () => {
  const identity = (value: number) => value;
  // 20 is as close to 10 as 30 is to 20, but it starts a new group because it's 20 away from 0,
  // the first in its group.
  expect(groupByPixelDistance([30, 0, 20, 10], identity, identity)).toEqual([
    [0, 10],
    [20, 30],
  ]);
  // [1, 2] and [2, 4] touch at 2. The reversed [5, 3] and the empty [6, 6] are dropped.
  expect(
    mergeIntervals([
      [5, 3],
      [2, 4],
      [1, 2],
      [6, 6],
    ]),
  ).toEqual([[1, 4]]);
});
