/*
 * Keeps an offer form's fields as typed text, checks them and converts them to a request. A draft
 * starts from the defaults, is edited as strings, goes through the validator and is then turned
 * into a payload. The builder doesn't check anything itself, so validation has to come first: an
 * FBM quantity of "x" would become NaN. Both steps branch on the fulfillment, so text left in a
 * field that doesn't apply neither blocks nor reaches the request.
 */
import type { OfferFulfillment, OfferPayload, PriceSource } from "#core/api/records/listings.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { MONEY_PATTERN, normalizeAsin, SKU_PATTERN } from "./offer-terms.ts";

/** An offer as typed in the form. */
export interface OfferDraft {
  asin: string;
  sku: string;
  /** The format for generating the SKU if its field is blank. Null for the workspace's default format. */
  template_id: string | null;
  condition: string;
  price: string;
  fulfillment: OfferFulfillment;
  quantity: string;
  handling_time_days: string;
  merchant_shipping_group: string;
  map_price: string;
  min_price: string;
  max_price: string;
  condition_note: string;
  product_type: string;
  cost: string;
  supplier: string;
  prep_category: string;
  prep_types: string[];
  price_source: PriceSource;
  /** When the Buy Box price was observed, if the offer uses it. */
  price_observed_at: string | null;
}

/**
 * Invalid fields have a key and valid ones have none, so an object without keys means that the
 * draft can be sent.
 */
export type OfferErrors = Partial<Record<keyof OfferDraft, string>>;

/**
 * The handling time is prefilled so that switching to FBM leaves only the quantity to enter. Each
 * call creates its own `prep_types` array, so drafts don't share one.
 */
export const emptyOfferDraft = (asin = ""): OfferDraft => ({
  asin: asin.trim().toUpperCase(),
  sku: "",
  template_id: null,
  condition: "new_new",
  price: "",
  fulfillment: "FBA",
  quantity: "",
  handling_time_days: "2",
  merchant_shipping_group: "",
  map_price: "",
  min_price: "",
  max_price: "",
  condition_note: "",
  product_type: "",
  cost: "",
  supplier: "",
  prep_category: "",
  prep_types: [],
  price_source: "manual",
  price_observed_at: null,
});

/**
 * The pattern alone accepts "0.00", and `Number` alone accepts "1e3", so both checks are needed.
 */
export const isValidPrice = (text: string) => MONEY_PATTERN.test(text) && Number(text) > 0;

export function validateOfferDraft(draft: OfferDraft): OfferErrors {
  const errors: OfferErrors = {};
  // Blank text passes, which makes a field optional. Required fields are tested without this
  // helper.
  const isInvalid = (pattern: RegExp, text: string) => text !== "" && !pattern.test(text);

  if (!normalizeAsin(draft.asin))
    errors.asin = "Enter a valid ASIN: 10 characters, B0 and eight letters or digits, or an ISBN-10.";
  if (isInvalid(SKU_PATTERN, draft.sku))
    errors.sku = "1–40 letters, digits, '-', '_' or '.', starting and ending with a letter or digit.";
  if (!isValidPrice(draft.price)) errors.price = "Enter a price of at least 0.01 (two decimals at most).";
  for (const field of ["map_price", "min_price", "max_price", "cost"] as const)
    if (isInvalid(MONEY_PATTERN, draft[field])) errors[field] = "Enter an amount with at most two decimals.";
  // The limits are compared only with a usable price. `Number` is needed because "9" is greater
  // than "10" as text. `??=` keeps an earlier format error: with a price of "1" and a minimum of
  // "1.234", the message stays the one about decimals.
  if (!errors.price) {
    const price = Number(draft.price);
    if (draft.min_price && Number(draft.min_price) > price)
      errors.min_price ??= "The minimum price is above the price.";
    if (draft.max_price && Number(draft.max_price) < price)
      errors.max_price ??= "The maximum price is below the price.";
  }
  if (draft.fulfillment === "FBM") {
    // Blank is an error here, but "0" is valid, for an offer that is out of stock.
    if (!/^\d{1,6}$/.test(draft.quantity)) errors.quantity = "Enter the quantity you can ship (FBM).";
    // Blank is allowed and is sent as null. "05" fails because no alternative permits a leading
    // zero.
    if (isInvalid(/^([1-9]|[12]\d|30)$/, draft.handling_time_days))
      errors.handling_time_days = "Handling time is 1–30 days.";
  }
  if (isInvalid(/^[A-Z0-9_]{1,100}$/, draft.product_type))
    errors.product_type = "Use Amazon's product type name.";
  return errors;
}

/**
 * Converts the form to a request. Leaves out fields that don't apply to the offer's fulfillment or condition, even if
 * they are filled in.
 */
export function buildOfferPayload(draft: OfferDraft): OfferPayload {
  const isFbm = draft.fulfillment === "FBM";
  // A typed SKU takes precedence over generating one, so `template_id` is sent only if this is
  // null.
  const sku = blankToNull(draft.sku);
  return {
    asin: draft.asin.trim().toUpperCase(),
    sku,
    template_id: sku ? null : draft.template_id,
    condition: draft.condition,
    price: draft.price,
    fulfillment: draft.fulfillment,
    quantity: isFbm ? Number(draft.quantity) : null,
    handling_time_days: isFbm && draft.handling_time_days ? Number(draft.handling_time_days) : null,
    merchant_shipping_group: isFbm ? blankToNull(draft.merchant_shipping_group) : null,
    map_price: blankToNull(draft.map_price),
    min_price: blankToNull(draft.min_price),
    max_price: blankToNull(draft.max_price),
    condition_note: draft.condition === "new_new" ? null : blankToNull(draft.condition_note),
    product_type: blankToNull(draft.product_type),
    cost: blankToNull(draft.cost),
    supplier: blankToNull(draft.supplier),
    prep_category: isFbm ? null : draft.prep_category || null,
    prep_types: isFbm ? [] : draft.prep_types,
    price_source: draft.price_source,
    price_observed_at: draft.price_observed_at,
  };
}
