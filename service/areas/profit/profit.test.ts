/*
 * Checks `calculateProfit` mostly with one example product, the mug, of which each case changes a
 * few inputs. The cases cover the full result for one unit, percentage costs, referral fees,
 * missing inputs, the Max cost and the break-even price. Amounts are compared as text, so the
 * number of decimals matters too.
 */
import { expect, test } from "vitest";
import type { BuyingTargets, CalculatorInputs, ReferralFeeInput } from "#core/api/records/profit.ts";
import { calculateProfit } from "./profit.ts";

const createSchedule = (tiers: [string | null, string][], tier_basis = "whole"): ReferralFeeInput => ({
  mode: "schedule",
  tiers: tiers.map(([up_to, rate_pct]) => ({ up_to, rate_pct })),
  tier_basis,
  min_fee: "0.30",
});

/**
 * Null is an unknown amount and "0" a known cost of nothing, so exactly four values are missing
 * here: the price, the purchase cost and the two main fees.
 */
const EMPTY_INPUTS: CalculatorInputs = {
  sale_price: null,
  acquisition_cost: null,
  acquisition_tax_pct: "0",
  supplier_shipping: "0",
  inbound_shipping: "0",
  prep_cost: "0",
  variable_closing_fee: "0",
  other_amazon_fees: "0",
  inbound_placement_fee: "0",
  storage_fee: "0",
  advertising_pct: "0",
  advertising_per_unit: "0",
  returns_allowance_pct: "0",
  overhead_per_unit: "0",
  misc_fee_pct_of_cost: "0",
  roi_basis: "acquisition",
  custom_costs: [],
  fee_source: "user_input",
  referral_fee: null,
  fulfillment_fee: null,
  fulfillment_bands: [],
};

/** Amazon's fees are 3.75 + 4.50. Shipping and prep cost 0.90, and the purchase is taxed at 5%. */
const MUG_INPUTS: CalculatorInputs = {
  ...EMPTY_INPUTS,
  sale_price: "25",
  acquisition_cost: "8",
  acquisition_tax_pct: "5",
  inbound_shipping: "0.40",
  prep_cost: "0.50",
  referral_fee: createSchedule([[null, "15"]]),
  fulfillment_fee: "4.50",
};

const calculateMugProfit = (inputs: Partial<CalculatorInputs>, targets: BuyingTargets = {}) =>
  calculateProfit({ ...MUG_INPUTS, ...inputs }, targets);

// The landed cost is 8 + 0.40 tax + 0.40 + 0.50 = 9.30, so the profit is 25 − 8.25 − 9.30 = 7.45.
// That is 93.125% of the purchase cost, which the target check rounds down to 93.12. The margin
// target is null, so it gets no check.
test("calculates all figures for one unit", () => {
  expect(calculateMugProfit({}, { min_profit: "3", min_roi_pct: "100", min_margin_pct: null })).toMatchObject(
    {
      amazon_fees_total: "8.25",
      landed_cost: "9.30",
      landed_cost_excl_acquisition: "1.30",
      other_costs_total: "0.00",
      total_costs: "17.55",
      net_profit: "7.45",
      roi_pct: "93.125",
      margin_pct: "29.8",
      breakeven_sale_price: "16.24",
      breakeven_acquisition_cost: "15.09",
      target_checks: [
        { target: "min_profit", met: true, actual: "7.45" },
        { target: "min_roi_pct", met: false, actual: "93.12" },
      ],
      missing_inputs: [],
      is_complete: true,
    },
  );
});

test("calculates costs that are a percentage of the price or of the purchase cost", () => {
  const { other_costs_total, lines } = calculateMugProfit({
    advertising_pct: "10",
    returns_allowance_pct: "3.33",
    misc_fee_pct_of_cost: "2",
    custom_costs: [
      { label: "Polybag", amount: "0.15", kind: "per_unit" },
      { label: "Insurance", amount: "1", kind: "pct_of_price" },
    ],
  });
  // The exact sum is 2.50 + 0.8325 + 0.16 + 0.15 + 0.25 = 3.8925.
  expect(other_costs_total).toBe("3.89");
  const other = lines.filter(({ group }) => group === "other");
  expect(other.map(({ label, amount, exact }) => [label, amount, exact])).toEqual([
    ["Advertising", "2.50", undefined],
    ["Returns allowance", "0.83", "0.8325"],
    ["Misc fee", "0.16", undefined],
    ["Polybag", "0.15", undefined],
    ["Insurance", "0.25", undefined],
  ]);
});

