/** Queries that several places use, with their keys. */
import { queryOptions } from "@tanstack/react-query";
import { endpoints, qk } from "./endpoints.ts";
import { keepaApi, keepaKeys } from "./operations/keepa.ts";
import type { DataPlane } from "./plane.ts";
import type { PeriodQuery } from "./records/business.ts";
import type { LeadListQuery, SavedItemQuery } from "./records/sourcing.ts";

export const integrationsQuery = queryOptions({
  queryKey: qk.integrations,
  queryFn: () => endpoints.integrations(),
});

/**
 * The key starts with that of `qk.me`, so invalidating the user's record also reloads these
 * preferences.
 */
export const notificationPrefsQuery = queryOptions({
  queryKey: qk.notificationPrefs,
  queryFn: () => endpoints.notificationPrefs(),
});

export const sourcingSettingsQuery = queryOptions({
  queryKey: qk.settings,
  queryFn: () => endpoints.getSourcingSettings(),
});

/**
 * Invalidating `qk.settings` reaches this entry too, because its key is a prefix of this one.
 */
export const sourcingScopeQuery = queryOptions({
  queryKey: qk.settingsScope,
  queryFn: () => endpoints.getSourcingScope(),
});

/**
 * Without a plane, the key falls back to "amazon". A call that leaves the plane out therefore
 * shares its cache entry with one that passes "amazon".
 */
export const leadsQuery = (query: LeadListQuery, plane?: DataPlane) =>
  queryOptions({ queryKey: qk.leads(query, plane), queryFn: () => endpoints.leads(query, plane) });

/**
 * The number of days is part of the key, so 30 and 90 days of the same product are fetched and
 * cached separately.
 */
export const historyQuery = (asin: string, days: number) =>
  queryOptions({ queryKey: qk.history(asin, days), queryFn: () => endpoints.history(asin, days) });

/** The team's notes on a product. */
export const notesQuery = (asin: string) =>
  queryOptions({ queryKey: qk.notes(asin), queryFn: () => endpoints.notes(asin) });

export const savedItemsQuery = (query: SavedItemQuery, plane?: DataPlane) =>
  queryOptions({ queryKey: qk.savedItems(query, plane), queryFn: () => endpoints.savedItems(query, plane) });

export const watchlistsQuery = (plane: DataPlane) =>
  queryOptions({ queryKey: qk.watchlistsOf(plane), queryFn: () => endpoints.watchlists(plane) });

export const businessOverviewQuery = (period: PeriodQuery) =>
  queryOptions({ queryKey: qk.businessOverview(period), queryFn: () => endpoints.businessOverview(period) });

/** The sellers in the seller activity alert. */
export const alertedSellersQuery = queryOptions({
  queryKey: qk.competitorList(),
  // Asks for the list without filters. The key was also built without a query, so it ends in an
  // empty object, and invalidating it reaches filtered competitor lists as well.
  queryFn: () => endpoints.competitorList(),
});

export const discoverStatusQuery = queryOptions({
  queryKey: qk.discoverStatus,
  queryFn: () => endpoints.discoverStatus(),
});

export const brandWatchlistQuery = queryOptions({
  queryKey: qk.brandWatchlist,
  queryFn: () => endpoints.brandWatchlist(),
});

/**
 * Unlike the others, this key comes from `keepaKeys`, so look there and not in `qk` when the
 * status must be refreshed.
 */
export const keepaStatusQuery = queryOptions({
  queryKey: keepaKeys.status,
  queryFn: () => keepaApi.status(),
});
