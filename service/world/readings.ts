/** Simulates when Keepa checked a product, and brief changes between its daily checks. */
import { DAY, HOUR, MINUTE, toUtcDay } from "../kernel/clock.ts";
import { seededRandom } from "./noise.ts";
import type { Product } from "./products.ts";

const [TIME, PAUSE, VISIT, MERGE] = [40, 41, 42, 43];

/**
 * Whether Keepa checked the product on a day. Keepa misses a few days now and then. For a few products, it misses most
 * days.
 */
export function wasChecked({ seed }: Product, day: number): boolean {
  const shiftedDay = day + (seed % 12);
  const period = Math.floor(shiftedDay / 12);
  const dayOfPeriod = shiftedDay % 12;
  const isRarelyChecked = seed % 23 === 0;
  if (isRarelyChecked) return dayOfPeriod < 1 + seededRandom(seed, PAUSE, period) * 3;
  // The negative number gives the period a second random number.
  const hasPause = seededRandom(seed, PAUSE, period) <= 0.04;
  return !hasPause || dayOfPeriod > 2 + seededRandom(seed, PAUSE, -period) * 4;
}

/**
 * The days on which Keepa checked the product, oldest first. Covers the last `count` days, or every `step`th of them,
 * and always includes today.
 */
export function getCheckedDays(product: Product, now: number, count: number, step = 1): number[] {
  const today = toUtcDay(now);
  const first = Math.max(today - count + 1, toUtcDay(product.listedAt));
  const days: number[] = [];
  for (let day = today; day >= first; day -= step) {
    if (day === today || wasChecked(product, day)) days.push(day);
  }
  return days.reverse();
}

/** The time of a day's check. */
export const getCheckTime = ({ seed }: Product, day: number) =>
  day * DAY + Math.floor(seededRandom(seed, TIME, day) * 18 * 60) * MINUTE;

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

export function findBlip(product: Product, day: number): Blip | undefined {
  const { seed, churn, sellers } = product;
  const start = getCheckTime(product, day) + 95 * MINUTE;
  if (seed % 5 === 0 && seededRandom(seed, MERGE, day) < 0.008) {
    return { cause: "variations", start, end: start + 3 * HOUR, added: 12 + 3 * sellers.length };
  }
  const canHaveVisits = churn >= 0.15 && seed % 3 === 0;
  if (!canHaveVisits || seededRandom(seed, VISIT, day) > churn / 3) return undefined;
  const random = seededRandom(seed, VISIT, -day);
  return {
    cause: "visit",
    start,
    end: start + Math.round(8 + random * 40) * MINUTE,
    added: random < 0.8 ? 1 : 2,
  };
}
