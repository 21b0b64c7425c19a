/*
 * Pins down the rules that the profit analytics apply to raw figures before they are drawn:
 * formatting, period conversion, sorting, comparison, statement lines, trend gaps and chart
 * scales. The tests call the functions directly with small literal inputs and render nothing.
 * Amounts appear both as strings and as numbers, since the records can hold either. Several
 * fixtures are partial objects cast to the full type, so a function that starts to read another
 * field may need more fixture data.
 */
import { expect, test } from "vitest";
import type { ProfitBreakdownRow, ProfitFigures, ProfitTrend } from "#core/api/records/business-analytics.ts";
import { createAlignedScales } from "../parts/money-axis.tsx";
import { allowedProductImageUrl, sortBreakdownRows } from "./breakdown/breakdown-rows.ts";
import { bestCompareIndex, bestCompareKey } from "./breakdown/comparison.ts";
import { calculateSparkline } from "./overview/sparkline.tsx";
import { buildStatementLines } from "./overview/statement-lines.ts";
import { reportPeriodOf } from "./profit-exports.ts";
import { formatKpiDelta } from "./profit-format.ts";
import { trendChartPoints } from "./trend/trend-points.ts";

// A change that rounds to zero gets ±, so -0.04 points doesn't read as a negative zero. An unknown
// change stays null.
test.each([
  ["money", "0", "±$0.00"],
  ["money", -12.5, "−$12.50"],
  ["pct", -1.24, "−1.2 pts"],
  ["pct", -0.04, "±0.0 pts"],
  ["count", 1200, "+1,200"],
  ["count", null, null],
] as const)("formats a change of %s by %s as %s", (unit, delta_abs, text) => {
  expect(formatKpiDelta({ unit, delta_abs })).toBe(text);
});

// "mtd" needs resolved dates and is then sent as a custom period. "30d" drops its stray start
// date, and a custom range that starts after it ends gives null.
test.each([
  [{ preset: "mtd" }, undefined, null],
  [
    { preset: "mtd" },
    { start: "2025-05-01", end: "2025-05-15" },
    { period: "custom", start: "2025-05-01", end: "2025-05-15" },
  ],
  [{ preset: "30d", start: "2025-05-01" }, undefined, { period: "30d", start: null, end: null }],
  [{ preset: "custom", start: "2025-05-02", end: "2025-05-01" }, undefined, null],
] as const)("converts %o to a report period", (range, resolved, expected) => {
  expect(reportPeriodOf(range, resolved)).toEqual(expected);
});

// U has the highest profit, 50, yet comes last in both orders because it is unattributed. B has no
// profit and follows the known values 10 and -5.
test.each([
  ["desc", "ACBU"],
  ["asc", "CABU"],
] as const)("sorts rows %s, with unknown and unattributed ones last", (order, expected) => {
  const rows = [
    { key: "U", kind: "unattributed", net_profit: "50" },
    { key: "A", kind: "item", net_profit: "10" },
    { key: "B", kind: "item", net_profit: null },
    { key: "C", kind: "item", net_profit: -5 },
  ] as ProfitBreakdownRow[];
  expect(
    sortBreakdownRows(rows, { key: "net_profit", order })
      .map(({ key }) => key)
      .join(""),
  ).toBe(expected);
});

// The last two columns are the results of bestCompareKey and bestCompareIndex. On a tie the former
// takes the first position and the latter gives null. A single known value has nothing to beat, so
// both give null.
test.each([
  [[100, 100, 5], false, 0, null],
  [[null, 3, null], false, null, null],
  [[4, null, 0], true, 2, 2],
])("finds the best of %o, with and without ties", (values, lowerIsBetter, ...best) => {
  expect([bestCompareKey(values, lowerIsBetter), bestCompareIndex(values, lowerIsBetter)]).toEqual(best);
});

// The third address starts with an allowed host name but belongs to another domain, so a prefix
// check would wrongly accept it.
test.each([
  ["https://m.media-amazon.com/a.jpg", true],
  ["http://m.media-amazon.com/a.jpg", false],
  ["https://m.media-amazon.com.example.org/a.jpg", false],
  ["a.jpg", false],
])("only allows images from Amazon: %s", (address, isAllowed) => {
  expect(allowedProductImageUrl(address)).toBe(isAllowed ? address : null);
});

