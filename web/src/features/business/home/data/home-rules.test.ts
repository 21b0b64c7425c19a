/*
 * Checks the calculation rules behind the home dashboard with small, hand-computed figures:
 * changes between periods, day statistics, date labels, the sales split, stock health and the lead
 * pipeline. The functions are called directly with plain objects, so no rendering or requests are
 * involved.
 */
import { expect, test } from "vitest";
import type { Lead } from "#core/api/records/sourcing.ts";
import { dayRangeLabel, dayStatsOf, type HomeDay } from "./days.ts";
import { getPostedDayChanges } from "./figures.ts";
import { summarizePipeline } from "./pipeline.ts";
import { feeLinesOf, salesSplitOf } from "./sales-split.ts";
import { stockHealthOf } from "./stock.ts";

/**
 * Each day has its revenue and its profit. If the profit is unknown, the third number is the profit after subtracting
 * only the known buy costs. Use null for a day that isn't posted.
 */
const createDays = (
  ...dayValues: ([revenue: number, profit: number | null, counted?: number] | null)[]
): HomeDay[] =>
  dayValues.map((day, i) => {
    // The default applies only if the third number is left out, so `[9, null]` has no counted
    // profit either. A null day gets zeros and is told apart only by `isPosted`.
    const [revenue, profit, countedProfit = profit] = day ?? [0, 0];
    return { date: "", label: String(i), isPosted: day !== null, revenue, profit, countedProfit, units: 1 };
  });

// In the second case, the counted profits are 30 + 60 = 90 and 20 + 40 = 60, which is 30 or 50%
// more. Revenue doubles from 200 to 400, so the margin falls from 30% to 22.5%.
test.each([
  [
    "ignores days that aren't posted yet",
    createDays([100, 20], null),
    createDays([100, 20], [100, 20]),
    { net: 0, revenue: 0, marginPoints: 0 },
  ],
  [
    "uses the profit at known costs for a day with a missing buy cost",
    createDays([100, 30], [300, null, 60]),
    createDays([100, 20], [100, null, 40]),
    { net: 50, netAmount: 30, revenue: 100, marginPoints: expect.closeTo(-7.5) },
  ],
  ["treats a smaller loss as an increase", createDays([100, -10]), createDays([100, -20]), { net: 50 }],
  [
    "shows no change without earlier figures",
    createDays([100, 20]),
    createDays(null),
    { net: null, netAmount: null, marginPoints: null },
  ],
])("%s", (_, current, previous, changes) => {
  // The previous net profit only has to be known here. Its amount doesn't enter the calculation.
  expect(getPostedDayChanges(current, previous, { previous: 20 })).toMatchObject(changes);
});

test("shows no change in profit if the previous profit is unknown", () => {
  const [current, previous] = [createDays([100, 30]), createDays([100, 20])];
  expect(getPostedDayChanges(current, previous, { previous: null })).toEqual({
    net: null,
    netAmount: null,
    marginPoints: null,
    revenue: 0,
    units: 0,
  });
});

test("chooses the earlier day in a tie, and doesn't count a day with an unknown profit as profitable", () => {
  // The days with a profit of 5 tie at positions 0 and 2. The day with zeros counts as posted, but
  // not as profitable.
  const stats = dayStatsOf(createDays([9, 5], [9, null], [9, 5], [0, 0], null));
  expect(stats).toMatchObject({
    best: { label: "0" },
    worst: { label: "0" },
    inProfit: 2,
    posted: 4,
    unknown: 1,
  });
});

test.each([
  ["2025-03-05", "2025-03-05", "Mar 5"],
  ["2025-03-05", "2025-03-09", "Mar 5–9"],
  ["2025-12-28", "2026-01-03", "Dec 28–Jan 3"],
])("formats %s to %s as %s", (first, last, label) => expect(dayRangeLabel(first, last)).toBe(label));

// Fees and goods take 55 of the 100. A profit of 30 leaves 15 for other costs. A profit of 50
// exceeds the remaining 45, so 5 must be credits. A loss of 10 means 65 of other costs in total,
// less the 0 already known, minus sales not covered: 100 - 55 + 10 = 55.
test.each([
  [30, "fees cogs other profit", { base: 100, loss: null, credits: 0 }],
  [50, "fees cogs profit", { base: 105, loss: null, credits: 5 }],
  [-10, "fees cogs other", { base: 110, loss: 10, credits: 0 }],
])("splits sales of 100 with a profit of %i", (profit, keys, expected) => {
  const split = salesSplitOf({
    revenue: 100,
    fees: -15,
    cogs: 40,
    refunds: 0,
    ads: null,
    profit,
    isCogsPartial: false,
  });
  expect(split).toMatchObject(expected);
  expect(split?.parts.map(({ key }) => key).join(" ")).toBe(keys);
});

test("sorts fees by amount, and gives unknown ones a name", () => {
  // The sign of the referral fee is dropped before sorting, and the storage fee is left out
  // because it's below half a cent.
  const lines = feeLinesOf({
    referral: "-12.50",
    fba_fulfillment: 30,
    storage: 0.004,
    inbound_defect_fee: 2,
  });
  expect(lines.map(({ label }) => label)).toEqual(["FBA fulfillment", "Referral fees", "Inbound defect fee"]);
});

// With 8 in stock, 2 are out, which leaves 5 - 2 = 3 low ones. The counts 12 and -1 are clamped to
// 10 and 0.
test.each([
  [8, { out: 2, low: 3, healthy: 5 }],
  [12, { out: 0, low: 5, healthy: 5 }],
  [-1, { out: 10, low: 0, healthy: 0 }],
])("splits 10 SKUs by status if 5 are low or out of stock and %i are in stock", (inStock, health) => {
  expect(stockHealthOf({ skus: 10, inStock, low: 5, days: null })).toMatchObject(health);
});

test("lists approved leads first, and shows no total cost if one of them has no cost", () => {
  // Lead "d" is already selling, so its ROI of 900 must not affect the average of 40 and 20. The
  // open count is 40 + 9, from the stage counts rather than from these four leads.
  const leads = [
    { id: "a", status: "approved", profit: null, acquisition_cost: null },
    { id: "b", status: "needs_approval", profit: 50, roi_pct: "40" },
    { id: "c", status: "approved", profit: "5", acquisition_cost: "3.00", roi_pct: 20 },
    { id: "d", status: "selling", profit: 99, roi_pct: 900 },
  ] as Lead[];
  expect(
    summarizePipeline({ items: leads, stage_counts: { approved: 40, discovered: 9, selling: 1 } }),
  ).toMatchObject({
    next: [{ id: "c" }, { id: "a" }, { id: "b" }],
    open: 49,
    ready: 40,
    avgRoi: 30,
    readyCost: null,
  });
});
