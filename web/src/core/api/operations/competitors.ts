/*
 * Sends the requests for tracked sellers, the monitored ASINs, and the settings and checks of the
 * offer watch. Sellers are addressed by ID and monitored ASINs by the ASIN itself. Products,
 * events and checks are read across sellers, while a history belongs to one seller and one ASIN.
 */
import { apiClient } from "../client.ts";
import type {
  MonitoredAsinsResult,
  MonitoredProduct,
  OfferWatchBulkRequest,
  OfferWatchBulkResult,
  OfferWatchChange,
  OfferWatchChangeQuery,
  OfferWatchCheckResult,
  OfferWatchObservation,
  OfferWatchProduct,
  OfferWatchProductQuery,
  OfferWatchRun,
  OfferWatchSeller,
  OfferWatchSettings,
  OfferWatchStatus,
  ParsedSellerInput,
  TrackSellerRequest,
} from "../records/competitors.ts";
import { path } from "./path.ts";

export const competitorStatus = () => apiClient.get<OfferWatchStatus>("/competitors/status");

export const competitors = () => apiClient.get<OfferWatchSeller[]>("/competitors");

/**
 * With no argument this asks for the same list as competitors, since the query is empty.
 */
export const competitorList = (query: object = {}) =>
  apiClient.get<OfferWatchSeller[]>("/competitors", { query });

/** Finds the seller that an id or link names. */
export const parseCompetitor = (input: string) =>
  apiClient.post<ParsedSellerInput>("/competitors/parse", { body: { input } });

/**
 * Needs a request object, not the raw text that a user typed. parseCompetitor turns such text into
 * a seller first.
 */
export const addCompetitor = (competitor: TrackSellerRequest) =>
  apiClient.post<OfferWatchSeller>("/competitors", { body: competitor });

/**
 * The type admits only these two fields. Passing { display_name: "X" } sends no status at all.
 */
export const updateCompetitor = (
  id: string,
  changes: Partial<Pick<OfferWatchSeller, "status" | "display_name">>,
) => apiClient.patch<OfferWatchSeller>(path`/competitors/${id}`, { body: changes });

export const removeCompetitor = (id: string) => apiClient.delete(path`/competitors/${id}`);

export const competitorProducts = (query: OfferWatchProductQuery = {}) =>
  apiClient.get<OfferWatchProduct[]>("/competitors/products", { query });

export const competitorEvents = (query: OfferWatchChangeQuery = {}) =>
  apiClient.get<OfferWatchChange[]>("/competitors/events", { query });

export const competitorChecks = () => apiClient.get<OfferWatchRun[]>("/competitors/checks");

export const competitorHistory = (id: string, asin: string) =>
  apiClient.get<OfferWatchObservation[]>(path`/competitors/${id}/products/${asin}/history`);

/** Gives nothing when there is nothing to check. */
export const checkCompetitorsNow = () =>
  apiClient.post<OfferWatchCheckResult | undefined>("/competitors/check");

export const monitoredAsins = () => apiClient.get<MonitoredProduct[]>("/competitors/asins");

/**
 * Adds several ASINs in one request, whereas removing them takes one request for each.
 */
export const addMonitoredAsins = (asins: string[]) =>
  apiClient.post<MonitoredAsinsResult>("/competitors/asins", { body: { asins } });

export const removeMonitoredAsin = (asin: string) => apiClient.delete(path`/competitors/asins/${asin}`);

export const competitorSettings = () => apiClient.get<OfferWatchSettings>("/competitors/settings");

/**
 * max_daily_asin_budget can be read but isn't part of the input. The response has the full type
 * again, including that budget.
 */
export const putCompetitorSettings = (settings: Omit<OfferWatchSettings, "max_daily_asin_budget">) =>
  apiClient.put<OfferWatchSettings>("/competitors/settings", { body: settings });

export const offerWatchBulk = (command: OfferWatchBulkRequest) =>
  apiClient.post<OfferWatchBulkResult>("/competitors/offer-watch", { body: command });
