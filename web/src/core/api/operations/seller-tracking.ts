/*
 * Sends the requests for tracked sellers and their storefronts: the list itself, bulk import, the
 * event feed, product details, charts and storefront checks. Calls about one seller put its id in
 * the path, and the others work on the whole list. An import has a preview step, from text or from
 * a file, and a separate call that carries it out. Nothing is stored here, so callers keep the
 * results and pass them on themselves.
 */
import { apiClient } from "../client.ts";
import type { TrackSellerRequest } from "../records/alerts.ts";
import type {
  BulkSellersResult,
  GraphSize,
  SellerBulkRequest,
  SellerImportPreview,
  SellerImportRequest,
  SellerImportResult,
  StorefrontAsinPage,
  StorefrontAsinQuery,
  StorefrontCheck,
  StorefrontCheckResult,
  StorefrontCompare,
  StorefrontEvent,
  StorefrontEventsQuery,
  StorefrontFeedFilter,
  StorefrontFeedIds,
  StorefrontFeedPage,
  StorefrontFeedQuery,
  StorefrontSettings,
  TrackedSeller,
  TrackedSellerChanges,
  TrackedSellerDetail,
  TrackedSellerListParams,
  TrackingOverview,
  TrackingTagCount,
} from "../records/seller-tracking.ts";
import { buildForm, path } from "./path.ts";

export const trackedSellers = (query: TrackedSellerListParams = {}) =>
  apiClient.get<TrackedSeller[]>("/keepa/competitors", { query });

export const trackSeller = (seller: TrackSellerRequest) =>
  apiClient.post<TrackedSeller>("/keepa/competitors", { body: seller });

export const updateTrackedSeller = (id: string, changes: TrackedSellerChanges) =>
  apiClient.patch(path`/keepa/competitors/${id}`, { body: changes });

export const untrackSeller = (id: string) => apiClient.delete(path`/keepa/competitors/${id}`);

export const storefrontSettings = () => apiClient.get<StorefrontSettings>("/keepa/competitors/settings");

/**
 * Accepts just the daily token budget, although the read returns the full settings. The answer is
 * typed as the full settings again, so a caller can replace its copy with it.
 */
export const putStorefrontSettings = (settings: Pick<StorefrontSettings, "storefront_daily_tokens">) =>
  apiClient.put<StorefrontSettings>("/keepa/competitors/settings", { body: settings });

export const trackingOverview = () => apiClient.get<TrackingOverview>("/keepa/competitors/overview");

export const trackingTags = () => apiClient.get<TrackingTagCount[]>("/keepa/competitors/tags");

/**
 * Sends pasted text as a JSON body. It shares its result type with `importPreviewFile`, so one
 * view can show either preview.
 */
export const importPreviewText = (text: string) =>
  apiClient.post<SellerImportPreview>("/keepa/competitors/import/preview", {
    body: { text },
    isFetch: true,
  });

/**
 * Uses a form instead of a JSON body because it uploads a file. The form field is named `file`,
 * after the property given to `buildForm`.
 */
export const importPreviewFile = (file: File) =>
  apiClient.post<SellerImportPreview>("/keepa/competitors/import/preview-file", {
    form: buildForm({ file }),
    isFetch: true,
  });

export const importSellers = (sellers: SellerImportRequest) =>
  apiClient.post<SellerImportResult>("/keepa/competitors/import", {
    body: sellers,
    isIdempotent: true,
  });

/**
 * Passes the ids twice: in the body as part of the command, and as `recordIds` to tell the client
 * which records the command is about. Both come from `command.ids`, so they can't differ.
 */
export const bulkSellers = (command: SellerBulkRequest) =>
  apiClient.post<BulkSellersResult>("/keepa/competitors/bulk", {
    body: command,
    isIdempotent: true,
    recordIds: command.ids,
  });

export const storefrontEvents = (query: StorefrontEventsQuery = {}) =>
  apiClient.get<StorefrontEvent[]>("/keepa/competitors/storefront/events", { query });

export const trackedSeller = (id: string) =>
  apiClient.get<TrackedSellerDetail>(path`/keepa/competitors/${id}/detail`);

export const storefrontAsins = (id: string, query: StorefrontAsinQuery = {}) =>
  apiClient.get<StorefrontAsinPage>(path`/keepa/competitors/${id}/storefront/asins`, { query });

export const storefrontFeed = (query: StorefrontFeedQuery = {}) =>
  apiClient.get<StorefrontFeedPage>("/keepa/competitors/storefront/feed", { query });

/**
 * Takes the filter type instead of the full feed query, and returns ids instead of a page of the
 * feed.
 */
export const storefrontFeedIds = (query: StorefrontFeedFilter = {}) =>
  apiClient.get<StorefrontFeedIds>("/keepa/competitors/storefront/feed/ids", { query });

/**
 * `confirm` has no default and must be named, so each caller has to decide on it explicitly:
 * `storefrontDetails(asins, { confirm: false })`.
 */
export const storefrontDetails = (asins: string[], { confirm }: { confirm: boolean }) =>
  apiClient.post<{ updated: number }>("/keepa/competitors/storefront/details", {
    body: { asins, confirm },
    isFetch: true,
  });

/**
 * Returns a chart of the product's prices and rank. Ask the user to confirm the token cost before you call this,
 * because the service won't ask.
 */
export const keepaGraph = (asin: string, { days = 90, width = 480, height = 220 }: GraphSize = {}) =>
  apiClient.blob(path`/keepa/products/${asin}/graph`, {
    query: { days, amazon: 1, new: 1, buybox: 1, salesrank: 1, width, height, confirm: 1 },
  });

export const storefrontSnapshots = (id: string) =>
  apiClient.get<StorefrontCheck[]>(path`/keepa/competitors/${id}/storefront/snapshots`);

/**
 * A POST without a body, as the path names the seller. Use `storefrontSnapshots` to read checks
 * without posting a new one.
 */
export const checkStorefront = (id: string) =>
  apiClient.post<StorefrontCheckResult>(path`/keepa/competitors/${id}/storefront/check`, { isFetch: true });

/** Compares the latest check with the previous one, or with the one in `since`. */
export const storefrontCompare = (id: string, since?: string | null) =>
  apiClient.get<StorefrontCompare>(path`/keepa/competitors/${id}/storefront/compare`, { query: { since } });
