/*
 * Chooses the ticks of a time axis and names the time that a data bucket covers, all in UTC.
 * `timeAxisTicks` tries days, then months, then years, and takes the first step that fits the
 * number of ticks. Each creator passes a function for the nth tick to `createTicks`, which keeps
 * those within the range.
 */
import { DAY_MS } from "#shared/durations.ts";
import { MONTH_NAMES } from "#shared/format.ts";

/**
 * An average month, used to estimate how many ticks fit. The ticks themselves are at real month
 * starts.
 */
const MONTH_MS = 30.44 * DAY_MS;
const MONDAY = 1;

interface TimeTicks {
  ticks: number[];
  format: (tick: number) => string;
}

const formatMonth = (date: Date) => MONTH_NAMES[date.getUTCMonth()]!;
const formatMonthAndDay = (date: Date) => `${formatMonth(date)} ${date.getUTCDate()}`;

/** Returns up to about `maxTicks` ticks, at the start of calendar days, months or years in UTC. */
export const timeAxisTicks = (start: number, end: number, maxTicks = 7): TimeTicks =>
  createDayTicks(start, end, maxTicks) ??
  createMonthTicks(start, end, maxTicks) ??
  createYearTicks(start, end, maxTicks);

function createDayTicks(start: number, end: number, maxTicks: number): TimeTicks | null {
  const startDate = new Date(start);
  // `getUTCDay` counts from Sunday as 0, so Monday gives 0 here and Sunday gives 6.
  const daysSinceMonday = (startDate.getUTCDay() - MONDAY + 7) % 7;
  for (const days of [1, 2, 7, 14]) {
    // With at most 7 ticks, a range of 10 days skips the step of 1 day (10 ticks) and takes 2 days
    // (5 ticks).
    if ((end - start) / (days * DAY_MS) > maxTicks) continue;
    const startsOnMonday = days >= 7;
    // Weekly steps go back to Monday. The day can become 0 or negative, which `Date.UTC` turns
    // into a day of the previous month.
    const firstTick = Date.UTC(
      startDate.getUTCFullYear(),
      startDate.getUTCMonth(),
      startDate.getUTCDate() - (startsOnMonday ? daysSinceMonday : 0),
    );
    const ticks = createTicks(start, end, (n) => firstTick + n * days * DAY_MS);
    // Months would have even fewer ticks, so always accept the last option.
    const isLastOption = days === 14;
    if (ticks.length >= 2 || isLastOption)
      return { ticks, format: (tick) => formatMonthAndDay(new Date(tick)) };
  }
  return null;
}

function createMonthTicks(start: number, end: number, maxTicks: number): TimeTicks | null {
  const span = end - start;
  const months = [1, 2, 3, 6, 12].find((it) => span / (it * MONTH_MS) <= maxTicks);
  if (months === undefined) return null;
  const startDate = new Date(start);
  const year = startDate.getUTCFullYear();
  // Rounds up to a multiple of the step, counting January as 0. For a start in May and steps of 3,
  // 4 becomes 6, which is July. A result of 12 becomes January of the next year in `Date.UTC`.
  const firstMonth = Math.ceil(startDate.getUTCMonth() / months) * months;
  // In a longer range, the same month appears more than once.
  const needsYears = months >= 6 || span > 400 * DAY_MS;
  return {
    ticks: createTicks(start, end, (n) => Date.UTC(year, firstMonth + n * months)),
    format(tick) {
      const date = new Date(tick);
      // Otherwise, only January shows its year, to mark where a new one begins.
      const showsYear = needsYears || date.getUTCMonth() === 0;
      return showsYear
        ? `${formatMonth(date)} '${String(date.getUTCFullYear()).slice(-2)}`
        : formatMonth(date);
    },
  };
}

function createYearTicks(start: number, end: number, maxTicks: number): TimeTicks {
  const firstYear = new Date(start).getUTCFullYear() + 1;
  // For 20 years and 7 ticks, this is 2.86 rounded up, so a tick every 3 years.
  const step = Math.ceil((end - start) / (maxTicks * 365 * DAY_MS));
  return {
    ticks: createTicks(start, end, (n) => Date.UTC(firstYear + n * step, 0)),
    format: (tick) => String(new Date(tick).getUTCFullYear()),
  };
}

/**
 * `getTick` must grow with `n`, or the loop doesn't end. The first ticks may lie before `start`
 * and are dropped. Both ends of the range are included.
 */
function createTicks(start: number, end: number, getTick: (n: number) => number): number[] {
  const ticks: number[] = [];
  let n = 0;
  let tick = getTick(n);
  while (tick <= end) {
    if (tick >= start) ticks.push(tick);
    n++;
    tick = getTick(n);
  }
  return ticks;
}

/** Returns the time that a bucket covers in UTC, such as "Mar 4–10, 2024". */
export function bucketLabel(start: number, width: number): string {
  const first = new Date(start);
  const firstDayText = `${formatMonthAndDay(first)}, ${first.getUTCFullYear()}`;
  if (width < DAY_MS) {
    const hour = first.getUTCHours();
    // Hour 0 becomes 12 AM, and 13 becomes 1 PM.
    return `${firstDayText}, ${hour % 12 || 12} ${hour < 12 ? "AM" : "PM"} UTC`;
  }
  if (width === DAY_MS) return firstDayText;
  if (width >= 28 * DAY_MS) return `${formatMonth(first)} ${first.getUTCFullYear()}`;
  // The bucket ends just before `start + width`, so its last day is one day earlier: 7 days from
  // March 4 end on March 10.
  const last = new Date(start + width - DAY_MS);
  const lastDayText =
    first.getUTCMonth() === last.getUTCMonth() ? last.getUTCDate() : formatMonthAndDay(last);
  return `${formatMonthAndDay(first)}–${lastDayText}, ${last.getUTCFullYear()}`;
}
