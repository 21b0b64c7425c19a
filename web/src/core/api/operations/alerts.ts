/**
 * The requests of alert rules, and of the alert about other sellers' offers. This alert has three names: the page says
 * "Seller activity", the types say `OfferWatch`, and the requests say `competitor`.
 */
import { apiClient } from "../client.ts";
import { alertMetricPlane } from "../plane.ts";
import type {
  AlertEvaluationResponse,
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
  OfferWatchObservation,
  OfferWatchProduct,
  OfferWatchProductQuery,
  OfferWatchRun,
  OfferWatchSeller,
  OfferWatchSettings,
  OfferWatchSettingsInput,
  OfferWatchStatus,
  ParsedSellerInput,
  TrackSellerRequest,
} from "../records/alerts.ts";
import type { DataPlane } from "../records/common.ts";
import { path, pathForPlane } from "./path.ts";

/**
 * Rules are addressed within a data plane. A rule's ID doesn't tell its plane, so callers of the
 * list, change and delete requests pass the plane themselves.
 */
export const alertRules = (plane?: DataPlane) =>
  apiClient.get<AlertRule[]>(pathForPlane(plane)`/alerts/rules`);

/**
 * The plane follows from the rule's metric, so the caller can't send a new rule to a plane that
 * doesn't match it. createAlertRules does the same with the metric of the rule that its products
 * share.
 */
export const createAlertRule = (rule: AlertRuleInput) =>
  apiClient.post<AlertRule>(pathForPlane(alertMetricPlane(rule.metric))`/alerts/rules`, { body: rule });

/**
 * Uses the same method and URL as updateAlertRule, but sends the new state in the query and has no
 * body.
 */
export const toggleAlertRule = (id: string, enabled: boolean, plane?: DataPlane) =>
  apiClient.patch<AlertRule>(pathForPlane(plane)`/alerts/rules/${id}`, { query: { enabled } });

/**
 * The plane comes from the argument even if the changes contain a metric. Fields that are left out
 * of the changes aren't sent.
 */
export const updateAlertRule = (id: string, changes: Partial<AlertRuleInput>, plane?: DataPlane) =>
  apiClient.patch<AlertRule>(pathForPlane(plane)`/alerts/rules/${id}`, { body: changes });

/** Creates one rule for each product. */
export const createAlertRules = (batch: AlertRuleBatch) =>
  apiClient.post<AlertRule[]>(pathForPlane(alertMetricPlane(batch.rule.metric))`/alerts/rules/batch`, {
    body: batch,
  });

export const deleteAlertRule = (id: string, plane?: DataPlane) =>
  apiClient.delete(pathForPlane(plane)`/alerts/rules/${id}`);

/**
 * Marked isFetch although it is a POST, so a remembered key for it is dropped by forgetFetches
 * after a save.
 */
export const evaluateAlerts = () =>
  apiClient.post<AlertEvaluationResponse>("/alerts/evaluate", {
    isFetch: true,
  });

export const competitorStatus = () => apiClient.get<OfferWatchStatus>("/competitors/status");

export const competitors = () => apiClient.get<OfferWatchSeller[]>("/competitors");

/**
 * Reads the same URL as competitors, but lets the caller filter. Without an argument, the query is
 * an empty object.
 */
export const competitorList = (query: object = {}) =>
  apiClient.get<OfferWatchSeller[]>("/competitors", { query });

/** Returns the seller that an ID or a link belongs to. */
export const parseCompetitor = (input: string) =>
  apiClient.post<ParsedSellerInput>("/competitors/parse", { body: { input }, isFetch: true });

/**
 * This is sent to the list's own URL. For isRelated, a later change to /competitors/7 therefore
 * concerns a lost request of this kind, because that URL starts with /competitors/.
 */
export const addCompetitor = (competitor: TrackSellerRequest) =>
  apiClient.post<OfferWatchSeller>("/competitors", { body: competitor });

/**
 * Only the status and the display name can be changed, and either can be left out.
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

/** The response is empty if there was nothing to check. */
export const checkCompetitorsNow = () =>
  apiClient.post<OfferWatchCheckResult | null | undefined>("/competitors/check", {
    isFetch: true,
  });

export const monitoredAsins = () => apiClient.get<MonitoredProduct[]>("/competitors/asins");

/**
 * Takes a whole list in one request, while removeMonitoredAsin takes one ASIN at a time.
 * isIdempotent declares that sending the same list twice has the same effect as sending it once.
 */
export const addMonitoredAsins = (asins: string[]) =>
  apiClient.post<MonitoredAsinsResult>("/competitors/asins", {
    body: { asins },
    isIdempotent: true,
  });

export const removeMonitoredAsin = (asin: string) => apiClient.delete(path`/competitors/asins/${asin}`);

export const competitorSettings = () => apiClient.get<OfferWatchSettings>("/competitors/settings");

/**
 * The input type differs from the type of the response, which is the one that competitorSettings
 * reads. Callers can thus use the response as the new settings.
 */
export const putCompetitorSettings = (settings: OfferWatchSettingsInput) =>
  apiClient.put<OfferWatchSettings>("/competitors/settings", { body: settings });

export const offerWatchBulk = (command: OfferWatchBulkRequest) =>
  apiClient.post<OfferWatchBulkResult>("/competitors/offer-watch", {
    body: command,
    isIdempotent: true,
  });
