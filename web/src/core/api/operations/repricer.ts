/*
 * Holds the requests of the repricer: listings, saved views, strategies, workflows, automation and
 * cost imports. The flags show what a request does. `isFetch` marks previews and reads from a
 * marketplace, `isIdempotent` marks changes that can be repeated, and `isSentToAmazon` marks
 * requests that can reach Amazon. CSV files and cost imports have a preview and an apply step,
 * which build their input in the same way, so the user sees the effect of exactly what is sent
 * later.
 */
import { apiClient } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type {
  CostImportPreview,
  CostImportRecord,
  CostImportRequest,
  CostImportResult,
  LimitsPreview,
  LimitsPreviewRequest,
  MarketReadResult,
  PlanLimitUsage,
  RepricerAnalytics,
  RepricerAnalyticsFilters,
  RepricerAutomation,
  RepricerBulkRequest,
  RepricerBulkResult,
  RepricerCsv,
  RepricerCsvPreview,
  RepricerCsvResult,
  RepricerDashboard,
  RepricerDecision,
  RepricerIntegrations,
  RepricerListingChanges,
  RepricerListingDetail,
  RepricerListingQuery,
  RepricerListingSettings,
  RepricerSyncResult,
  RepricerView,
  WalmartImportResult,
} from "../records/repricer.ts";
import type { RepricerChannel, Strategy, StrategyBody } from "../records/repricer-strategies.ts";
import type {
  Workflow,
  WorkflowBody,
  WorkflowFilters,
  WorkflowPreview,
  WorkflowRun,
  WorkflowRunResult,
} from "../records/repricer-workflows.ts";
import { buildForm, path } from "./path.ts";

/**
 * The service assigns the ID, so a view is created and updated without it.
 */
type ViewBody = Omit<RepricerView, "id">;

/**
 * Shared by `previewImport` and `importCosts`, so that both send the same fields. An empty mapping
 * becomes undefined, which `buildForm` leaves out, whereas "{}" would be sent. `create_missing`
 * has to be the text "false", because a form holds strings and `buildForm` would drop a boolean
 * false.
 */
const buildCostImportForm = ({ file, mapping }: CostImportRequest) =>
  buildForm({
    file,
    mapping: Object.keys(mapping).length > 0 ? JSON.stringify(mapping) : undefined,
    create_missing: "false",
  });

