import { z } from "zod";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { isoOrNull } from "#service/kernel/clock.ts";
import { offsetPage, offsetQuery } from "#service/kernel/lists.ts";
import { get, post, put } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { agingRoutes } from "./aging.ts";
import { bundleAnswers, bundleRoutes } from "./bundles.ts";
import { costLotRoutes } from "./cost-lots.ts";
import { fileRoutes } from "./files.ts";
import { type Inventory, inventoryOf } from "./inventory.ts";
import {
  changeSkuSettings,
  planFields,
  planOf,
  skuName,
  skuSettingFields,
  skuSettingsOf,
} from "./settings.ts";
import { stockSyncedAt, syncedOf, syncRoutes } from "./sync.ts";

const NOTES = [
  "Value at cost covers available, reserved and inbound units. The oldest units sell first, so those you hold are valued from your newest cost lot backwards.",
  "Sales pace counts orders (Orders API), including unpaid ones. It blends the rates of the last 3 days (10%), 7 days (20%), 30 days (40%) and 90 days (30%).",
  "Fees per unit are the average of the last 90 days of settlements (Finances API), including postage for orders you ship yourself.",
  "Hidden SKUs are left out of every total and of the restock plan.",
];

function overviewOf(workspace: Workspace): InventoryOverview & Inventory {
  const account = accountOf(workspace);
  const { rows, kpis } = inventoryOf(workspace);
  const { currency } = workspace.marketplace;
  const others = new Set(account.skus.map(({ marketplace }) => marketplace.currency));
  others.delete(currency);
  const foreign = `Some SKUs sell in ${[...others].join(" or ")}. Zanquill doesn't convert currencies, so they have no price, fees or profit here.`;
  return {
    rows,
    kpis,
    currency,
    is_demo: workspace.mode === "demo",
    fba_as_of: isoOrNull(stockSyncedAt(workspace)),
    notes: others.size > 0 ? [...NOTES, foreign] : NOTES,
    future_lots: sumOf(account.skus, (sku) => account.stock(sku).futureLots),
    listings_status: syncedOf(workspace).listings,
    preferences: planOf(workspace),
    bundles: bundleAnswers(workspace, rows),
  };
}

export const inventoryRoutes = [
  get("/inventory", "inventory.see", ({ workspace, query }) =>
    offsetPage(inventoryOf(workspace).rows, query(offsetQuery)),
  ),
  get("/inventory/overview", "inventory.see", ({ workspace }) => overviewOf(workspace)),

  put(
    "/inventory/preferences",
    { right: "inventory.edit", audit: "inventory.preferences" },
    ({ workspace, body }) => Object.assign(planOf(workspace), body(planFields)),
  ),

  put(
    "/inventory/sku-settings",
    { right: "inventory.edit", audit: "inventory.sku_settings" },
    ({ workspace, body, note }) => {
      const { seller_sku, ...change } = body(skuSettingFields.extend({ seller_sku: skuName }));
      note({ target: seller_sku });
      changeSkuSettings(workspace, seller_sku, change);
    },
  ),

  post(
    "/inventory/hide",
    { right: "inventory.edit", audit: "inventory.hide" },
    ({ workspace, body, note }) => {
      const { skus, hidden } = body(z.object({ skus: z.array(skuName).min(1), hidden: z.boolean() }));
      const account = accountOf(workspace);
      const settings = skuSettingsOf(workspace);
      const changed = [...new Set(skus)].filter(
        (sku) => account.sku(sku) && (settings.get(sku)?.hidden ?? false) !== hidden,
      );
      const answer = { hidden, updated: changed.length };
      for (const sku of changed) changeSkuSettings(workspace, sku, { hidden });
      note({ details: answer });
      return answer;
    },
  ),

  ...syncRoutes,
  ...costLotRoutes,
  ...bundleRoutes,
  ...fileRoutes,
  ...agingRoutes,
];
