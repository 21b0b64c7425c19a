import { DAY, HOUR, toIsoDate, toUtcDay } from "#service/kernel/clock.ts";
import type { Marketplace } from "#service/kernel/workspace.ts";

/** A date without a time: days since 1970-01-01. */
export type Day = number;

export const parseDay = (text: string): Day => Date.parse(text) / DAY;

/** "YYYY-MM-DD". */
export const formatDay = (day: Day) => toIsoDate(day * DAY);

/** This date is fixed. If it depended on the clock, the whole past would change every New Year. */
export const FIRST_DAY = parseDay("2024-01-01");

/** `winterOffset` is how many hours the time zone is ahead of UTC in winter. */
function createCalendar(timeZone: string, winterOffset: number) {
  const hourFormat = new Intl.DateTimeFormat("en-US", { timeZone, hour: "numeric", hourCycle: "h23" });
  const starts = new Map<Day, number>();

  function startOf(day: Day): number {
    let start = starts.get(day);
    if (start === undefined) {
      const winterMidnight = day * DAY - winterOffset * HOUR;
      const daylightSavingHours = Number(hourFormat.format(winterMidnight));
      start = winterMidnight - daylightSavingHours * HOUR;
      starts.set(day, start);
    }
    return start;
  }

  return {
    timeZone,
    /** The time when a day starts. */
    startOf,
    /** The last second of a day. Midnight itself would belong to the next day. */
    endOf: (day: Day) => startOf(day + 1) - 1000,
    getDayAt(ms: number): Day {
      const day = toUtcDay(ms);
      if (ms < startOf(day)) return day - 1;
      return ms < startOf(day + 1) ? day : day + 1;
    },
  };
}

export type Calendar = ReturnType<typeof createCalendar>;

const PACIFIC = createCalendar("America/Los_Angeles", -8);
const GERMAN = createCalendar("Europe/Berlin", 1);

/** The calendar in the time zone of a workspace's marketplace. */
export const getCalendar = ({ marketplace }: { marketplace: Marketplace }) =>
  marketplace.country === "DE" ? GERMAN : PACIFIC;
