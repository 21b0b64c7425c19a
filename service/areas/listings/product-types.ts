/*
 * Turns the subcategories of the simulated market into product type names, suggests types for a
 * text and builds the definition of a type. Suggestions and the table of display names both use
 * `getProductType`, so a suggested name can be looked up if its subcategory is among the
 * categorized kinds.
 */
import type { ProductTypeDefinition, ProductTypeSuggestions } from "#core/api/records/listings.ts";
import { OFFER_CONDITIONS } from "#features/listings/offer-terms.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { hash } from "#service/kernel/random.ts";
import { CATEGORIZED_KINDS } from "#service/world/categories.ts";
import type { World } from "#service/world/world.ts";

/**
 * Belongs to no subcategory, so it needs its own entry in the display names to be found.
 */
export const GENERIC_TYPE = "PRODUCT";

/** Each subcategory in the simulated market is a product type. */
export const getProductType = ({ subcategory }: { subcategory: string }) =>
  subcategory
    .toUpperCase()
    .replaceAll("&", "AND")
    .replace(/[^A-Z0-9]+/g, "_");

/**
 * Keyed by type name, because the conversion can't be reversed: "Home & Kitchen" becomes
 * "HOME_AND_KITCHEN".
 */
const DISPLAY_NAMES = new Map([
  [GENERIC_TYPE, "Product"],
  ...CATEGORIZED_KINDS.map((kind) => [getProductType(kind), kind.subcategory] as const),
]);

/**
 * Limits the number of product searches that one text can cause.
 */
const MAX_WORDS = 12;

/** Suggests the types of products that match any of the words. Rare words count more. */
export function suggestProductTypes(world: World, text: string): ProductTypeSuggestions {
  // Takes runs of at least three letters in any script, so "5 kg tea pot" gives "tea" and "pot".
  const words = text.match(/\p{L}{3,}/gu) ?? [];
  const weights = new Map<string, number>();
  for (const word of words.slice(0, MAX_WORDS)) {
    const products = world.searchProducts(word);
    // Each matching word shares out a total weight of 1. If 5 of its 20 products are in a
    // subcategory, that adds 0.25, while a word whose 2 products are both there adds 1. A word
    // without products has no groups, so nothing is divided by zero.
    for (const [subcategory, matches] of Map.groupBy(products, (product) => product.subcategory))
      weights.set(subcategory, (weights.get(subcategory) ?? 0) + matches.length / products.length);
  }
  const topTypes = sortBy([...weights], ([, weight]) => weight, "desc").slice(0, 5);
  return {
    items: topTypes.map(([subcategory]) => ({
      name: getProductType({ subcategory }),
      display_name: subcategory,
    })),
  };
}

/**
 * Returns undefined for an unknown name. The version and the property count, which ranges from 20
 * to 49, are derived from the name, so they stay the same between calls.
 */
export function findDefinition(name: string): Omit<ProductTypeDefinition, "provenance"> | undefined {
  const display_name = DISPLAY_NAMES.get(name);
  if (!display_name) return undefined;
  return {
    product_type: name,
    display_name,
    version: `U${hash(name).toString(36).toUpperCase()}`,
    requirements: "LISTING_OFFER_ONLY",
    checksum_verified: true,
    summary: {
      required: [
        "condition_type",
        "merchant_suggested_asin",
        "purchasable_offer",
        "fulfillment_availability",
      ],
      enums: { condition_type: OFFER_CONDITIONS.map(({ label }) => ({ label })) },
      property_count: 20 + (hash(name) % 30),
    },
  };
}
