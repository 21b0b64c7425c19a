/*
 * Groups the requests to the service's Keepa endpoints in `keepaApi` and the keys for their
 * results in `keepaKeys`. Lookups with a long list or a structured query use POST with `isFetch`,
 * because their input goes in the body, while simpler ones use GET. Where a method takes
 * `confirm`, it starts as false, so a caller first sends the request without it and repeats it
 * with true once the user has agreed to the cost.
 */
import { apiClient } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type { IpRiskFilterParams } from "../records/ip-risk.ts";
import type {
  KeepaCategoryLevel,
  KeepaCategoryMatch,
  KeepaComparison,
  KeepaFinderFields,
  KeepaFinderQuery,
  KeepaFinderResult,
  KeepaFinderValidation,
  KeepaLeadsSaved,
  KeepaOffersAnswer,
  KeepaOffersEstimate,
  KeepaParsedFilters,
  KeepaPriceDropRequest,
  KeepaPriceDropScan,
  KeepaProductAnalysis,
  KeepaRow,
  KeepaRowList,
  KeepaSimulation,
  KeepaSimulationRequest,
  KeepaStorefrontReport,
  KeepaStorefrontRequest,
  KeepaTokenStatus,
  KeepaUsage,
} from "../records/keepa.ts";
import { path } from "./path.ts";

/**
 * If a request costs more tokens than the workspace allows without asking, the service rejects it with a
 * `KeepaTokenConfirmation`. Pass `confirm` to send it anyway.
 */
export const keepaApi = {
  // `live` is sent even when it is false, so the service always gets an explicit choice.
  status: (live = false) => apiClient.get<KeepaTokenStatus>("/keepa/status", { query: { live } }),

  usage: (days: number) => apiClient.get<KeepaUsage>("/keepa/usage", { query: { days } }),

  /** Returns the members' names by user ID. */
  usageUsers: () => apiClient.get<Record<string, string>>("/keepa/usage/users"),

  summary: (asins: string[], confirm = false) =>
    apiClient.post<KeepaRowList>("/keepa/products/summary", { body: { asins, confirm }, isFetch: true }),

  products: (asins: string[], confirm = false) =>
    apiClient.post<KeepaRowList>("/keepa/products", { body: { asins, confirm }, isFetch: true }),

  // `extra` is spread after `confirm`, so a `confirm` inside `extra` would override the argument.
  analysis: (asin: string, confirm = false, extra: object = {}) =>
    apiClient.get<KeepaProductAnalysis>(path`/keepa/products/${asin}`, { query: { confirm, ...extra } }),

  simulate: (asin: string, body: KeepaSimulationRequest) =>
    apiClient.post<KeepaSimulation>(path`/keepa/products/${asin}/simulate`, { body, isFetch: true }),

  compare: (asins: string[], confirm = false) =>
    apiClient.post<KeepaComparison>("/keepa/compare", { body: { asins, confirm }, isFetch: true }),

  // Uses the same offer parameters as `offers`, without `confirm`. Pass the same `count` to both,
  // or the estimate describes a different request.
  offersEstimate: (asin: string, count: number) =>
    apiClient.get<KeepaOffersEstimate>(path`/keepa/research/${asin}/estimate`, {
      query: { offers: true, offers_count: count },
    }),

  offers: (asin: string, count: number, confirm = false) =>
    apiClient.get<KeepaOffersAnswer>(path`/keepa/research/${asin}`, {
      query: { offers: true, offers_count: count, confirm },
    }),

  fields: () => apiClient.get<KeepaFinderFields>("/keepa/finder/fields"),

  validate: (selection: KeepaFinderQuery) =>
    apiClient.post<KeepaFinderValidation>("/keepa/finder/validate", { body: { selection }, isFetch: true }),

  // The risk filters are merged into the top level of the body, beside `selection` and not inside
  // it. They come last, so a field with the same name as an earlier one would win.
  finder: (selection: KeepaFinderQuery, confirm = false, extra: IpRiskFilterParams = {}) =>
    apiClient.post<KeepaFinderResult>("/keepa/finder/run", {
      body: { selection, confirm, ...extra },
      isFetch: true,
    }),

  parseFilters: (text: string) =>
    apiClient.post<KeepaParsedFilters>("/keepa/finder/parse-filters", { body: { text }, isFetch: true }),

  categories: (term: string) =>
    apiClient.get<{ categories: KeepaCategoryMatch[] }>("/keepa/categories/search", { query: { term } }),

  // Reads one page of the categories under `parent`. With the default limit of 50, the second page
  // has offset 50 and the third has offset 100.
  categoryTree: (parent = 0, offset = 0, limit = 50) =>
    apiClient.get<KeepaCategoryLevel>("/keepa/categories/tree", { query: { parent, offset, limit } }),

  bestSellers: (category: number, limit: number, confirm = false) =>
    apiClient.get<KeepaRowList>("/keepa/best-sellers", { query: { category, limit, confirm } }),

  deals: (body: KeepaPriceDropRequest) =>
    apiClient.post<KeepaPriceDropScan>("/keepa/deals", { body, isFetch: true }),

  storefront: (body: KeepaStorefrontRequest) =>
    apiClient.post<KeepaStorefrontReport>("/keepa/storefronts", { body, isFetch: true }),

  // Unlike the other POST requests here, this one isn't flagged `isFetch`, because it stores rows
  // instead of looking something up.
  saveLeads: (rows: KeepaRow[], tag: string) =>
    apiClient.post<KeepaLeadsSaved>("/keepa/leads", { body: { rows, tag } }),
};

/**
 * These keys start with "keepa", as those in `ipRiskKeys` do, so anything that matches on this
 * first element alone concerns both tables.
 */
export const keepaKeys = createKeyTable({
  status: ["keepa", "status"],
  fields: ["keepa", "fields"],
  usage: (days: number) => ["keepa", "usage", days],
  // `confirm` and `extra` aren't in the key, so analyses of one product with different options
  // share an entry.
  analysis: (asin: string) => ["keepa", "analysis", asin],
  // The ASINs are used in the given order. The same products in another order make a different
  // key.
  comparison: (asins: string[], approved: boolean) => ["keepa", "compare", asins, approved],
  finderEstimate: (text: string) => ["keepa", "finder-estimate", text],
  summary: (asins: string | string[]) => ["keepa", "summary", asins],
  // The page size isn't in the key, so requests stored under it should use the same `limit`.
  categoryTree: (parent: number, offset: number) => ["keepa", "category-tree", parent, offset],
});
