/*
 * Answers the profit calculator's two requests: one for a single set of inputs, with optional
 * totals for a quantity, and one for a list of what-if scenarios. Each handler validates the body
 * first, then passes the inputs to the shared profit calculations. A scenario is calculated by
 * changing a copy of the inputs and running the main figures again. Amounts travel as decimal text
 * and are calculated with `Decimal`, so unit figures stay exact until they are turned into money
 * text.
 */
import { Decimal } from "decimal.js";
import { z } from "zod";
import type {
  CalculatorAnswer,
  CalculatorInputs,
  ProfitCalcRequest,
  ReferralFeeInput,
  ScenarioRow,
} from "#core/api/records/profit.ts";
import { BUILT_IN_SCENARIOS } from "#features/profit/what-if-scenarios.ts";
import { amount, decimal } from "#service/kernel/fields.ts";
import { post } from "#service/kernel/route.ts";
import {
  calculateExactUnit,
  calculateMainFigures,
  calculateProfit,
  toDecimal,
  toMoneyText,
} from "./profit.ts";

const nullableAmount = amount.nullable();

/**
 * A schedule needs at least one tier. The fixed amount has no tiers, and its basis can only be
 * "whole".
 */
const referralFee = z.discriminatedUnion("mode", [
  z.object({
    mode: z.literal("schedule"),
    tiers: z.array(z.object({ up_to: nullableAmount, rate_pct: amount })).min(1),
    tier_basis: z.enum(["whole", "marginal"]),
    min_fee: amount,
  }),
  z.object({ mode: z.literal("amount"), amount, tier_basis: z.literal("whole"), min_fee: amount }),
]);

const calculatorBody = z.object({
  inputs: z.object({
    sale_price: amount.nullable(),
    acquisition_cost: amount.nullable(),
    acquisition_tax_pct: amount,
    supplier_shipping: amount,
    inbound_shipping: amount,
    prep_cost: amount,
    variable_closing_fee: amount,
    other_amazon_fees: amount,
    inbound_placement_fee: amount,
    storage_fee: amount,
    advertising_pct: amount,
    advertising_per_unit: amount,
    returns_allowance_pct: amount,
    overhead_per_unit: amount,
    misc_fee_pct_of_cost: amount,
    roi_basis: z.enum(["acquisition", "landed_cost"]),
    custom_costs: z.array(
      z.object({ label: z.string(), amount, kind: z.enum(["per_unit", "pct_of_price"]) }),
    ),
    fee_source: z.literal("user_input"),
    referral_fee: referralFee.nullable(),
    fulfillment_fee: amount.nullable(),
    fulfillment_bands: z.array(z.object({ up_to: nullableAmount, fee: amount })),
  }),
  targets: z.object({
    min_profit: decimal.nullable(),
    min_roi_pct: amount.nullable(),
    min_margin_pct: decimal.nullable(),
  }),
});

const profitBody = calculatorBody.extend({
  quantity: z.number().int().min(1).nullable(),
  est_monthly_units_for_you: amount.nullable(),
});

/**
 * The changes are plain strings here, so that an invalid one gives an error in its own row instead
 * of failing the whole request. Null selects the built-in scenarios, but an empty list gives no
 * rows.
 */
const scenarioBody = calculatorBody.extend({
  scenarios: z
    .array(
      z.object({
        label: z.string(),
        price_change_pct: z.string(),
        cost_change_pct: z.string(),
        fee_change_pct: z.string(),
      }),
    )
    .nullable(),
});
type Scenario = NonNullable<z.output<typeof scenarioBody>["scenarios"]>[number];

export const profitRoutes = [
  post("/calculator/profit", { permission: "member", audit: false }, ({ parseBody }): CalculatorAnswer => {
    const { inputs, targets, quantity, est_monthly_units_for_you: monthlySales } = parseBody(profitBody);
    // Passes the inputs twice: as entered for the current price, and with the referral fee as a
    // rate for prices that differ from it.
    const result = calculateProfit(inputs, targets, withReferralRate(inputs));
    if (inputs.referral_fee?.mode === "amount")
      result.warnings.push(
        "The referral fee is a fixed amount. If you change the sale price, update the fee too.",
      );
    // Without a quantity, the spread adds nothing, so the answer has no `batch` key at all.
    return { result, ...(quantity && { batch: calculateBatch(inputs, quantity, monthlySales) }) };
  }),
  post("/calculator/scenarios", { permission: "member", audit: false }, ({ parseBody }): ScenarioRow[] => {
    const { inputs, targets, scenarios } = parseBody(scenarioBody);
    return (scenarios ?? BUILT_IN_SCENARIOS).map((it) => calculateScenario(inputs, targets, it));
  }),
];

/**
 * Multiplies the exact unit figures by the quantity and rounds only the totals. A profit of 14.875
 * for 1000 units gives 14875.00. A unit figure that is null gives a null total.
 */
