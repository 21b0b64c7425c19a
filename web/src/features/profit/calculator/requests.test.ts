/*
 * Checks how form values become a profit request: which blanks are sent as null or "0", and that
 * values typed for a mode that isn't chosen are left out.
 */
import { expect, test } from "vitest";
import { CALCULATOR_DEFAULTS, CALCULATOR_SCHEMA, type CalculatorFormValues } from "./form-values.ts";
import { toProfitRequest } from "./requests.ts";

const createValues = (changes: Partial<CalculatorFormValues> = {}) => ({
  ...CALCULATOR_DEFAULTS,
  ...changes,
});

test("sends numbers as typed, and leaves out those of other modes", () => {
  // Parsing removes the spaces around " 12.5 ", so the conversion itself doesn't have to.
  const valid = CALCULATOR_SCHEMA.parse(
    createValues({ sale_price: " 12.5 ", referral_rate: "15", quantity: "48" }),
  );
  expect(toProfitRequest(valid)).toMatchObject({
    inputs: {
      sale_price: "12.5",
      acquisition_cost: null,
      supplier_shipping: "0",
      referral_fee: { mode: "schedule", tiers: [{ up_to: null, rate_pct: "15" }], min_fee: "0.30" },
      fulfillment_fee: null,
    },
    quantity: 48,
    est_monthly_units_for_you: null,
  });
  // The single fee of "3" is still in the form, but it must not be sent along with bands. The
  // default minimum fee of 0.30 is dropped too, as the referral fee is a fixed amount.
  const { inputs } = toProfitRequest(
    createValues({
      referral_mode: "amount",
      referral_amount: "4.50",
      fulfillment_mode: "bands",
      fulfillment_fee: "3",
      fulfillment_bands: [{ up_to: "", fee: "2" }],
    }),
  );
  expect(inputs).toMatchObject({
    referral_fee: { mode: "amount", amount: "4.50", tier_basis: "whole", min_fee: "0" },
    fulfillment_fee: null,
    fulfillment_bands: [{ up_to: null, fee: "2" }],
  });
  // The default minimum fee doesn't make a referral fee by itself: without a rate, the fee is
  // unknown.
  expect(toProfitRequest(createValues()).inputs.referral_fee).toBeNull();
});
