import { DAY } from "../kernel/clock.ts";
import { dice, wave } from "./noise.ts";
import type { Product } from "./products.ts";
import { AMAZON, type Seller } from "./sellers.ts";

export interface Offer {
  seller: Seller;
  price: number;
  fulfillment: "FBA" | "FBM" | "AMZ";
  /** Holds the Buy Box. */
  buyBox: boolean;
  stock: number;
}

/** What the marketplace shows of a product on one day. */
export interface Market {
  /** Midnight UTC of the day, in milliseconds since the epoch. */
  at: number;
  /** The Buy Box price; null while nobody offers it. */
  price: number | null;
  /** Amazon's own price; null while Amazon has none. */
  amazonPrice: number | null;
  /** Rank in the product's category; null while it has no sales. */
  rank: number | null;
  offerCount: number;
  fbaCount: number;
  monthlySales: number;
  rating: number;
  reviewCount: number;
}

/** Channels of chance, so that one figure's luck isn't another's. */
const [PRICE, SEASON, SALE, SPIKE, GAP, RANK, PRESENCE, OFFER, STOCK, WINNER] = Array.from(
  { length: 10 },
  (_, i) => i,
);

const cents = (amount: number) => Math.round(amount * 100) / 100;
/** Prices end in 9, as shops like them. */
const shopPrice = (amount: number) => cents(Math.max(1, Math.round(amount * 10) / 10) - 0.01);

export const dayOf = (ms: number) => Math.floor(ms / DAY);

/** In some fortnights a product is gone for a few days. */
function isGone({ chance }: Product, day: number): boolean {
  const own = day + (chance % 14);
  const fortnight = Math.floor(own / 14);
  return dice(chance, GAP!, fortnight) < 0.03 && own % 14 < 3 + dice(chance, GAP!, -fortnight) * 9;
}

function buyBoxPrice({ chance, basePrice }: Product, day: number): number {
  const drift = 1 + 0.1 * wave(chance, PRICE!, day, 45) + 0.05 * wave(chance, SEASON!, day, 160);
  const sale = dice(chance, SALE!, Math.floor((day + (chance % 9)) / 9)) < 0.08 ? 0.78 : 1;
  const spike = dice(chance, SPIKE!, Math.floor(day / 2)) < 0.008 ? 1.45 : 1;
  // Prices stand for a few days at a time.
  const step = 1 + 0.03 * (dice(chance, PRICE!, -Math.floor(day / 3)) - 0.5);
  return shopPrice(basePrice * drift * sale * spike * step);
}

/** Stock runs down from one delivery to the next. */
function stockOn(chance: number, day: number): number {
  const cycle = 18 + Math.floor(dice(chance, STOCK!, 0) * 30);
  const left = 1 - ((day + chance) % cycle) / cycle;
  return Math.ceil(left * (5 + dice(chance, STOCK!, 1) ** 2 * 240));
}

/** All offers of a day, the Buy Box first and then by price. */
export function offersOn(product: Product, day: number): Offer[] {
  if (isGone(product, day)) return [];
  const { chance } = product;
  const present = product.sellers.filter(
    (_, i) => dice(chance + i, PRESENCE!, Math.floor((day + i * 5) / 21)) > 0.3,
  );
  if (!present.length) return [];
  const strong = present.filter(({ fulfillment }) => fulfillment !== "FBM");
  const field = strong.length ? strong : present;
  const winner = field[Math.floor(dice(chance, WINNER!, Math.floor(day / 2)) * field.length)];
  const price = buyBoxPrice(product, day);
  return present
    .map(({ seller, fulfillment }, i) => ({
      seller,
      fulfillment,
      buyBox: seller === winner?.seller,
      price:
        seller === winner?.seller
          ? price
          : cents(price * (1 + 0.22 * dice(chance + i, OFFER!, Math.floor(day / 4)))),
      stock: stockOn(chance + i, day),
    }))
    .sort((a, b) => Number(b.buyBox) - Number(a.buyBox) || a.price - b.price);
}

export function marketOn(product: Product, day: number): Market {
  const { chance, basePrice, baseRank, category, rating } = product;
  const offers = offersOn(product, day);
  const price = offers[0]?.price ?? null;
  const demand = Math.exp(0.45 * wave(chance, RANK!, day, 30) + 0.25 * wave(chance, RANK!, -day, 5));
  // Dear days sell less, and a product that is gone sinks.
  const rank = Math.min(
    category.size,
    Math.max(1, Math.round(baseRank * demand * (price === null ? 3 : (price / basePrice) ** 1.6))),
  );
  const age = Math.max(0, day - dayOf(product.listedAt));
  return {
    at: day * DAY,
    price,
    amazonPrice: offers.find(({ seller }) => seller === AMAZON)?.price ?? null,
    rank: age === 0 ? null : rank,
    offerCount: offers.length,
    fbaCount: offers.filter(({ fulfillment }) => fulfillment !== "FBM").length,
    monthlySales: price === null ? 0 : Math.round(0.12 * category.size ** 0.95 * rank ** -0.82),
    rating,
    reviewCount: Math.round(product.reviewsPerDay * age),
  };
}