function calculateBatch(
  inputs: CalculatorInputs,
  quantity: number,
  monthlySales: ProfitCalcRequest["est_monthly_units_for_you"],
): CalculatorAnswer["batch"] {
  const { landedCost, price, profit } = calculateExactUnit(inputs);
  const getTotal = (perUnit: Decimal | null) => toMoneyText(perUnit?.mul(quantity) ?? null);
  // Missing sales become 0 here, so both null and zero lead to the note and never to a division by
  // zero.
  const hasSales = Number(monthlySales) > 0;
  return {
    quantity,
    total_investment: getTotal(landedCost),
    total_revenue: getTotal(price),
    total_profit: getTotal(profit),
    est_months_to_sell: hasSales ? new Decimal(quantity).div(monthlySales!).toFixed(1) : null,
    note: hasSales ? null : "Enter your expected monthly sales to see how long these units may take to sell.",
  };
}

/** Converts a fixed referral fee to a percentage, so it can be applied to the break-even price. */
function withReferralRate(inputs: CalculatorInputs): CalculatorInputs {
  const { referral_fee: referral, sale_price: price } = inputs;
  // Without a price, there is nothing to divide the fee by, so the inputs stay as they are.
  if (referral?.mode !== "amount" || !Number(price)) return inputs;
  // A fee of 2 at a price of 20 becomes 10%. The quotient isn't rounded to cents, which would move
  // the break-even price.
  const rate_pct = new Decimal(referral.amount).div(price!).mul(100).toString();
  const tiers = [{ up_to: null, rate_pct }];
  return { ...inputs, referral_fee: { mode: "schedule", tiers, tier_basis: "whole", min_fee: "0" } };
}

/**
 * Calculates one row from a changed copy of the inputs. Invalid changes return a row with an error
 * rather than throw, so the other scenarios still get their results in order.
 */
function calculateScenario(
  inputs: CalculatorInputs,
  targets: z.output<typeof calculatorBody>["targets"],
  { label, price_change_pct, cost_change_pct, fee_change_pct }: Scenario,
): ScenarioRow {
  const changes = [price_change_pct, cost_change_pct, fee_change_pct];
  // At −100% the factor would be 0, and below that, prices and fees would turn negative.
  if (!changes.every((change) => decimal.safeParse(change).success && Number(change) > -100)) {
    return {
      label,
      sale_price: null,
      acquisition_cost: null,
      net_profit: null,
      roi_pct: null,
      margin_pct: null,
      max_cost: null,
      max_cost_unknown_reason: null,
      error: "Each change must be a number above −100%.",
    };
  }
  // The new sale price is rounded to money, since the row shows it and the profit must match it.
  // The cost stays exact, so a cost of 0.125 with no change still gives the same profit as the
  // main calculation.
  const changedInputs = {
    ...changeFees(inputs, fee_change_pct, price_change_pct),
    sale_price: toMoneyText(changeByPercent(inputs.sale_price, price_change_pct)),
    acquisition_cost: changeByPercent(inputs.acquisition_cost, cost_change_pct)?.toString() ?? null,
  };
  const { net_profit, roi_pct, margin_pct, max_cost, max_cost_unknown_reason } = calculateMainFigures(
    changedInputs,
    targets,
  );
  return {
    label,
    sale_price: changedInputs.sale_price,
    acquisition_cost: toMoneyText(toDecimal(changedInputs.acquisition_cost)),
    net_profit,
    roi_pct,
    margin_pct,
    max_cost,
    max_cost_unknown_reason,
  };
}

/**
 * Turns the percentage into a factor: "5" becomes 1.05, so 20 becomes 21. A missing value stays
 * null.
 */
const changeByPercent = (value: string | null, percent: string) =>
  toDecimal(value)?.mul(new Decimal(percent).div(100).add(1)) ?? null;

/** Changes all of Amazon's fees by a percentage. A fixed referral fee also changes with the price. */
function changeFees(inputs: CalculatorInputs, percent: string, pricePercent: string): CalculatorInputs {
  const changeFee = (fee: string) => changeByPercent(fee, percent)!.toString();
  function changeReferralFee(fee: ReferralFeeInput): ReferralFeeInput {
    if (fee.mode === "amount") {
      // Both changes multiply. With fees up 10% and the price up 5%, a fee of 2 becomes 2 × 1.1 ×
      // 1.05 = 2.31, the same as 11% of a price that rose from 20 to 21.
      const amount = changeByPercent(changeFee(fee.amount), pricePercent)!.toString();
      return { ...fee, amount };
    }
    // The change is relative, so 10% more on a 10% rate gives 11%, not 20%. The price change isn't
    // needed here, because a rate follows the price by itself.
    const tiers = fee.tiers.map((tier) => ({ ...tier, rate_pct: changeFee(tier.rate_pct) }));
    return { ...fee, min_fee: changeFee(fee.min_fee), tiers };
  }
  // Builds new objects, because the next scenario starts from the same inputs. Costs that aren't
  // listed here, such as shipping, prep and advertising, keep their values.
  return {
    ...inputs,
    referral_fee: inputs.referral_fee && changeReferralFee(inputs.referral_fee),
    fulfillment_fee: inputs.fulfillment_fee && changeFee(inputs.fulfillment_fee),
    fulfillment_bands: inputs.fulfillment_bands.map((band) => ({ ...band, fee: changeFee(band.fee) })),
    variable_closing_fee: changeFee(inputs.variable_closing_fee),
    other_amazon_fees: changeFee(inputs.other_amazon_fees),
    inbound_placement_fee: changeFee(inputs.inbound_placement_fee),
    storage_fee: changeFee(inputs.storage_fee),
  };
}
