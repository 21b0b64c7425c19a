import { roundToCents } from "#shared/arithmetic.ts";
import { DAY, toUtcDay } from "../kernel/clock.ts";
import type { Category } from "./catalogue.ts";
import { seededRandom, smoothRandom } from "./noise.ts";
import type { Listing, Product } from "./products.ts";
import { AMAZON, type Seller } from "./sellers.ts";

/** The price of a used unit, as a share of the price of a new one. */
export const PRICE_SHARE_BY_GRADE = { mint: 0.88, very_good: 0.8, good: 0.7, acceptable: 0.58 };
export type Grade = keyof typeof PRICE_SHARE_BY_GRADE;

export interface Offer {
  seller: Seller;
  price: number;
  fulfillment: "FBA" | "FBM" | "AMZ";
  /** Whether this offer has the Buy Box. */
  buyBox: boolean;
  stock: number;
  /** Only set for used offers. */
  grade?: Grade;
}

/** A product's figures on one day. */
export interface Market {
  /** Midnight UTC of the day, in milliseconds since the epoch. */
  at: number;
  /** The Buy Box price. Null while nobody offers the product. */
  price: number | null;
  /** Amazon's own price. Null while Amazon doesn't offer the product. */
  amazonPrice: number | null;
  /** The rank in the product's category. Null while it has no sales. */
  rank: number | null;
  offerCount: number;
  fbaCount: number;
  monthlySales: number;
  /** Out of 5. Null if there are no reviews. */
  rating: number | null;
  reviewCount: number;
}

/** Each figure has its own channel for `seededRandom`, so that the figures vary independently. */
const [PRICE, SEASON, SALE, SPIKE, GAP, RANK, PRESENCE, OFFER, STOCK, REMOVAL] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8, 9,
];

/** Prices end in 9, as in most stores. */
const roundToShopPrice = (amount: number) => roundToCents(Math.max(1, Math.round(amount * 10) / 10) - 0.01);

/**
 * Whether nobody offers the product on a day. This is the case before the product is listed, and later for a few days
 * now and then.
 */
function isUnavailable({ seed, listedAt }: Product, day: number): boolean {
  if (day < toUtcDay(listedAt)) return true;
  // Fortnights start on different days, so that products aren't all unavailable at the same time.
  const shiftedDay = day + (seed % 14);
  const fortnight = Math.floor(shiftedDay / 14);
  if (seededRandom(seed, GAP, fortnight) >= 0.03) return false;
  // The negative number gives the fortnight a second random number.
  const gapDays = 3 + seededRandom(seed, GAP, -fortnight) * 9;
  return shiftedDay % 14 < gapDays;
}

/** The Buy Box price on a day, assuming that someone offers the product. */
export function getBuyBoxPrice({ seed, basePrice }: Product, day: number): number {
  const drift = 1 + 0.1 * smoothRandom(seed, PRICE, day, 45) + 0.05 * smoothRandom(seed, SEASON, day, 160);
  const sale = seededRandom(seed, SALE, Math.floor((day + (seed % 9)) / 9)) < 0.08 ? 0.78 : 1;
  const spike = seededRandom(seed, SPIKE, Math.floor(day / 2)) < 0.008 ? 1.45 : 1;
  // Prices stay the same for a few days at a time.
  const step = 1 + 0.03 * (seededRandom(seed, PRICE, -Math.floor(day / 3)) - 0.5);
  return roundToShopPrice(basePrice * drift * sale * spike * step);
}

/** A few products are cheaper for Prime members. */
export const getPrimePrice = ({ seed }: Product, price: number | null) =>
  price && seed % 17 === 0 ? roundToCents(0.9 * price) : null;

/** Returns a seller's stock, which runs down until the next delivery. */
function getStockOn(seed: number, day: number): number {
  const cycle = 18 + Math.floor(seededRandom(seed, STOCK, 0) * 30);
  const remainingShare = 1 - ((day + seed) % cycle) / cycle;
  return Math.ceil(remainingShare * (5 + seededRandom(seed, STOCK, 1) ** 2 * 240));
}

/**
 * Whether the brand has had most of the product's sellers removed. From time to time, this happens to brands that
 * oppose resellers for a few weeks.
 */
