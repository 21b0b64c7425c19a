/*
 * Gathers everything the home dashboard shows. The business overview comes first: its dates and
 * ledger state decide whether the daily series is requested, and for which dates. That series is
 * then split into the current and the previous period. Leads, watchlists, alerts and integrations
 * load independently of it.
 */
import { type QueryKey, type UseQueryOptions, useQuery } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { businessOverviewQuery, integrationsQuery, leadsQuery, watchlistsQuery } from "#core/api/queries.ts";
import type { BusinessAnalyticsQuery } from "#core/api/records/business.ts";
import type { DataPlane } from "#core/api/records/common.ts";
import type { Notification } from "#core/api/records/notifications.ts";
import { useNotificationSummaries, useUnreadNotificationCount } from "#frame/notification-bell.tsx";
import { formatCurrency } from "#shared/format.ts";
import { useMoneyContext } from "#ui/money/use-money-context.ts";
import { mergePlaneLists } from "#ui/product/record-planes.ts";
import { getUnpostedDays, toHomeDays } from "./days.ts";
import { getOverviewFigure, type HomeMetricFigure } from "./figures.ts";
import { summarizePipeline } from "./pipeline.ts";
import { stockHealthOf } from "./stock.ts";

export const HOME_PERIODS = ["7d", "30d", "90d"] as const;
export type HomePeriod = (typeof HOME_PERIODS)[number];

export const periodWords = (period: HomePeriod) => period.replace("d", " days");

const NEWEST_LEADS_OPTIONS = { limit: 500, sort: "-discovered_at" };

/**
 * Loads the data from Amazon research, or from Keepa research if Amazon research has none. The Leads and Watchlists
 * pages do the same.
 */
function useAmazonOrKeepaQuery<Data, Key extends QueryKey>(
  createQuery: (plane: DataPlane) => UseQueryOptions<Data, Error, Data, Key>,
  countItems: (data: Data) => number,
) {
  const amazon = useQuery(createQuery("amazon"));
  // While Amazon research is loading, or if it failed without data, this is false, so Keepa is
  // asked only after a confirmed empty result.
  const isEmpty = amazon.data !== undefined && countItems(amazon.data) === 0;
  const keepa = useQuery({ ...createQuery("keepa"), enabled: isEmpty });
  // While Keepa loads, its pending state is returned. If it fails without data, the empty Amazon
  // result is returned instead of the error.
  return isEmpty && (keepa.data || !keepa.isError) ? keepa : amazon;
}

/** The most alerts to fetch from each data source. */
const MAX_ALERTS = 50;

export type HomeAlert = Notification & { plane: DataPlane };

/**
 * Returns the alerts of both data sources, newest first. If one request fails, returns only the alerts of the other.
 */
async function fetchLatestAlerts(): Promise<HomeAlert[]> {
  const [amazon, keepa] = await Promise.allSettled([
    endpoints.notifications(MAX_ALERTS),
    endpoints.notifications(MAX_ALERTS, {}, "keepa"),
  ]);
  // `allSettled` doesn't reject, so a complete failure has to be thrown here for the query to
  // report an error.
  if (amazon.status === "rejected" && keepa.status === "rejected") throw amazon.reason;
  const getItems = (result: typeof amazon) => (result.status === "fulfilled" ? result.value.items : []);
  return mergePlaneLists(
    { amazon: getItems(amazon), keepa: getItems(keepa) },
    ({ created_at }) => created_at,
  );
}

/** Refetches the alerts when their counts change, so that the two always match. */
function useLatestAlerts() {
  const alerts = useQuery({ queryKey: qk.notifications, queryFn: fetchLatestAlerts, staleTime: 0 });
  // Includes the unread count, because reading an alert changes it while the total stays the same:
  // "12 3" becomes "12 2".
  const loadedCounts = useNotificationSummaries().map(({ all }) => `${all?.total} ${all?.unread}`);
  const previousCounts = useRef(loadedCounts);
  // Runs after every render, as it has no dependency list. The comparison with the stored counts
  // is what prevents endless refetching.
  useEffect(() => {
    // There's no need to refetch when a count loads for the first time.
    const isFirstLoad = loadedCounts.length !== previousCounts.current.length;
    const hasChanged = loadedCounts.join() !== previousCounts.current.join();
    // Also needed after a first load, or the next render would mistake those counts for a change.
    previousCounts.current = loadedCounts;
    // Joins a request that is already running instead of restarting it.
    if (hasChanged && !isFirstLoad) void alerts.refetch({ cancelRefetch: false });
  });
  return alerts;
}

