/*
 * Sends the requests that find, compare and look up sellers. Most of them go to the Keepa
 * discovery paths, but finding sellers through Amazon offers and reading observed sellers use
 * paths outside `/keepa`. Some calls carry a `confirm` flag, which the caller has to set on
 * purpose.
 */
import { apiClient } from "../client.ts";
import type {
  BuyBoxHolderSellers,
  CurrentOfferSellers,
  DiscoveryStatus,
  ObservedSeller,
  ObservedSellerListPage,
  ObservedSellersQuery,
  RootCategoryMatch,
  SellerComparison,
  SellerDirectoryPage,
  SellerDirectoryQuery,
  SellerLookupResult,
  SellerRefreshResult,
  SellerResearch,
  SellerSearchPage,
  SellerSearchRequest,
} from "../records/sellers.ts";
import { path } from "./path.ts";

export const discoverStatus = () => apiClient.get<DiscoveryStatus>("/keepa/discover/status");

/**
 * `confirm` is false unless the caller passes true, and it is sent either way. Leaving it out
 * therefore sends an explicit false.
 */
export const lookupSellers = (inputs: string[], confirm = false) =>
  apiClient.post<SellerLookupResult>("/keepa/discover/sellers/lookup", {
    body: { inputs, confirm },
    isFetch: true,
  });

export const searchSellers = (search: SellerSearchRequest) =>
  apiClient.post<SellerSearchPage>("/keepa/discover/sellers/search", { body: search, isFetch: true });

export const sellersFromProductsKeepa = (asins: string[], confirm = false) =>
  apiClient.post<BuyBoxHolderSellers>("/keepa/discover/sellers/from-products/keepa", {
    body: { asins, confirm },
    isFetch: true,
  });

/**
 * Unlike the Keepa variant, it has no `confirm`, names its source in the body and returns a
 * different type, so the two can't be swapped without changing the caller.
 */
export const sellersFromProductsAmazon = (asins: string[]) =>
  apiClient.post<CurrentOfferSellers>("/discover/sellers/from-products/amazon", {
    body: { asins, source: "amazon" },
    isFetch: true,
  });

export const sellerDirectory = (query: SellerDirectoryQuery = {}) =>
  apiClient.get<SellerDirectoryPage>("/keepa/discover/sellers/directory", { query });

export const compareSellers = (sellerIds: string[]) =>
  apiClient.post<SellerComparison>("/keepa/discover/sellers/compare", {
    body: { seller_ids: sellerIds },
    isFetch: true,
  });

/**
 * Sends the options as given. With the default, the body is an empty object, so an omitted
 * `confirm` is absent here, where `lookupSellers` would send false.
 */
export const refreshSeller = (sellerId: string, options: { storefront?: boolean; confirm?: boolean } = {}) =>
  apiClient.post<SellerRefreshResult>(path`/keepa/discover/sellers/${sellerId}/refresh`, {
    body: options,
    isFetch: true,
  });

export const sellerResearch = (sellerId: string) =>
  apiClient.get<SellerResearch>(path`/keepa/discover/sellers/${sellerId}`);

export const discoverCategories = (q: string) =>
  apiClient.get<{ categories: RootCategoryMatch[] }>("/keepa/discover/categories", { query: { q } });

export const sellers = (query: ObservedSellersQuery = {}) =>
  apiClient.get<ObservedSellerListPage>("/sellers", { query });

/**
 * Reads another address than `sellerResearch`, with its own result type. Without a second argument
 * the query is `days=180`.
 */
export const seller = (sellerId: string, days = 180) =>
  apiClient.get<ObservedSeller>(path`/sellers/${sellerId}`, { query: { days } });
