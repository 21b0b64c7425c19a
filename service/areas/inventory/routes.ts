/*
 * Serves the inventory figures and accepts changes to the restock plan, to a SKU's own settings
 * and to which SKUs are hidden. Both the row list and the overview get their rows from
 * getInventory, so they follow the same rules. The write routes change the state that getInventory
 * reads, so later reads reflect them. The routes of the neighbouring modules join the same list at
 * the end.
 */
import { z } from "zod";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { toIsoStringOrNull } from "#service/kernel/clock.ts";
import { getOffsetPage, offsetQuery } from "#service/kernel/lists.ts";
import { get, post, put } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { agingRoutes } from "./aging.ts";
import { bundleRoutes, getBundlesWithStock } from "./bundles.ts";
import { costLotRoutes } from "./cost-lots.ts";
import { fileRoutes } from "./files.ts";
import { getInventory, type Inventory } from "./inventory.ts";
import {
  changeSkuSettings,
  getPlanSettings,
  getSkuSettings,
  planSchema,
  skuSchema,
  skuSettingsSchema,
} from "./settings.ts";
import { getStockSyncTime, getSyncState, syncRoutes } from "./sync.ts";

/**
 * These texts restate rules in words, and nothing ties them to the calculations. If a rule
 * changes, its note has to change with it.
 */
const NOTES = [
  "Value at cost covers available, reserved and inbound units. The oldest units sell first, so those you hold are valued from your newest cost lot backwards.",
  "Sales pace counts orders (Orders API), including unpaid ones. It blends the rates of the last 3 days (10%), 7 days (20%), 30 days (40%) and 90 days (30%).",
  "Fees per unit are the average of the last 90 days of settlements (Finances API), including postage for orders you ship yourself.",
  "Hidden SKUs are left out of every total and of the restock plan.",
];

function getOverview(workspace: Workspace): InventoryOverview & Inventory {
  const account = getAccount(workspace);
  const { rows, kpis } = getInventory(workspace);
  const { currency } = workspace.marketplace;
  // Collects the currencies of all SKUs, including hidden ones, and then removes the workspace's
  // own, so only foreign ones remain.
  const otherCurrencies = new Set(account.skus.map(({ marketplace }) => marketplace.currency));
  otherCurrencies.delete(currency);
  const currencyNote = `Some SKUs sell in ${[...otherCurrencies].join(" or ")}. Zanquill doesn't convert currencies, so they have no price, fees or profit here.`;
  return {
    rows,
    kpis,
    currency,
    is_demo: workspace.mode === "demo",
    fba_as_of: toIsoStringOrNull(getStockSyncTime(workspace)),
    notes: otherCurrencies.size > 0 ? [...NOTES, currencyNote] : NOTES,
    future_lots: sumBy(account.skus, (sku) => account.getStock(sku).futureLots),
    listings_status: getSyncState(workspace).listings,
    preferences: getPlanSettings(workspace),
    bundles: getBundlesWithStock(workspace, rows),
  };
}

export const inventoryRoutes = [
  get("/inventory", "inventory.see", ({ workspace, parseQuery }) =>
    getOffsetPage(getInventory(workspace).rows, parseQuery(offsetQuery)),
  ),
  get("/inventory/overview", "inventory.see", ({ workspace }) => getOverview(workspace)),

  put(
    "/inventory/preferences",
    { permission: "inventory.edit", audit: "inventory.preferences" },
    ({ workspace, parseBody }) => Object.assign(getPlanSettings(workspace), parseBody(planSchema)),
  ),

  put(
    "/inventory/sku-settings",
    { permission: "inventory.edit", audit: "inventory.sku_settings" },
    ({ workspace, parseBody, addAuditDetails }) => {
      // The SKU is only the key, so it is split off from the settings to store. It isn't looked up
      // in the account, because a SKU can have settings before it is listed.
      const { seller_sku, ...change } = parseBody(skuSettingsSchema.extend({ seller_sku: skuSchema }));
      addAuditDetails({ target: seller_sku });
      changeSkuSettings(workspace, seller_sku, change);
    },
  ),

  post(
    "/inventory/hide",
    { permission: "inventory.edit", audit: "inventory.hide" },
    ({ workspace, parseBody, addAuditDetails }) => {
      const { skus, hidden } = parseBody(z.object({ skus: z.array(skuSchema).min(1), hidden: z.boolean() }));
      const account = getAccount(workspace);
      const settings = getSkuSettings(workspace);
      // Leaves out duplicates, SKUs the account doesn't have and those already in the requested
      // state. If A and B are to be hidden, B already is, and A is listed twice, only A remains
      // and the count is 1.
      const changedSkus = [...new Set(skus)].filter(
        (sku) => account.findSku(sku) && (settings.get(sku)?.hidden ?? false) !== hidden,
      );
      // The same object goes to the audit details and to the caller, so both show the same count.
      const response = { hidden, updated: changedSkus.length };
      for (const sku of changedSkus) changeSkuSettings(workspace, sku, { hidden });
      addAuditDetails({ details: response });
      return response;
    },
  ),

  ...syncRoutes,
  ...costLotRoutes,
  ...bundleRoutes,
  ...fileRoutes,
  ...agingRoutes,
];
