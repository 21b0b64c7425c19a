/** Used offers. They have their own Buy Box and don't count in a product's other figures. */

import { roundToCents } from "#shared/arithmetic.ts";
import { toUtcDay } from "../kernel/clock.ts";
import { type Grade, getBuyBoxPrice, type Offer, PRICE_SHARE_BY_GRADE } from "./market.ts";
import { seededRandom } from "./noise.ts";
import type { Product } from "./products.ts";
import { AMAZON } from "./sellers.ts";

const GRADE_NAMES = Object.keys(PRICE_SHARE_BY_GRADE) as Grade[];
const [SELLS_USED, PRESENCE, GRADE, PRICE] = [50, 51, 52, 53];
/** How long after a product's launch the first used units are offered. */
const MIN_AGE_DAYS = 60;

/** The used offers on a day, cheapest first. The cheapest has the used Buy Box. Each offer stays for two weeks. */
export function getUsedOffersOn(product: Product, day: number): Offer[] {
  if (!product.isResold || day < toUtcDay(product.listedAt) + MIN_AGE_DAYS) return [];
  return product.sellers
    .flatMap(({ seller, fulfillment, seed }) => {
      const period = Math.floor((day + (seed % 14)) / 14);
      if (
        seller === AMAZON ||
        seededRandom(seed, SELLS_USED, 0) > 0.5 ||
        seededRandom(seed, PRESENCE, period) < 0.3
      )
        return [];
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
