/** The calculator's form values and their validation. Numbers are stored as typed. */

import { z } from "zod";
import { capitalize } from "#shared/format.ts";
import { createNumberSchema, isAtMost, UNAMBIGUOUS_AMOUNT } from "#ui/form/number-text.ts";

/** The field can be empty, unless `makeRequired` is applied. */
const nonNegative = createNumberSchema("Enter a number ≥ 0", { min: 0, optional: true });
/**
 * The limit is inclusive: "100000" passes and "100000.01" fails. A minimum ROI uses `nonNegative`
 * directly, so it has no such limit.
 */
const boundedNumber = nonNegative.refine(isAtMost(100_000), "Must be 100,000 or less");
const money = boundedNumber.refine(...UNAMBIGUOUS_AMOUNT);
const percentage = createNumberSchema("Enter a percentage from 0 to 100", {
  min: 0,
  max: 100,
  optional: true,
});
/**
 * Without a `min`, negative numbers pass. A minimum profit of "-2" is valid, for example.
 */
const anyNumber = createNumberSchema("Enter a number", { optional: true });
/**
 * Judges the typed text and not only its value: "48.0" is rejected, although it equals a whole
 * number.
 */
const wholeQuantity = createNumberSchema("Whole number from 1 to 1,000,000", {
  min: 1,
  max: 1_000_000,
  whole: true,
  optional: true,
});
/**
 * The rules above accept empty text, so this adds the length check that turns a blank into an
 * error. It's used for the amounts and rates in rows.
 */
const makeRequired = (rule: z.ZodString) => rule.min(1, "Required");

type RefinementContext = z.core.$RefinementCtx<unknown>;

/** Checks a fee's price tiers. They must be in ascending order, and only the last one can be open-ended. */
function validateSteps(steps: { up_to: string }[], field: string, item: string, context: RefinementContext) {
  // The path starts with the list's name, so an error in the second tier's limit is at
  // `["referral_tiers", 1, "up_to"]`. Without further parts, the error belongs to the list itself.
  const addError = (message: string, ...path: (string | number)[]) =>
    context.addIssue({ code: "custom", message, path: [field, ...path] });
  if (steps.length === 0) addError(`Add at least one ${item}`);
  for (const [index, { up_to }] of steps.entries()) {
    // The first row has no predecessor, so this is undefined and the order check below is skipped
    // for it.
    const previousLimit = steps[index - 1]?.up_to;
    // A blank limit is allowed in the last row only. Limits are compared as numbers and must
    // increase, so "10" followed by "10.0" is an error. After a blank limit there's nothing to
    // compare with: "" followed by "5" gives one error, for the blank. Text that isn't a number
    // becomes NaN, which never counts as out of order.
    if (up_to === "" && index < steps.length - 1)
      addError(`Only the last ${item} can be open-ended`, index, "up_to");
    else if (up_to !== "" && previousLimit && Number(up_to) <= Number(previousLimit)) {
      addError(`${capitalize(item)}s must be in ascending order`, index, "up_to");
    }
  }
}

export const CALCULATOR_SCHEMA = z
  .object({
    sale_price: money,

    acquisition_cost: money,
    acquisition_tax_pct: percentage,
    supplier_shipping: money,
    inbound_shipping: money,
    prep_cost: money,
    advertising_pct: percentage,
    advertising_per_unit: money,
    returns_allowance_pct: percentage,
    overhead_per_unit: money,
    misc_fee_pct: percentage,
    custom_costs: z.array(
      z.object({
        label: z.string().trim().min(1, "Label required").max(80, "80 characters max"),
        amount: makeRequired(money),
        kind: z.enum(["per_unit", "pct_of_price"]),
      }),
    ),

    referral_mode: z.enum(["rate", "amount", "schedule"]),
    referral_rate: percentage,
    referral_amount: money,
    referral_tiers: z.array(z.object({ up_to: money, rate_pct: makeRequired(percentage) })),
    tier_basis: z.enum(["whole", "marginal"]),
    referral_min_fee: money,
    fulfillment_mode: z.enum(["fee", "bands"]),
    fulfillment_fee: money,
    fulfillment_bands: z.array(z.object({ up_to: money, fee: makeRequired(money) })),
    variable_closing_fee: money,
    other_amazon_fees: money,
    inbound_placement_fee: money,
    storage_fee: money,

    min_profit: anyNumber,
    min_roi_pct: nonNegative,
    min_margin_pct: percentage,
    roi_basis: z.enum(["acquisition", "landed_cost"]),

    quantity: wholeQuantity,
    est_monthly_units_for_you: boundedNumber,
  })
  .superRefine((values, context) => {
    if (values.referral_mode === "schedule") {
      validateSteps(values.referral_tiers, "referral_tiers", "tier", context);
    }
    // The default list of bands is empty, so without this condition the untouched form would fail
    // with "Add at least one band".
    if (values.fulfillment_mode === "bands") {
      validateSteps(values.fulfillment_bands, "fulfillment_bands", "band", context);
    }
  });

/**
 * Derived from the schema, so a field added there must also get a default below before the code
 * type-checks.
 */
export type CalculatorFormValues = z.output<typeof CALCULATOR_SCHEMA>;

/**
 * Empty text means "not entered". The default tiers must stay valid, because choosing the schedule
 * mode checks them at once: 8% up to 15, then 15% with an open end.
 */
export const CALCULATOR_DEFAULTS: CalculatorFormValues = {
  sale_price: "",

  acquisition_cost: "",
  acquisition_tax_pct: "",
  supplier_shipping: "",
  inbound_shipping: "",
  prep_cost: "",
  advertising_pct: "",
  advertising_per_unit: "",
  returns_allowance_pct: "",
  overhead_per_unit: "",
  misc_fee_pct: "",
  custom_costs: [],

  referral_mode: "rate",
  referral_rate: "",
  referral_amount: "",
  referral_tiers: [
    { up_to: "15", rate_pct: "8" },
    { up_to: "", rate_pct: "15" },
  ],
  tier_basis: "whole",
  referral_min_fee: "0.30",
  fulfillment_mode: "fee",
  fulfillment_fee: "",
  fulfillment_bands: [],
  variable_closing_fee: "",
  other_amazon_fees: "",
  inbound_placement_fee: "",
  storage_fee: "",

  min_profit: "",
  min_roi_pct: "",
  min_margin_pct: "",
  roi_basis: "acquisition",

  quantity: "",
  est_monthly_units_for_you: "",
};