test("the statement adds up cents, and only hides an optional line if neither period has it", () => {
  const createFigures = (more: object) =>
    ({
      revenue: "1000.00",
      cogs: 300,
      fees: { closing: -1.1, other: -2.2, unclassified: 0 },
      ...more,
    }) as ProfitFigures;
  const lines = buildStatementLines(
    createFigures({ promotions: 0, other: 0.004, cogs_complete: false, missing_cost_units: 1 }),
    createFigures({ promotions: "-12.00", fees: { closing: -1 } }),
  );
  const byId = Object.fromEntries(lines.map((line) => [line.id, line]));
  // The fees -1.1 and -2.2 add up to -3.30 without a floating-point remainder. Promotions are zero
  // now but were -12.00 before, so the line stays with a change of 12.00. Costs of 300 are 30
  // percent of the revenue of 1000.
  expect(byId).toMatchObject({
    promotions: { value: "0.00", change: "12.00" },
    fees_other: { value: "-3.30", change: null },
    ad_spend: { value: null, share: null },
    cogs: { value: "-300.00", share: 30, partial: true, note: expect.stringMatching(/^1 sold unit has/) },
  });
  // 0.004 rounds to zero cents and the comparison period has no such amount, so the line is left
  // out.
  expect(byId.other).toBeUndefined();
  const uncounted = buildStatementLines(
    createFigures({ cogs_complete: false, missing_cost_units: null }),
    null,
  );
  expect(uncounted.find(({ id }) => id === "cogs")?.note).toMatch(/^Some sold units have no buy cost/);
});

test("buckets after the last posted day are gaps, and the bucket that contains it is partial", () => {
  const createPoint = (day: string, end = day) => ({
    bucket_start: day,
    bucket_end: end,
    revenue: "5",
    net_profit: null,
    net_profit_partial: "12.50",
  });
  // The first bucket spans a week that includes the last posted day; the other two cover one day
  // each.
  const points = [
    createPoint("2025-02-24", "2025-03-02"),
    createPoint("2025-03-01"),
    createPoint("2025-03-02"),
  ];
  // 03:00 UTC on 2 March is still 19:00 on 1 March in Los Angeles, so 1 March is the last posted
  // day.
  const provenance = { transactions_through: "2025-03-02T03:00:00Z", timezone: "America/Los_Angeles" };
  expect(trendChartPoints({ points, provenance } as ProfitTrend)).toMatchObject([
    { notPosted: false, partial: true, revenue: 5 },
    { notPosted: false, revenue: 5, profit: null, profitAll: 12.5 },
    { notPosted: true, revenue: null, profitAll: null },
  ]);
  // With an unknown time zone, the bucket for 2 March is no longer marked as a gap.
  const unknownZone = { points, provenance: { ...provenance, timezone: "Nowhere" } };
  expect(trendChartPoints(unknownZone as ProfitTrend)[2]?.notPosted).toBe(false);
});

test.each<[string, (number | null)[][]]>([
  [
    "only profits",
    [
      [120, 30],
      [20, 25],
    ],
  ],
  [
    "a loss in the amounts",
    [
      [120, -30],
      [20, 25],
    ],
  ],
  ["only a loss", [[-500], [null]]],
])("both axes have zero at the same height: %s", (_, series) => {
  const scales = createAlignedScales(series);
  // The ratio of the space below zero to the space above it. Equal ratios put zero at the same
  // height on both axes.
  const zeros = scales.map(({ domain: [low, top] }) => -low! / top!);
  expect(zeros[1]).toBeCloseTo(zeros[0]!);
  for (const [i, { domain, ticks }] of scales.entries()) {
    // Number turns null into 0, so a missing point can't affect these limits.
    expect(domain[0]).toBeLessThanOrEqual(Math.min(0, ...series[i]!.map(Number)));
    expect(domain[1]).toBeGreaterThanOrEqual(Math.max(...series[i]!.map(Number)));
    expect(ticks).toContain(0);
  }
});

test("negative margins take up at most a third of the chart, and a single bad day is cut off", () => {
  const createScalesWithMargins = (...margins: number[]) => createAlignedScales([[120, 30], margins]);
  // 62.5 of 187.5 and 12.5 of 37.5 are both one third. The margin of -335 lies outside its axis
  // and is cut off.
  expect(createScalesWithMargins(20, 25, -335)).toMatchObject([
    { domain: [-62.5, 125] },
    { domain: [-12.5, 25] },
  ]);
  // Here all margins are negative, so none is an outlier and the axis has to reach the lowest one.
  expect(createScalesWithMargins(-40, -45, -41)[1]!.domain[0]).toBeLessThanOrEqual(-45);
});

test("a sparkline breaks at gaps, and only marks zero if it crosses it", () => {
  // Four values are spread over a width of 120, 40 apart. The null at 40 splits the line into two
  // runs, and the lowest value gets the largest y.
  expect(calculateSparkline([5, null, 7, 9], false)).toMatchObject({
    runs: [[{ x: "0.0", y: "30.0" }], [{ x: "80.0" }, { x: "120.0", y: "2.0" }]],
    zero: null,
  });
  // Zero is halfway between -20 and 20, and 16 is halfway between the y limits 2 and 30.
  expect(calculateSparkline([-20, 20], true).zero).toBe("16.0");
});
