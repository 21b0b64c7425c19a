/*
 * Provides the React Query hooks for profit analytics. They all go through `useProfitQuery`, which
 * holds back requests for invalid periods and sets the shared caching rules. Each hook passes the
 * same arguments to the key and to the request, and the two must stay in step, or one selection
 * could show the cached result of another.
 */
import { keepPreviousData, type QueryKey, useQuery } from "@tanstack/react-query";
import {
  profitAnalyticsApi as api,
  type BreakdownOptions,
  profitAnalyticsKeys as keys,
} from "#core/api/operations/business-analytics.ts";
import type { BreakdownDimension, MoverMetric } from "#core/api/records/business-analytics.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import {
  type ChartStep,
  type Comparison,
  isValidProfitPeriod,
  type ProfitPeriod,
} from "#ui/money/profit-period.ts";
import type { PeriodSelection } from "./profit-tabs.ts";

const PROFIT_QUERY_STALE_MS = 60_000;

/**
 * While a new key loads, `data` still holds the result of the previous key, so it can briefly
 * belong to another period.
 */
const useProfitQuery = <Data>(
  range: ProfitPeriod,
  queryKey: QueryKey,
  queryFn: () => Promise<Data>,
  isEnabled = true,
) =>
  useQuery({
    queryKey,
    queryFn,
    enabled: isEnabled && isValidProfitPeriod(range),
    placeholderData: keepPreviousData,
    staleTime: PROFIT_QUERY_STALE_MS,
  });

export const useProfitDashboard = (range: ProfitPeriod, compare: Comparison, step?: ChartStep) =>
  useProfitQuery(range, keys.dashboard(range, compare, step), () => api.dashboard(range, compare, step));

/**
 * Sleek leaves the step out of both the key and the request, so changing the granularity there
 * doesn't load the dashboard again.
 */
const LAYOUT_OPTIONS = byLayout({ usesStep: false }, { usesStep: true });

/** Shared by the overview and the export menu. */
export const useOverviewDashboard = ({ range, compare, step }: PeriodSelection) =>
  useProfitDashboard(range, compare, LAYOUT_OPTIONS.usesStep ? step : undefined);

export const useProfitTrend = (range: ProfitPeriod, step: ChartStep, compare: Comparison) =>
  useProfitQuery(range, keys.trend(range, step, compare), () => api.trend(range, step, compare));

export const useProfitBreakdown = (
  range: ProfitPeriod,
  dimension: BreakdownDimension,
  options: BreakdownOptions,
) =>
  useProfitQuery(range, keys.breakdown(range, dimension, options), () =>
    api.breakdown(range, dimension, options),
  );

export const useProfitCompare = (
  range: ProfitPeriod,
  dimension: BreakdownDimension,
  rowKeys: readonly string[],
) => {
  // Outside this range, nothing is requested. `data` can still hold the last comparison, for
  // example after going from two rows to one.
  const canCompare = rowKeys.length >= 2 && rowKeys.length <= 4;
  return useProfitQuery(
    range,
    keys.compare(range, dimension, rowKeys),
    () => api.compare(range, dimension, rowKeys),
    canCompare,
  );
};

export const useProfitSales = (range: ProfitPeriod, compare: Comparison, metric: MoverMetric) =>
  useProfitQuery(range, keys.sales(range, compare, metric), () => api.sales(range, compare, metric));
