import type { BuyBoxStatus } from "#core/api/records/repricer.ts";
import { DAY } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { getGrade, getMarketplacePriceFactor, hasRivals } from "#service/shop/levels.ts";
import type { Cents } from "#service/shop/money.ts";
import { getSellerId } from "#service/shop/offers.ts";
import type { ListedSku } from "#service/shop/sku.ts";
import { type Grade, getBuyBoxPrice, type Offer, PRICE_SHARE_BY_GRADE } from "#service/world/market.ts";
import { getUsedOffersOn } from "#service/world/used-offers.ts";
import type { Product } from "#service/world/world.ts";
import type { Listing } from "../listings.ts";

export interface Rival {
  id: string;
  type: "you" | "amazon" | "fba" | "fbm";
  price: Cents;
  /** The real price, if the strategy treats the offer as more expensive. */
  actualPrice?: Cents;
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
  featuredPriceLimit: Cents;
}

/** Amazon reports at most this many offers, including the listing's own. */
const MAX_AMAZON_OFFERS = 20;
const MAX_WALMART_RIVALS = 4;
const SELLER_TYPES = { AMZ: "amazon", FBA: "fba", FBM: "fbm" } as const;

/**
 * Returns the factor that converts a price in dollars on Amazon.com to cents at the listing's price level. Products
 * cost a little more at Walmart.
 */
const getPriceFactor = ({ amazonSku }: Listing) =>
  amazonSku ? 100 * getMarketplacePriceFactor(amazonSku.marketplace) : 106;
/** Walmart doesn't feature offers at or above this multiple of the Amazon price. */
const WALMART_PARITY = 1.12;

/**
 * Whether competing offers are known. Amazon only reports them in the home marketplace, and only for new and used
 * units, not for collectible or refurbished ones.
 */
export function hasKnownOffers(listing: Listing): listing is Listing & { product: Product } {
  const { workspace, product, amazonSku, marketplaceId } = listing;
  if (!product) return false;
  const isWalmartListing = amazonSku === null;
  const isInHomeMarketplace = marketplaceId === workspace.marketplace.id;
  return isWalmartListing || (isInHomeMarketplace && hasRivals(amazonSku));
}

/**
 * Returns the time of the last report on competing offers. The offers change at midnight, and are reported again later
 * that day, at a different time for each listing.
 */
export function getLastEventTime(listing: Listing, now: number): number | null {
  if (!hasKnownOffers(listing)) return null;
  const midnight = now - (now % DAY);
  const reportTime = midnight + (hash(`${listing.settings.sku} ${midnight}`) % DAY);
  return Math.max(reportTime <= now ? reportTime : midnight, listing.settings.addedAt);
}

export function getObservedTime(listing: Listing, now: number): number | null {
  const event = getLastEventTime(listing, now);
  return event && Math.max(event, listing.settings.readAt ?? 0);
}

/** Returns the price to beat for the Buy Box on a day. This is fast enough to call for every listing and day. */
export function getPriceToBeat(listing: Listing & { product: Product }, day: number): Cents {
  const { amazonSku, product } = listing;
  const grade = amazonSku && getGrade(amazonSku);
  const newItemPrice = getBuyBoxPrice(product, day);
  if (!grade) return Math.round(newItemPrice * getPriceFactor(listing));
  const [cheapestUsedOffer] = getUsedOffersOn(product, day);
  const usedPrice = cheapestUsedOffer?.price ?? newItemPrice * PRICE_SHARE_BY_GRADE[grade];
  return Math.round(usedPrice * getPriceFactor(listing));
}

/** Returns the price of the product's cheapest new offer if the listing is used. Otherwise, returns undefined. */
export function getCheapestNewItemPrice(listing: Listing): Cents | undefined {
  const { workspace, amazonSku, product } = listing;
  if (!product || !amazonSku || !getGrade(amazonSku)) return undefined;
  const [cheapest] = workspace.world.getOffers(product);
  return cheapest && Math.round(cheapest.price * getPriceFactor(listing));
}

const toRival = (
  listing: Listing,
  { seller, price, fulfillment, grade }: Offer,
  type: Rival["type"],
): Rival => ({
  grade,
  id: seller.id,
  type,
  price: Math.round(price * getPriceFactor(listing)),
  feedback:
    fulfillment === "AMZ" || seller.ratingCount === 0
      ? null
      : { pct: seller.rating, count: seller.ratingCount },
  handlingDays: fulfillment === "FBM" ? 1 + (hash(seller.id) % 5) : 0,
});

function getAmazonOffers(listing: Listing & { product: Product }, amazonSku: ListedSku, at?: number) {
  const { workspace, product, prices } = listing;
  const { world } = workspace;
  const ownId = getSellerId(workspace);
  const offers = getGrade(amazonSku) ? world.getUsedOffers(product, at) : world.getOffers(product, at);
  // The account's other SKUs of this product have the same seller, so compare the price too.
  const ownOffer = offers.find(
    ({ seller, price }) => seller.id === ownId && Math.round(price * 100) === prices.price,
  );
  const rivals = offers
    .filter((offer) => offer !== ownOffer)
    .slice(0, MAX_AMAZON_OFFERS - 1)
    .map((offer) =>
      toRival(listing, offer, offer.seller.id === ownId ? "you" : SELLER_TYPES[offer.fulfillment]),
    );
  return { rivals, ownOffer, featuredPriceLimit: Infinity };
}

/** The other sellers on Amazon also sell at Walmart, and ship their orders themselves. */
function getWalmartOffers(listing: Listing & { product: Product }, at?: number) {
  const { workspace, product } = listing;
  const ownId = getSellerId(workspace);
  const offers = workspace.world.getOffers(product, at);
  const rivals = offers
    .filter(({ seller, fulfillment }) => seller.id !== ownId && fulfillment !== "AMZ")
    .slice(0, MAX_WALMART_RIVALS)
    .map((offer) => toRival(listing, offer, "fbm"));
  const lowestAmazonPrice = offers[0]?.price ?? Infinity;
  const featuredPriceLimit = Math.round(lowestAmazonPrice * 100 * WALMART_PARITY);
  return { rivals, ownOffer: undefined, featuredPriceLimit };
}

export function getCompetition(listing: Listing, at?: number): Competition | null {
  if (!hasKnownOffers(listing)) return null;
  const { amazonSku, prices, quantity } = listing;
  const { rivals, ownOffer, featuredPriceLimit } = amazonSku
    ? getAmazonOffers(listing, amazonSku, at)
    : getWalmartOffers(listing, at);
  const ownPrice = quantity === 0 ? Infinity : prices.price;
  const bestRivalPrice = rivals[0]?.price ?? Infinity;
  if (Math.min(ownPrice, bestRivalPrice) >= featuredPriceLimit)
    return { rivals, status: "suppressed", featuredPriceLimit };
  const isWinning = ownOffer ? ownOffer.buyBox : ownPrice < bestRivalPrice;
  return { rivals, status: isWinning ? "winning" : "not_winning", featuredPriceLimit };
}