function areSellersRemoved({ brandOpposesResellers, seed }: Product, day: number): boolean {
  const shiftedDay = day + (seed % 100);
  return (
    brandOpposesResellers &&
    shiftedDay % 100 < 24 &&
    seededRandom(seed, REMOVAL, Math.floor(shiftedDay / 100)) < 0.7
  );
}

/** Whether a seller offers the product on a day. Sellers come and go in periods of three weeks. */
export const isOffering = (product: Product, listing: Listing, day: number) =>
  !isUnavailable(product, day) && isPresent(product, listing, day);

const findListingsOn = (product: Product, day: number) =>
  isUnavailable(product, day) ? [] : product.sellers.filter((it) => isPresent(product, it, day));

function isPresent(product: Product, { seed, seller }: Listing, day: number): boolean {
  if (seller !== AMAZON && areSellersRemoved(product, day) && seededRandom(seed, REMOVAL, 0) > 0.25)
    return false;
  return seededRandom(seed, PRESENCE, Math.floor((day + (seed % 21)) / 21)) >= product.churn;
}

export const getPriceOn = (product: Product, day: number) =>
  product.sellers.some((it) => isOffering(product, it, day)) ? getBuyBoxPrice(product, day) : null;

/** Each seller has a usual markup that varies a little. It's higher if they ship orders themselves. */
const getMarkupOn = ({ seed, fulfillment }: Listing, day: number) =>
  0.15 * seededRandom(seed, OFFER, -1) +
  0.05 * seededRandom(seed, OFFER, Math.floor((day + (seed % 5)) / 5)) +
  (fulfillment === "FBM" ? 0.05 : 0);

/** All new offers on a day, cheapest first. The cheapest has the Buy Box. */
export function getOffersOn(product: Product, day: number): Offer[] {
  const price = getBuyBoxPrice(product, day);
  const listings = findListingsOn(product, day)
    .map((listing) => ({ ...listing, markup: getMarkupOn(listing, day) }))
    .sort((a, b) => a.markup - b.markup);
  const lowestMarkup = listings[0]?.markup ?? 0;
  return listings.map(({ seller, fulfillment, seed, markup }, i) => ({
    seller,
    fulfillment,
    price: roundToCents(price * (1 + markup - lowestMarkup)),
    buyBox: i === 0,
    stock: getStockOn(seed, day),
  }));
}

const estimateMonthlySales = ({ size }: Category, rank: number) => 0.12 * size ** 0.95 * rank ** -0.82;

/** The rank on a day, given that day's Buy Box price. */
export function getRankOn(product: Product, day: number, price: number | null): number | null {
  const { seed, basePrice, baseRank, category, listedAt } = product;
  if (day <= toUtcDay(listedAt)) return null;
  const demand = Math.exp(
    0.45 * smoothRandom(seed, RANK, day, 30) + 0.25 * smoothRandom(seed, RANK, -day, 5),
  );
  // A product ranks worse on days with a high price, and even worse while nobody offers it.
  const rank = Math.round(baseRank * demand * (price === null ? 3 : (price / basePrice) ** 1.6));
  return Math.min(category.size, Math.max(1, rank));
}

export function getMarketOn(product: Product, day: number): Market {
  const { baseRank, category, rating, reviewShare } = product;
  const offers = findListingsOn(product, day);
  const price = offers.length ? getBuyBoxPrice(product, day) : null;
  const amazon = offers.find(({ seller }) => seller === AMAZON);
  const getLowestMarkup = () => Math.min(...offers.map((it) => getMarkupOn(it, day)));
  const age = Math.max(0, day - toUtcDay(product.listedAt));
  const rank = getRankOn(product, day, price);
  const reviewCount = Math.round((reviewShare * estimateMonthlySales(category, baseRank) * age) / 30);
  return {
    at: day * DAY,
    price,
    amazonPrice:
      amazon && price ? roundToCents(price * (1 + getMarkupOn(amazon, day) - getLowestMarkup())) : null,
    rank,
    offerCount: offers.length,
    fbaCount: offers.filter(({ fulfillment }) => fulfillment !== "FBM").length,
    monthlySales: price === null || rank === null ? 0 : Math.round(estimateMonthlySales(category, rank)),
    rating: reviewCount > 0 ? rating : null,
    reviewCount,
  };
}
