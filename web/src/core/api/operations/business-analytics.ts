/*
 * Requests profit figures and builds the matching query keys. Both sides pass the period through
 * profitPeriodParams, so a request and its key agree on which dates count. A change to that
 * function affects the two together.
 */
import { apiClient } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type {
  BreakdownDimension,
  MoverMetric,
  ProfitBreakdown,
  ProfitComparison,
  ProfitDashboard,
  ProfitSales,
  ProfitTable,
  ProfitTrend,
} from "../records/business-analytics.ts";

interface Period {
  preset: string;
  start?: string;
  end?: string;
}

export interface BreakdownOptions {
  sort?: string;
  order?: "asc" | "desc";
  q?: string;
  limit?: number;
}

/** Leaves out the dates unless the period is custom, because they may be left over from an earlier choice. */
const profitPeriodParams = ({ preset, start, end }: Period): Period =>
  preset === "custom" ? { preset, start, end } : { preset };

/**
 * The parameters are spread last, so they would replace a period field of the same name.
 */
const toPeriodOptions = (period: Period, params: object) => ({
  query: { ...profitPeriodParams(period), ...params },
});

/**
 * Each view sends the period plus its own parameters. An omitted granularity is passed on as
 * undefined, while the keys below use "auto" in its place.
 */
export const profitAnalyticsApi = {
  dashboard: (period: Period, compare: string, granularity?: string) =>
    apiClient.get<ProfitDashboard>(
      "/analytics/profit/dashboard",
      toPeriodOptions(period, { compare, granularity }),
    ),
  trend: (period: Period, granularity: string, compare = "none") =>
    apiClient.get<ProfitTrend>("/analytics/profit/trend", toPeriodOptions(period, { granularity, compare })),
  breakdown: (period: Period, dimension: BreakdownDimension, options: BreakdownOptions = {}) =>
    apiClient.get<ProfitBreakdown>(
      "/analytics/profit/breakdown",
      toPeriodOptions(period, { dimension, ...options }),
    ),
  compare: (period: Period, dimension: BreakdownDimension, keys: readonly string[], granularity?: string) =>
    apiClient.get<ProfitComparison>(
      "/analytics/profit/compare",
      toPeriodOptions(period, { dimension, keys, granularity }),
    ),
  sales: (period: Period, compare: string, metric: MoverMetric, limit = 10) =>
    apiClient.get<ProfitSales>(
      "/analytics/profit/sales",
      toPeriodOptions(period, { compare, metric, limit }),
    ),
  // Returns a blob instead of parsed data. The options come last and can therefore override the
  // table or the period.
  exportCsv: (table: ProfitTable, period: Period, options: object = {}) =>
    apiClient.blob("/analytics/profit/export.csv", {
      query: { table, ...profitPeriodParams(period), ...options },
    }),
};

/**
 * Dates left over from a custom period don't reach the key. For example, the preset "month" with
 * an old start date gives the same key as "month" alone, so both share one cached result.
 */
const buildKey = (view: string, period: Period, ...more: unknown[]) => [
  "profit-analytics",
  view,
  profitPeriodParams(period),
  ...more,
];

/**
 * The key `all` is the first part of every other key here, so it matches all profit views at once.
 */
export const profitAnalyticsKeys = createKeyTable({
  all: ["profit-analytics"],
  dashboard: (period: Period, compare: string, step = "auto") => buildKey("dashboard", period, compare, step),
  trend: (period: Period, step: string, compare: string) => buildKey("trend", period, step, compare),
  breakdown: (period: Period, dimension: BreakdownDimension, options: BreakdownOptions) =>
    buildKey("breakdown", period, dimension, options),
  // The order of the compared keys counts: ["a", "b"] and ["b", "a"] give different query keys.
  compare: (period: Period, dimension: BreakdownDimension, keys: readonly string[], step = "auto") =>
    buildKey("compare", period, dimension, keys, step),
  sales: (period: Period, compare: string, metric: MoverMetric) => buildKey("sales", period, compare, metric),
});
