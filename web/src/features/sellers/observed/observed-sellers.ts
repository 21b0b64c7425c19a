/*
 * Holds the filter choices and defaults of the observed sellers view, and translates between its
 * data and other formats: filters into request parameters, and a row into a display name or a
 * saved item.
 */
import type { ObservedSellerRow, ObservedSellersQuery } from "#core/api/records/sellers.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import type { Paged } from "#ui/hooks/use-list.ts";
import { SELLERS_PAGE_SIZE } from "../parts/use-seller-list.ts";
import { parseAsin, parseWholeNumber, sellerIdFromInput } from "../seller-search.ts";

/**
 * Each entry is a value and its label, such as `[30, "Last 30 days"]`.
 */
export const PERIODS = [30, 90, 180, 365].map((days) => [days, `Last ${days} days`] as const);

export const OBSERVED_SORTS = [
  ["products", "Most products"],
  ["offers", "Most offers"],
  ["featured", "Most Featured Offers"],
  ["shared", "Most shared with you"],
  ["feedback", "Most ratings"],
  ["recent", "Recently observed"],
] as const;

export const FULFILLMENTS = [
  ["any", "Any fulfillment"],
  ["fba", "Mostly FBA"],
  ["fbm", "Mostly merchant"],
] as const;

/**
 * The cast widens "any" to the whole union, so that the other fulfillment choices can be assigned
 * later.
 */
export const NO_FILTERS = {
  search: "",
  brand: "",
  asin: "",
  minProducts: "",
  fulfillment: "any" as (typeof FULFILLMENTS)[number][0],
  trackedOnly: false,
  includeAmazon: true,
};

export const OBSERVED_DEFAULTS = { ...NO_FILTERS, days: 90, sort: "products" };

/**
 * Blank text becomes undefined. A minimum of "1,000" is sent as 1000, "2.5" as 3, and a negative
 * number is raised to 0. Pages count from 0 in the interface and from 1 in the request, hence `+
 * 1`.
 */
export function toObservedSellersQuery(filters: Paged<typeof OBSERVED_DEFAULTS>): ObservedSellersQuery {
  const minProducts = parseWholeNumber(filters.minProducts);
  return {
    q: sellerIdFromInput(filters.search) || undefined,
    brand: filters.brand.trim() || undefined,
    asin: parseAsin(filters.asin),
    min_products: minProducts === null ? undefined : Math.max(0, minProducts),
    fulfillment: filters.fulfillment,
    tracked_only: filters.trackedOnly,
    include_amazon: filters.includeAmazon,
    days: filters.days,
    sort: filters.sort,
    page: filters.page + 1,
    page_size: SELLERS_PAGE_SIZE,
  };
}

/**
 * `||` makes an empty name fall back to the ID as well.
 */
export const getObservedName = ({ display_name, seller_id }: ObservedSellerRow) => display_name || seller_id;

export const observedSellerSavedItem = (row: ObservedSellerRow): SavedItemInput => ({
  entity_type: "seller",
  entity_key: row.seller_id,
  label: getObservedName(row),
  data: {},
  shared: false,
});