export const repricerApi = {
  dashboard: (query?: RepricerListingQuery) =>
    apiClient.get<RepricerDashboard>("/repricer/dashboard", { query }),
  overview: () => apiClient.get("/repricer/overview"),
  analytics: (query: RepricerAnalyticsFilters) =>
    apiClient.get<RepricerAnalytics>("/repricer/analytics", { query }),
  syncListings: () => apiClient.post<RepricerSyncResult>("/repricer/listings/sync", { isFetch: true }),
  // The listings are named in the body and not in the path, so `recordIds` repeats them for the
  // client.
  bulk: (body: RepricerBulkRequest) =>
    apiClient.post<RepricerBulkResult>("/repricer/listings/bulk", {
      body,
      isIdempotent: true,
      recordIds: body.settings_ids,
    }),
  // Without a channel, "amazon" is used. `csvApply` has the same default, so a file previewed
  // without a channel is also applied to the same one.
  csvPreview: ({ csv, channel = "amazon" }: RepricerCsv) =>
    apiClient.post<RepricerCsvPreview>("/repricer/listings/csv/preview", {
      body: { csv, channel },
      isFetch: true,
    }),
  // Changes the listings, so it is flagged `isIdempotent` and not `isFetch`. The result is wrapped
  // in a `result` property, unlike the preview.
  csvApply: ({ csv, channel = "amazon" }: RepricerCsv) =>
    apiClient.post<{ result: RepricerCsvResult }>("/repricer/listings/csv/apply", {
      body: { csv, channel },
      isIdempotent: true,
    }),

  views: () => apiClient.get<RepricerView[]>("/repricer/views"),
  createView: (body: ViewBody) => apiClient.post<RepricerView>("/repricer/views", { body }),
  updateView: (id: string, body: ViewBody) => apiClient.put(path`/repricer/views/${id}`, { body }),
  deleteView: (id: string) => apiClient.delete(path`/repricer/views/${id}`),

  listing: (id: string) => apiClient.get<RepricerListingSettings>(path`/repricer/listings/${id}`),
  detail: (id: string) => apiClient.get<RepricerListingDetail>(path`/repricer/listings/${id}/detail`),
  updateListing: (id: string, body: RepricerListingChanges) =>
    apiClient.patch(path`/repricer/listings/${id}`, { body }),
  // The price is a string, so it is sent as entered, without rounding to a binary number. `until`
  // can be null but can't be left out, so the caller has to decide on it.
  manualPrice: (id: string, body: { price: string; until: string | null }) =>
    apiClient.post(path`/repricer/listings/${id}/manual-price`, { body, isIdempotent: true }),
  // Resuming can lead to a new price, which is why it is flagged `isSentToAmazon` and answers with
  // a decision.
  resume: (id: string) =>
    apiClient.post<RepricerDecision>(path`/repricer/listings/${id}/resume`, {
      isIdempotent: true,
      isSentToAmazon: true,
    }),
  recompute: (id: string) => apiClient.post(path`/repricer/listings/${id}/recompute`, { isIdempotent: true }),
  limitsPreview: (id: string, body: LimitsPreviewRequest) =>
    apiClient.post<LimitsPreview>(path`/repricer/listings/${id}/limits-preview`, { body, isFetch: true }),
  marketRead: (id: string) =>
    apiClient.post<MarketReadResult>(path`/repricer/listings/${id}/market-read`, { isFetch: true }),
  // `submit` chooses between two endpoints and not between two values of a field. With true, the
  // request goes to `/replay/submit` and is flagged as sent to Amazon. With false, it goes to
  // `/replay` with an empty body and counts as a fetch. Keep the flags with their paths, or a
  // trial run would be treated as a submission.
  replay: (id: string, submit: boolean) =>
    submit
      ? apiClient.post<RepricerDecision>(path`/repricer/listings/${id}/replay/submit`, {
          isIdempotent: true,
          isSentToAmazon: true,
        })
      : apiClient.post<RepricerDecision>(path`/repricer/listings/${id}/replay`, { body: {}, isFetch: true }),
  decisions: (query?: object) => apiClient.get("/repricer/decisions", { query }),
  events: (query?: object) => apiClient.get("/repricer/events", { query }),
  // The path contains the ID of the decision, but the request affects a listing. `recordIds`
  // therefore names the listing, which the caller has to supply.
  submitDecision: (id: string, listing: string) =>
    apiClient.post<RepricerDecision>(path`/repricer/decisions/${id}/submit`, {
      recordIds: [listing],
      isSentToAmazon: true,
    }),

  strategies: (channel?: RepricerChannel) =>
    apiClient.get<Strategy[]>("/repricer/strategies", { query: { channel } }),
  templates: () => apiClient.get("/repricer/strategy-templates"),
  createStrategy: (body: StrategyBody) => apiClient.post<{ id: string }>("/repricer/strategies", { body }),
  // The type leaves out `channel`, so a strategy keeps the channel it was created with.
  updateStrategy: (id: string, body: Omit<StrategyBody, "channel">) =>
    apiClient.patch(path`/repricer/strategies/${id}`, { body }),
  deleteStrategy: (id: string) => apiClient.delete(path`/repricer/strategies/${id}`),
  makeDefault: (id: string) =>
    apiClient.post(path`/repricer/strategies/${id}/make-default`, { isIdempotent: true }),

  workflows: () => apiClient.get<Workflow[]>("/repricer/workflows"),
  workflowRuns: (id: string) => apiClient.get<WorkflowRun[]>(path`/repricer/workflows/${id}/runs`),
  createWorkflow: (body: WorkflowBody) => apiClient.post<{ id: string }>("/repricer/workflows", { body }),
  updateWorkflow: (id: string, body: WorkflowBody) =>
    apiClient.put(path`/repricer/workflows/${id}`, { body }),
  deleteWorkflow: (id: string) => apiClient.delete(path`/repricer/workflows/${id}`),
  // Takes the filters alone, so a workflow can be previewed before it is saved and has an ID.
  previewWorkflow: (body: WorkflowFilters) =>
    apiClient.post<WorkflowPreview>("/repricer/workflows/preview", { body, isFetch: true }),
  // Not flagged `isIdempotent`, unlike `resume`: a second call asks for another run.
  runWorkflow: (id: string) =>
    apiClient.post<WorkflowRunResult>(path`/repricer/workflows/${id}/run`, { isSentToAmazon: true }),

  integrations: () => apiClient.get<RepricerIntegrations>("/repricer/integrations"),
  limits: () => apiClient.get<PlanLimitUsage[]>("/repricer/limits"),
  automation: () => apiClient.get<RepricerAutomation>("/repricer/automation"),
  // Sends the wanted state, and the answer has the same type as `automation`, so it can replace
  // the value read before.
  setAutomation: (enabled: boolean) =>
    apiClient.put<RepricerAutomation>("/repricer/automation", { body: { enabled } }),
  imports: () => apiClient.get<CostImportRecord[]>("/repricer/imports"),
  // The source is part of the path and isn't repeated in the form. Preview and import must get the
  // same request, or the preview describes another import.
  previewImport: (request: CostImportRequest) =>
    apiClient.post<CostImportPreview>(path`/repricer/imports/${request.source}/preview`, {
      form: buildCostImportForm(request),
      isFetch: true,
    }),
  importCosts: (request: CostImportRequest) =>
    apiClient.post<CostImportResult>(path`/repricer/imports/${request.source}`, {
      form: buildCostImportForm(request),
      isIdempotent: true,
    }),
  // Starts the import with a POST without a body, flagged `isFetch` like `syncListings`.
  walmartImport: () => apiClient.post<WalmartImportResult>("/repricer/walmart/import", { isFetch: true }),
  walmartInsights: (id: string) =>
    apiClient.post(path`/repricer/walmart/listings/${id}/insights`, { isFetch: true }),
};

/**
 * The keys share the first element "repricer", which `all` holds by itself.
 */
export const repricerKeys = createKeyTable({
  all: ["repricer"],
  dashboard: (query: RepricerListingQuery) => ["repricer", "dashboard", query],
  detail: (id: string) => ["repricer", "detail", id],
  // Without a channel, the key ends in "all", so the unfiltered list has a defined key of its own:
  // `["repricer", "strategies", "all"]`. The request itself still gets undefined and not "all".
  strategies: (channel?: RepricerChannel) => ["repricer", "strategies", channel ?? "all"],
  workflows: ["repricer", "workflows"],
  // Uses "workflow-runs" and not "workflows" as its second element, so the runs aren't under the
  // key of the workflow list.
  workflowRuns: (id: string) => ["repricer", "workflow-runs", id],
  analytics: (filters: RepricerAnalyticsFilters) => ["repricer", "analytics", filters],
  integrations: ["repricer", "integrations"],
  views: ["repricer", "views"],
  imports: ["repricer", "imports"],
});
