import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { parseLimit } from "#ui/controls/typed-number.ts";
import { byCharacterCode, sortMissingLast } from "#ui/table/sort-missing-last.ts";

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

export const productName = ({ title, asin }: Pick<ObservedBrandProduct, "title" | "asin">) => title || asin;

export const isFiltered = (filters: ProductFilters) =>
  JSON.stringify(filters) !== JSON.stringify(NO_PRODUCT_FILTERS);

export function filterProducts(products: readonly ObservedBrandProduct[], filters: ProductFilters) {
  const text = filters.search.trim().toLowerCase();
  const is = (choice: string, value: string | null) => choice === ANY_FILTER_VALUE || choice === value;
  const keeps = (limitText: string, figure: unknown, holds: (value: number, limit: number) => boolean) => {
    const [limit, value] = [parseLimit(limitText), toNumberOrNull(figure)];
    return limit === undefined || (value !== null && holds(value, limit));
  };
  return products.filter(
    ({ asin, title, subcategory, amazon_present, eligibility, price, offers, price_variation_pct }) =>
      [asin, title].some((name) => name?.toLowerCase().includes(text)) &&
      is(filters.subcategory, subcategory) &&
      is(filters.amazon, typeof amazon_present === "boolean" ? (amazon_present ? "yes" : "no") : null) &&
      is(filters.eligibility, eligibility || "unchecked") &&
      keeps(filters.minPrice, price, (value, limit) => value >= limit) &&
      keeps(filters.maxPrice, price, (value, limit) => value <= limit) &&
      keeps(filters.maxOffers, offers, (value, limit) => value <= limit) &&
      (!filters.hasHistory || typeof price_variation_pct === "number"),
  );
}

type SortValue = (product: ObservedBrandProduct) => string | number | null;

export const PRODUCT_SORTS: { key: string; label: string; by: SortValue; dir?: "desc" }[] = [
  { key: "opportunity", label: "Best opportunity", by: (it) => it.opportunity, dir: "desc" },
  { key: "price", label: "Lowest price", by: (it) => toNumberOrNull(it.price) },
  { key: "offers", label: "Fewest offers", by: (it) => it.offers },
  { key: "bsr", label: "Best sales rank", by: (it) => it.bsr },
  { key: "variation", label: "Most stable price", by: (it) => it.price_variation_pct },
  { key: "title", label: "Title", by: (it) => productName(it).toLowerCase() },
];

export function sortProducts(products: readonly ObservedBrandProduct[], sort: string) {
  const order = PRODUCT_SORTS.find(({ key }) => key === sort);
  return order ? sortMissingLast(products, order.by, order.dir ?? "asc", byCharacterCode) : [...products];
}
