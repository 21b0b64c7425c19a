/** Calculates the stock figures for all pages that show them. */

import type { InventoryRow, InventoryTotals } from "#core/api/records/inventory.ts";
import { suppressedSkus } from "#service/areas/listings/listings.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import { money } from "#service/shop/money.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { bundlesOf } from "./bundles.ts";
import { rowOf } from "./rows.ts";
import { planOf, skuSettingsOf } from "./settings.ts";

export interface Inventory {
  rows: InventoryRow[];
  kpis: Required<InventoryTotals>;
}

/**
 * Hidden SKUs are included in the rows, but not in the totals. Without data from Amazon, SKUs that only have buy costs
 * aren't included.
 */
export function inventoryOf(workspace: Workspace): Inventory {
  const account = accountOf(workspace);
  const plan = planOf(workspace);
  const settings = skuSettingsOf(workspace);
  const bundleSkus = new Set(bundlesOf(workspace).map(({ bundle_sku }) => bundle_sku));
  const suppressed = suppressedSkus(workspace);
  const rows = account.skus.flatMap((sku) => {
    const row = rowOf(account, sku, plan, settings.get(sku.sku) ?? {}, {
      isBundle: bundleSkus.has(sku.sku),
      isSuppressed: suppressed.has(sku.sku),
      // Currencies aren't converted, so foreign amounts must not be mixed with the workspace's own.
      isForeign: sku.marketplace.currency !== workspace.marketplace.currency,
    });
    const isStock = account.hasBusiness && (row.channel !== "UNLISTED" || row.lots > 0);
    // A SKU that was sold needs a row, or there would be no place to add its missing buy cost.
    return isStock || sku.reportedSold > 0 ? row : [];
  });
  return { rows, kpis: totalsOf(account, rows) };
}

function totalsOf(account: Account, all: readonly InventoryRow[]): Inventory["kpis"] {
  const rows = all.filter(({ hidden }) => !hidden);
  const count = (holds: (row: InventoryRow) => boolean) => rows.filter(holds).length;
  const units = (key: "available" | "inbound" | "reserved") => ({
    value: sumOf(rows, (row) => row[key] ?? 0),
  });
  const hasUnits = ({ seller_sku, available }: InventoryRow) =>
    Number(available) > 0 || account.stock(account.sku(seller_sku)!).held > 0;
  const amount = (key: "value_at_cost" | "expected_sales_value") => ({
    value: money(sumOf(rows, (row) => Math.round(Number(row[key]) * 100))),
    unknown_skus: count((row) => row[key] === null && hasUnits(row)),
  });
  return {
    skus: rows.length,
    fba_skus: count(({ channel }) => channel === "FBA"),
    fbm_skus: count(({ channel }) => channel === "FBM"),
    unlisted_skus: count(({ channel }) => channel === "UNLISTED"),
    hidden_skus: all.length - rows.length,
    value_at_cost: amount("value_at_cost"),
    expected_sales_value: amount("expected_sales_value"),
    units_available: units("available"),
    units_inbound: units("inbound"),
    units_reserved: units("reserved"),
    reorder_now: count(({ reorder_now }) => reorder_now),
    out_of_stock: count(({ status }) => status === "out_of_stock"),
  };
}
