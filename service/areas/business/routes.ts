/*
 * Gathers the business routes into one list, adding its own read-only ones to those for analytics,
 * reports and syncs. Most of its handlers turn the query into an account and a span with
 * parseAccountAndSpan and hand both to a function that computes the answer. The stock and order
 * routes don't depend on a period and skip that step.
 */
import { z } from "zod";
import type { BusinessAnalytics } from "#core/api/records/business.ts";
import { createPageSizeSchema, getOffsetPage, offsetQuery } from "#service/kernel/lists.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { getAccount } from "#service/shop/account.ts";
import { analyticsRoutes } from "./analytics/routes.ts";
import { getLatestOrders, getProfitAndLoss, getSeries } from "./finance.ts";
import { getOverview, getProducts } from "./overview.ts";
import { periodSchema, resolveSpan } from "./periods.ts";
import { reportRoutes } from "./reports/routes.ts";
import { getStockSummary } from "./stock.ts";
import { getOrdersSyncedAt, syncRoutes } from "./syncs.ts";

/** If the request has dates but no period, this uses a custom period. */
function parseAccountAndSpan({ workspace, parseQuery, searchParams }: Context) {
  const account = getAccount(workspace);
  const periodOptions = parseQuery(periodSchema);
  // Looks at the raw query, so a period counts as given only if the request sent it. A sent period
  // wins over dates, and one date is enough for a custom period.
  const isCustom = !searchParams.has("period") && (searchParams.has("start") || searchParams.has("end"));
  // `as const` makes this a tuple, which lets the routes spread it into two positional arguments.
  return [
    account,
    resolveSpan(isCustom ? { ...periodOptions, period: "custom" } : periodOptions, account.today),
  ] as const;
}

/**
 * Applies to the analytics route. The daily finance route passes "day" itself and ignores `group`.
 */
const groupingQuery = z.object({ group: z.enum(["day", "week", "month"]).default("day") });

export const businessRoutes = [
  ...analyticsRoutes,
  ...reportRoutes,
  ...syncRoutes,
  get("/business/overview", "analytics.see", (context) =>
    getOverview(context.workspace, ...parseAccountAndSpan(context)),
  ),
  get("/business/products", "analytics.see", (context) => getProducts(...parseAccountAndSpan(context))),
  get(
    "/business/analytics",
    "analytics.see",
    (context): BusinessAnalytics => ({
      series: getSeries(...parseAccountAndSpan(context), context.parseQuery(groupingQuery).group),
    }),
  ),
  get("/business/inventory", "analytics.see", ({ workspace, parseQuery }) => {
    // The key numbers are worked out before paging, so they cover the whole stock and stay the
    // same from page to page.
    const { rows, kpis } = getStockSummary(workspace);
    return { kpis, ...getOffsetPage(rows, parseQuery(offsetQuery)) };
  }),
  get("/finance/daily", "analytics.see", (context) => getSeries(...parseAccountAndSpan(context), "day")),
  get("/finance/pnl", "analytics.see", (context) =>
    getProfitAndLoss(...parseAccountAndSpan(context), context.workspace.marketplace.currency),
  ),
  get("/orders", "analytics.see", ({ workspace, parseQuery }) =>
    getLatestOrders(
      getAccount(workspace),
      getOrdersSyncedAt(workspace),
      parseQuery(z.object({ limit: createPageSizeSchema(500, 100) })).limit,
    ),
  ),
];
