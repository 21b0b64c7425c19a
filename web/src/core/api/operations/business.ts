/*
 * Covers the seller's own figures: overviews, reports, orders and finance. The sync requests and
 * report builders are POST requests marked isFetch, so forgetFetches drops their remembered keys.
 * The settlement import isn't marked that way, because it hands over a file.
 */
import { apiClient } from "../client.ts";
import type {
  AmazonOrder,
  BusinessAnalytics,
  BusinessAnalyticsQuery,
  BusinessOverview,
  DateRange,
  PeriodQuery,
  ProductProfitRow,
  ProfitAndLoss,
  Report,
  SettlementImportResult,
  SyncResult,
} from "../records/business.ts";
import { buildForm, path } from "./path.ts";

export const businessOverview = (query: PeriodQuery) =>
  apiClient.get<BusinessOverview>("/business/overview", { query });

export const businessAnalytics = (query: BusinessAnalyticsQuery) =>
  apiClient.get<BusinessAnalytics>("/business/analytics", { query });

export const businessProducts = (query: PeriodQuery) =>
  apiClient.get<ProductProfitRow[]>("/business/products", { query });

export const businessInventory = (query: object = {}) => apiClient.get("/business/inventory", { query });

export const businessSync = () => apiClient.post<SyncResult>("/business/sync", { isFetch: true });

/**
 * The type selects the URL and the definition travels in the body. exportReport takes the same two
 * values, so a report on screen can be exported from the same definition.
 */
export const buildReport = (type: string, definition: object) =>
  apiClient.post<Report>(path`/reports/${type}`, { body: definition, isFetch: true });

/**
 * A POST that returns a blob, because the definition needs a body. The format goes into the query,
 * apart from the definition.
 */
export const exportReport = (type: string, definition: object, format: "csv" | "xlsx") =>
  apiClient.blobPost(path`/reports/${type}/export`, { query: { format }, body: definition, isFetch: true });

export const syncOrders = (days: number) => apiClient.post("/orders/sync", { body: { days }, isFetch: true });

export const orders = (limit = 100) => apiClient.get<AmazonOrder[]>("/orders", { query: { limit } });

export const syncTransactions = (days: number) =>
  apiClient.post("/finance/transactions/sync", { body: { days }, isFetch: true });

export const syncSettlementReports = () =>
  apiClient.post("/finance/settlements/sync-reports", { isFetch: true });

/**
 * The file is sent as a form field named "file" instead of a JSON body.
 */
export const importSettlement = (file: File) =>
  apiClient.post<SettlementImportResult>("/finance/settlements/import", { form: buildForm({ file }) });

export const pnl = (query: DateRange) => apiClient.get<ProfitAndLoss>("/finance/pnl", { query });

export const daily = (query: DateRange) => apiClient.get("/finance/daily", { query });
