import { createClock, DAY } from "#service/kernel/clock.ts";
import { createWorld, type Market } from "#service/world/world.ts";

/** The sample service's marketplace at a fixed time. */
const world = createWorld("zanquill", createClock("2026-10-01"), 40);

export const PRODUCT = world.product("B095RFTNLH") ?? world.products[0]!;
export const YEAR = world.history(PRODUCT.asin, 365);

const oldest = world.products.toSorted((a, b) => a.listedAt - b.listedAt)[0]!;
export const ALL_YEARS = world.history(oldest.asin, 3650);

export const STEADY = world.history(world.products[11]!.asin, 90);

export const pointsOf = (history: readonly Market[], figure: keyof Market) =>
  history.map((market) => [market.at, market[figure]] as const);

/** Returns the average of each week, or null for a week without values. */
export function weekly(history: readonly Market[], figure: "price" | "offerCount" | "monthlySales") {
  const weeks = Map.groupBy(history, ({ at }) => Math.floor(at / (7 * DAY)));
  return [...weeks.values()].map((days) => {
    const known = days.map((day) => day[figure]).filter((value) => value !== null);
    const sum = known.reduce((a, b) => a + b, 0);
    return { at: days[0]!.at, value: known.length ? Math.round((sum / known.length) * 100) / 100 : null };
  });
}
