/** Converts the form's values to the calculator's two requests. */
import type {
  CalculatorInputs,
  CalculatorTargets,
  ProfitCalcRequest,
  ReferralFeeInput,
  ScenarioCalcRequest,
  WhatIfScenario,
} from "#core/api/records/profit.ts";
import { BUILT_IN_SCENARIOS } from "../what-if-scenarios.ts";
import type { CalculatorFormValues } from "./form-values.ts";

/**
 * Expects values that passed the schema, so the text is trimmed and a blank is falsy. A typed "0"
 * isn't blank and is sent as it is. Only the quantity becomes a number: "48" is sent as 48.
 */
export const toProfitRequest = (values: CalculatorFormValues): ProfitCalcRequest => ({
  inputs: toCalculatorInputs(values),
  targets: toCalculatorTargets(values),
  quantity: values.quantity ? Number(values.quantity) : null,
  est_monthly_units_for_you: values.est_monthly_units_for_you || null,
});

/**
 * A list of scenarios has to include the built-in ones, so they are added before the user's own.
 * Without custom scenarios, null is sent.
 */
export const toScenarioRequest = (
  values: CalculatorFormValues,
  customScenarios: readonly WhatIfScenario[],
): ScenarioCalcRequest => ({
  inputs: toCalculatorInputs(values),
  targets: toCalculatorTargets(values),
  scenarios: customScenarios.length > 0 ? [...BUILT_IN_SCENARIOS, ...customScenarios] : null,
});

/**
 * A blank target becomes null, while "0" stays a target of zero. The rule for the Max cost is
 * fixed, because the form has no field for it.
 */
export const toCalculatorTargets = (values: CalculatorFormValues): CalculatorTargets => ({
  min_profit: values.min_profit || null,
  min_roi_pct: values.min_roi_pct || null,
  min_margin_pct: values.min_margin_pct || null,
  max_cost_rule: "selleramp",
});

/**
 * Blanks are treated in two ways. The sale price, the cost price, the referral fee and the
 * fulfilment fee become null, so they stay unknown. The other costs and fees become "0", so
 * leaving them blank doesn't make the result unknown.
 */
export function toCalculatorInputs(values: CalculatorFormValues): CalculatorInputs {
  // The form keeps both the single fee and the bands, so this decides which one is sent. With
  // bands, a leftover fee of "3" is sent as null; otherwise the list of bands is empty. A band
  // with a blank limit is sent with null, as the open-ended one.
  const hasBands = values.fulfillment_mode === "bands";
  return {
    sale_price: values.sale_price || null,
    acquisition_cost: values.acquisition_cost || null,
    acquisition_tax_pct: values.acquisition_tax_pct || "0",
    supplier_shipping: values.supplier_shipping || "0",
    inbound_shipping: values.inbound_shipping || "0",
    prep_cost: values.prep_cost || "0",
    variable_closing_fee: values.variable_closing_fee || "0",
    other_amazon_fees: values.other_amazon_fees || "0",
    inbound_placement_fee: values.inbound_placement_fee || "0",
    storage_fee: values.storage_fee || "0",
    advertising_pct: values.advertising_pct || "0",
    advertising_per_unit: values.advertising_per_unit || "0",
    returns_allowance_pct: values.returns_allowance_pct || "0",
    overhead_per_unit: values.overhead_per_unit || "0",
    misc_fee_pct_of_cost: values.misc_fee_pct || "0",
    roi_basis: values.roi_basis,
    custom_costs: values.custom_costs,
    fee_source: "user_input",
    referral_fee: toReferralFee(values),
    fulfillment_fee: hasBands ? null : values.fulfillment_fee || null,
    fulfillment_bands: hasBands
      ? values.fulfillment_bands.map(({ up_to, fee }) => ({ up_to: up_to || null, fee }))
      : [],
  };
}

/** Returns the referral fee for the chosen mode. The form also keeps the values of the other modes. */
function toReferralFee(values: CalculatorFormValues): ReferralFeeInput | null {
  const { referral_rate: rate, referral_amount: amount, referral_min_fee: minFee } = values;
  // Shared by the "rate" and "schedule" cases, which both apply the minimum fee. `as const` keeps
  // the mode as a literal type.
  const schedule = { mode: "schedule", min_fee: minFee || "0" } as const;
  switch (values.referral_mode) {
    case "rate":
      // A rate is sent as a schedule with one open-ended tier: "15" becomes 15% at any price. A
      // blank rate gives null, even if a minimum fee is filled in.
      return rate ? { ...schedule, tiers: [{ up_to: null, rate_pct: rate }], tier_basis: "whole" } : null;
    case "amount":
      // The minimum is "0" here, so the form's default of 0.30 has no effect on a fixed amount.
      return amount ? { mode: "amount", amount, tier_basis: "whole", min_fee: "0" } : null;
    case "schedule":
      // The schema has already checked that there's at least one tier and that they are in order,
      // so the rows are copied as they are. Only this mode uses the basis chosen in the form.
      return {
        ...schedule,
        tiers: values.referral_tiers.map(({ up_to, rate_pct }) => ({ up_to: up_to || null, rate_pct })),
        tier_basis: values.tier_basis,
      };
  }
}
