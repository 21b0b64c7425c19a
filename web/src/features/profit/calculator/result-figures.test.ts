/*
 * Checks how a profit result is turned into what the user reads: the verdict, the rows for
 * targets, the limit of the Max cost, the hints about missing inputs and the breakdown of the
 * price. The results are built by `createResult`, which starts from a profitable result without
 * targets and replaces the given figures.
 */
import { expect, test } from "vitest";
import type { ProfitResult, TargetCheck } from "#core/api/records/profit.ts";
import {
  breakEvenUnknownText,
  calcTargetRows,
  calcVerdict,
  maxCostDisplay,
  priceWaterfall,
} from "./result-figures.ts";

/**
 * The default of "30" is what shows up as "≥ 30%" in the rows below. A `met` of null stands for a
 * target that couldn't be judged.
 */
const createCheck = (target: string, met: boolean | null, required = "30"): TargetCheck => ({
  target,
  met,
  required,
  actual: null,
});
/**
 * The cast goes through `unknown` because the object has only some of the fields. A function that
 * reads another one gets undefined, so the test has to pass it in.
 */
const createResult = (figures: Partial<ProfitResult>) =>
  ({
    net_profit: "5",
    roi_pct: "40",
    margin_pct: "20",
    target_checks: [],
    missing_inputs: [],
    lines: [],
    ...figures,
  }) as unknown as ProfitResult;

// An unknown profit, a loss and breaking even come before the targets: "0.00" with a missed target
// still reads as breaking even. A target that couldn't be judged isn't counted as missed.
test.each<[string | null, TargetCheck[], string]>([
  [null, [], "Unknown until the missing inputs are filled in"],
  ["-0.01", [], "Loses money at this price and cost"],
  ["0.00", [createCheck("min_margin_pct", false)], "Breaks even: no profit at this price and cost"],
  [
    "5",
    [createCheck("min_profit", false), createCheck("min_roi_pct", false)],
    "Profitable, but misses 2 of your targets",
  ],
  [
    "5",
    [createCheck("min_profit", true), createCheck("min_roi_pct", null)],
    "Profitable and meets your targets",
  ],
  ["5", [], "Profitable"],
])("judges a net profit of %s with the targets %j", (net_profit, target_checks, text) => {
  expect(calcVerdict(createResult({ net_profit, target_checks })).text).toBe(text);
});

test("shows a figure below its target in a neutral color, or in red if it's negative", () => {
  // The ROI is the third row, so this index depends on the order of the rows.
  const getRoiRow = (roi_pct: string, met: boolean | null) =>
    calcTargetRows(createResult({ roi_pct, target_checks: [createCheck("min_roi_pct", met)] }))[2];
  expect(getRoiRow("12", false)).toMatchObject({ value: "12.0%", text: "Below ≥ 30%", tone: undefined });
  // Missing a target isn't enough for red: 12% gets no color, while −12% does because it's a loss.
  expect(getRoiRow("-12", false).tone).toBe("down");
  expect(getRoiRow("40", true)).toMatchObject({ text: "Meets ≥ 30%", tone: "up" });
  expect(getRoiRow("0", null)).toMatchObject({ text: "Target ≥ 30%: unknown", tone: undefined });
});

test("says what limits the Max cost", () => {
  const getLimitNote = (max_cost_binding_constraint: ProfitResult["max_cost_binding_constraint"]) =>
    maxCostDisplay(createResult({ max_cost: "9", max_cost_binding_constraint }), { min_roi_pct: "30" })
      .limitNote;
  // The 30 comes from the targets in the second argument, as this result has no target checks.
  expect(getLimitNote("min_roi_pct")).toBe("Max cost limited by: minimum ROI 30%.");
  expect(getLimitNote("break_even")).toBe("Max cost break-even: no minimum profit set.");
});

test("says what is missing for a break-even figure", () => {
  const getUnknownText = (side: "sale" | "cost", ...missing_inputs: string[]) =>
    breakEvenUnknownText(createResult({ missing_inputs }), side);
  // When both are missing, the fees are named first. The cost is mentioned only once the fees are
  // known.
  expect(getUnknownText("sale", "acquisition_cost", "referral_fee")).toBe("Needs Amazon's fees");
  expect(getUnknownText("sale", "acquisition_cost")).toBe("Enter a cost price to see it");
  expect(getUnknownText("cost", "sale_price")).toBe("Needs a sale price");
});

test("splits the price into costs and profit", () => {
  // Keeps the four properties that matter here, so a change to a label doesn't break the test.
  const getRows = (figures: Partial<ProfitResult>) =>
    priceWaterfall(createResult(figures)).map(({ key, amount, share, note }) => [key, amount, share, note]);
  // The fees are known but the cost isn't, so the figures that depend on the cost are null.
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
  // Costs are negative, but their share of the price is positive: 5 / 20 = 0.25. The total of the
  // fees comes before its single line. The missing cost gets a row of its own, with a note that
  // asks for it.
  expect(getRows(figures)).toEqual([
    ["revenue", 20, 1, undefined],
    ["amazon_fee", -5, 0.25, undefined],
    ["referral_fee", -5, 0.25, undefined],
    ["landed_cost", null, null, undefined],
    ["missing_cost", null, null, "Enter it to include it"],
    ["other", null, null, undefined],
    ["total_costs", null, null, undefined],
    ["net_profit", null, null, undefined],
  ]);
  // Nothing can be divided by a price of 0, so the seven rows after the revenue have no share. The
  // revenue's own share stays 1.
  expect(getRows({ ...figures, revenue: "0" }).map(([, , share]) => share)).toEqual([
    1,
    ...Array(7).fill(null),
  ]);
  // Missing fees must not show as "None".
  const rowsWithoutFees = getRows({
    ...figures,
    lines: [],
    amazon_fees_total: null,
    missing_inputs: ["referral_fee"],
  });
  // The second row is the total of the fees, right after the revenue. It must stay without a note,
  // although the list of lines is empty.
  expect(rowsWithoutFees[1]).toEqual(["amazon_fee", null, null, undefined]);
});
