/*
 * Checks the texts and figures that the calculator derives from a profit result: the verdict, the
 * target rows, the limit on the Max cost, the hint for an unknown break-even and the price
 * waterfall. Each case starts from a small profitable result and overrides only the figures it is
 * about.
 */
import { expect, test } from "vitest";
import type { ProfitResult, TargetCheck } from "#core/api/records/profit.ts";
import {
  breakEvenUnknownText,
  calcTargetRows,
  calcVerdict,
  maxCostDisplay,
  priceWaterfall,
} from "./answer.ts";

/**
 * A `met` of null is a target that can't be judged. The default of 30 is where the "30%" in the
 * target row texts comes from.
 */
const check = (target: string, met: boolean | null, required = "30"): TargetCheck => ({
  target,
  met,
  required,
  actual: null,
});
/**
 * The cast hides absent fields from the type checker. If a tested function starts to read another
 * field, it gets undefined until that field is added here.
 */
const result = (figures: Partial<ProfitResult>) =>
  ({
    net_profit: "5",
    roi_pct: "40",
    margin_pct: "20",
    target_checks: [],
    missing_inputs: [],
    lines: [],
    ...figures,
  }) as unknown as ProfitResult;

// The sign of the net profit decides first: "0.00" is a break-even even though a target is missed.
// Targets only matter for a profit, and an unknown one isn't a miss, so one met and one unknown
// target still give "meets your targets".
test.each<[string | null, TargetCheck[], string]>([
  [null, [], "Unknown until the missing inputs are filled in"],
  ["-0.01", [], "Loses money at this price and cost"],
  ["0.00", [check("min_margin_pct", false)], "Breaks even: no profit at this price and cost"],
  [
    "5",
    [check("min_profit", false), check("min_roi_pct", false)],
    "Profitable, but misses 2 of your targets",
  ],
  ["5", [check("min_profit", true), check("min_roi_pct", null)], "Profitable and meets your targets"],
  ["5", [], "Profitable"],
])("judges a net profit of %s with the targets %j", (net_profit, target_checks, text) => {
  expect(calcVerdict(result({ net_profit, target_checks })).text).toBe(text);
});

test("shows a figure below its target in a neutral color, or in red if it's negative", () => {
  // Index 2 is the ROI row, so this depends on the order of the rows.
  const roi = (roi_pct: string, met: boolean | null) =>
    calcTargetRows(result({ roi_pct, target_checks: [check("min_roi_pct", met)] }))[2];
  expect(roi("12", false)).toMatchObject({ value: "12.0%", text: "Below ≥ 30%", tone: undefined });
  // Both 12 and -12 miss the target. Only the negative sign makes the difference in tone.
  expect(roi("-12", false).tone).toBe("down");
  expect(roi("40", true)).toMatchObject({ text: "Meets ≥ 30%", tone: "up" });
  expect(roi("0", null)).toMatchObject({ text: "Target ≥ 30%: unknown", tone: undefined });
});

test("says what limits the Max cost", () => {
  // The result has no target checks here, so the 30% in the text can only come from the targets in
  // the second argument.
  const shown = (max_cost_binding_constraint: ProfitResult["max_cost_binding_constraint"]) =>
    maxCostDisplay(result({ max_cost: "9", max_cost_binding_constraint }), { min_roi_pct: "30" }).binding;
  expect(shown("min_roi_pct")).toBe("Max cost limited by: minimum ROI 30%.");
  expect(shown("break_even")).toBe("Max cost break-even: no minimum profit set.");
});

test("says what is missing for a break-even figure", () => {
  const needs = (side: "sale" | "cost", ...missing_inputs: string[]) =>
    breakEvenUnknownText(result({ missing_inputs }), side);
  // Missing fees take priority over a missing cost price, even when the cost is listed first.
  expect(needs("sale", "acquisition_cost", "referral_fee")).toBe("Needs Amazon's fees");
  expect(needs("sale", "acquisition_cost")).toBe("Enter a cost price to see it");
  expect(needs("cost", "sale_price")).toBe("Needs a sale price");
});

test("splits the price into costs and profit", () => {
  const rows = (figures: Partial<ProfitResult>) =>
    priceWaterfall(result(figures)).map(({ key, amount, share, note }) => [key, amount, share, note]);
  // Only the fees are known: 5 of 20 is a share of 0.25, and the amount is negative because it is
  // deducted. The unknown cost must leave the total and the profit null instead of counting as
  // zero.
  const figures = {
    revenue: "20",
    amazon_fees_total: "5",
    lines: [{ key: "referral_fee", label: "Referral fee", group: "amazon_fee" as const, amount: "5" }],
    landed_cost: null,
    other_costs_total: null,
    total_costs: null,
    net_profit: null,
    missing_inputs: ["acquisition_cost"],
  };
  expect(rows(figures)).toEqual([
    ["revenue", 20, 1, undefined],
    ["amazon_fee", -5, 0.25, undefined],
    ["referral_fee", -5, 0.25, undefined],
    ["landed_cost", null, null, undefined],
    ["missing_cost", null, null, "Enter it to include it"],
    ["other", null, null, undefined],
    ["total_costs", null, null, undefined],
    ["net_profit", null, null, undefined],
  ]);
  // Nothing can be a share of a zero price, so the seven rows after the revenue get null.
  expect(rows({ ...figures, revenue: "0" }).map(([, , share]) => share)).toEqual([1, ...Array(7).fill(null)]);
  // Missing fees must not show as "None".
  const open = rows({ ...figures, lines: [], amazon_fees_total: null, missing_inputs: ["referral_fee"] });
  expect(open[1]).toEqual(["amazon_fee", null, null, undefined]);
});
