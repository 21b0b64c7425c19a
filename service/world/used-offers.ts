/** Used offers. They have their own Buy Box and don't count in a product's other figures. */

import { roundToCents } from "#shared/arithmetic.ts";
import { toUtcDay } from "../kernel/clock.ts";
import { type Grade, getBuyBoxPrice, type Offer, PRICE_SHARE_BY_GRADE } from "./market.ts";
import { seededRandom } from "./noise.ts";
import type { Listing, Product } from "./products.ts";
import { AMAZON } from "./sellers.ts";

const GRADE_NAMES = Object.keys(PRICE_SHARE_BY_GRADE) as Grade[];
const [SELLS_USED, PRESENCE, GRADE, PRICE] = [50, 51, 52, 53];
/** How long after a product's launch the first used units are offered. */
const MIN_AGE_DAYS = 60;

/** Used offers only change every two weeks. The first day of these weeks differs between sellers. */
const getPeriod = ({ seed }: Listing, day: number) => Math.floor((day + (seed % 14)) / 14);

const isOfferedUsed = (listing: Listing, day: number) =>
  listing.seller !== AMAZON &&
  seededRandom(listing.seed, SELLS_USED, 0) <= 0.5 &&
  seededRandom(listing.seed, PRESENCE, getPeriod(listing, day)) >= 0.3;

/** The used offers on a day, cheapest first. The cheapest has the used Buy Box. Each offer stays for two weeks. */
export function getUsedOffersOn(product: Product, day: number): Offer[] {
  if (!product.isResold || day < toUtcDay(product.listedAt) + MIN_AGE_DAYS) return [];
  return product.sellers
    .filter((listing) => isOfferedUsed(listing, day))
    .map((listing) => {
      const { seller, fulfillment, seed } = listing;
      const period = getPeriod(listing, day);
      const grade = GRADE_NAMES[Math.floor(seededRandom(seed, GRADE, period) * GRADE_NAMES.length)]!;
      const exactPrice =
        getBuyBoxPrice(product, day) *
        PRICE_SHARE_BY_GRADE[grade] *
        (0.94 + 0.12 * seededRandom(seed, PRICE, period));
      return { seller, fulfillment, grade, price: roundToCents(exactPrice), stock: 1 + (seed % 3) };
    })
    .sort((a, b) => a.price - b.price)
    .map((offer, i) => ({ ...offer, buyBox: i === 0 }));
}
