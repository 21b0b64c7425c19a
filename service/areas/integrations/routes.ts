import type { SellerMarketplace } from "#core/api/records/integrations.ts";
import { discordWebhookSchema } from "#features/integrations/discord-webhook.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post, put } from "#service/kernel/route.ts";
import { accountOf } from "#service/shop/account.ts";
import { checkAmazon, disconnectAmazon, storedCheck } from "./amazon.ts";
import { integration, integrations, linkedAccounts } from "./connections.ts";
import { linkRoutes } from "./links.ts";
import { settlementImport } from "./settlement-import.ts";

export const integrationRoutes = [
  ...linkRoutes,
  settlementImport,
  get("/integrations", "team.see", ({ workspace }) => integrations(workspace)),
  post(
    "/integrations/:provider/revoke",
    { right: "team.connections", audit: "integration.revoke" },
    ({ workspace, params, note }) => {
      const { key, name, status } = integration(workspace, params.provider);
      note({ target: name });
      if (status !== "connected") refuse(404, `${name} isn't connected.`);
      if (key === "amazon_spapi") disconnectAmazon(workspace);
      else if (!linkedAccounts(workspace).delete(key)) refuse(409, "This connection can't be removed.");
    },
  ),
  put(
    "/integrations/discord",
    { right: "team.connections", audit: "integration.connect" },
    ({ workspace, body, note }) => {
      // The sample service doesn't post to Discord, so it doesn't save the URL.
      body(discordWebhookSchema);
      note({ details: { replaces: linkedAccounts(workspace).has("discord") } });
      linkedAccounts(workspace).add("discord");
      return integration(workspace, "discord");
    },
  ),
  get("/integrations/amazon_spapi/check", "team.see", ({ workspace }) => storedCheck(workspace)),
  post(
    "/integrations/amazon_spapi/check",
    { right: "team.connections", needs: ["amazon"], audit: "integration.check" },
    (member) => {
      member.note({ target: integration(member.workspace, "amazon_spapi").name });
      return checkAmazon(member);
    },
  ),
  get("/seller/marketplaces", "inventory.marketplaces", ({ workspace }): SellerMarketplace[] => {
    if (!hasAmazon(workspace)) return [];
    const { skus } = accountOf(workspace);
    const all = new Map([workspace, ...skus].map(({ marketplace }) => [marketplace.id, marketplace]));
    return Array.from(all.values(), ({ id, ...marketplace }) => ({
      marketplace_id: id,
      ...marketplace,
      participating: true,
      // The sample listing abroad never sells, so it is reported as suspended.
      has_suspended_listings: skus.some((sku) => sku.story === "abroad" && sku.marketplace.id === id),
    }));
  }),
];
