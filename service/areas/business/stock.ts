import { inventoryOf } from "#service/areas/inventory/inventory.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** Returns the inventory's rows and totals, for the overview and the report. */
export function stockOf(workspace: Workspace) {
  const { rows: all, kpis } = inventoryOf(workspace);
  const rows = all.filter(({ hidden }) => !hidden);
  const days = rows.flatMap(({ days_left }) => days_left ?? []).sort((a, b) => a - b);
  const middle = days.slice(Math.floor((days.length - 1) / 2), Math.floor(days.length / 2) + 1);
  const inStock = rows.filter(({ available, status }) => (available ?? 0) > 0 && status !== "deleted").length;
  const short = rows.filter(({ status }) => status === "low" || status === "out_of_stock");
  const bestSellersFirst = sorted(short, (row) => row.daily_rate, "desc");
  const { value, unknown_skus: uncosted = 0 } = kpis.value_at_cost;
  const isValued = rows.some(({ value_at_cost }) => value_at_cost !== null);
  return {
    rows,
    kpis,
    /** The stock's value at cost, without the `uncosted` SKUs. Null if there are no buy costs at all. */
    atCost: isValued ? value : null,
    uncosted,
    inStock,
    /** Leaves out SKUs that have neither stock nor sales. */
    active: inStock + kpis.out_of_stock,
    /** SKUs that are low or out of stock, sorted by when they run out. */
    short: sorted(bestSellersFirst, (row) => row.days_left),
    medianDays: days.length ? (middle[0]! + middle.at(-1)!) / 2 : null,
  };
}
