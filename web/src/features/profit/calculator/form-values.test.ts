/*
 * Parses the calculator's defaults with a few fields changed and compares all resulting messages,
 * keyed by field path, with the expected ones. The unchanged defaults pass the schema, so a
 * message can only come from a row's changes. An empty record therefore means that the changed
 * values are valid.
 */
import { expect, test } from "vitest";
import { CALCULATOR_DEFAULTS, CALCULATOR_SCHEMA, type CalculatorFormValues } from "./form-values.ts";

test.each<[Partial<CalculatorFormValues>, Record<string, string>]>([
  [{ sale_price: " 100000 ", min_profit: "-2", min_roi_pct: "250" }, {}],
  [{ sale_price: "100000.01" }, { sale_price: "Must be 100,000 or less" }],
  [
    { sale_price: "-1", acquisition_cost: "abc" },
    { sale_price: "Enter a number ≥ 0", acquisition_cost: "Enter a number ≥ 0" },
  ],
  [{ min_margin_pct: "101" }, { min_margin_pct: "Enter a percentage from 0 to 100" }],
  [{ quantity: "48.0" }, { quantity: "Whole number from 1 to 1,000,000" }],
  [{ quantity: "0" }, { quantity: "Whole number from 1 to 1,000,000" }],
  [
    { custom_costs: [{ label: " ", amount: "", kind: "per_unit" }] },
    { "custom_costs.0.label": "Label required", "custom_costs.0.amount": "Required" },
  ],
  [{ fulfillment_mode: "bands" }, { fulfillment_bands: "Add at least one band" }],
  [
    {
      referral_mode: "schedule",
      referral_tiers: [
        { up_to: "10", rate_pct: "8" },
        { up_to: "10.0", rate_pct: "" },
      ],
    },
    {
      "referral_tiers.1.rate_pct": "Required",
      "referral_tiers.1.up_to": "Tiers must be in ascending order",
    },
  ],
  [
    {
      referral_mode: "schedule",
      referral_tiers: [
        { up_to: "", rate_pct: "8" },
        { up_to: "5", rate_pct: "15" },
      ],
    },
    { "referral_tiers.0.up_to": "Only the last tier can be open-ended" },
  ],
  // Rows are validated in every mode, but their order only matters in the mode that uses them.
  [
    {
      referral_tiers: [
        { up_to: "", rate_pct: "" },
        { up_to: "", rate_pct: "8" },
      ],
    },
    { "referral_tiers.0.rate_pct": "Required" },
  ],
])("validates %j", (changes, messages) => {
  // A successful parse has no `error`, so the fallback gives an empty list, which matches an
  // expected `{}`.
  const issues = CALCULATOR_SCHEMA.safeParse({ ...CALCULATOR_DEFAULTS, ...changes }).error?.issues ?? [];
  // Joining turns `["custom_costs", 0, "label"]` into "custom_costs.0.label". If a field had two
  // issues, only the last would remain, because later entries replace earlier ones with the same
  // key.
  expect(Object.fromEntries(issues.map(({ path, message }) => [path.join("."), message]))).toEqual(messages);
});
