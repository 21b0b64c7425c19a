/** Simulates when Keepa checked a product, and brief changes between its daily checks. */
import { DAY, dayOf, HOUR, MINUTE } from "../kernel/clock.ts";
import { dice } from "./noise.ts";
import type { Product } from "./products.ts";

const [TIME, PAUSE, VISIT, MERGE] = [40, 41, 42, 43];

/**
 * Whether Keepa checked the product on a day. Keepa misses a few days now and then. For a few products, it misses most
 * days.
 */
export function wasRead({ chance }: Product, day: number): boolean {
  const own = day + (chance % 12);
  const spell = Math.floor(own / 12);
  if (chance % 23 === 0) return own % 12 < 1 + dice(chance, PAUSE, spell) * 3;
  return dice(chance, PAUSE, spell) > 0.04 || own % 12 > 2 + dice(chance, PAUSE, -spell) * 4;
}

/**
 * The days on which Keepa checked the product, oldest first. Covers the last `count` days, or every `step`th of them,
 * and always includes today.
 */
export function readDays(product: Product, now: number, count: number, step = 1): number[] {
  const today = dayOf(now);
  const first = Math.max(today - count + 1, dayOf(product.listedAt));
  const days: number[] = [];
  for (let day = today; day >= first; day -= step) {
    if (day === today || wasRead(product, day)) days.push(day);
  }
  return days.reverse();
}

/** The time of a day's check. */
export const readAt = ({ chance }: Product, day: number) =>
  day * DAY + Math.floor(dice(chance, TIME, day) * 18 * 60) * MINUTE;

/** A short increase in offers after the daily check. */
export interface Blip {
  /**
   * "visit" means that one or two sellers appear and leave again within the hour. With "variations", offers of other
   * variations are included by mistake for a few hours.
   */
  cause: "visit" | "variations";
  start: number;
  end: number;
  added: number;
}

export function blipOn(product: Product, day: number): Blip | undefined {
  const { chance, churn, sellers } = product;
  const start = readAt(product, day) + 95 * MINUTE;
  if (chance % 5 === 0 && dice(chance, MERGE, day) < 0.008) {
    return { cause: "variations", start, end: start + 3 * HOUR, added: 12 + 3 * sellers.length };
  }
  if (churn < 0.15 || chance % 3 !== 0 || dice(chance, VISIT, day) > churn / 3) return undefined;
  const luck = dice(chance, VISIT, -day);
  return {
    cause: "visit",
    start,
    end: start + Math.round(8 + luck * 40) * MINUTE,
    added: luck < 0.8 ? 1 : 2,
  };
}
