import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { isListed, type Prices } from "#service/shop/sku.ts";

/** As at Walmart, one item has letters in its ID, and another has an unknown quantity. */
const LETTER_ID_INDEX = 1;
const UNKNOWN_QUANTITY_INDEX = 2;

interface WalmartItem extends Prices {
  sku: string;
  itemId: string;
  /** The ASIN of the same product on Amazon. */
  asin: string;
  quantity: number | null;
}

export const hasWalmart = ({ sample }: Workspace) => sample === "live" || sample === "demo";

/** The seller's Walmart offers: some of the Amazon products, shipped by the seller. */
function generateWalmartItems(workspace: Workspace): WalmartItem[] {
  if (!hasWalmart(workspace)) return [];
  const rng = createRandom(`walmart ${workspace.id}`);
  const count = workspace.world.size === "large" ? 64 : 10;
  const skus = getAccount(workspace)
    .skus.filter(isListed)
    .filter(({ story, product }) => product && !story);
  return skus.slice(0, count).map(({ name, asin, offer }, i) => ({
    sku: `WM-${name}`,
    itemId:
      i === LETTER_ID_INDEX
        ? `5K${rng.text(10, "ABCDEFGH23456789")}`
        : String(rng.int(100_000_000, 999_999_999)),
    asin: asin!,
    price: Math.round((offer.price * rng.between(0.97, 1.2)) / 10) * 10 - 1,
    min: Math.round(offer.price * 0.85),
    max: Math.round(offer.price * 1.45),
    map: null,
    quantity: i === UNKNOWN_QUANTITY_INDEX ? null : rng.int(0, 60),
  }));
}

/** The imported items by SKU. The last two of the seller's offers are left for the next import. */
export const getWalmartItems = defineState(
  "repricer.walmart",
  (workspace: Workspace) =>
    new Map(
      generateWalmartItems(workspace)
        .slice(0, -2)
        .map((item) => [item.sku, item]),
    ),
);

export function importWalmartItems(workspace: Workspace) {
  const items = generateWalmartItems(workspace);
  const storedItems = getWalmartItems(workspace);
  const newItems = items.filter(({ sku }) => !storedItems.has(sku));
  for (const item of newItems) storedItems.set(item.sku, item);
  return { rows: items.length, newItems };
}
