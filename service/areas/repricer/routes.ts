import { z } from "zod";
import type { RepricerIntegrations } from "#core/api/records/repricer.ts";
import { hasAmazon, missingRoles } from "#service/kernel/access.ts";
import { job } from "#service/kernel/jobs.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post, put } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { analyticsOf } from "./analytics.ts";
import { automationOf, lossesNote, setAutomation } from "./automation.ts";
import { bulkRoutes } from "./bulk.ts";
import { COST_IMPORT_SOURCES, costImportRoutes } from "./cost-imports.ts";
import { dashboardRoutes } from "./dashboard.ts";
import { listingRoutes } from "./listing-routes.ts";
import { planLimitsOf } from "./records.ts";
import { strategyRoutes } from "./strategy-routes.ts";
import { hasWalmart, importFromWalmart } from "./walmart.ts";
import { workflowRoutes } from "./workflows/routes.ts";
import { join } from "./workflows/workflows.ts";

function integrationsOf(workspace: Workspace): RepricerIntegrations {
  const status = workspace.mode === "demo" ? "demo" : hasAmazon(workspace) ? "connected" : "not_connected";
  const automation = automationOf(workspace);
  return {
    automation: { ...automation, note: [lossesNote(workspace), automation.note].filter(Boolean).join("\n") },
    amazon: {
      status,
      roles: ["Pricing", "Product Listing"].filter(
        (role) => status === "not_connected" || missingRoles(workspace).has(role),
      ),
      notifications: { queue_configured: status === "connected" },
    },
    walmart: { walmart_marketplace: hasWalmart(workspace) ? "configured" : "not_configured" },
    imports: COST_IMPORT_SOURCES,
    limits: planLimitsOf(workspace),
  };
}

const walmartImport = job("repricer.walmart-import", 2000, ({ workspace }) => {
  const { rows, fresh } = importFromWalmart(workspace);
  for (const { sku } of fresh) join(workspace, "walmart", sku);
  return { rows, created: fresh.length };
});

export const repricerRoutes = [
  ...dashboardRoutes,
  ...listingRoutes,
  ...bulkRoutes,
  ...strategyRoutes,
  ...workflowRoutes,
  ...costImportRoutes,
  get("/repricer/analytics", "repricer.see", analyticsOf),
  get("/repricer/integrations", "repricer.see", ({ workspace }) => integrationsOf(workspace)),
  get("/repricer/limits", "repricer.see", ({ workspace }) => planLimitsOf(workspace)),
  get("/repricer/automation", "repricer.see", ({ workspace }) => automationOf(workspace)),
  put("/repricer/automation", { right: "repricer.change_prices", audit: "repricer.automation" }, (member) => {
    const { enabled } = member.body(z.object({ enabled: z.boolean() }));
    setAutomation(member, enabled);
    member.note({ details: { enabled } });
    return automationOf(member.workspace);
  }),
  post(
    "/repricer/walmart/import",
    { right: "repricer.configure", needs: ["real"], audit: "repricer.import_walmart" },
    (context) => {
      if (!hasWalmart(context.workspace))
        refuse(424, {
          capability: "walmart_marketplace",
          reason: "Set up your Walmart Marketplace API client first.",
        });
      return walmartImport.orAtOnce(context);
    },
  ),
];
