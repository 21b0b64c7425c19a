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
import { homeDaysOf, pendingRun } from "./days.ts";
import { figureOf, type HomeMetricFigure } from "./figures.ts";
import { pipelineOf } from "./pipeline.ts";
import { stockHealthOf } from "./stock.ts";

export const HOME_PERIODS = ["7d", "30d", "90d"] as const;
export type HomePeriod = (typeof HOME_PERIODS)[number];

export const periodWords = (period: HomePeriod) => period.replace("d", " days");

const NEWEST_LEADS = { limit: 500, sort: "-discovered_at" };

/**
 * Loads the data from Amazon research, or from Keepa research if Amazon research has none. The Leads and Watchlists
 * pages do the same.
 */
function useFilledPlane<Data, Key extends QueryKey>(
  queryOf: (plane: DataPlane) => UseQueryOptions<Data, Error, Data, Key>,
  countOf: (data: Data) => number,
) {
  const amazon = useQuery(queryOf("amazon"));
  const isEmpty = amazon.data !== undefined && countOf(amazon.data) === 0;
  const keepa = useQuery({ ...queryOf("keepa"), enabled: isEmpty });
  return isEmpty && (keepa.data || !keepa.isError) ? keepa : amazon;
}

export type HomeAlert = Notification & { plane: DataPlane };

/**
 * Returns the alerts of both data sources, newest first. If one request fails, returns only the alerts of the other.
 */
async function latestAlerts(): Promise<HomeAlert[]> {
  const [amazon, keepa] = await Promise.allSettled([
    endpoints.notifications(50),
    endpoints.notifications(50, {}, "keepa"),
  ]);
  if (amazon.status === "rejected" && keepa.status === "rejected") throw amazon.reason;
  const itemsOf = (answer: typeof amazon) => (answer.status === "fulfilled" ? answer.value.items : []);
  return mergePlaneLists({ amazon: itemsOf(amazon), keepa: itemsOf(keepa) }, ({ created_at }) => created_at);
}

/** Refetches the alerts when their counts change, so that the two always match. */
function useLatestAlerts() {
  const alerts = useQuery({ queryKey: qk.notifications, queryFn: latestAlerts, staleTime: 0 });
  const counts = useNotificationSummaries().map(({ all }) => `${all?.total} ${all?.unread}`);
  const told = useRef(counts);
  useEffect(() => {
    // There's no need to refetch when the counts load for the first time.
    const isNews = told.current.length === counts.length && told.current.join() !== counts.join();
    told.current = counts;
    if (isNews) void alerts.refetch({ cancelRefetch: false });
  });
  return alerts;
}

const useSeries = (query: BusinessAnalyticsQuery, enabled: boolean, postedThrough?: string) =>
  useQuery({
    queryKey: qk.businessAnalytics(query),
    queryFn: () => endpoints.businessAnalytics(query),
    select: ({ series }) => homeDaysOf(series, postedThrough),
    enabled,
  });

export type HomeDashboardData = ReturnType<typeof useHomeDashboardData>;

/** Sends all of the dashboard's requests, and prepares the data that several tiles need. */
export function useHomeDashboardData(period: HomePeriod) {
  const leads = useFilledPlane(
    (plane) => leadsQuery(NEWEST_LEADS, plane),
    ({ total }) => total,
  );
  const alerts = useLatestAlerts();
  const watchlists = useFilledPlane(watchlistsQuery, ({ length }) => length);
  const integrations = useQuery(integrationsQuery);
  const business = useQuery(businessOverviewQuery({ period }));

  const overview = business.data;
  const { previous_start, end, ledger, posted_through, has_data: hasBusiness = false } = overview ?? {};
  const start = overview?.start ?? "";
  const posted = Boolean(ledger) && ledger !== "none";
  // Load the current and the previous period as a single series.
  const both = previous_start && end ? { period: "custom", start: previous_start, end } : { period };
  const trend = useSeries({ ...both, group: "day" }, posted, posted_through);
  const looksBack = hasBusiness && !posted && period === "7d";
  const lookBack = useSeries({ period: "90d", group: "day" }, looksBack);

  const days = (posted && trend.data) || [];
  const current = days.filter(({ date }) => date >= start);
  const hasTrend = current.some((day) => day.posted && (day.profit || day.revenue));
  const figure = (key: string) => figureOf(overview, key);
  const currency = overview?.metrics.find(({ key }) => key === "net_profit")?.currency || overview?.currency;

  return {
    queries: { leads, alerts, watchlists, integrations, business, trend },
    unread: useUnreadNotificationCount(),
    period,
    words: periodWords(period),
    demo: useMoneyContext().demo,
    currency,
    money: (amount: number) => formatCurrency(amount, currency) ?? String(amount),
    hasBusiness,
    posted,
    figure,
    /** Returns an unknown figure if nothing is posted. */
    moneyFig: (key: string): HomeMetricFigure => ({
      ...figure(key),
      ...(!posted && { value: null, status: "unknown" }),
    }),
    current,
    previous: days.filter(({ date }) => date < start),
    hasTrend,
    partialPeriod: hasTrend && pendingRun(current).length > 0,
    lastPostedDay: looksBack ? lookBack.data?.findLast((day) => day.posted) : undefined,
    health: stockHealthOf({
      skus: figure("active_listings").value,
      inStock: figure("in_stock").value,
      low: figure("low_stock").value,
      days: figure("days_of_supply").value,
    }),
    pipeline: leads.data && pipelineOf(leads.data),
  };
}
