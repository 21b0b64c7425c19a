import { DAY, dayOf } from "#service/kernel/clock.ts";
import type { Context } from "#service/kernel/route.ts";
import { isOffering, priceOn, rankOn } from "#service/world/market.ts";
import { readDays } from "#service/world/readings.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Market, Offer, Product, World } from "#service/world/world.ts";

/** The workspace whose marketplace is read, and the current time. Any request's context has both. */
export type Reader = Pick<Context, "workspace" | "now">;

/**
 * A product on one day. Its figures are only calculated when needed, because a search can create a million instances.
 */
export class Day {
  readonly product: Product;
  /** Days since the epoch. */
  readonly number: number;
  readonly #world: World;
  #market?: Market;
  #offers?: Offer[];

  constructor({ workspace, now }: Reader, product: Product, number = dayOf(now)) {
    this.product = product;
    this.number = number;
    this.#world = workspace.world;
  }

  get market(): Market {
    this.#market ??= this.#world.market(this.product, this.number * DAY);
    return this.#market;
  }

  get offers(): Offer[] {
    this.#offers ??= this.#world.offers(this.product, this.number * DAY);
    return this.#offers;
  }

  get usedOffers(): Offer[] {
    return this.#world.usedOffers(this.product, this.number * DAY);
  }

  get price(): number | null {
    return this.#world.price(this.product, this.number * DAY);
  }

  get rank(): number | null {
    return rankOn(this.product, this.number, priceOn(this.product, this.number));
  }

  get hasAmazon(): boolean {
    const [first] = this.product.sellers;
    return first?.seller === AMAZON && isOffering(this.product, first, this.number);
  }
}

export const lastDays = (reader: Reader, product: Product, count = Infinity, step = 1): Day[] =>
  readDays(product, reader.now, count, step).map((day) => new Day(reader, product, day));

/** Returns the percentage of days that match. */
export const shareOfDays = (days: readonly Day[], holds: (day: Day) => boolean) =>
  days.length > 0 ? Math.round((1000 * days.filter(holds).length) / days.length) / 10 : null;

/** Returns each seller's share of the Buy Box, highest first. */
export function buyBoxShares(days: readonly Day[]) {
  const winners = days.flatMap(({ offers }) => offers[0] ?? []);
  return Array.from(
    Map.groupBy(winners, ({ seller }) => seller.id),
    ([seller_id, won]) => ({
      seller_id,
      share_pct: Math.round((1000 * won.length) / winners.length) / 10,
      fba: won[0]!.fulfillment !== "FBM",
    }),
  ).sort((a, b) => b.share_pct - a.share_pct);
}

export const amazonBuyBoxShare = (days: readonly Day[]) =>
  days.some((day) => day.hasAmazon)
    ? (buyBoxShares(days).find((it) => it.seller_id === AMAZON.id)?.share_pct ?? 0)
    : 0;
