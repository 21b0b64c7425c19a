/*
 * Checks the error count and the summary text in the headers of the form's groups. The summaries
 * are compared for a filled form and for the defaults with both fee modes switched.
 */
import { expect, test } from "vitest";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues } from "./form-values.ts";
import { groupErrorCount, groupSummary } from "./groups.ts";

const createValues = (changes: Partial<CalculatorFormValues> = {}) => ({
  ...CALCULATOR_DEFAULTS,
  ...changes,
});

test("the header of a group counts its errors, and summarizes its values", () => {
  const messages = {
    fulfillment_bands: "None",
    "custom_costs.0.label": "Blank",
    "custom_costs.0.amount": "Blank",
  };
  // The two messages for one custom cost both count towards "cost", because their paths start with
  // a field of that group.
  expect([groupErrorCount("fees", messages), groupErrorCount("cost", messages)]).toEqual([1, 2]);

  // The costs show "2 more" for the prep cost and the custom cost: advertising is "0", which
  // doesn't count. The fees show "1 more" for storage.
  const filled = createValues({
    sale_price: " 12.50",
    prep_cost: "0.4",
    advertising_pct: "0",
    custom_costs: [{ label: "Bag", amount: "1", kind: "per_unit" }],
    referral_rate: "15",
    storage_fee: "0.20",
    min_profit: "3",
    min_margin_pct: "10",
    quantity: "48",
  });
  const getSummaries = (values: CalculatorFormValues) =>
    (["price", "cost", "fees", "targets", "bulk"] as const).map((group) => groupSummary(group, values));
  expect(getSummaries(filled)).toEqual([
    "Sale price $12.50",
    "Cost price not entered · 2 more",
    "Referral 15% · fulfilment not entered · 1 more",
    "Profit $3 · margin 10%",
    "48 units",
  ]);
  expect(getSummaries(createValues({ referral_mode: "schedule", fulfillment_mode: "bands" }))).toEqual([
    "Sale price not entered",
    "Cost price not entered",
    "Referral: 2 tiers · 0 price bands",
    "No targets set",
    "Not used",
  ]);
});
