/*
 * Defines the HTTP routes for a workspace's connections to outside services: listing them,
 * revoking them, connecting Discord, checking Amazon and listing Amazon marketplaces. The handlers
 * keep no state of their own. Amazon's connection goes through the functions in amazon.ts, while
 * other providers are keys in the set from getLinkedAccounts. The link and settlement import
 * routes are spread into the same array.
 */
import type { SellerMarketplace } from "#core/api/records/integrations.ts";
import { discordWebhookSchema } from "#features/integrations/discord-webhook.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post, put } from "#service/kernel/route.ts";
import { getAccount } from "#service/shop/account.ts";
import { checkAmazon, disconnectAmazon, getStoredCheck } from "./amazon.ts";
import { getIntegrations, getLinkedAccounts, requireIntegration } from "./connections.ts";
import { linkRoutes } from "./links.ts";
import { settlementImportRoute } from "./settlement-import.ts";

export const integrationRoutes = [
  ...linkRoutes,
  settlementImportRoute,
  get("/integrations", "team.see", ({ workspace }) => getIntegrations(workspace)),
  post(
    "/integrations/:provider/revoke",
    { permission: "team.connections", audit: "integration.revoke" },
    ({ workspace, params, addAuditDetails }) => {
      const { key, name, status } = requireIntegration(workspace, params.provider);
      addAuditDetails({ target: name });
      if (status !== "connected") rejectRequest(404, `${name} isn't connected.`);
      // Amazon isn't removed through the linked accounts like the others. For those, delete
      // returns false if the key isn't in the set, so a connected provider that isn't a linked
      // account gets a 409.
      if (key === "amazon_spapi") disconnectAmazon(workspace);
      else if (!getLinkedAccounts(workspace).delete(key))
        rejectRequest(409, "This connection can't be removed.");
    },
  ),
  put(
    "/integrations/discord",
    { permission: "team.connections", audit: "integration.connect" },
    ({ workspace, parseBody, addAuditDetails }) => {
      // The sample service doesn't post to Discord, so it doesn't save the URL.
      parseBody(discordWebhookSchema);
      // This has to be read before the key is added on the next line, or it would report a
      // replacement for a first connection too.
      addAuditDetails({ details: { replaces: getLinkedAccounts(workspace).has("discord") } });
      getLinkedAccounts(workspace).add("discord");
      return requireIntegration(workspace, "discord");
    },
  ),
  get("/integrations/amazon_spapi/check", "team.see", ({ workspace }) => getStoredCheck(workspace)),
  post(
    "/integrations/amazon_spapi/check",
    { permission: "team.connections", requirements: ["amazon"], audit: "integration.check" },
    (context) => {
      context.addAuditDetails({ target: requireIntegration(context.workspace, "amazon_spapi").name });
      return checkAmazon(context);
    },
  ),
  get("/seller/marketplaces", "inventory.marketplaces", ({ workspace }): SellerMarketplace[] => {
    if (!hasAmazon(workspace)) return [];
    const { skus } = getAccount(workspace);
    // Keyed by ID, so a marketplace shared by the workspace and many SKUs appears once. A
    // workspace in marketplace A with SKUs in A, A and B gives two entries, with A first.
    const marketplaceById = new Map(
      [workspace, ...skus].map(({ marketplace }) => [marketplace.id, marketplace]),
    );
    return Array.from(marketplaceById.values(), ({ id, ...marketplace }) => ({
      marketplace_id: id,
      ...marketplace,
      participating: true,
      // The sample listing abroad never sells, so it is reported as suspended.
      has_suspended_listings: skus.some((sku) => sku.story === "abroad" && sku.marketplace.id === id),
    }));
  }),
];
