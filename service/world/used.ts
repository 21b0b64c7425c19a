/** Used offers. They have their own Buy Box and don't count in a product's other figures. */

import { toCents } from "#shared/arithmetic.ts";
import { dayOf } from "../kernel/clock.ts";
import { buyBoxPrice, GRADES, type Grade, type Offer } from "./market.ts";
import { dice } from "./noise.ts";
import type { Product } from "./products.ts";
import { AMAZON } from "./sellers.ts";

const GRADE_NAMES = Object.keys(GRADES) as Grade[];
const [DEALS, PRESENCE, GRADE, PRICE] = [50, 51, 52, 53];
/** How long after a product's launch the first used units are offered. */
const FIRST_AFTER_DAYS = 60;

/** The used offers on a day, cheapest first. The cheapest has the used Buy Box. Each offer stays for two weeks. */
export function usedOffersOn(product: Product, day: number): Offer[] {
  if (!product.isResold || day < dayOf(product.listedAt) + FIRST_AFTER_DAYS) return [];
  return product.sellers
    .flatMap(({ seller, fulfillment, chance }) => {
      const spell = Math.floor((day + (chance % 14)) / 14);
      if (seller === AMAZON || dice(chance, DEALS, 0) > 0.5 || dice(chance, PRESENCE, spell) < 0.3) return [];
      const grade = GRADE_NAMES[Math.floor(dice(chance, GRADE, spell) * GRADE_NAMES.length)]!;
      const asked = buyBoxPrice(product, day) * GRADES[grade] * (0.94 + 0.12 * dice(chance, PRICE, spell));
      return { seller, fulfillment, grade, price: toCents(asked), stock: 1 + (chance % 3) };
    })
    .sort((a, b) => a.price - b.price)
    .map((offer, i) => ({ ...offer, buyBox: i === 0 }));
}
