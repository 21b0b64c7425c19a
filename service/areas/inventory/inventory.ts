/** Calculates the stock figures for all pages that show them. */

import type { InventoryRow, InventoryTotals } from "#core/api/records/inventory.ts";
import { getSuppressedSkus } from "#service/areas/listings/listings.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, getAccount } from "#service/shop/account.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { getBundles } from "./bundles.ts";
import { buildInventoryRow } from "./rows.ts";
import { getPlanSettings, getSkuSettings } from "./settings.ts";

export interface Inventory {
  rows: InventoryRow[];
  kpis: Required<InventoryTotals>;
}

/**
 * Hidden SKUs are included in the rows, but not in the totals. Without data from Amazon, SKUs that only have buy costs
 * aren't included.
 */
export function getInventory(workspace: Workspace): Inventory {
  const account = getAccount(workspace);
  const plan = getPlanSettings(workspace);
  const settingsBySku = getSkuSettings(workspace);
  const bundleSkus = new Set(getBundles(workspace).map(({ bundle_sku }) => bundle_sku));
  const suppressedSkus = getSuppressedSkus(workspace);
  const rows = account.skus.flatMap((sku) => {
    const row = buildInventoryRow(account, sku, plan, settingsBySku.get(sku.name) ?? {}, {
      isBundle: bundleSkus.has(sku.name),
      isSuppressed: suppressedSkus.has(sku.name),
      // Currencies aren't converted, so foreign amounts must not be mixed with the workspace's own.
      isForeign: sku.marketplace.currency !== workspace.marketplace.currency,
    });
    const isListedOrBought = row.channel !== "UNLISTED" || row.lots > 0;
    // A SKU that was sold needs a row, or there would be no place to add its missing buy cost.
    const needsRow = (account.hasEverConnected && isListedOrBought) || sku.reportedSold > 0;
    return needsRow ? row : [];
  });
  return { rows, kpis: calculateTotals(account, rows) };
}

function calculateTotals(account: Account, allRows: readonly InventoryRow[]): Inventory["kpis"] {
  const rows = allRows.filter(({ hidden }) => !hidden);
  const countRows = (isMatch: (row: InventoryRow) => boolean) => rows.filter(isMatch).length;
  const sumUnits = (key: "available" | "inbound" | "reserved") => ({
    value: sumBy(rows, (row) => row[key] ?? 0),
  });
  const hasUnits = ({ seller_sku, available }: InventoryRow) =>
    Number(available) > 0 || account.getStock(account.findSku(seller_sku)!).totalUnits > 0;
  const sumAmounts = (key: "value_at_cost" | "expected_sales_value") => ({
    value: centsToAmount(sumBy(rows, (row) => Math.round(Number(row[key]) * 100))),
    unknown_skus: countRows((row) => row[key] === null && hasUnits(row)),
  });
  return {
    skus: rows.length,
    fba_skus: countRows(({ channel }) => channel === "FBA"),
    fbm_skus: countRows(({ channel }) => channel === "FBM"),
    unlisted_skus: countRows(({ channel }) => channel === "UNLISTED"),
    hidden_skus: allRows.length - rows.length,
    value_at_cost: sumAmounts("value_at_cost"),
    expected_sales_value: sumAmounts("expected_sales_value"),
    units_available: sumUnits("available"),
    units_inbound: sumUnits("inbound"),
    units_reserved: sumUnits("reserved"),
    reorder_now: countRows(({ reorder_now }) => reorder_now),
    out_of_stock: countRows(({ status }) => status === "out_of_stock"),
  };
}
