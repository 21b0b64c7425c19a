import type { StepPoints } from "#core/api/records/ip-risk.ts";
import { DAY, dayOf } from "#service/kernel/clock.ts";
import { type Blip, blipOn, readAt, wasRead } from "#service/world/readings.ts";
import type { Market, Product, World } from "#service/world/world.ts";

export interface Reading extends Market {
  /** The number of sellers other than Amazon. */
  count: number;
  hasAmazon: boolean;
  blip?: Blip;
}

/** What Keepa recorded for a product in a period, with one reading for each day on which it checked the product. */
export interface History {
  world: World;
  product: Product;
  now: number;
  readings: Reading[];
  /** The percentage of the period's days that have a reading. */
  coverage: number;
}

export type Point = [at: number, value: StepPoints[number][1]];

/**
 * Listings younger than this are too new to judge. For them, the days before they existed count as days without a
 * reading.
 */
const NEW_FOR_DAYS = 30;

/** If `days` is 0, reads the whole history. */
export function readHistory(world: World, product: Product, days: number, now: number): History {
  const today = dayOf(now);
  const first = Math.max(dayOf(product.listedAt), days ? today - days + 1 : 0);
  const listed = today - first + 1;
  const daysToCover = listed < NEW_FOR_DAYS ? days || NEW_FOR_DAYS : listed;
  const readings: Reading[] = [];
  for (let day = first; day <= today; day++) {
    if (day < today && !wasRead(product, day)) continue;
    const market = world.market(product, day * DAY);
    const hasAmazon = market.amazonPrice !== null;
    readings.push({
      ...market,
      at: Math.min(now, readAt(product, day)),
      count: market.offerCount - Number(hasAmazon),
      hasAmazon,
      blip: day < today && market.offerCount > 0 ? blipOn(product, day) : undefined,
    });
  }
  return { world, product, now, readings, coverage: share(readings.length, daysToCover) };
}

export const pairsOf = <Item>(items: readonly Item[]) =>
  items.slice(1).map((item, i) => [items[i]!, item] as const);

export const isGapBetween = (before: Reading, after: Reading) => dayOf(after.at) - dayOf(before.at) > 1;

/** Returns the end of a reading's day. Until then, the reading is valid even if there is none on the next day. */
export const endOfDay = ({ at }: Reading) => (dayOf(at) + 1) * DAY;

/** Returns a point for each change, null at the start of each gap, and the last reading. */
export function pointsOf(
  { readings }: History,
  figureOf: (reading: Reading) => number | null,
  withBlips = false,
): Point[] {
  const all = readings.flatMap((reading, i) => {
    const { at, blip } = reading;
    const value = figureOf(reading);
    const points: Point[] = [[at, value]];
    if (withBlips && blip) points.push([blip.start, reading.count + blip.added], [blip.end, value]);
    const next = readings[i + 1];
    if (next && isGapBetween(reading, next)) points.push([endOfDay(reading), null]);
    return points;
  });
  return all.filter(([, value], i) => i === 0 || i === all.length - 1 || value !== all[i - 1]![1]);
}

export const tenth = (value: number) => Math.round(value * 10) / 10;
export const share = (part: number, whole: number) => (whole > 0 ? tenth((100 * part) / whole) : 0);
