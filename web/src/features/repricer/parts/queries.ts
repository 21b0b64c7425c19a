/*
 * The repricer's read requests, each pairing a cache key with its API call. Where a request takes
 * an argument, the same argument goes into the key, so different inputs are cached apart. Two
 * components that use the same hook with the same input share one cache entry.
 */
import { useQuery } from "@tanstack/react-query";
import { repricerApi, repricerKeys } from "#core/api/operations/repricer.ts";
import type { RepricerAnalyticsFilters, RepricerListingQuery } from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { useListQuery } from "#ui/hooks/use-list.ts";

/** `tableState` is the table state that the query was built from. */
export const useRepricerDashboard = <TableState>(tableState: TableState, query: RepricerListingQuery) =>
  useListQuery(tableState, {
    queryKey: repricerKeys.dashboard(query),
    queryFn: () => repricerApi.dashboard(query),
  });

/**
 * Passes the filters both as the table state and as the query, since here they are the same thing.
 * Nothing is fetched until `enabled` is true.
 */
export const useRepricerAnalytics = (filters: RepricerAnalyticsFilters, enabled: boolean) =>
  useListQuery(filters, {
    queryKey: repricerKeys.analytics(filters),
    queryFn: () => repricerApi.analytics(filters),
    enabled,
  });

/**
 * An empty id means that no listing is chosen, so no request is sent.
 */
export const useRepricerDetail = (id: string) =>
  useQuery({
    queryKey: repricerKeys.detail(id),
    queryFn: () => repricerApi.detail(id),
    enabled: id !== "",
  });

/**
 * Without a channel, the request isn't narrowed to one.
 */
export const useRepricerStrategies = (channel?: RepricerChannel) =>
  useQuery({ queryKey: repricerKeys.strategies(channel), queryFn: () => repricerApi.strategies(channel) });

export const useRepricerWorkflows = () =>
  useQuery({ queryKey: repricerKeys.workflows, queryFn: repricerApi.workflows });

export const useWorkflowRuns = (id: string) =>
  useQuery({ queryKey: repricerKeys.workflowRuns(id), queryFn: () => repricerApi.workflowRuns(id) });

export const useRepricerIntegrations = () =>
  useQuery({ queryKey: repricerKeys.integrations, queryFn: repricerApi.integrations });

export const useRepricerViews = () => useQuery({ queryKey: repricerKeys.views, queryFn: repricerApi.views });

export const useCostImports = () =>
  useQuery({ queryKey: repricerKeys.imports, queryFn: repricerApi.imports });
