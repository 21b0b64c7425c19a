import { getInventory } from "#service/areas/inventory/inventory.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { getMedian } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** Returns the inventory's rows and totals, for the overview and the report. */
export function getStockSummary(workspace: Workspace) {
  const { rows: allRows, kpis } = getInventory(workspace);
  const rows = allRows.filter(({ hidden }) => !hidden);
  const daysLeft = rows.map((row) => row.days_left).filter((days) => days !== null);
  const inStock = rows.filter(({ available, status }) => (available ?? 0) > 0 && status !== "deleted").length;
  const lowStockRows = rows.filter(({ status }) => status === "low" || status === "out_of_stock");
  const bestSellersFirst = sortBy(lowStockRows, (row) => row.daily_rate, "desc");
  const { value, unknown_skus: uncostedCount = 0 } = kpis.value_at_cost;
  const hasBuyCosts = rows.some(({ value_at_cost }) => value_at_cost !== null);
  return {
    rows,
    kpis,
    /** The stock's value at cost, without the `uncostedCount` SKUs. Null if there are no buy costs at all. */
    valueAtCost: hasBuyCosts ? value : null,
    uncostedCount,
    inStock,
    /** Leaves out SKUs that have neither stock nor sales. */
    activeCount: inStock + kpis.out_of_stock,
    /** SKUs that are low or out of stock, sorted by when they run out. */
    lowStockRows: sortBy(bestSellersFirst, (row) => row.days_left),
    medianDays: getMedian(daysLeft),
  };
}
