/*
 * Holds the filter and sort rules for observed products, apart from any UI. The filters are one
 * flat object of raw control values, and the limits stay text until filterProducts parses them.
 * The list applies filterProducts and then sortProducts, and neither changes the array it is
 * given. The filter bar takes its sort choices from PRODUCT_SORTS, so an entry added there is both
 * offered and applied.
 */
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { parseLimit } from "#ui/controls/typed-number.ts";
import { compareCharacterCodes, sortMissingLast } from "#ui/table/sort-missing-last.ts";

export const ANY_FILTER_VALUE = "__all__";

export const NO_PRODUCT_FILTERS = {
  search: "",
  subcategory: ANY_FILTER_VALUE,
  amazon: ANY_FILTER_VALUE,
  eligibility: ANY_FILTER_VALUE,
  minPrice: "",
  maxPrice: "",
  maxOffers: "",
  hasHistory: false,
};
export type ProductFilters = typeof NO_PRODUCT_FILTERS;

export const getProductName = ({ title, asin }: Pick<ObservedBrandProduct, "title" | "asin">) =>
  title || asin;

/**
 * The comparison depends on key order, so new filters must be made by spreading existing ones,
 * which keeps that order.
 */
export const hasActiveFilters = (filters: ProductFilters) =>
  JSON.stringify(filters) !== JSON.stringify(NO_PRODUCT_FILTERS);

/**
 * A null value equals no specific choice, so a product without a subcategory passes only while any
 * subcategory is accepted.
 */
const matchesChoice = (choice: string, value: string | null) =>
  choice === ANY_FILTER_VALUE || choice === value;

/** An unknown value is only accepted if there are no limits. */
function isWithinLimits(rawValue: unknown, minText: string, maxText: string): boolean {
  const min = parseLimit(minText);
  const max = parseLimit(maxText);
  if (min === undefined && max === undefined) return true;
  const value = toNumberOrNull(rawValue);
  // Both limits are inclusive, and a missing one is replaced by an infinity. A maximum of 0
  // therefore keeps products with 0 offers.
  return value !== null && value >= (min ?? -Infinity) && value <= (max ?? Infinity);
}

/**
 * Null stays null, so a product whose offers weren't checked matches neither "yes" nor "no".
 */
function toAmazonChoice(isAmazonPresent: boolean | null): string | null {
  if (isAmazonPresent === null) return null;
  return isAmazonPresent ? "yes" : "no";
}

export function filterProducts(products: readonly ObservedBrandProduct[], filters: ProductFilters) {
  // Every string contains the empty string, so a blank search matches each product by its ASIN
  // even if the title is null.
  const searchText = filters.search.trim().toLowerCase();
  return products.filter(
    ({ asin, title, subcategory, amazon_present, eligibility, price, offers, price_variation_pct }) =>
      [asin, title].some((name) => name?.toLowerCase().includes(searchText)) &&
      matchesChoice(filters.subcategory, subcategory) &&
      matchesChoice(filters.amazon, toAmazonChoice(amazon_present)) &&
      matchesChoice(filters.eligibility, eligibility || "unchecked") &&
      isWithinLimits(price, filters.minPrice, filters.maxPrice) &&
      isWithinLimits(offers, "", filters.maxOffers) &&
      (!filters.hasHistory || typeof price_variation_pct === "number"),
  );
}

type GetSortValue = (product: ObservedBrandProduct) => string | number | null;

/**
 * Prices are converted to numbers because they arrive as text, and "1200.00" would sort before
 * "9.50". Without dir, the order is ascending.
 */
export const PRODUCT_SORTS: { key: string; label: string; getValue: GetSortValue; dir?: "desc" }[] = [
  { key: "opportunity", label: "Best opportunity", getValue: (it) => it.opportunity, dir: "desc" },
  { key: "price", label: "Lowest price", getValue: (it) => toNumberOrNull(it.price) },
  { key: "offers", label: "Fewest offers", getValue: (it) => it.offers },
  { key: "bsr", label: "Best sales rank", getValue: (it) => it.bsr },
  { key: "variation", label: "Most stable price", getValue: (it) => it.price_variation_pct },
  { key: "title", label: "Title", getValue: (it) => getProductName(it).toLowerCase() },
];

/**
 * Products without a value go last, also in descending order. An unknown sort key gives a copy in
 * the original order.
 */
export function sortProducts(products: readonly ObservedBrandProduct[], sort: string) {
  const sortOption = PRODUCT_SORTS.find(({ key }) => key === sort);
  return sortOption
    ? sortMissingLast(products, sortOption.getValue, sortOption.dir ?? "asc", compareCharacterCodes)
    : [...products];
}
