import { random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { dayOf } from "#service/world/market.ts";
import type { Market, Offer, Product, Seller, World } from "#service/world/world.ts";
import { accountOf } from "./account.ts";
import { isListed, type ListedSku } from "./sku.ts";

/** The workspace's id as a seller. */
export const sellerIdOf = ({ id }: Pick<Workspace, "id">) =>
  `A${random(`seller ${id}`).text(13, "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789")}`;

/**
 * The marketplace as a workspace sees it: its own offers stand among today's, and the cheapest of all holds the
 * Buy Box. Past days are the others' alone.
 */
export function withOwnOffers(world: World, workspace: Workspace): World {
  const id = sellerIdOf(workspace);
  const self = (): Seller => ({
    ...world.sellers.find(({ country, rating }) => country === "US" && rating >= 99)!,
    id,
    name: workspace.name,
    businessName: `${workspace.name} LLC`,
  });

  /** Buyers see new units that are in stock. */
  function shown({ asin }: Product): ListedSku[] {
    const account = accountOf(workspace);
    return account
      .skusOf(asin)
      .filter(isListed)
      .filter(
        (sku) =>
          sku.available > 0 && sku.condition === "new_new" && sku.marketplace.id === workspace.marketplace.id,
      );
  }

  const isToday = (at: number) => dayOf(at) === dayOf(workspace.clock.now());

  function offers(product: Product, at = workspace.clock.now()): Offer[] {
    const others = world.offers(product, at);
    const own = (isToday(at) ? shown(product) : []).map(
      ({ offer, channel, available }): Offer => ({
        seller: self(),
        price: offer.price / 100,
        fulfillment: channel,
        buyBox: false,
        stock: available,
      }),
    );
    if (own.length === 0) return others;
    // At the same price, whoever holds the Buy Box keeps it.
    return [...others, ...own]
      .sort((a, b) => a.price - b.price)
      .map((offer, i) => ({ ...offer, buyBox: i === 0 }));
  }

  function joined(product: Product, market: Market): Market {
    const own = isToday(market.at) ? shown(product) : [];
    if (own.length === 0) return market;
    return {
      ...market,
      price: Math.min(market.price ?? Number.POSITIVE_INFINITY, ...own.map(({ offer }) => offer.price / 100)),
      offerCount: market.offerCount + own.length,
      fbaCount: market.fbaCount + own.filter(({ channel }) => channel === "FBA").length,
    };
  }

  const own: Partial<World> = {
    offers,
    seller: (asked) => (asked === id ? self() : world.seller(asked)),
    market: (product, at) => joined(product, world.market(product, at)),
    history(asin, days) {
      const history = world.history(asin, days);
      const today = history.at(-1);
      return today ? history.with(-1, joined(world.product(asin)!, today)) : history;
    },
  };
  // Not a copy, which would make all of the world before anybody asks for it.
  return Object.setPrototypeOf(own, world);
}
