import { toCents } from "#shared/arithmetic.ts";
import { DAY, dayOf } from "../kernel/clock.ts";
import type { Category } from "./catalogue.ts";
import { dice, wave } from "./noise.ts";
import type { Listing, Product } from "./products.ts";
import { AMAZON, type Seller } from "./sellers.ts";

/** The price of a used unit, as a share of the price of a new one. */
export const GRADES = { mint: 0.88, very_good: 0.8, good: 0.7, acceptable: 0.58 };
export type Grade = keyof typeof GRADES;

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

/** Each figure has its own channel for `dice`, so that the figures vary independently. */
const [PRICE, SEASON, SALE, SPIKE, GAP, RANK, PRESENCE, OFFER, STOCK, CLEARING] = Array.from(
  { length: 10 },
  (_, i) => i,
);

/** Prices end in 9, as in most stores. */
const shopPrice = (amount: number) => toCents(Math.max(1, Math.round(amount * 10) / 10) - 0.01);

/**
 * Whether nobody offers the product on a day. This is the case before the product is listed, and later for a few days
 * now and then.
 */
function isGone({ chance, listedAt }: Product, day: number): boolean {
  if (day < dayOf(listedAt)) return true;
  const own = day + (chance % 14);
  const fortnight = Math.floor(own / 14);
  return dice(chance, GAP!, fortnight) < 0.03 && own % 14 < 3 + dice(chance, GAP!, -fortnight) * 9;
}

/** The Buy Box price on a day, assuming that someone offers the product. */
export function buyBoxPrice({ chance, basePrice }: Product, day: number): number {
  const drift = 1 + 0.1 * wave(chance, PRICE!, day, 45) + 0.05 * wave(chance, SEASON!, day, 160);
  const sale = dice(chance, SALE!, Math.floor((day + (chance % 9)) / 9)) < 0.08 ? 0.78 : 1;
  const spike = dice(chance, SPIKE!, Math.floor(day / 2)) < 0.008 ? 1.45 : 1;
  // Prices stay the same for a few days at a time.
  const step = 1 + 0.03 * (dice(chance, PRICE!, -Math.floor(day / 3)) - 0.5);
  return shopPrice(basePrice * drift * sale * spike * step);
}

/** A few products are cheaper for Prime members. */
export const primePrice = ({ chance }: Product, price: number | null) =>
  price && chance % 17 === 0 ? toCents(0.9 * price) : null;

/** Returns a seller's stock, which runs down until the next delivery. */
function stockOn(chance: number, day: number): number {
  const cycle = 18 + Math.floor(dice(chance, STOCK!, 0) * 30);
  const left = 1 - ((day + chance) % cycle) / cycle;
  return Math.ceil(left * (5 + dice(chance, STOCK!, 1) ** 2 * 240));
}

/**
 * Whether the brand has had most of the product's sellers removed. From time to time, this happens to guarded brands
 * for a few weeks.
 */
function isCleared({ isGuarded, chance }: Product, day: number): boolean {
  const own = day + (chance % 100);
  return isGuarded && own % 100 < 24 && dice(chance, CLEARING!, Math.floor(own / 100)) < 0.7;
}

/** Whether a seller offers the product on a day. Sellers come and go in periods of three weeks. */
export const isOffering = (product: Product, listing: Listing, day: number) =>
  !isGone(product, day) && isPresent(product, listing, day);

const listingsOn = (product: Product, day: number) =>
  isGone(product, day) ? [] : product.sellers.filter((it) => isPresent(product, it, day));

function isPresent(product: Product, { chance, seller }: Listing, day: number): boolean {
  if (seller !== AMAZON && isCleared(product, day) && dice(chance, CLEARING!, 0) > 0.25) return false;
  return dice(chance, PRESENCE!, Math.floor((day + (chance % 21)) / 21)) >= product.churn;
}

export const priceOn = (product: Product, day: number) =>
  product.sellers.some((it) => isOffering(product, it, day)) ? buyBoxPrice(product, day) : null;

/** Each seller has a usual markup that varies a little. It's higher if they ship orders themselves. */
const markupOn = ({ chance, fulfillment }: Listing, day: number) =>
  0.15 * dice(chance, OFFER!, -1) +
  0.05 * dice(chance, OFFER!, Math.floor((day + (chance % 5)) / 5)) +
  (fulfillment === "FBM" ? 0.05 : 0);

/** All new offers on a day, cheapest first. The cheapest has the Buy Box. */
export function offersOn(product: Product, day: number): Offer[] {
  const price = buyBoxPrice(product, day);
  return listingsOn(product, day)
    .map((it) => ({ listing: it, markup: markupOn(it, day) }))
    .sort((a, b) => a.markup - b.markup)
    .map(({ listing: { seller, fulfillment, chance }, markup }, i, [best]) => ({
      seller,
      fulfillment,
      price: toCents(price * (1 + markup - best!.markup)),
      buyBox: i === 0,
      stock: stockOn(chance, day),
    }));
}

const monthlySales = ({ size }: Category, rank: number) => 0.12 * size ** 0.95 * rank ** -0.82;

/** The rank on a day, given that day's Buy Box price. */
export function rankOn(product: Product, day: number, price: number | null): number | null {
  const { chance, basePrice, baseRank, category, listedAt } = product;
  if (day <= dayOf(listedAt)) return null;
  const demand = Math.exp(0.45 * wave(chance, RANK!, day, 30) + 0.25 * wave(chance, RANK!, -day, 5));
  // A product ranks worse on days with a high price, and even worse while nobody offers it.
  const place = Math.round(baseRank * demand * (price === null ? 3 : (price / basePrice) ** 1.6));
  return Math.min(category.size, Math.max(1, place));
}

export function marketOn(product: Product, day: number): Market {
  const { baseRank, category, rating, reviewShare } = product;
  const offers = listingsOn(product, day);
  const price = offers.length ? buyBoxPrice(product, day) : null;
  const amazon = offers.find(({ seller }) => seller === AMAZON);
  const lowestMarkup = () => Math.min(...offers.map((it) => markupOn(it, day)));
  const age = Math.max(0, day - dayOf(product.listedAt));
  const rank = rankOn(product, day, price);
  const reviewCount = Math.round((reviewShare * monthlySales(category, baseRank) * age) / 30);
  return {
    at: day * DAY,
    price,
    amazonPrice: amazon && price ? toCents(price * (1 + markupOn(amazon, day) - lowestMarkup())) : null,
    rank,
    offerCount: offers.length,
    fbaCount: offers.filter(({ fulfillment }) => fulfillment !== "FBM").length,
    monthlySales: price === null || rank === null ? 0 : Math.round(monthlySales(category, rank)),
    rating: reviewCount > 0 ? rating : null,
    reviewCount,
  };
}
