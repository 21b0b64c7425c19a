/*
 * Defines the issues that the simulated Amazon attaches to offers and offers two small helpers for
 * them. The issues are built once, when the module loads, and are then passed around as the same
 * objects, so code that wants to adapt one has to copy it first. The severity decides what an
 * issue means: errors are counted, whereas warnings and infos aren't.
 */
import type { EligibilityItem } from "#core/api/records/eligibility.ts";
import type { ListingIssue } from "#core/api/records/listings.ts";

/**
 * Fills in the fields that an issue doesn't mention, so that the record is complete. `details` is
 * spread last and therefore replaces the defaults: `noOrigin` passes an exemption but no expiry,
 * so `exemption_expires` stays null.
 */
const createIssue = (
  severity: string,
  code: string,
  message: string,
  details: Partial<ListingIssue> = {},
): ListingIssue => ({
  severity,
  code,
  message,
  attribute_names: [],
  categories: [],
  enforcement_actions: [],
  enforcement_labels: [],
  exemption: null,
  exemption_expires: null,
  hint: null,
  ...details,
});

/**
 * Shared by the three issues about prices. Spreading copies just the outer object, so the three
 * also share these two arrays, and changing one in place would change it for all three.
 */
const PRICE_DETAILS = { attribute_names: ["purchasable_offer"], categories: ["INVALID_PRICE"] };

/** All issues that the simulated Amazon can report. */
export const ISSUES = {
  unknownAsin: createIssue("ERROR", "8560", "No product in the catalog has this ASIN.", {
    attribute_names: ["merchant_suggested_asin"],
    categories: ["INVALID_ATTRIBUTE"],
    hint: "Copy the ASIN from the product's page on Amazon.",
  }),
  restricted: createIssue("ERROR", "18299", "You need approval to list this product.", {
    categories: ["QUALIFICATION_REQUIRED"],
    hint: "Apply under Ungating, and send the offer again once Amazon has approved you.",
  }),
  closed: createIssue("ERROR", "18300", "Amazon isn't taking applications to sell this brand.", {
    categories: ["QUALIFICATION_REQUIRED"],
    hint: "You can't list this product for now, even with an invoice. Don't buy stock just to apply.",
  }),
  outsideLimits: createIssue(
    "ERROR",
    "18155",
    "The price is outside the minimum and maximum of this offer.",
    {
      ...PRICE_DETAILS,
      hint: "Change the price or the limit.",
    },
  ),
  overpriced: createIssue("ERROR", "18146", "The price is far above recent prices for this product.", {
    ...PRICE_DETAILS,
    hint: "Compare it with the Buy Box price.",
  }),
  refused: createIssue("ERROR", "5461", "This request can't be processed for your account right now.", {
    hint: "Check your account health in Seller Central.",
  }),
  suppressed: createIssue("ERROR", "100095", "The product's safety documents are missing or have expired.", {
    categories: ["MISSING_ATTRIBUTE"],
    enforcement_actions: ["LISTING_SUPPRESSED"],
    enforcement_labels: ["Listing suppressed"],
    hint: "Upload current documents in Seller Central.",
  }),
  belowMap: createIssue(
    "WARNING",
    "18310",
    "The price is below the minimum advertised price, so buyers only see it in the cart.",
    PRICE_DETAILS,
  ),
  otherType: createIssue(
    "WARNING",
    "18367",
    "The product type differs from the catalog's, which is used instead.",
    {
      attribute_names: ["product_type"],
    },
  ),
  noOrigin: createIssue("WARNING", "18448", "The country of origin is missing.", {
    attribute_names: ["country_of_origin"],
    categories: ["MISSING_ATTRIBUTE"],
    enforcement_actions: ["SEARCH_SUPPRESSED"],
    exemption: "EXEMPT",
    hint: "Add it to the listing in Seller Central.",
  }),
  hazmat: createIssue(
    "WARNING",
    "99038",
    "This product is reviewed as dangerous goods before Amazon stores it.",
  ),
  noNote: createIssue("INFO", "99011", "Offers that aren't new sell better with a condition note.", {
    attribute_names: ["condition_note"],
  }),
};

/** Returns Amazon's issues with an offer if the account may not sell the product. */
export function getEligibilityIssues({ state }: Pick<EligibilityItem, "state">): ListingIssue[] {
  // Each blocking state leads to one error, "approval_required" to `restricted` and "not_eligible"
  // to `closed`. Other states give an empty list, so the result can be merged with further issues
  // without a check.
  if (state === "approval_required") return [ISSUES.restricted];
  return state === "not_eligible" ? [ISSUES.closed] : [];
}

/**
 * Compares the exact text "ERROR". A list with `restricted`, `belowMap` and `noNote` counts as 1.
 */
export const countErrors = (issues: readonly ListingIssue[]) =>
  issues.filter(({ severity }) => severity === "ERROR").length;
