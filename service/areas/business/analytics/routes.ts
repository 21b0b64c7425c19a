/*
 * Serves the profit views and their CSV export. A view request is parsed first, so invalid options
 * are refused even if a response is cached. It then drops outdated entries, and either reuses a
 * stored response or creates and stores a new one. The export doesn't use this cache.
 */
import type { ProfitResponse } from "#core/api/records/business-analytics.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { rejectField } from "#service/kernel/refusal.ts";
import { get } from "#service/kernel/route.ts";
import { defineCache } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getBreakdown, getComparison } from "./breakdown.ts";
import { getDashboard, getTrend } from "./dashboard.ts";
import { createExport, isProfitTable } from "./exports.ts";
import { type ProfitQuery, parseProfitQuery } from "./profit-query.ts";
import { getSales } from "./sales.ts";

const CACHE_DURATION = 2 * MINUTE;

interface CachedResponse {
  response: ProfitResponse;
  createdAt: number;
  /** The version of the account at that time. */
  version: number;
}

/**
 * Each workspace has its own map, so the keys don't need to name the workspace.
 */
const getCachedResponses = defineCache((_: Workspace) => new Map<string, CachedResponse>());

function deleteOutdatedResponses(
  cachedResponses: Map<string, CachedResponse>,
  currentVersion: number,
  now: number,
): void {
  for (const [key, { version, createdAt }] of cachedResponses) {
    // A new account version outdates an entry at once. Otherwise it lasts two minutes, and is
    // still used at exactly that age.
    if (version !== currentVersion || now - createdAt > CACHE_DURATION) cachedResponses.delete(key);
  }
}

const createViewRoute = (name: string, createResponse: (query: ProfitQuery) => ProfitResponse) =>
  get(`/analytics/profit/${name}`, "analytics.profitability", (context): ProfitResponse => {
    const { workspace, searchParams, now } = context;
    const query = parseProfitQuery(context);
    const { version } = query.account;
    const cachedResponses = getCachedResponses(workspace);
    deleteOutdatedResponses(cachedResponses, version, now);
    // The parameters go into the key in the order of the request, so the same options in another
    // order get their own entry.
    const key = `${name}?${searchParams}`;
    const cachedResponse = cachedResponses.get(key)?.response;
    // Marks a copy as cached, because changing the stored response would alter what was kept from
    // its creation.
    if (cachedResponse)
      return { ...cachedResponse, provenance: { ...cachedResponse.provenance, cached: true } };
    const response = createResponse(query);
    cachedResponses.set(key, { response, createdAt: now, version });
    return response;
  });

export const analyticsRoutes = [
  createViewRoute("dashboard", getDashboard),
  createViewRoute("trend", getTrend),
  createViewRoute("breakdown", getBreakdown),
  createViewRoute("compare", getComparison),
  createViewRoute("sales", getSales),
  get(
    "/analytics/profit/export.csv",
    { permission: "analytics.profitability", audit: "profit.export" },
    (context) => {
      // The table is checked before the options are parsed, and the audit details are added before
      // the file is built.
      const table = context.searchParams.get("table") ?? "";
      if (!isProfitTable(table)) rejectField("query", "table", "There is no such table.");
      const query = parseProfitQuery(context);
      context.addAuditDetails({ target: table, details: { period: query.span.label } });
      return createExport(context.workspace, table, query);
    },
  ),
];
