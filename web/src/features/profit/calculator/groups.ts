/** The groups of fields in the calculator's form, and the text in their headers. */

import { dotted } from "#shared/format.ts";
import type { FormMessages } from "#ui/form/messages.ts";
import type { CalculatorFormValues } from "./form-values.ts";

type FieldName = keyof CalculatorFormValues;

interface CalcGroupInfo {
  title: string;
  description: string;
  startsOpen: boolean;
  fields: readonly FieldName[];
}

export const MORE_COSTS = [
  "advertising_pct",
  "advertising_per_unit",
  "returns_allowance_pct",
  "overhead_per_unit",
  "misc_fee_pct",
] as const;

const COSTS = [
  "acquisition_tax_pct",
  "supplier_shipping",
  "inbound_shipping",
  "prep_cost",
  ...MORE_COSTS,
] as const;

const FURTHER_FEES = [
  "variable_closing_fee",
  "other_amazon_fees",
  "inbound_placement_fee",
  "storage_fee",
] as const;

export const CALC_GROUPS = {
  price: {
    title: "Product & price",
    description: "The price you'd sell at. Everything else is measured against it.",
    startsOpen: true,
    fields: ["sale_price"],
  },
  cost: {
    title: "Your cost",
    description: "What one unit costs you, landed at Amazon. Blank stays unknown, never 0.",
    startsOpen: true,
    fields: ["acquisition_cost", ...COSTS, "custom_costs"],
  },
  fees: {
    title: "Fulfilment & fees",
    description: "Amazon's fees, from the fee preview in Seller Central or your category's schedule.",
    startsOpen: true,
    fields: [
      "referral_mode",
      "referral_rate",
      "referral_amount",
      "referral_tiers",
      "tier_basis",
      "referral_min_fee",
      "fulfillment_mode",
      "fulfillment_fee",
      "fulfillment_bands",
      ...FURTHER_FEES,
    ],
  },
  targets: {
    title: "Targets",
    description: "What a buy has to clear. Max cost is the most you can pay and still meet them.",
    startsOpen: false,
    fields: ["min_profit", "min_roi_pct", "min_margin_pct", "roi_basis"],
  },
  bulk: {
    title: "Buying in bulk",
    description: "Optional: totals for a quantity and how long it may take to sell.",
    startsOpen: false,
    fields: ["quantity", "est_monthly_units_for_you"],
  },
} satisfies Record<string, CalcGroupInfo>;

export type CalcGroupKey = keyof typeof CALC_GROUPS;

/** Counts the messages for these fields, including those for their rows. */
export const countMessages = (fields: readonly string[], messages: FormMessages): number =>
  Object.keys(messages).filter((path) => fields.includes(path.split(".")[0]!)).length;

export const groupErrorCount = (group: CalcGroupKey, messages: FormMessages): number =>
  countMessages(CALC_GROUPS[group].fields, messages);

export type TextField = { [K in FieldName]: CalculatorFormValues[K] extends string ? K : never }[FieldName];

const countSet = (values: CalculatorFormValues, fields: readonly TextField[]) =>
  fields.filter((field) => values[field].trim() !== "" && Number(values[field]) !== 0).length;

export const countMoreCosts = (values: CalculatorFormValues) =>
  countSet(values, MORE_COSTS) + values.custom_costs.length;

/** Summarizes the values in a group while it's closed. */
export function groupSummary(group: CalcGroupKey, values: CalculatorFormValues): string {
  /** Formats the typed text, unless the field is empty. */
  const shown = (field: TextField, write: (text: string) => string) => {
    const typed = values[field].trim();
    return typed && write(typed);
  };
  const more = (count: number) => count > 0 && `${count} more`;

  switch (group) {
    case "price":
      return shown("sale_price", (price) => `Sale price $${price}`) || "Sale price not entered";
    case "cost":
      return dotted(
        shown("acquisition_cost", (cost) => `Cost $${cost}`) || "Cost price not entered",
        more(countSet(values, COSTS) + values.custom_costs.length),
      );
    case "fees":
      return dotted(
        {
          rate: shown("referral_rate", (rate) => `Referral ${rate}%`),
          amount: shown("referral_amount", (amount) => `Referral $${amount}`),
          schedule: `Referral: ${values.referral_tiers.length} tiers`,
        }[values.referral_mode] || "Referral not entered",
        values.fulfillment_mode === "bands"
          ? `${values.fulfillment_bands.length} price bands`
          : shown("fulfillment_fee", (fee) => `fulfilment $${fee}`) || "fulfilment not entered",
        more(countSet(values, FURTHER_FEES)),
      );
    case "targets":
      return (
        dotted(
          shown("min_profit", (profit) => `Profit $${profit}`),
          shown("min_roi_pct", (roi) => `ROI ${roi}%`),
          shown("min_margin_pct", (margin) => `margin ${margin}%`),
        ) || "No targets set"
      );
    case "bulk":
      return shown("quantity", (quantity) => `${quantity} units`) || "Not used";
  }
}
