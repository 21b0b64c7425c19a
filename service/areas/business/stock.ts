import { inventoryOf } from "#service/areas/inventory/inventory.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** The inventory's rows and totals, as the overview and the report count them. */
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
    /** Null without a buy cost; else what `uncosted` SKUs hold is left out. */
    atCost: isValued ? value : null,
    uncosted,
    inStock,
    /** A SKU with neither stock nor sales isn't missed. */
    active: inStock + kpis.out_of_stock,
    /** Low or out of stock, by when they run out. */
    short: sorted(bestSellersFirst, (row) => row.days_left),
    medianDays: days.length ? (middle[0]! + middle.at(-1)!) / 2 : null,
  };
}
