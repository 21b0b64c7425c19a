import type { BuyBoxStatus } from "#core/api/records/repricer.ts";
import { DAY } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { gradeOf, hasRivals, levelIn } from "#service/shop/levels.ts";
import type { Cents } from "#service/shop/money.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import { buyBoxPrice, GRADES, type Grade } from "#service/world/market.ts";
import { usedOffersOn } from "#service/world/used.ts";
import type { Product } from "#service/world/world.ts";
import type { Listing } from "../listings.ts";

export interface Rival {
  id: string;
  type: "you" | "amazon" | "fba" | "fbm";
  price: Cents;
  /** The real price, if the strategy treats the offer as more expensive. */
  asked?: Cents;
  /** Null if the marketplace doesn't report the seller's feedback. */
  feedback: { pct: number; count: number } | null;
  handlingDays: number;
  grade?: Grade;
}

export interface Competition {
  /** Cheapest first. This includes the account's other SKUs of the product, but not this listing. */
  rivals: Rival[];
  status: Exclude<BuyBoxStatus, "unknown">;
  /**
   * Offers at this price or more aren't featured. Infinity if the marketplace doesn't compare its prices with those of
   * other marketplaces.
   */
  ceiling: Cents;
}

const MOST_OFFERS = 20;
const TYPES = { AMZ: "amazon", FBA: "fba", FBM: "fbm" } as const;

/**
 * Returns the factor that converts a price in dollars on Amazon.com to cents at the listing's price level. Products
 * cost a little more at Walmart.
 */
const levelOf = ({ own }: Listing) => (own ? 100 * levelIn(own.marketplace) : 106);
/** Walmart doesn't feature offers at or above this multiple of the Amazon price. */
const WALMART_PARITY = 1.12;

/**
 * Whether competing offers are known. Amazon only reports them in the home marketplace, and only for new and used
 * units, not for collectible or refurbished ones.
 */
export const isObserved = (listing: Listing): listing is Listing & { product: Product } =>
  listing.product !== null &&
  (!listing.own || (hasRivals(listing.own) && listing.marketplaceId === listing.workspace.marketplace.id));

/**
 * Returns the time of the last report on competing offers. The offers change at midnight, and are reported again later
 * that day, at a different time for each listing.
 */
export function lastEventAt(listing: Listing, now: number): number | null {
  if (!isObserved(listing)) return null;
  const midnight = now - (now % DAY);
  const later = midnight + (hash(`${listing.settings.sku} ${midnight}`) % DAY);
  return Math.max(later <= now ? later : midnight, listing.settings.addedAt);
}

export function observedAt(listing: Listing, now: number): number | null {
  const event = lastEventAt(listing, now);
  return event && Math.max(event, listing.settings.readAt ?? 0);
}

/** Returns the price to beat for the Buy Box on a day. This is fast enough to call for every listing and day. */
export function toBeatOn(listing: Listing & { product: Product }, day: number): Cents {
  const { own, product } = listing;
  const grade = own && gradeOf(own);
  const price = buyBoxPrice(product, day);
  const used = grade && (usedOffersOn(product, day)[0]?.price ?? price * GRADES[grade]);
  return Math.round((used ?? price) * levelOf(listing));
}

/** Returns the price of the product's cheapest new offer if the listing is used. Otherwise, returns undefined. */
export function newPriceOf(listing: Listing): Cents | undefined {
  const { workspace, own, product } = listing;
  if (!product || !own || !gradeOf(own)) return undefined;
  const [cheapest] = workspace.world.offers(product);
  return cheapest && Math.round(cheapest.price * levelOf(listing));
}

export function competitionOf(listing: Listing, at?: number): Competition | null {
  if (!isObserved(listing)) return null;
  const { workspace, product, prices, own, quantity } = listing;
  const { world } = workspace;
  const ownId = sellerIdOf(workspace);
  const offers = own && gradeOf(own) ? world.usedOffers(product, at) : world.offers(product, at);
  const itself = offers.find(
    ({ seller, price }) => seller.id === ownId && Math.round(price * 100) === prices.price,
  );
  const rivals = offers
    .filter((offer) => (own ? offer !== itself : offer.seller.id !== ownId && offer.fulfillment !== "AMZ"))
    .slice(0, own ? MOST_OFFERS - 1 : 4)
    .map(
      ({ seller, price, fulfillment, grade }): Rival => ({
        grade,
        id: seller.id,
        type: seller.id === ownId ? "you" : own ? TYPES[fulfillment] : "fbm",
        price: Math.round(price * levelOf(listing)),
        feedback:
          fulfillment === "AMZ" || seller.ratingCount === 0
            ? null
            : { pct: seller.rating, count: seller.ratingCount },
        handlingDays: fulfillment === "FBM" ? 1 + (hash(seller.id) % 5) : 0,
      }),
    );

  const ownPrice = quantity === 0 ? Infinity : prices.price;
  const best = rivals[0]?.price ?? Infinity;
  const ceiling = own ? Infinity : Math.round((offers[0]?.price ?? Infinity) * 100 * WALMART_PARITY);
  if (Math.min(ownPrice, best) >= ceiling) return { rivals, status: "suppressed", ceiling };
  const wins = own && itself ? itself.buyBox : ownPrice < best;
  return { rivals, status: wins ? "winning" : "not_winning", ceiling };
}
