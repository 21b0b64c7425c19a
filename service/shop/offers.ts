/*
 * Lays a workspace's own SKUs over the simulated world, so that the business appears as one more
 * seller on Amazon.com. Lookups of prices, markets and offers ask the world first, then merge in
 * what `findOwnOffers` returns for that product and day. The account is fetched anew on each
 * lookup and nothing is written to the world.
 */
import { toUtcDay } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Market, Offer, Product, Seller, World } from "#service/world/world.ts";
import { getAccount } from "./account.ts";
import { getGrade } from "./levels.ts";
import type { Sku } from "./sku.ts";

/**
 * Seeded with the workspace's ID alone, so the seller ID stays the same on every call and after a
 * renaming.
 */
export const getSellerId = ({ id }: Pick<Workspace, "id">) =>
  `A${createRandom(`seller ${id}`).text(13, "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789")}`;

const isNew = ({ condition }: Sku) => condition === "new_new";
const isUsed = (sku: Sku) => getGrade(sku) !== undefined;

/**
 * Adds the workspace's own offers on Amazon.com to the world, for every day on which they had stock. The cheapest offer
 * of all has the Buy Box.
 */
export function addOwnOffers(world: World, workspace: Workspace): World {
  if (workspace.marketplace.id !== US_MARKETPLACE.id) return world;
  const ownId = getSellerId(workspace);
  // Kept between calls and rebuilt only when the workspace's name has changed.
  let ownSeller: Seller | undefined;
  function getOwnSeller(): Seller {
    const { name } = workspace;
    if (ownSeller?.name === name) return ownSeller;
    const template = world.sellers.find(({ country, rating }) => country === "US" && rating >= 99)!;
    ownSeller = { ...template, id: ownId, name, businessName: `${name} LLC` };
    return ownSeller;
  }
  // Several SKUs can share a product, so the set removes duplicates. SKUs without a product are
  // dropped.
  const getOwnProducts = () => [
    ...new Set(getAccount(workspace).skus.flatMap(({ product }) => product ?? [])),
  ];

  function findOwnOffers({ asin }: Product, at: number, isIncluded: (sku: Sku) => boolean) {
    const account = getAccount(workspace);
    const skus = account.getSkusByAsin(asin);
    if (skus.length === 0) return [];
    // The world's days are in UTC. The current one may not have started in the marketplace yet, so use the account's
    // current day for it.
    const day = toUtcDay(at) < toUtcDay(workspace.clock.now()) ? toUtcDay(at) : account.today;
    // The account's prices are in cents and the world's in dollars: 1999 becomes 19.99. SKUs whose
    // shown price that day isn't above 0 have no offer.
    return skus
      .filter((sku) => sku.marketplace.id === US_MARKETPLACE.id && isIncluded(sku))
      .map((sku) => ({ sku, price: account.getShownPrice(sku, day) / 100 }))
      .filter(({ price }) => price > 0);
  }
  type OwnOffers = ReturnType<typeof findOwnOffers>;

  // The sort is stable and the others come first, so with rivals at 20 and 22, an own offer at 20
  // ranks second.
  function mergeOffers(others: Offer[], ownOffers: OwnOffers): Offer[] {
    if (ownOffers.length === 0) return others;
    // The price belongs to the requested day, but the stock is the SKU's current one, raised to at
    // least 1.
    const offers = ownOffers.map(({ sku, price }) => ({
      seller: getOwnSeller(),
      price,
      fulfillment: sku.channel,
      grade: getGrade(sku),
      stock: Math.max(1, sku.available),
    }));
    // If prices are equal, the seller who has the Buy Box keeps it.
    return [...others, ...offers]
      .sort((a, b) => a.price - b.price)
      .map((offer, i) => ({ ...offer, buyBox: i === 0 }));
  }

  // Null needs its own case, because `Math.min` would treat it as 0.
  function getLowestPrice(marketPrice: number | null, ownOffers: OwnOffers): number | null {
    if (ownOffers.length === 0) return marketPrice;
    const ownPrice = Math.min(...ownOffers.map(({ price }) => price));
    return marketPrice === null ? ownPrice : Math.min(marketPrice, ownPrice);
  }

  // Every own SKU counts as an offer: two SKUs, one of them FBA, add 2 to `offerCount` and 1 to
  // `fbaCount`.
  function mergeMarket(product: Product, market: Market): Market {
    const ownOffers = findOwnOffers(product, market.at, isNew);
    if (ownOffers.length === 0) return market;
    return {
      ...market,
      price: getLowestPrice(market.price, ownOffers),
      offerCount: market.offerCount + ownOffers.length,
      fbaCount: market.fbaCount + ownOffers.filter(({ sku }) => sku.channel === "FBA").length,
    };
  }

  const { now } = workspace.clock;
  const overrides: Partial<World> = {
    findSeller: (sellerId) => (sellerId === ownId ? getOwnSeller() : world.findSeller(sellerId)),
    getSellerProducts: (seller) => (seller.id === ownId ? getOwnProducts() : world.getSellerProducts(seller)),
    // Unlike `getSellerProducts`, this leaves out own products that have no new offer at that
    // time.
    getStorefront: (seller, at = now()) =>
      seller.id === ownId
        ? getOwnProducts().filter((it) => findOwnOffers(it, at, isNew).length > 0)
        : world.getStorefront(seller, at),
    getPrice: (product, at = now()) =>
      getLowestPrice(world.getPrice(product, at), findOwnOffers(product, at, isNew)),
    getMarket: (product, at) => mergeMarket(product, world.getMarket(product, at)),
    getOffers: (product, at = now()) =>
      mergeOffers(world.getOffers(product, at), findOwnOffers(product, at, isNew)),
    getUsedOffers: (product, at = now()) =>
      mergeOffers(world.getUsedOffers(product, at), findOwnOffers(product, at, isUsed)),
    // Each entry is merged at its own `at`, so past days show the own price of that day.
    getHistory: (asin, days) =>
      world.getHistory(asin, days).map((market) => mergeMarket(world.findProduct(asin)!, market)),
  };
  // Don't copy the world: that would create all of its data before anyone needs it.
  return Object.setPrototypeOf(overrides, world);
}
