/** The filters for the list of observed brands, and how they are sent, saved and restored. */
import type { BrandListQuery } from "#core/api/records/brands.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { isInvalidNumber, parseLimit } from "#ui/controls/typed-number.ts";

/**
 * The page count is worked out from this number, so 120 brands make 3 pages. It must match the
 * number of rows the server returns for a page.
 */
export const BRAND_PAGE_SIZE = 50;

/** The values as typed or selected. Don't reorder these properties, because the keys of saved searches depend on it. */
export const DEFAULT_BRAND_FILTERS = {
  category: "",
  minProducts: "",
  maxProducts: "",
  minPrice: "",
  maxPrice: "",
  maxAvgOffers: "",
  amazon: "any",
  minFba: "",
  maxFba: "",
  maxBsr: "",
  maxVariation: "",
  minOpportunity: "",
};
/**
 * The values have the type `string`, even `amazon`, so the compiler doesn't reject an unknown
 * option. `parseAmazonOption` does that at run time.
 */
export type BrandFilters = typeof DEFAULT_BRAND_FILTERS;
/**
 * Follows the property order above, which is therefore also the order of the fields in the form.
 */
export const BRAND_FILTER_KEYS = Object.keys(DEFAULT_BRAND_FILTERS) as (keyof BrandFilters)[];

export const AMAZON_OPTIONS = [
  { value: "any", label: "Any" },
  { value: "absent", label: "Never" },
  { value: "present", label: "Sometimes" },
] as const;

export const BRAND_SORT_OPTIONS = {
  opportunity: "Opportunity",
  products: "Products",
  avg_price: "Avg price",
  avg_offers: "Avg offers",
  bsr: "Sales rank",
  name: "Name",
  recent: "Recently observed",
};

export interface BrandListState {
  q: string;
  filters: BrandFilters;
  sort: string;
  desc: boolean;
}

export const DEFAULT_BRAND_LIST_STATE: BrandListState = {
  q: "",
  filters: DEFAULT_BRAND_FILTERS,
  sort: "opportunity",
  desc: true,
};

const parseAmazonOption = (text: string) =>
  AMAZON_OPTIONS.find(({ value }) => value === text)?.value ?? "any";

/**
 * Compares the text as typed, so "0" and even an invalid "abc" count as active, while a blank
 * field and "any" don't.
 */
export const countActiveBrandFilters = (filters: BrandFilters) =>
  BRAND_FILTER_KEYS.filter((key) => filters[key] !== DEFAULT_BRAND_FILTERS[key]).length;

/**
 * Takes out the two fields that are selects and checks the rest. A new select must be taken out
 * here too, or its text would be checked as a number.
 */
export const hasInvalidBrandFilter = ({ category: _category, amazon: _amazon, ...numbers }: BrandFilters) =>
  Object.values(numbers).some(isInvalidNumber);

/**
 * A blank category becomes `undefined`, so it isn't sent as a condition. Typed numbers are parsed,
 * so a `maxBsr` of "9,000,000" is sent as 9000000.
 */
export const brandFiltersToQuery = (filters: BrandFilters): BrandListQuery => ({
  category: filters.category || undefined,
  min_products: parseLimit(filters.minProducts),
  max_products: parseLimit(filters.maxProducts),
  min_price: parseLimit(filters.minPrice),
  max_price: parseLimit(filters.maxPrice),
  max_avg_offers: parseLimit(filters.maxAvgOffers),
  amazon: parseAmazonOption(filters.amazon),
  min_fba_pct: parseLimit(filters.minFba),
  max_fba_pct: parseLimit(filters.maxFba),
  max_bsr: parseLimit(filters.maxBsr),
  max_price_variation_pct: parseLimit(filters.maxVariation),
  min_opportunity: parseLimit(filters.minOpportunity),
});

/**
 * The key is the JSON text of the values, so equal values in the same order give the same key. It
 * uses the text as typed: "9,000,000" and "9000000" give different keys.
 */
export const toSavedBrandList = ({ q, filters, sort, desc }: BrandListState): SavedItemInput => ({
  entity_type: "search",
  entity_key: `brands:${JSON.stringify({ q, ...filters, sort, desc })}`,
  label: q ? `Brands search: ${q}` : "Brands search",
  data: { page: "brands", q, filters, sort, desc },
  shared: false,
});

/** Returns the list's initial filters from the link of a saved search. */
export function parseBrandListState(query: URLSearchParams): BrandListState {
  // Copied because the loop below writes to it, and the defaults are shared.
  const filters = { ...DEFAULT_BRAND_FILTERS };
  // A missing parameter keeps the default, but one that is present and empty replaces it with
  // blank text.
  for (const key of BRAND_FILTER_KEYS) filters[key] = query.get(key) ?? filters[key];
  const sort = query.get("sort") ?? "";
  // `Object.hasOwn` also rejects inherited names such as "toString", which `in` would accept as a
  // sort order. Only the exact text "false" turns `desc` off, so a link without it sorts
  // descending.
  return {
    q: query.get("q") ?? "",
    filters: { ...filters, amazon: parseAmazonOption(filters.amazon) },
    sort: Object.hasOwn(BRAND_SORT_OPTIONS, sort) ? sort : DEFAULT_BRAND_LIST_STATE.sort,
    desc: query.get("desc") !== "false",
  };
}
