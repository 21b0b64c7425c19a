/*
 * Supplies the words for sentences about lead form fields: their names joined in English, matching
 * verbs and pronouns, and values as text.
 */
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import type { LeadField, LeadFormValues } from "./lead-form-values.ts";

const NAMES: Record<LeadField, string> = {
  status: "stage",
  supplier_name: "supplier",
  supplier_url: "supplier URL",
  supplier_sku: "supplier SKU",
  pack_quantity: "pack quantity",
  acquisition_cost: "cost per unit",
  sale_price: "sale price",
  tags: "tags",
  notes: "notes",
};

const LIST = new Intl.ListFormat("en-US");

/** What a sentence about these fields is made of. */
export function wordsForFields(fields: readonly LeadField[]) {
  const names = LIST.format(fields.map((name) => NAMES[name]));
  // A lone name that ends in "s" counts as plural: ["tags"] gives "were" and "they", while
  // ["status"] becomes "stage" with "was" and "it".
  const isOne = fields.length === 1 && !names.endsWith("s");
  return { names, was: isOne ? "was" : "were", they: isOne ? "it" : "they" };
}

export function fieldText(values: Partial<LeadFormValues>, name: LeadField): string {
  if (name === "status" && values.status) return LEAD_STATUS_LABELS[values.status];
  // `||` catches an empty string as well as a missing value, and an empty tag list also turns into
  // "" here.
  return String(values[name] ?? "") || "(nothing)";
}
