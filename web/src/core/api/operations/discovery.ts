/*
 * Finds and researches sellers and brands. Most paths lie under /keepa/discover, while the two
 * Amazon variants lie under /discover and name their source in the body. Several Keepa requests
 * take a confirm flag that is false unless the caller sets it. The results feed each other: a
 * search or lookup yields sellers, whose IDs the comparison, refresh and research requests take.
 */
import { apiClient } from "../client.ts";
import type {
  AmazonBrandSearchRequest,
  AmazonBrandSearchResult,
  BrandSuggestion,
  BuyBoxHolderSellers,
  CurrentOfferSellers,
  DiscoveryStatus,
  KeepaBrandProfile,
  KeepaBrandSearchRequest,
  KeepaBrandSearchResult,
  KeepaBrandSummary,
  KeepaCategoryMatch,
  SellerComparison,
  SellerDirectoryPage,
  SellerDirectoryQuery,
  SellerLookupResult,
  SellerRefreshResult,
  SellerResearch,
  SellerSearchPage,
  SellerSearchRequest,
} from "../records/discovery.ts";
import { path } from "./path.ts";

export const discoverStatus = () => apiClient.get<DiscoveryStatus>("/keepa/discover/status");

/**
 * Takes several inputs in one request. To go ahead after a confirmation, the caller repeats the
 * call with the same inputs and confirm set to true.
 */
export const lookupSellers = (inputs: string[], confirm = false) =>
  apiClient.post<SellerLookupResult>("/keepa/discover/sellers/lookup", { body: { inputs, confirm } });

export const searchSellers = (search: SellerSearchRequest) =>
  apiClient.post<SellerSearchPage>("/keepa/discover/sellers/search", { body: search });

/**
 * Returns the Buy Box holders of the products, whereas sellersFromProductsAmazon returns the
 * sellers of current offers. The two results have different types and can't be swapped.
 */
export const sellersFromProductsKeepa = (asins: string[], confirm = false) =>
  apiClient.post<BuyBoxHolderSellers>("/keepa/discover/sellers/from-products/keepa", {
    body: { asins, confirm },
  });

export const sellersFromProductsAmazon = (asins: string[]) =>
  apiClient.post<CurrentOfferSellers>("/discover/sellers/from-products/amazon", {
    body: { asins, source: "amazon" },
  });

export const sellerDirectory = (query: SellerDirectoryQuery = {}) =>
  apiClient.get<SellerDirectoryPage>("/keepa/discover/sellers/directory", { query });

/**
 * The request body uses the name seller_ids, so the argument is renamed here.
 */
export const compareSellers = (sellerIds: string[]) =>
  apiClient.post<SellerComparison>("/keepa/discover/sellers/compare", { body: { seller_ids: sellerIds } });

/**
 * Both options may be left out, and then an empty object is sent. Unlike in lookupSellers, no
 * false value for confirm is filled in.
 */
export const refreshSeller = (sellerId: string, options: { storefront?: boolean; confirm?: boolean } = {}) =>
  apiClient.post<SellerRefreshResult>(path`/keepa/discover/sellers/${sellerId}/refresh`, { body: options });

export const sellerResearch = (sellerId: string) =>
  apiClient.get<SellerResearch>(path`/keepa/discover/sellers/${sellerId}`);

/**
 * The list is wrapped in an object, so callers read `categories` from the response.
 */
export const discoverCategories = (q: string) =>
  apiClient.get<{ categories: KeepaCategoryMatch[] }>("/keepa/discover/categories", { query: { q } });

export const brandAutocomplete = (q: string) =>
  apiClient.get<BrandSuggestion[]>("/keepa/discover/brands/autocomplete", { query: { q } });

export const searchBrandsKeepa = (search: KeepaBrandSearchRequest) =>
  apiClient.post<KeepaBrandSearchResult>("/keepa/discover/brands/search/keepa", { body: search });

/**
 * The source is set after the spread and so wins over one in the search.
 */
export const searchBrandsAmazon = (search: AmazonBrandSearchRequest) =>
  apiClient.post<AmazonBrandSearchResult>("/discover/brands/search/amazon", {
    body: { ...search, source: "amazon" },
  });

export const researchBrandKeepa = (brand: string, confirm = false) =>
  apiClient.post<KeepaBrandProfile>("/keepa/discover/brands/research", { body: { brand, confirm } });

export const brandProfile = (brand: string) =>
  apiClient.get<KeepaBrandProfile>(path`/keepa/discover/brands/${brand}`);

export const recentBrands = () => apiClient.get<KeepaBrandSummary[]>("/keepa/discover/brands/recent");

export const brandWatchlist = () => apiClient.get<KeepaBrandSummary[]>("/keepa/discover/brands/watchlist");

/**
 * Without notes, the value is undefined, and JSON leaves such a field out of the body.
 */
export const watchBrand = (brand: string, notes?: string) =>
  apiClient.post("/keepa/discover/brands/watchlist", { body: { brand, notes } });

export const unwatchBrand = (brand: string) =>
  apiClient.delete(path`/keepa/discover/brands/watchlist/${brand}`);
