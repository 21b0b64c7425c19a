/*
 * Joins the route lists of the repricer's areas into repricerRoutes and adds endpoints for
 * analytics, integrations, plan limits, automation and the Walmart import. The read routes return
 * what a getter gives them. The two that write declare a permission and an audit name, and the
 * import also runs through a job that adds each new Walmart item to the repricer.
 */
import { z } from "zod";
import type { RepricerIntegrations } from "#core/api/records/repricer.ts";
import { getMissingRoles, hasAmazon } from "#service/kernel/access.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post, put } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAnalytics } from "./analytics.ts";
import { describeLosses, getAutomation, setAutomation } from "./automation.ts";
import { bulkRoutes } from "./bulk.ts";
import { COST_IMPORT_SOURCES, costImportRoutes } from "./cost-imports.ts";
import { dashboardRoutes } from "./dashboard.ts";
import { listingRoutes } from "./listing-routes.ts";
import { getPlanLimits } from "./records.ts";
import { strategyRoutes } from "./strategy-routes.ts";
import { hasWalmart, importWalmartItems } from "./walmart.ts";
import { workflowRoutes } from "./workflows/routes.ts";
import { addToRepricer } from "./workflows/workflows.ts";

/**
 * Demo mode is checked first, so a demo workspace reports "demo" whatever hasAmazon would return.
 */
function getAmazonStatus(workspace: Workspace) {
  if (workspace.mode === "demo") return "demo";
  return hasAmazon(workspace) ? "connected" : "not_connected";
}

function getIntegrations(workspace: Workspace): RepricerIntegrations {
  const status = getAmazonStatus(workspace);
  const automation = getAutomation(workspace);
  // The roles are the ones still missing. Without a connection both are listed; otherwise only
  // those in getMissingRoles, so a connected workspace that lacks just Pricing gets ["Pricing"].
  // The note drops empty parts before joining, which avoids a stray line break when there are no
  // losses to describe.
  return {
    automation: {
      ...automation,
      note: [describeLosses(workspace), automation.note].filter(Boolean).join("\n"),
    },
    amazon: {
      status,
      roles: ["Pricing", "Product Listing"].filter(
        (role) => status === "not_connected" || getMissingRoles(workspace).has(role),
      ),
      notifications: { queue_configured: status === "connected" },
    },
    walmart: { walmart_marketplace: hasWalmart(workspace) ? "configured" : "not_configured" },
    imports: COST_IMPORT_SOURCES,
    limits: getPlanLimits(workspace),
  };
}

/**
 * Only items reported as new go to addToRepricer, so this loop leaves the other imported rows
 * alone. That is why created can be lower than rows.
 */
const importWalmartJob = defineJob("repricer.walmart-import", 2000, ({ workspace }) => {
  const { rows, newItems } = importWalmartItems(workspace);
  for (const { sku } of newItems) addToRepricer(workspace, "walmart", sku);
  return { rows, created: newItems.length };
});

export const repricerRoutes = [
  ...dashboardRoutes,
  ...listingRoutes,
  ...bulkRoutes,
  ...strategyRoutes,
  ...workflowRoutes,
  ...costImportRoutes,
  get("/repricer/analytics", "repricer.see", getAnalytics),
  get("/repricer/integrations", "repricer.see", ({ workspace }) => getIntegrations(workspace)),
  get("/repricer/limits", "repricer.see", ({ workspace }) => getPlanLimits(workspace)),
  get("/repricer/automation", "repricer.see", ({ workspace }) => getAutomation(workspace)),
  put(
    "/repricer/automation",
    { permission: "repricer.change_prices", audit: "repricer.automation" },
    (context) => {
      const { enabled } = context.parseBody(z.object({ enabled: z.boolean() }));
      setAutomation(context, enabled);
      context.addAuditDetails({ details: { enabled } });
      // Reads the automation again after the change, so the response shows the resulting state
      // instead of echoing the request.
      return getAutomation(context.workspace);
    },
  ),
  post(
    "/repricer/walmart/import",
    { permission: "repricer.configure", requirements: ["real"], audit: "repricer.import_walmart" },
    (context) => {
      // Must come before the job runs, because the job itself doesn't check for a Walmart
      // connection.
      if (!hasWalmart(context.workspace))
        rejectRequest(424, {
          capability: "walmart_marketplace",
          reason: "Set up your Walmart Marketplace API client first.",
        });
      return importWalmartJob.runImmediately(context);
    },
  ),
];
