/*
 * Covers which fields the draft validator rejects and which fields the payload builder drops or
 * converts for a given fulfillment and condition.
 */
import { expect, test } from "vitest";
import { buildOfferPayload, emptyOfferDraft, type OfferDraft, validateOfferDraft } from "./offer-draft.ts";

/**
 * The base is an FBA draft with a valid ASIN and price, so a case's errors come from the fields it
 * overrides.
 */
const createDraft = (fields: Partial<OfferDraft>) => ({
  ...emptyOfferDraft("B0ABC12345"),
  price: "10",
  ...fields,
});

// Limits equal to the price are valid: "10" and "10.00" compare as numbers. A `map_price` of 99
// passes too, since it isn't compared with the price.
test.each<[Partial<OfferDraft>, string[]]>([
  [{ asin: " b0abc12345 ", sku: "a", price: "0.01" }, []],
  [{ asin: "123456789X", min_price: "10", max_price: "10.00", map_price: "99" }, []],
  [{ asin: "A0ABC12345", sku: "a-" }, ["asin", "sku"]],
  [{ sku: "a".repeat(41), product_type: "home" }, ["sku", "product_type"]],
  [{ price: "0.00", min_price: "5" }, ["price"]],
  [{ price: "1.", cost: "1.234" }, ["price", "cost"]],
  [{ min_price: "10.01", max_price: "9.99" }, ["min_price", "max_price"]],
  [{ quantity: "x", handling_time_days: "99" }, []],
  [{ fulfillment: "FBM", quantity: "0", handling_time_days: "" }, []],
  [{ fulfillment: "FBM", handling_time_days: "05" }, ["quantity", "handling_time_days"]],
])("%j has errors in %j", (fields, invalidFields) => {
  // The key order counts, so the expected names must follow the order in which the validator
  // assigns errors.
  expect(Object.keys(validateOfferDraft(createDraft(fields)))).toEqual(invalidFields);
});

test("doesn't send fields that don't apply to the offer", () => {
  const filled = {
    quantity: "3",
    condition_note: "Worn",
    prep_category: "SET",
    prep_types: ["ITEM_TAPING"],
    template_id: "t",
  };
  expect(buildOfferPayload(createDraft(filled))).toMatchObject({
    quantity: null,
    handling_time_days: null,
    condition_note: null,
    prep_category: "SET",
    template_id: "t",
  });
  // The handling time of 2 comes from the empty draft's default "2".
  expect(
    buildOfferPayload(createDraft({ ...filled, fulfillment: "FBM", condition: "used_good", sku: " A " })),
  ).toMatchObject({
    quantity: 3,
    handling_time_days: 2,
    condition_note: "Worn",
    prep_category: null,
    prep_types: [],
    sku: "A",
    template_id: null,
  });
});
