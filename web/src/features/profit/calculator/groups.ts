/** The groups of fields in the calculator's form, and the text in their headers. */

import { joinWithDots } from "#shared/format.ts";
import type { FormMessages } from "#ui/form/messages.ts";
import type { CalculatorFormValues } from "./form-values.ts";

/**
 * Ties the lists below to the form's values, so a misspelled or removed field is a type error.
 */
type FieldName = keyof CalculatorFormValues;

interface CalcGroupInfo {
  title: string;
  description: string;
  startsOpen: boolean;
  fields: readonly FieldName[];
}

/**
 * Kept apart from the other costs so that `countMoreCosts` can count these alone. `COST_FIELDS`
 * includes them too, so a field added here also counts in the header of the cost group.
 */
export const MORE_COST_FIELDS = [
  "advertising_pct",
  "advertising_per_unit",
  "returns_allowance_pct",
  "overhead_per_unit",
  "misc_fee_pct",
] as const;

/**
 * Leaves out the cost price, which the header states by itself, and the custom costs, which are
 * counted by row.
 */
const COST_FIELDS = [
  "acquisition_tax_pct",
  "supplier_shipping",
  "inbound_shipping",
  "prep_cost",
  ...MORE_COST_FIELDS,
] as const;

const OTHER_FEE_FIELDS = [
  "variable_closing_fee",
  "other_amazon_fees",
  "inbound_placement_fee",
  "storage_fee",
] as const;

/**
 * `satisfies` checks the entries but keeps their exact keys, which `CalcGroupKey` needs. Error
 * counts depend on `fields`: a form field that is in no group would have errors that no header
 * counts.
 */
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
    fields: ["acquisition_cost", ...COST_FIELDS, "custom_costs"],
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
      ...OTHER_FEE_FIELDS,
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
export function countMessages(fields: readonly string[], messages: FormMessages): number {
  // The path of a row's field starts with the list's name, for example "custom_costs.0.label".
  const messageFields = Object.keys(messages).map((path) => path.replace(/\..*/, ""));
  // Counts messages rather than fields, so a row with a blank label and a blank amount adds 2.
  return messageFields.filter((name) => fields.includes(name)).length;
}

export const groupErrorCount = (group: CalcGroupKey, messages: FormMessages): number =>
  countMessages(CALC_GROUPS[group].fields, messages);

/**
 * Maps a field to its own name if its value is text, and to `never` if it's a list. Indexing the
 * result with `FieldName` leaves a union of the text fields, so `countFilled` can call `trim` on
 * their values.
 */
export type TextFieldName = {
  [K in FieldName]: CalculatorFormValues[K] extends string ? K : never;
}[FieldName];

/**
 * Zero counts as not filled, whether it's typed as "0" or "0.00". Invalid text such as "x" does
 * count, because NaN isn't equal to 0.
 */
const countFilled = (values: CalculatorFormValues, fields: readonly TextFieldName[]) =>
  fields.filter((field) => values[field].trim() !== "" && Number(values[field]) !== 0).length;

/**
 * Custom costs count by row, even while a row's amount is blank or zero.
 */
export const countMoreCosts = (values: CalculatorFormValues) =>
  countFilled(values, MORE_COST_FIELDS) + values.custom_costs.length;

/** Formats the typed text, unless the field is empty. */
function formatField(typedText: string, format: (text: string) => string): string {
  const text = typedText.trim();
  // Blank text is returned as "", which is falsy, so callers can add their own fallback with `||`.
  // The number itself isn't reformatted: " 12.50" is shown as "12.50".
  return text && format(text);
}

/**
 * Gives `false` for zero, which `joinWithDots` leaves out, so a header with nothing to add ends
 * after its main text.
 */
const formatMore = (count: number) => count > 0 && `${count} more`;

function summarizeCosts(values: CalculatorFormValues): string {
  const costText = formatField(values.acquisition_cost, (cost) => `Cost $${cost}`);
  // With a cost price of "5", a prep cost of "0.4" and one custom cost, this is 2 and the header
  // reads "Cost $5 · 2 more".
  const otherCount = countFilled(values, COST_FIELDS) + values.custom_costs.length;
  return joinWithDots(costText || "Cost price not entered", formatMore(otherCount));
}

/**
 * Returns "" if the fee of the chosen mode is blank, and the caller then shows "Referral not
 * entered". A schedule always gives text, even without tiers.
 */
function describeReferralFee(values: CalculatorFormValues): string {
  switch (values.referral_mode) {
    case "rate":
      return formatField(values.referral_rate, (rate) => `Referral ${rate}%`);
    case "amount":
      return formatField(values.referral_amount, (amount) => `Referral $${amount}`);
    case "schedule":
      return `Referral: ${values.referral_tiers.length} tiers`;
  }
}

/**
 * Describes the chosen modes only, although values typed for the other modes are still in the
 * form. With price bands the header shows their number, even 0, so "fulfilment not entered" can
 * appear only for a single fee.
 */
function summarizeFees(values: CalculatorFormValues): string {
  const fulfillmentText =
    values.fulfillment_mode === "bands"
      ? `${values.fulfillment_bands.length} price bands`
      : formatField(values.fulfillment_fee, (fee) => `fulfilment $${fee}`);
  return joinWithDots(
    describeReferralFee(values) || "Referral not entered",
    fulfillmentText || "fulfilment not entered",
    formatMore(countFilled(values, OTHER_FEE_FIELDS)),
  );
}

/**
 * Leaves out `roi_basis`, which always has a value and so says nothing about whether a target is
 * set. A target of "0" is shown as "Profit $0", because only blank text is skipped here, unlike in
 * `countFilled`.
 */
function summarizeTargets({ min_profit, min_roi_pct, min_margin_pct }: CalculatorFormValues): string {
  const targets = joinWithDots(
    formatField(min_profit, (profit) => `Profit $${profit}`),
    formatField(min_roi_pct, (roi) => `ROI ${roi}%`),
    formatField(min_margin_pct, (margin) => `margin ${margin}%`),
  );
  return targets || "No targets set";
}

/** Summarizes the values in a group while it's closed. */
export function groupSummary(group: CalcGroupKey, values: CalculatorFormValues): string {
  // There's no default case, so under strict type checks a new group is a type error until it gets
  // a summary here.
  switch (group) {
    case "price":
      return formatField(values.sale_price, (price) => `Sale price $${price}`) || "Sale price not entered";
    case "cost":
      return summarizeCosts(values);
    case "fees":
      return summarizeFees(values);
    case "targets":
      return summarizeTargets(values);
    case "bulk":
      // Depends on the quantity alone: with only the monthly units filled in, the header still
      // says "Not used".
      return formatField(values.quantity, (quantity) => `${quantity} units`) || "Not used";
  }
}
