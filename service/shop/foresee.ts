import type { Workspace } from "#service/kernel/workspace.ts";
import { Books } from "./books.ts";
import { type Order, ordersOf } from "./orders.ts";
import { trade } from "./trade.ts";

/**
 * Simulates the next day on a copy and returns its orders. The real day will have the same orders, unless someone
 * changes a price or the stock.
 */
export function foreseeOrders(books: Books, workspace: Workspace): Order[] {
  const day = books.through + 1;
  const draft = new Books(workspace);
  draft.through = books.through;
  draft.until = books.until;
  draft.handedOver = books.handedOver;
  for (const sku of books.skus) {
    const own = { offer: sku.offer && { ...sku.offer }, lots: [], arrivals: [], homeMoves: [] };
    draft.skus.push({ ...sku, ...own });
    draft.habits.push({ ...books.habits[sku.index]! });
    draft.shown.push({ days: [], prices: [], latest: 0 });
  }
  for (const consignment of books.consignments.filter(({ due }) => due === day)) {
    const items = consignment.items.map((item) => ({ ...item, sku: draft.skus[item.sku.index]! }));
    draft.consignments.push({ ...consignment, items });
  }
  trade(draft);
  return ordersOf(draft, day, day);
}