const useDailySeries = (query: BusinessAnalyticsQuery, enabled: boolean, postedThrough?: string) =>
  useQuery({
    queryKey: qk.businessAnalytics(query),
    queryFn: () => endpoints.businessAnalytics(query),
    // Converting in `select` keeps the raw series in the cache, so a new `postedThrough` takes
    // effect without another request.
    select: ({ series }) => toHomeDays(series, postedThrough),
    enabled,
  });

export type HomeDashboardData = ReturnType<typeof useHomeDashboardData>;

/** Sends all of the dashboard's requests, and prepares the data that several tiles need. */
export function useHomeDashboardData(period: HomePeriod) {
  const leads = useAmazonOrKeepaQuery(
    (plane) => leadsQuery(NEWEST_LEADS_OPTIONS, plane),
    ({ total }) => total,
  );
  const alerts = useLatestAlerts();
  const watchlists = useAmazonOrKeepaQuery(watchlistsQuery, ({ length }) => length);
  const integrations = useQuery(integrationsQuery);
  const business = useQuery(businessOverviewQuery({ period }));

  const overview = business.data;
  const { previous_start, end, ledger, posted_through, has_data: hasBusiness = false } = overview ?? {};
  const start = overview?.start ?? "";
  // Also false until the overview has loaded, which holds back the daily series until its dates
  // are known.
  const hasPostings = Boolean(ledger) && ledger !== "none";
  // Load the current and the previous period as a single series.
  const trendPeriod = previous_start && end ? { period: "custom", start: previous_start, end } : { period };
  const trend = useDailySeries({ ...trendPeriod, group: "day" }, hasPostings, posted_through);
  // Seven days may be too short to find the last day with figures, so a longer series is loaded
  // just for `lastPostedDay`.
  const shouldLoadLast90Days = hasBusiness && !hasPostings && period === "7d";
  const last90Days = useDailySeries({ period: "90d", group: "day" }, shouldLoadLast90Days);

  // A disabled query can still return cached data, so the days are emptied explicitly when nothing
  // is posted.
  const days = hasPostings ? (trend.data ?? []) : [];
  // Compares the dates as text, which relies on the year-month-day form. If the series runs from
  // 2025-03-01 and the period starts on 2025-03-08, the first seven days belong to the previous
  // period.
  const currentDays = days.filter(({ date }) => date >= start);
  // Days with neither profit nor revenue don't make a trend, even if they are posted.
  const hasTrend = currentDays.some((day) => day.isPosted && (day.profit || day.revenue));
  const getFigure = (key: string) => getOverviewFigure(overview, key);
  // Prefers the currency of the net profit, and falls back to that of the overview.
  const currency = overview?.metrics.find(({ key }) => key === "net_profit")?.currency || overview?.currency;

  return {
    queries: { leads, alerts, watchlists, integrations, business, trend },
    unreadCount: useUnreadNotificationCount(),
    period,
    periodLabel: periodWords(period),
    demo: useMoneyContext().demo,
    currency,
    formatMoney: (amount: number) => formatCurrency(amount, currency) ?? String(amount),
    hasBusiness,
    hasPostings,
    getFigure,
    /** Returns an unknown figure if nothing is posted. */
    moneyFig: (key: string): HomeMetricFigure => ({
      ...getFigure(key),
      ...(!hasPostings && { value: null, status: "unknown" }),
    }),
    currentDays,
    previousDays: days.filter(({ date }) => date < start),
    hasTrend,
    partialPeriod: hasTrend && getUnpostedDays(currentDays).length > 0,
    lastPostedDay: shouldLoadLast90Days ? last90Days.data?.findLast((day) => day.isPosted) : undefined,
    stockHealth: stockHealthOf({
      skus: getFigure("active_listings").value,
      inStock: getFigure("in_stock").value,
      low: getFigure("low_stock").value,
      days: getFigure("days_of_supply").value,
    }),
    pipeline: leads.data && summarizePipeline(leads.data),
  };
}
