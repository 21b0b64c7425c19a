/*
 * Defines what the listing requests may contain and fills in their defaults. The shared amount,
 * price, ASIN and condition rules are built first and then reused by the object schemas, so a
 * change to one of them affects several requests. Optional values end up as null, which spares
 * later code the difference between missing and empty.
 */
import { z } from "zod";
import {
  ASIN_PATTERN,
  MONEY_PATTERN,
  OFFER_CONDITIONS,
  PREP_CATEGORIES,
  PREP_TYPES,
  SKU_PATTERN,
} from "#features/listings/offer-terms.ts";
import { decimal, flag, requiredText } from "#service/kernel/fields.ts";

/**
 * Accepts a missing field as well as an explicit null, and returns null for both.
 */
const defaultToNull = <Field extends z.ZodType>(field: Field) => field.nullable().default(null);

const amount = decimal.refine((it) => MONEY_PATTERN.test(it), "Enter an amount with at most two decimals.");
/**
 * "0.00" passes as an amount but not as a price. The limits may be null, and their order isn't
 * checked here.
 */
const prices = {
  price: amount.refine((it) => Number(it) > 0, "Enter a price of at least 0.01."),
  min_price: defaultToNull(amount),
  max_price: defaultToNull(amount),
};
/**
 * Trimming and upper-casing come before the pattern, so " b0sb000002 " is checked as "B0SB000002".
 */
const asin = z.string().trim().toUpperCase().regex(ASIN_PATTERN, "Enter a valid ASIN.");
const condition = z.enum(OFFER_CONDITIONS.map(({ value }) => value)).default("new_new");
export const fulfillment = z.enum(["FBA", "FBM"]);

/**
 * The last rule looks at two fields together. FBM with a quantity of 0 passes, but FBM without one
 * is reported at `quantity`. If `fulfillment` is missing, it has become "FBA" by then, so no
 * quantity is needed.
 */
export const offerFields = z
  .object({
    asin,
    sku: defaultToNull(z.string().regex(SKU_PATTERN, "This isn't a valid SKU.")),
    template_id: defaultToNull(z.string()),
    condition,
    ...prices,
    map_price: defaultToNull(amount),
    fulfillment: fulfillment.default("FBA"),
    quantity: defaultToNull(z.int().min(0).max(999_999)),
    handling_time_days: defaultToNull(z.int().min(1).max(30)),
    merchant_shipping_group: defaultToNull(requiredText(200)),
    condition_note: defaultToNull(requiredText(1000)),
    product_type: defaultToNull(z.string().regex(/^[A-Z0-9_]{1,100}$/)),
    cost: defaultToNull(amount),
    supplier: defaultToNull(requiredText(120)),
    prep_category: defaultToNull(z.enum(PREP_CATEGORIES)),
    prep_types: z.array(z.enum(PREP_TYPES)).default([]),
    price_source: z.enum(["manual", "buy_box_stored", "buy_box_fetched"]).default("manual"),
    price_observed_at: defaultToNull(z.string()),
  })
  .refine((offer) => offer.fulfillment === "FBA" || offer.quantity !== null, {
    path: ["quantity"],
    error: "An FBM offer needs a quantity.",
  });

export const offerStepFields = z.object({
  mode: z.enum(["validate", "submit"]),
  draft_id: defaultToNull(z.string()),
});

export const priceFields = z.object({ ...prices, validate_only: flag });

export const formatFields = z.object({
  name: requiredText(80),
  pattern: requiredText(200),
  is_default: flag,
});

export const previewQuery = z.object({
  pattern: requiredText(200),
  condition,
  fulfillment: fulfillment.default("FBA"),
  template_id: z.string().optional(),
  asin: asin.optional(),
  cost: defaultToNull(decimal),
  supplier: defaultToNull(z.string()),
});

/**
 * The limit counts characters of the string, not bytes of the file.
 */
export const uploadFields = z.object({
  csv: z.string().max(1024 ** 2),
  filename: defaultToNull(z.string().max(255)),
  template_id: defaultToNull(z.string()),
});

export const typeSearchFields = z.union([
  z.object({ keywords: requiredText(500) }),
  z.object({ item_name: requiredText(500) }),
]);
