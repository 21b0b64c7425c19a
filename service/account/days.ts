import { DAY, HOUR } from "#service/kernel/clock.ts";

/** A date without a time: days since 1970-01-01. */
export type Day = number;

/** The marketplace's calendar. */
export const TIME_ZONE = "America/Los_Angeles";

export const parseDay = (text: string): Day => Date.parse(text) / DAY;

/** "YYYY-MM-DD". */
export const dayText = (day: Day) => new Date(day * DAY).toISOString().slice(0, 10);

/** Fixed: taken from the clock, the whole past would change at New Year. */
export const FIRST_DAY = parseDay("2024-01-01");

const hours = new Intl.DateTimeFormat("en-US", { timeZone: TIME_ZONE, hour: "numeric", hourCycle: "h23" });
const starts = new Map<Day, number>();

/** The moment at which a day begins in the marketplace's calendar. */
export function startOf(day: Day): number {
  let start = starts.get(day);
  if (start === undefined) {
    const winterMidnight = day * DAY + 8 * HOUR;
    start = winterMidnight - Number(hours.format(winterMidnight)) * HOUR;
    starts.set(day, start);
  }
  return start;
}

/** A day's last second: midnight itself would name the next day. */
export const endOf = (day: Day) => startOf(day + 1) - 1000;

/** The marketplace's day at a moment. */
export function dayAt(ms: number): Day {
  const day = Math.floor(ms / DAY);
  return ms < startOf(day) ? day - 1 : day;
}
