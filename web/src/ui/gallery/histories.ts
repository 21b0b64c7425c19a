/*
 * Builds market histories once, when the module loads, for other gallery modules to import as
 * constants. They all come from one world with a fixed name, clock and size, so the samples don't
 * depend on today's date. The two functions then reshape a history into chart points or weekly
 * averages.
 */
import { createClock, DAY } from "#service/kernel/clock.ts";
import { createWorld, type Market } from "#service/world/world.ts";

/** The sample service's marketplace at a fixed time. */
const world = createWorld("zanquill", createClock("2026-10-01"), 40);

/**
 * Falls back to the first product if the world has none with this ASIN.
 */
export const PRODUCT = world.findProduct("B095RFTNLH") ?? world.products[0]!;
export const YEAR_HISTORY = world.getHistory(PRODUCT.asin, 365);

/**
 * Sorts a copy, which leaves the order of world.products alone; QUARTER_HISTORY picks by index
 * from that list.
 */
const oldestProduct = world.products.toSorted((a, b) => a.listedAt - b.listedAt)[0]!;
export const FULL_HISTORY = world.getHistory(oldestProduct.asin, 3650);

/**
 * Index 11 exists only while the world is created with at least 12 products.
 */
export const QUARTER_HISTORY = world.getHistory(world.products[11]!.asin, 90);

/**
 * Null values stay in the points, so a chart can tell a gap from zero.
 */
export const toPoints = (history: readonly Market[], field: keyof Market) =>
  history.map((market) => [market.at, market[field]] as const);

/** Returns the average of each week, or null for a week without values. */
export function averageByWeek(history: readonly Market[], field: "price" | "offerCount" | "monthlySales") {
  // Weeks are counted from time zero, not from the first entry, so the first and last group may
  // hold fewer than seven days. Groups keep the order in which the history first reaches them.
  const weeks = Map.groupBy(history, ({ at }) => Math.floor(at / (7 * DAY)));
  return [...weeks.values()].map((days) => {
    // Nulls are left out of both the sum and the divisor: 10, null and 11 average to 10.5, not 7.
    // Zeros count as values.
    const knownValues = days.map((day) => day[field]).filter((value) => value !== null);
    const sum = knownValues.reduce((a, b) => a + b, 0);
    return {
      at: days[0]!.at,
      value: knownValues.length ? Math.round((sum / knownValues.length) * 100) / 100 : null,
    };
  });
}
