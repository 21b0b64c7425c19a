import { z } from "zod";
import type { BusinessAnalytics } from "#core/api/records/business.ts";
import { offsetPage, offsetQuery, pageSize } from "#service/kernel/lists.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { accountOf } from "#service/shop/account.ts";
import { analyticsRoutes } from "./analytics/routes.ts";
import { latestOrders, profitAndLossOf, seriesOf } from "./finance.ts";
import { overviewOf, productsOf } from "./overview.ts";
import { periodFields, spanOf } from "./periods.ts";
import { reportRoutes } from "./reports/routes.ts";
import { stockOf } from "./stock.ts";
import { ordersSyncedAt, syncRoutes } from "./syncs.ts";

/** If the request has dates but no period, this uses a custom period. */
function asked({ workspace, query, search }: Context) {
  const account = accountOf(workspace);
  const named = query(periodFields);
  const isCustom = !search.has("period") && (search.has("start") || search.has("end"));
  return [account, spanOf(isCustom ? { ...named, period: "custom" } : named, account.today)] as const;
}

const grouping = z.object({ group: z.enum(["day", "week", "month"]).default("day") });

export const businessRoutes = [
  ...analyticsRoutes,
  ...reportRoutes,
  ...syncRoutes,
  get("/business/overview", "analytics.see", (context) => overviewOf(context.workspace, ...asked(context))),
  get("/business/products", "analytics.see", (context) => productsOf(...asked(context))),
  get(
    "/business/analytics",
    "analytics.see",
    (context): BusinessAnalytics => ({ series: seriesOf(...asked(context), context.query(grouping).group) }),
  ),
  get("/business/inventory", "analytics.see", ({ workspace, query }) => {
    const { rows, kpis } = stockOf(workspace);
    return { kpis, ...offsetPage(rows, query(offsetQuery)) };
  }),
  get("/finance/daily", "analytics.see", (context) => seriesOf(...asked(context), "day")),
  get("/finance/pnl", "analytics.see", (context) =>
    profitAndLossOf(...asked(context), context.workspace.marketplace.currency),
  ),
  get("/orders", "analytics.see", ({ workspace, query }) =>
    latestOrders(
      accountOf(workspace),
      ordersSyncedAt(workspace),
      query(z.object({ limit: pageSize(500, 100) })).limit,
    ),
  ),
];
