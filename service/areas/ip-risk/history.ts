import type { StepPoints } from "#core/api/records/ip-risk.ts";
import { DAY, toUtcDay } from "#service/kernel/clock.ts";
import { type Blip, findBlip, getCheckTime, wasChecked } from "#service/world/readings.ts";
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
const NEW_LISTING_DAYS = 30;

/** If `days` is 0, reads the whole history. */
export function readHistory(world: World, product: Product, days: number, now: number): History {
  const today = toUtcDay(now);
  const isWholeHistory = days === 0;
  const firstListedDay = toUtcDay(product.listedAt);
  const firstDay = isWholeHistory ? firstListedDay : Math.max(firstListedDay, today - days + 1);
  const listedDays = today - firstDay + 1;
  const isNewListing = listedDays < NEW_LISTING_DAYS;
  const daysToCover = isNewListing ? days || NEW_LISTING_DAYS : listedDays;
  const readings: Reading[] = [];
  for (let day = firstDay; day <= today; day++) {
    if (day < today && !wasChecked(product, day)) continue;
    const market = world.getMarket(product, day * DAY);
    const hasAmazon = market.amazonPrice !== null;
    readings.push({
      ...market,
      at: Math.min(now, getCheckTime(product, day)),
      count: market.offerCount - Number(hasAmazon),
      hasAmazon,
      blip: day < today && market.offerCount > 0 ? findBlip(product, day) : undefined,
    });
  }
  return { world, product, now, readings, coverage: getPercentage(readings.length, daysToCover) };
}

export const getAdjacentPairs = <Item>(items: readonly Item[]) =>
  items.slice(1).map((item, i) => [items[i]!, item] as const);

export const isGapBetween = (before: Reading, after: Reading) => toUtcDay(after.at) - toUtcDay(before.at) > 1;

/** Returns the end of a reading's day. Until then, the reading is valid even if there is none on the next day. */
export const getEndOfDay = ({ at }: Reading) => (toUtcDay(at) + 1) * DAY;

/** Returns a point for each change, null at the start of each gap, and the last reading. */
export function buildPoints(
  { readings }: History,
  getValue: (reading: Reading) => number | null,
  { includeBlips = false } = {},
): Point[] {
  const allPoints = readings.flatMap((reading, i) => {
    const { at, blip } = reading;
    const value = getValue(reading);
    const points: Point[] = [[at, value]];
    // Only the number of sellers has blips.
    if (includeBlips && blip) points.push([blip.start, reading.count + blip.added], [blip.end, value]);
    const next = readings[i + 1];
    if (next && isGapBetween(reading, next)) points.push([getEndOfDay(reading), null]);
    return points;
  });
  return allPoints.filter(
    ([, value], i) => i === 0 || i === allPoints.length - 1 || value !== allPoints[i - 1]![1],
  );
}

export const roundToTenth = (value: number) => Math.round(value * 10) / 10;
export const getPercentage = (part: number, whole: number) =>
  whole > 0 ? roundToTenth((100 * part) / whole) : 0;
