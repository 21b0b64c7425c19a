import { Decimal } from "decimal.js";
import { z } from "zod";
import type {
  CalculatorAnswer,
  CalculatorInputs,
  ProfitCalcRequest,
  ScenarioRow,
} from "#core/api/records/profit.ts";
import { BUILT_IN_SCENARIOS } from "#features/profit/what-if-scenarios.ts";
import { amount, decimal } from "#service/kernel/fields.ts";
import { post } from "#service/kernel/route.ts";
import { calculateProfit, decimalOf, exactUnit, inCents, mainFigures } from "./profit.ts";

const upTo = amount.nullable();

const referralFee = z.discriminatedUnion("mode", [
  z.object({
    mode: z.literal("schedule"),
    tiers: z.array(z.object({ up_to: upTo, rate_pct: amount })).min(1),
    tier_basis: z.enum(["whole", "marginal"]),
    min_fee: amount,
  }),
  z.object({ mode: z.literal("amount"), amount, tier_basis: z.literal("whole"), min_fee: amount }),
]);

const question = z.object({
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
    fulfillment_bands: z.array(z.object({ up_to: upTo, fee: amount })),
  }),
  targets: z.object({
    min_profit: decimal.nullable(),
    min_roi_pct: amount.nullable(),
    min_margin_pct: decimal.nullable(),
  }),
});

const profitQuestion = question.extend({
  quantity: z.number().int().min(1).nullable(),
  est_monthly_units_for_you: amount.nullable(),
});

const scenarioQuestion = question.extend({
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
type Scenario = NonNullable<z.output<typeof scenarioQuestion>["scenarios"]>[number];

export const profitRoutes = [
  post("/calculator/profit", { right: "member", audit: false }, ({ body }): CalculatorAnswer => {
    const { inputs, targets, quantity, est_monthly_units_for_you: monthly } = body(profitQuestion);
    const result = calculateProfit(inputs, targets, withReferralRate(inputs));
    if (inputs.referral_fee?.mode === "amount")
      result.warnings.push(
        "The referral fee is a fixed amount. If you change the sale price, update the fee too.",
      );
    return { result, ...(quantity && { batch: batchOf(inputs, quantity, monthly) }) };
  }),
  post("/calculator/scenarios", { right: "member", audit: false }, ({ body }): ScenarioRow[] => {
    const { inputs, targets, scenarios } = body(scenarioQuestion);
    return (scenarios ?? BUILT_IN_SCENARIOS).map((it) => scenarioRow(inputs, targets, it));
  }),
];

function batchOf(
  inputs: CalculatorInputs,
  quantity: number,
  monthly: ProfitCalcRequest["est_monthly_units_for_you"],
): CalculatorAnswer["batch"] {
  const { landedCost, price, profit } = exactUnit(inputs);
  const total = (perUnit: Decimal | null) => inCents(perUnit?.mul(quantity) ?? null);
  const sells = Number(monthly) > 0;
  return {
    quantity,
    total_investment: total(landedCost),
    total_revenue: total(price),
    total_profit: total(profit),
    est_months_to_sell: sells ? new Decimal(quantity).div(monthly!).toFixed(1) : null,
    note: sells ? null : "Enter your expected monthly sales to see how long these units may take to sell.",
  };
}

/** Converts a fixed referral fee to a percentage, so it can be applied to the break-even price. */
function withReferralRate(inputs: CalculatorInputs): CalculatorInputs {
  const { referral_fee: referral, sale_price: price } = inputs;
  if (referral?.mode !== "amount" || !Number(price)) return inputs;
  const rate_pct = new Decimal(referral.amount).div(price!).mul(100).toString();
  const tiers = [{ up_to: null, rate_pct }];
  return { ...inputs, referral_fee: { mode: "schedule", tiers, tier_basis: "whole", min_fee: "0" } };
}

function scenarioRow(
  inputs: CalculatorInputs,
  targets: z.output<typeof question>["targets"],
  { label, price_change_pct, cost_change_pct, fee_change_pct }: Scenario,
): ScenarioRow {
  const changes = [price_change_pct, cost_change_pct, fee_change_pct];
  if (!changes.every((change) => decimal.safeParse(change).success && Number(change) > -100)) {
    const unknown = { sale_price: null, acquisition_cost: null, net_profit: null, roi_pct: null };
    return {
      label,
      ...unknown,
      margin_pct: null,
      max_cost: null,
      max_cost_unknown_reason: null,
      error: "Each change must be a number above −100%.",
    };
  }
  const changed = {
    ...changeFees(inputs, fee_change_pct, price_change_pct),
    sale_price: inCents(change(inputs.sale_price, price_change_pct)),
    acquisition_cost: change(inputs.acquisition_cost, cost_change_pct)?.toString() ?? null,
  };
  const { net_profit, roi_pct, margin_pct, max_cost, max_cost_unknown_reason } = mainFigures(
    changed,
    targets,
  );
  return {
    label,
    sale_price: changed.sale_price,
    acquisition_cost: inCents(decimalOf(changed.acquisition_cost)),
    net_profit,
    roi_pct,
    margin_pct,
    max_cost,
    max_cost_unknown_reason,
  };
}

const change = (value: string | null, percent: string) =>
  decimalOf(value)?.mul(new Decimal(percent).div(100).add(1)) ?? null;

/** Changes all of Amazon's fees by a percentage. A fixed referral fee also changes with the price. */
function changeFees(inputs: CalculatorInputs, percent: string, pricePercent: string): CalculatorInputs {
  const changed = (fee: string) => change(fee, percent)!.toString();
  const { referral_fee: referral } = inputs;
  return {
    ...inputs,
    referral_fee:
      referral &&
      (referral.mode === "amount"
        ? { ...referral, amount: change(changed(referral.amount), pricePercent)!.toString() }
        : {
            ...referral,
            min_fee: changed(referral.min_fee),
            tiers: referral.tiers.map((tier) => ({ ...tier, rate_pct: changed(tier.rate_pct) })),
          }),
    fulfillment_fee: inputs.fulfillment_fee && changed(inputs.fulfillment_fee),
    fulfillment_bands: inputs.fulfillment_bands.map((band) => ({ ...band, fee: changed(band.fee) })),
    variable_closing_fee: changed(inputs.variable_closing_fee),
    other_amazon_fees: changed(inputs.other_amazon_fees),
    inbound_placement_fee: changed(inputs.inbound_placement_fee),
    storage_fee: changed(inputs.storage_fee),
  };
}
