/** The values and validation of the lead form, and their conversion from and to a lead. */

import { z } from "zod";
import type { Lead, LeadChanges } from "#core/api/records/sourcing.ts";
import { LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { createNumberSchema } from "#ui/form/number-text.ts";
import { isSame } from "#ui/form/values.ts";
import { getStage } from "../../lead-stages.ts";
import { getTagKey, removeDuplicateTags } from "../../tags/tag-names.ts";

/**
 * Trimming comes before the checks that are chained onto this schema, so a field with just spaces
 * passes as empty.
 */
const textSchema = z.string().trim();
/**
 * Amounts stay text. "", "12", "12.5" and "12.50" pass, while "12,5", ".5" and "1.234" fail. An
 * empty amount also passes the upper limit, because Number("") is 0.
 */
const amountSchema = textSchema.refine(
  (amount) => /^(\d+(\.\d\d?)?)?$/.test(amount) && Number(amount) <= 100_000,
  "Enter an amount like 12.50",
);

/**
 * The tag limit counts the separators too: ten tags of 60 characters make 600 + 9 × 2 = 618, which
 * is over 500.
 */
export const LEAD_FORM_SCHEMA = z.object({
  status: z.enum(LEAD_STATUSES),
  supplier_name: textSchema.max(200, "Keep it under 200 characters"),
  supplier_url: textSchema.regex(
    /^(https?:\/\/\S+)?$/i,
    "Enter a full URL starting with http:// or https://",
  ),
  supplier_sku: textSchema.max(120, "Keep it under 120 characters"),
  pack_quantity: createNumberSchema("Whole number from 1 to 1000", { min: 1, max: 1000, whole: true }),
  acquisition_cost: amountSchema,
  sale_price: amountSchema,
  tags: z
    .array(z.string())
    .refine((names) => names.join(", ").length <= 500, "Keep the tags under 500 characters in total"),
  notes: z.string().max(5000, "Notes are limited to 5000 characters"),
});

/**
 * Uses the schema's input side, so the values are what the fields hold before trimming.
 */
export type LeadFormValues = z.input<typeof LEAD_FORM_SCHEMA>;
export type LeadField = keyof LeadFormValues;

export const LEAD_FIELDS = LEAD_FORM_SCHEMA.keyof().options;

export const getLeadFieldId = (name: LeadField) => `lead-${name}`;

/**
 * Missing texts become "" for the inputs, and toRequestValue turns blanks back into null. A
 * missing pack quantity starts as "1".
 */
export const leadFormDefaults = (lead: Lead): LeadFormValues => ({
  status: getStage(lead),
  supplier_name: lead.supplier_name ?? "",
  supplier_url: lead.supplier_url ?? "",
  supplier_sku: lead.supplier_sku ?? "",
  pack_quantity: String(lead.pack_quantity ?? 1),
  acquisition_cost: lead.acquisition_cost ?? "",
  // Leave out the market price, because it changes on its own.
  sale_price: (lead.sale_price_is_override && lead.sale_price) || "",
  tags: removeDuplicateTags(lead.tags ?? []),
  notes: lead.notes ?? "",
});

function toRequestValue(values: LeadFormValues, name: LeadField) {
  if (name === "tags") return values.tags;
  // The pack quantity is sent as a number, but amounts remain text: a typed "6.5" goes out as
  // "6.5".
  return name === "pack_quantity" ? Number(values[name]) : blankToNull(values[name]);
}

/** Returns a value for comparison. "12.5" equals "12.50", and surrounding spaces and the case of tags don't matter. */
function toComparableValue(values: LeadFormValues, name: LeadField) {
  if (name === "tags") return values.tags.map(getTagKey);
  const value = toRequestValue(values, name);
  // An amount that can't be read as a number is compared as text, so it still differs from an
  // empty one.
  return name === "acquisition_cost" || name === "sale_price" ? (toNumberOrNull(value) ?? value) : value;
}

export const getDifferentFields = (a: LeadFormValues, b: LeadFormValues) =>
  LEAD_FIELDS.filter((name) => !isSame(toComparableValue(a, name), toComparableValue(b, name)));

/**
 * Checks one field by its own rule, so a bad value in another field doesn't keep this one from
 * being saved.
 */
export const isValidField = (values: LeadFormValues, name: LeadField) =>
  LEAD_FORM_SCHEMA.shape[name].safeParse(values[name]).success;

/** Returns the request body for saving these fields. */
export const buildLeadPatch = (values: LeadFormValues, fields: readonly LeadField[]): LeadChanges =>
  Object.fromEntries(fields.map((name) => [name, toRequestValue(values, name)]));
