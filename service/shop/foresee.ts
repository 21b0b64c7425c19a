import type { Workspace } from "#service/kernel/workspace.ts";
import { Books } from "./books.ts";
import { getOrders, type Order } from "./orders.ts";
import { simulateNextDay } from "./trade.ts";

/**
 * Simulates the next day on a copy and returns its orders. The real day will have the same orders, unless someone
 * changes a price or the stock.
 */
export function predictOrders(books: Books, workspace: Workspace): Order[] {
  const day = books.lastDay + 1;
  const draft = new Books(workspace);
  draft.lastDay = books.lastDay;
  draft.lastAmazonDay = books.lastAmazonDay;
  draft.handoverDay = books.handoverDay;
  for (const sku of books.skus) {
    const copiedFields = { offer: sku.offer && { ...sku.offer }, lots: [], arrivals: [], homeMoves: [] };
    draft.skus.push({ ...sku, ...copiedFields });
    draft.habits.push({ ...books.habits[sku.index]! });
    draft.priceHistories.push({ days: [], prices: [], latest: 0 });
  }
  for (const consignment of books.consignments.filter(({ due }) => due === day)) {
    const items = consignment.items.map((item) => ({ ...item, sku: draft.skus[item.sku.index]! }));
    draft.consignments.push({ ...consignment, items });
  }
  simulateNextDay(draft);
  return getOrders(draft, day, day);
}
