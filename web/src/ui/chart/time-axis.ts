import { DAY_MS } from "#shared/durations.ts";
import { MONTH_NAMES } from "#shared/format.ts";

const MONTH_MS = 30.44 * DAY_MS;
const MONDAY = 1;

interface TimeTicks {
  ticks: number[];
  format: (tick: number) => string;
}

const formatMonth = (date: Date) => MONTH_NAMES[date.getUTCMonth()]!;
const formatMonthAndDay = (date: Date) => `${formatMonth(date)} ${date.getUTCDate()}`;

/** Returns up to about `maxTicks` ticks, at the start of calendar days, months or years in UTC. */
export function timeAxisTicks(start: number, end: number, maxTicks = 7): TimeTicks {
  const span = end - start;
  const startDate = new Date(start);
  const year = startDate.getUTCFullYear();

  for (const days of [1, 2, 7, 14]) {
    if (span / (days * DAY_MS) > maxTicks) continue;
    const daysSinceMonday = (startDate.getUTCDay() - MONDAY + 7) % 7;
    const firstTick = Date.UTC(
      year,
      startDate.getUTCMonth(),
      startDate.getUTCDate() - (days < 7 ? 0 : daysSinceMonday),
    );
    const ticks = createTicks(start, end, (n) => firstTick + n * days * DAY_MS);
    if (ticks.length >= 2 || days === 14)
      return { ticks, format: (tick) => formatMonthAndDay(new Date(tick)) };
  }

  for (const months of [1, 2, 3, 6, 12]) {
    if (span / (months * MONTH_MS) > maxTicks) continue;
    const firstMonth = Math.ceil(startDate.getUTCMonth() / months) * months;
    const needsYears = months >= 6 || (span > 400 * DAY_MS && new Date(end).getUTCFullYear() !== year);
    return {
      ticks: createTicks(start, end, (n) => Date.UTC(year, firstMonth + n * months)),
      format: (tick) => {
        const date = new Date(tick);
        const showsYear = needsYears || date.getUTCMonth() === 0;
        return showsYear
          ? `${formatMonth(date)} '${String(date.getUTCFullYear()).slice(-2)}`
          : formatMonth(date);
      },
    };
  }

  const yearStep = Math.ceil(span / (maxTicks * 365 * DAY_MS));
  return {
    ticks: createTicks(start, end, (n) => Date.UTC(year + 1 + n * yearStep, 0)),
    format: (tick) => String(new Date(tick).getUTCFullYear()),
  };
}

function createTicks(start: number, end: number, getTick: (n: number) => number): number[] {
  const ticks: number[] = [];
  for (let n = 0, tick = getTick(0); tick <= end; tick = getTick(++n)) if (tick >= start) ticks.push(tick);
  return ticks;
}

/** Returns the time that a bucket covers in UTC, such as "Mar 4–10, 2024". */
export function bucketLabel(start: number, width: number): string {
  const first = new Date(start);
  const firstDayText = `${formatMonthAndDay(first)}, ${first.getUTCFullYear()}`;
  if (width < DAY_MS) {
    const hour = first.getUTCHours();
    return `${firstDayText}, ${hour % 12 || 12} ${hour < 12 ? "AM" : "PM"} UTC`;
  }
  if (width === DAY_MS) return firstDayText;
  if (width >= 28 * DAY_MS) return `${formatMonth(first)} ${first.getUTCFullYear()}`;
  const last = new Date(start + width - DAY_MS);
  const lastDayText =
    first.getUTCMonth() === last.getUTCMonth() ? last.getUTCDate() : formatMonthAndDay(last);
  return `${formatMonthAndDay(first)}–${lastDayText}, ${last.getUTCFullYear()}`;
}
