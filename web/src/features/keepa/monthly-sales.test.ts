/*
 * Checks which source wins when several sales figures are present, how each one is worded, and
 * when there is nothing to describe. The rows use 0, -1, null and absent fields on purpose, since
 * these mean different things to the code under test.
 */
import { expect, test } from "vitest";
import { describeMonthlySales, describeSalesEstimate } from "./monthly-sales.ts";

// With 3 drops in 30 days and 30 in 90 days, the result is 30 ÷ 3 = 10. A count of -1 is treated
// as missing, but 0 is a real count.
test.each([
  [{ monthly_sold: 1500, rank_drops_30d: 9 }, "1.5K+", "1.5K+ means at least 1.5K."],
  [{ monthly_sold: 0, rank_drops_30d: 5, rank_drops_90d: 30 }, "≈5", "last 30 days (30 in 90 days)."],
  [{ rank_drops_30d: 3, rank_drops_90d: 30 }, "≈10", "(3 in the last 30, too few to go on alone)"],
  [{ rank_drops_30d: 3, rank_drops_90d: -1 }, "≈3", "last 30 days."],
  [{ rank_drops_30d: -1, rank_drops_90d: 2 }, "<1", "last 90 days."],
  [{ rank_drops_30d: 0, rank_drops_90d: 0 }, "≈0", "counted 0 "],
])("describes the sales of %j as %s", (row, value, title) => {
  expect(describeMonthlySales(row)).toMatchObject({ value, title: expect.stringContaining(title) });
});

// A lone figure of 40 becomes half to double, 20–80. A low of 12 with a high of 11 collapses to a
// single value.
test.each([
  [
    { method: "rank_curve", monthly_units: 40 },
    { value: "20–80", isRough: true },
  ],
  [{ method: "rank_curve", low: 12, high: 11 }, { value: "≈12" }],
  [{ method: "rank_curve", low: 99.6, high: 1234 }, { value: "100–1,200" }],
  [
    { method: "orders", monthly_units: 1234.6, low: 900, high: 1500 },
    { value: "1,235", detail: "range 900–1,500", isRough: false },
  ],
])("describes the estimate %j as %j", (estimate, expected) => {
  expect(describeSalesEstimate(estimate)).toMatchObject(expected);
});

test("returns null if there are no figures", () => {
  expect(describeMonthlySales({ monthly_sold: null, rank_drops_30d: -1 })).toBeNull();
  expect(describeSalesEstimate({ method: "rank_curve", low: 3 })).toBeNull();
});
