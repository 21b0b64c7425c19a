/*
 * Checks the time-weighted statistics and the sparkline path against small inputs worked out by
 * hand.
 */
import { expect, test } from "vitest";
import { seriesStats, stepSparklinePath } from "./history-stats.ts";

const createPoint = (day: number, v: number | string | null) => ({
  t: new Date(Date.UTC(2026, 0, day)).toISOString(),
  v,
});

test.each([
  [
    "weights each price by how long it lasted",
    [createPoint(10, 20), createPoint(1, "10")],
    { average: 11, latest: 20 },
  ],
  [
    "ignores gaps",
    [createPoint(1, 10), createPoint(2, null), createPoint(10, 20)],
    { average: 15, low: 10, high: 20 },
  ],
  ["uses a single point as the average", [createPoint(11, 7)], { average: 7 }],
])("%s", (_, buy_box_price, stats) => {
  // The `bsr` point on day 11 sets the end of the range. In the first case 10 therefore lasts 9
  // days and 20 lasts 1, so the average is (90 + 20) / 10 = 11.
  expect(
    seriesStats({ series: { buy_box_price, bsr: [createPoint(11, 5)] } }, "buy_box_price"),
  ).toMatchObject(stats);
});

test.each([
  [[5], null],
  [[5, 5], "M1.0,14.0H119.0V14.0"],
  [[1, 3, 2], "M1.0,27.0H60.0V1.0H119.0V14.0"],
])("draws %j as steps", (values, path) => {
  expect(stepSparklinePath(values, 120, 28)).toBe(path);
});
