import { apiClient } from "../client.ts";
import { alertMetricPlane } from "../plane.ts";
import type {
  AlertEvaluationResult,
  AlertRule,
  AlertRuleBatch,
  AlertRuleInput,
  MonitoredAsinsResult,
  MonitoredProduct,
  OfferWatchBulkRequest,
  OfferWatchBulkResult,
  OfferWatchChange,
  OfferWatchChangeQuery,
  OfferWatchCheckResult,
  OfferWatchChoices,
  OfferWatchObservation,
  OfferWatchProduct,
  OfferWatchProductQuery,
  OfferWatchRun,
  OfferWatchSeller,
  OfferWatchSettings,
  OfferWatchStatus,
  ParsedSellerInput,
  TrackSellerRequest,
} from "../records/alerts.ts";
import type { DataPlane } from "../records/common.ts";
import { path, pathOn } from "./path.ts";

export const alertRules = (plane?: DataPlane) => apiClient.list<AlertRule>(pathOn(plane)`/alerts/rules`);

export const createAlertRule = (rule: AlertRuleInput) =>
  apiClient.post<AlertRule>(pathOn(alertMetricPlane(rule.metric))`/alerts/rules`, { body: rule });

export const toggleAlertRule = (id: string, enabled: boolean, plane?: DataPlane) =>
  apiClient.patch<AlertRule>(pathOn(plane)`/alerts/rules/${id}`, { query: { enabled } });

export const updateAlertRule = (id: string, changes: Partial<AlertRuleInput>, plane?: DataPlane) =>
  apiClient.patch<AlertRule>(pathOn(plane)`/alerts/rules/${id}`, { body: changes });

/** One rule for each product. */
export const createAlertRules = (batch: AlertRuleBatch) =>
  apiClient.postList<AlertRule>(pathOn(alertMetricPlane(batch.rule.metric))`/alerts/rules/batch`, {
    body: batch,
  });

export const deleteAlertRule = (id: string, plane?: DataPlane) =>
  apiClient.send("DELETE", pathOn(plane)`/alerts/rules/${id}`);

export const evaluateAlerts = () => apiClient.post<AlertEvaluationResult>("/alerts/evaluate");

export const competitorStatus = () => apiClient.get<OfferWatchStatus>("/competitors/status");

export const competitors = () => apiClient.list<OfferWatchSeller>("/competitors");

export const competitorList = (query: object = {}) =>
  apiClient.list<OfferWatchSeller>("/competitors", { query });

/** Finds the seller that an id or link names. */
export const parseCompetitor = (input: string) =>
  apiClient.post<ParsedSellerInput>("/competitors/parse", { body: { input } });

export const addCompetitor = (competitor: TrackSellerRequest) =>
  apiClient.post<OfferWatchSeller>("/competitors", { body: competitor });

export const updateCompetitor = (
  id: string,
  changes: Partial<Pick<OfferWatchSeller, "status" | "display_name">>,
) => apiClient.patch<OfferWatchSeller>(path`/competitors/${id}`, { body: changes });

export const removeCompetitor = (id: string) => apiClient.send("DELETE", path`/competitors/${id}`);

export const competitorProducts = (query: OfferWatchProductQuery = {}) =>
  apiClient.list<OfferWatchProduct>("/competitors/products", { query });

export const competitorEvents = (query: OfferWatchChangeQuery = {}) =>
  apiClient.list<OfferWatchChange>("/competitors/events", { query });

export const competitorChecks = () => apiClient.list<OfferWatchRun>("/competitors/checks");

export const competitorHistory = (id: string, asin: string) =>
  apiClient.list<OfferWatchObservation>(path`/competitors/${id}/products/${asin}/history`);

/** Gives nothing when there is nothing to check. */
export const checkCompetitorsNow = () =>
  apiClient.send<OfferWatchCheckResult | undefined>("POST", "/competitors/check");

export const monitoredAsins = () => apiClient.list<MonitoredProduct>("/competitors/asins");

export const addMonitoredAsins = (asins: string[]) =>
  apiClient.post<MonitoredAsinsResult>("/competitors/asins", { body: { asins } });

export const removeMonitoredAsin = (asin: string) =>
  apiClient.send("DELETE", path`/competitors/asins/${asin}`);

export const competitorSettings = () => apiClient.get<OfferWatchSettings>("/competitors/settings");

export const putCompetitorSettings = (settings: OfferWatchChoices) =>
  apiClient.put<OfferWatchSettings>("/competitors/settings", { body: settings });

export const offerWatchBulk = (command: OfferWatchBulkRequest) =>
  apiClient.post<OfferWatchBulkResult>("/competitors/offer-watch", { body: command });