const TIERS: [string | null, string][] = [
  ["15", "8"],
  [null, "15"],
];
// At 20, the whole-price basis charges 15% of 20 = 3.00, and the marginal basis 8% of 15 plus 15%
// of 5 = 1.95. At 3, the rate gives only 0.24, so the minimum of 0.30 applies.
test.each([
  ["the tier that ends at the price", "15", createSchedule(TIERS), "1.20"],
  ["the next tier, for the whole price", "20", createSchedule(TIERS), "3.00"],
  ["each tier for its part of the price", "20", createSchedule(TIERS, "marginal"), "1.95"],
  ["the minimum fee", "3", createSchedule(TIERS), "0.30"],
  ["a fixed amount", "3", { mode: "amount", amount: "4.5", tier_basis: "whole", min_fee: "0" }, "4.50"],
] satisfies [string, string, ReferralFeeInput, string][])(
  "referral fee: %s",
  (_, sale_price, fee, amount) => {
    const { lines } = calculateMugProfit({ sale_price, referral_fee: fee });
    expect(lines.find(({ key }) => key === "referral_fee")?.amount).toBe(amount);
  },
);

test("lists missing inputs, and calculates the figures that don't need them", () => {
  // The band ends at 10, below the mug's price of 25, so the fee is missing although a band was
  // entered.
  const fulfillment_bands = [{ up_to: "10", fee: "3" }];
  expect(calculateMugProfit({ acquisition_cost: null }, { min_profit: "3" })).toMatchObject({
    net_profit: null,
    landed_cost: null,
    amazon_fees_total: "8.25",
    breakeven_sale_price: null,
    max_cost: "12.23",
    target_checks: [{ met: null, actual: null }],
    missing_inputs: ["acquisition_cost"],
    is_complete: false,
  });
  expect(calculateMugProfit({ fulfillment_fee: null, fulfillment_bands }, { min_profit: "3" })).toMatchObject(
    {
      amazon_fees_total: null,
      max_cost_unknown_reason: "needs_fees",
      missing_inputs: ["fulfillment_fee"],
      warnings: ["No fulfillment price band covers a sale price of $25.00."],
    },
  );
  expect(calculateProfit(EMPTY_INPUTS, {}).missing_inputs).toEqual([
    "sale_price",
    "referral_fee",
    "fulfillment_fee",
    "acquisition_cost",
  ]);
});

// The last three values are the Max cost, the constraint that sets it, and whether it meets all
// targets. A minimum ROI of 30% gives 15.85 / (0.30 + 1.05) = 11.74. The margin is about 14.1%
// there, so a minimum of 15% isn't met, but it doesn't lower the cost.
test.each<[BuyingTargets, Partial<CalculatorInputs>, string | null, string, boolean | null]>([
  // 25 − 8.25 − 0.90 leaves 15.85. Each dollar of cost takes 1.05 of it, because of the tax.
  [{ min_profit: "3" }, {}, "12.23", "min_profit", true],
  [{ min_profit: "3", min_roi_pct: "30" }, {}, "11.74", "min_roi_pct", true],
  [{ min_profit: "3", min_roi_pct: "30", min_margin_pct: "15" }, {}, "11.74", "min_roi_pct", false],
  [{ min_roi_pct: "30" }, { roi_basis: "landed_cost" }, "11.41", "min_roi_pct", true],
  [{ min_roi_pct: "0" }, {}, "15.09", "break_even", true],
  [{ min_profit: "15.85" }, {}, "0.00", "min_profit", true],
  [{ min_profit: "15.86" }, {}, null, "min_profit", null],
  [{ min_margin_pct: "15" }, {}, null, "insufficient_inputs", null],
])("calculates the Max cost for %j with %j", (targets, inputs, max_cost, constraint, meets) => {
  expect(calculateMugProfit(inputs, targets)).toMatchObject({
    max_cost,
    max_cost_binding_constraint: constraint,
    max_cost_meets_targets: meets,
  });
});

// At 15.00, the 8% tier leaves 13.80, which covers a cost of 13.50 but not 13.90. The first breaks
// even at 14.68 already, although prices from 15.01 to 15.88 make a loss again at 15%. The second
// has to go up to 16.36.
test("finds the lowest break-even price, even if the fees depend on the price", () => {
  const getBreakEvenPrice = (acquisition_cost: string) =>
    calculateProfit(
      { ...EMPTY_INPUTS, acquisition_cost, referral_fee: createSchedule(TIERS), fulfillment_fee: "0" },
      {},
    ).breakeven_sale_price;
  expect([getBreakEvenPrice("13.50"), getBreakEvenPrice("13.90")]).toEqual(["14.68", "16.36"]);
});
