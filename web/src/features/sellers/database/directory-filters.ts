/*
 * Holds the filter values of the sellers database and turns them into the request. The filters are
 * kept as the text in the controls, and conversion happens in one place: "us " becomes US, while
 * "usa" becomes null. The list counts pages from 0 and the request from 1, so page 0 is sent as 1.
 */
import type { SellerDirectoryQuery } from "#core/api/records/sellers.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import type { Paged } from "#ui/hooks/use-list.ts";
import { SELLERS_PAGE_SIZE } from "../parts/use-seller-list.ts";
import { toBooleanOrNull, type YesNoAny } from "../parts/yes-no-any.ts";
import { parseWholeNumber } from "../seller-search.ts";

export const DIRECTORY_SORTS = [
  ["recent", "Recently found"],
  ["rating_count", "Most ratings"],
  ["ratings_30d", "Most ratings, 30 days"],
  ["rating", "Highest rating"],
  ["storefront", "Largest storefront"],
  ["name", "Name"],
] as const;

/**
 * Also the value that clearing writes back, and what the tab compares with to see if a filter is
 * set.
 */
export const NO_FILTERS = {
  search: "",
  country: "",
  brand: "",
  minRating: "",
  minRatings: "",
  minStorefront: "",
  maxStorefront: "",
  fba: "any" as YesNoAny,
  tracked: "any" as YesNoAny,
};

/**
 * The sort is kept apart from NO_FILTERS, so clearing the filters leaves the chosen order alone.
 */
export const DIRECTORY_DEFAULTS = { ...NO_FILTERS, sort: "recent" };

/** Leaves out invalid filters. */
export const toDirectoryQuery = (filters: Paged<typeof DIRECTORY_DEFAULTS>): SellerDirectoryQuery => ({
  q: blankToNull(filters.search),
  country: /^[a-z]{2}$/i.exec(filters.country.trim())?.[0].toUpperCase() ?? null,
  has_fba: toBooleanOrNull(filters.fba),
  min_rating: parseWholeNumber(filters.minRating),
  min_ratings: parseWholeNumber(filters.minRatings),
  min_storefront: parseWholeNumber(filters.minStorefront),
  max_storefront: parseWholeNumber(filters.maxStorefront),
  brand: blankToNull(filters.brand),
  tracked: toBooleanOrNull(filters.tracked),
  sort: filters.sort,
  page: filters.page + 1,
  page_size: SELLERS_PAGE_SIZE,
});
