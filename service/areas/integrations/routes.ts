import { z } from "zod";
import type { SellerMarketplace, SpapiCheck } from "#core/api/records/integrations.ts";
import { hasAmazon, need } from "#service/kernel/access.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { refuse, refuseField } from "#service/kernel/refusal.ts";
import { get, post, put } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { integration, integrations } from "./connections.ts";

const OPERATIONS = [
  ["catalog", "Product catalog", "searchCatalogItems", "Product Listing"],
  ["fees", "Fee estimates", "getMyFeesEstimates", "Pricing"],
  ["restrictions", "Selling eligibility", "getListingsRestrictions", "Product Listing"],
  ["inventory", "FBA inventory", "getInventorySummaries", "Amazon Fulfillment"],
  ["finance", "Payouts", "listTransactions", "Finance and Accounting"],
] as const;

const checks = stateOf("integrations.checks", (_: Workspace): SpapiCheck => ({ report: null }));

const check = job("integrations.check", 3 * SECOND, ({ workspace, now }) => {
  need(workspace, "amazon");
  checks(workspace).report = {
    checked_at: iso(now),
    sandbox: workspace.mode === "demo",
    status: "ready",
    ready: true,
    detail: null,
    missing_roles: [],
    checks: OPERATIONS.map(([key, label, operation, role]) => ({
      key,
      label,
      operation,
      role,
      required: key !== "finance",
      ok: true,
      detail: "Answered",
    })),
  };
  return checks(workspace);
});

export const integrationRoutes = [
  get("/integrations", "team.see", ({ workspace }) => integrations(workspace)),
  post(
    "/integrations/:provider/revoke",
    { right: "team.connections", audit: "integration.revoke" },
    ({ workspace, params, note }) => {
      const { key, name } = integration(workspace, params.provider);
      note({ target: name });
      if (!["amazon_spapi", "google_sheets", "discord"].includes(key))
        refuse(409, "This connection can't be removed.");
      integration(workspace, key).status = "available";
      if (key === "amazon_spapi") {
        workspace.mode = "setup";
        integration(workspace, key).connect_url = `/api/v1/integrations/${key}/authorize`;
      }
    },
  ),
  put(
    "/integrations/discord",
    { right: "team.connections", audit: "integration.connect" },
    ({ workspace, body }) => {
      const { webhook_url } = body(z.object({ webhook_url: z.url({ protocol: /^https$/ }) }));
      if (!new URL(webhook_url).pathname.startsWith("/api/webhooks/")) {
        refuseField("body", "webhook_url", "This isn't the address of a webhook.");
      }
      return Object.assign(integration(workspace, "discord"), { status: "connected" });
    },
  ),
  get("/integrations/amazon_spapi/check", "team.see", ({ workspace }) => checks(workspace)),
  post(
    "/integrations/amazon_spapi/check",
    { right: "team.connections", audit: "integration.check" },
    (member) => {
      member.note({ target: integration(member.workspace, "amazon_spapi").name });
      return check(member);
    },
  ),
  get("/seller/marketplaces", "inventory.marketplaces", ({ workspace }): SellerMarketplace[] => {
    const { id, ...marketplace } = workspace.marketplace;
    const own = { marketplace_id: id, ...marketplace, participating: true, has_suspended_listings: false };
    return hasAmazon(workspace) ? [own] : [];
  }),
];
