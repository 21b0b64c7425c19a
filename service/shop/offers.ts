import { dayOf } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { US } from "#service/kernel/samples.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Market, Offer, Product, Seller, World } from "#service/world/world.ts";
import { accountOf } from "./account.ts";
import { gradeOf } from "./levels.ts";
import type { Sku } from "./sku.ts";

export const sellerIdOf = ({ id }: Pick<Workspace, "id">) =>
  `A${random(`seller ${id}`).text(13, "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789")}`;

const isNew = ({ condition }: Sku) => condition === "new_new";
const isUsed = (sku: Sku) => gradeOf(sku) !== undefined;

/**
 * Adds the workspace's own offers on Amazon.com to the world, for every day on which they had stock. The cheapest offer
 * of all has the Buy Box.
 */
export function withOwnOffers(world: World, workspace: Workspace): World {
  if (workspace.marketplace.id !== US.id) return world;
  const id = sellerIdOf(workspace);
  let made: Seller | undefined;
  function self(): Seller {
    const { name } = workspace;
    if (made?.name === name) return made;
    const model = world.sellers.find(({ country, rating }) => country === "US" && rating >= 99)!;
    made = { ...model, id, name, businessName: `${name} LLC` };
    return made;
  }
  const ownProducts = () => [...new Set(accountOf(workspace).skus.flatMap(({ product }) => product ?? []))];

  function shown({ asin }: Product, at: number, has: (sku: Sku) => boolean) {
    const account = accountOf(workspace);
    const skus = account.skusOf(asin);
    if (skus.length === 0) return [];
    // The world's days are in UTC. The current one may not have started in the marketplace yet, so use the account's
    // current day for it.
    const day = dayOf(at) < dayOf(workspace.clock.now()) ? dayOf(at) : account.today;
    return skus.flatMap((sku) => {
      const cents = has(sku) && sku.marketplace.id === US.id && account.shownPrice(sku, day);
      return cents ? { sku, price: cents / 100 } : [];
    });
  }
  type Shown = ReturnType<typeof shown>;

  function joinedOffers(others: Offer[], own: Shown): Offer[] {
    if (own.length === 0) return others;
    const offers = own.map(({ sku, price }) => ({
      seller: self(),
      price,
      fulfillment: sku.channel,
      grade: gradeOf(sku),
      stock: Math.max(1, sku.available),
    }));
    // If prices are equal, the seller who has the Buy Box keeps it.
    return [...others, ...offers]
      .sort((a, b) => a.price - b.price)
      .map((offer, i) => ({ ...offer, buyBox: i === 0 }));
  }

  const joinedPrice = (price: number | null, own: Shown) =>
    own.reduce((lowest: number | null, it) => Math.min(lowest ?? it.price, it.price), price);

  function joined(product: Product, market: Market): Market {
    const own = shown(product, market.at, isNew);
    if (own.length === 0) return market;
    return {
      ...market,
      price: joinedPrice(market.price, own),
      offerCount: market.offerCount + own.length,
      fbaCount: market.fbaCount + own.filter(({ sku }) => sku.channel === "FBA").length,
    };
  }

  const { now } = workspace.clock;
  const own: Partial<World> = {
    seller: (asked) => (asked === id ? self() : world.seller(asked)),
    productsOf: (seller) => (seller.id === id ? ownProducts() : world.productsOf(seller)),
    storefront: (seller, at = now()) =>
      seller.id === id
        ? ownProducts().filter((it) => shown(it, at, isNew).length > 0)
        : world.storefront(seller, at),
    price: (product, at = now()) => joinedPrice(world.price(product, at), shown(product, at, isNew)),
    market: (product, at) => joined(product, world.market(product, at)),
    offers: (product, at = now()) => joinedOffers(world.offers(product, at), shown(product, at, isNew)),
    usedOffers: (product, at = now()) =>
      joinedOffers(world.usedOffers(product, at), shown(product, at, isUsed)),
    history: (asin, days) => world.history(asin, days).map((market) => joined(world.product(asin)!, market)),
  };
  // Don't copy the world: that would create all of its data before anyone needs it.
  return Object.setPrototypeOf(own, world);
}
