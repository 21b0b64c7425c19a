import { DAY, toUtcDay } from "#service/kernel/clock.ts";
import type { Context } from "#service/kernel/route.ts";
import { getPriceOn, getRankOn, isOffering } from "#service/world/market.ts";
import { getCheckedDays } from "#service/world/readings.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Market, Offer, Product, World } from "#service/world/world.ts";
import { roundTo } from "#shared/arithmetic.ts";

/** The workspace whose marketplace is read, and the current time. Any request's context has both. */
export type MarketContext = Pick<Context, "workspace" | "now">;

/**
 * A product on one day. Its figures are only calculated when needed, because a search can create a million instances.
 */
export class Day {
  readonly product: Product;
  /** Days since the epoch. */
  readonly dayNumber: number;
  readonly #world: World;
  #market?: Market;
  #offers?: Offer[];

  constructor({ workspace, now }: MarketContext, product: Product, dayNumber = toUtcDay(now)) {
    this.product = product;
    this.dayNumber = dayNumber;
    this.#world = workspace.world;
  }

  get market(): Market {
    this.#market ??= this.#world.getMarket(this.product, this.dayNumber * DAY);
    return this.#market;
  }

  get offers(): Offer[] {
    this.#offers ??= this.#world.getOffers(this.product, this.dayNumber * DAY);
    return this.#offers;
  }

  get usedOffers(): Offer[] {
    return this.#world.getUsedOffers(this.product, this.dayNumber * DAY);
  }

  get price(): number | null {
    return this.#world.getPrice(this.product, this.dayNumber * DAY);
  }

  get rank(): number | null {
    return getRankOn(this.product, this.dayNumber, getPriceOn(this.product, this.dayNumber));
  }

  get hasAmazon(): boolean {
    const [firstSeller] = this.product.sellers;
    return firstSeller?.seller === AMAZON && isOffering(this.product, firstSeller, this.dayNumber);
  }
}

export const getLastDays = (context: MarketContext, product: Product, count = Infinity, step = 1): Day[] =>
  getCheckedDays(product, context.now, count, step).map((day) => new Day(context, product, day));

/** Returns the percentage of days that match. */
export const getPercentageOfDays = (days: readonly Day[], isMatch: (day: Day) => boolean) =>
  days.length > 0 ? roundTo((100 * days.filter(isMatch).length) / days.length, 1) : null;

/** Returns each seller's share of the Buy Box, highest first. */
export function getBuyBoxShares(days: readonly Day[]) {
  const winningOffers = days
    .map(({ offers: [buyBoxOffer] }) => buyBoxOffer)
    .filter((offer) => offer !== undefined);
  return Array.from(
    Map.groupBy(winningOffers, ({ seller }) => seller.id),
    ([seller_id, wonOffers]) => ({
      seller_id,
      share_pct: roundTo((100 * wonOffers.length) / winningOffers.length, 1),
      fba: wonOffers[0]!.fulfillment !== "FBM",
    }),
  ).sort((a, b) => b.share_pct - a.share_pct);
}

export const getAmazonBuyBoxShare = (days: readonly Day[]) =>
  days.some((day) => day.hasAmazon)
    ? (getBuyBoxShares(days).find((it) => it.seller_id === AMAZON.id)?.share_pct ?? 0)
    : 0;
