/*
 * Looks up brands in three places: Keepa data under /keepa/discover, an Amazon search under
 * /discover, and the observed brands under /brands. Searches and research are POST requests marked
 * isFetch, because they ask for results and don't save a form. The watchlist is the part that the
 * user edits.
 */
import { apiClient } from "../client.ts";
import type {
  AmazonBrandSearchRequest,
  AmazonBrandSearchResult,
  BrandListPage,
  BrandListQuery,
  BrandResearchResult,
  BrandSuggestion,
  KeepaBrandProfile,
  KeepaBrandSearchRequest,
  KeepaBrandSearchResult,
  KeepaBrandSummary,
  ObservedBrand,
} from "../records/brands.ts";
import { path } from "./path.ts";

export const brandAutocomplete = (q: string) =>
  apiClient.get<BrandSuggestion[]>("/keepa/discover/brands/autocomplete", { query: { q } });

export const searchBrandsKeepa = (search: KeepaBrandSearchRequest) =>
  apiClient.post<KeepaBrandSearchResult>("/keepa/discover/brands/search/keepa", {
    body: search,
    isFetch: true,
  });

/**
 * The source comes after the spread, so it is "amazon" even if the search object has a source of
 * its own.
 */
export const searchBrandsAmazon = (search: AmazonBrandSearchRequest) =>
  apiClient.post<AmazonBrandSearchResult>("/discover/brands/search/amazon", {
    body: { ...search, source: "amazon" },
    isFetch: true,
  });

/**
 * Without a third party to decide, confirm stays false, so a caller must pass true explicitly.
 */
export const researchBrandKeepa = (brand: string, confirm = false) =>
  apiClient.post<KeepaBrandProfile>("/keepa/discover/brands/research", {
    body: { brand, confirm },
    isFetch: true,
  });

export const brandProfile = (brand: string) =>
  apiClient.get<KeepaBrandProfile>(path`/keepa/discover/brands/${brand}`);

export const recentBrands = () => apiClient.get<KeepaBrandSummary[]>("/keepa/discover/brands/recent");

export const brandWatchlist = () => apiClient.get<KeepaBrandSummary[]>("/keepa/discover/brands/watchlist");

/**
 * The URL names only the watchlist, and the brand is in the body. recordIds therefore states which
 * record the request concerns, whereas unwatchBrand has the brand in its URL.
 */
export const watchBrand = (brand: string, notes?: string) =>
  apiClient.post("/keepa/discover/brands/watchlist", {
    body: { brand, notes },
    isIdempotent: true,
    recordIds: [brand],
  });

export const unwatchBrand = (brand: string) =>
  apiClient.delete(path`/keepa/discover/brands/watchlist/${brand}`);

export const brands = (query: BrandListQuery = {}) => apiClient.get<BrandListPage>("/brands", { query });

export const brand = (name: string) => apiClient.get<ObservedBrand>(path`/brands/${name}`);

export const researchBrand = (name: string) =>
  apiClient.post<BrandResearchResult>("/brands/research", { body: { brand: name }, isFetch: true });
