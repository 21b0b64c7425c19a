import { DAY_MS } from "#shared/durations.ts";
import { MONTH_NAMES } from "#shared/format.ts";

const MONTH_MS = 30.44 * DAY_MS;
const MONDAY = 1;

interface TimeTicks {
  ticks: number[];
  format: (tick: number) => string;
}

const monthName = (date: Date) => MONTH_NAMES[date.getUTCMonth()]!;
const monthAndDay = (date: Date) => `${monthName(date)} ${date.getUTCDate()}`;

/** Returns up to about `most` ticks, at the start of calendar days, months or years in UTC. */
export function timeAxisTicks(start: number, end: number, most = 7): TimeTicks {
  const span = end - start;
  const from = new Date(start);
  const year = from.getUTCFullYear();

  for (const days of [1, 2, 7, 14]) {
    if (span / (days * DAY_MS) > most) continue;
    const sinceMonday = (from.getUTCDay() - MONDAY + 7) % 7;
    const first = Date.UTC(year, from.getUTCMonth(), from.getUTCDate() - (days < 7 ? 0 : sinceMonday));
    const ticks = ticksWithin(start, end, (n) => first + n * days * DAY_MS);
    if (ticks.length >= 2 || days === 14) return { ticks, format: (tick) => monthAndDay(new Date(tick)) };
  }

  for (const months of [1, 2, 3, 6, 12]) {
    if (span / (months * MONTH_MS) > most) continue;
    const first = Math.ceil(from.getUTCMonth() / months) * months;
    const namesYears = months >= 6 || (span > 400 * DAY_MS && new Date(end).getUTCFullYear() !== year);
    return {
      ticks: ticksWithin(start, end, (n) => Date.UTC(year, first + n * months)),
      format: (tick) => {
        const date = new Date(tick);
        const isNamed = namesYears || date.getUTCMonth() === 0;
        return isNamed ? `${monthName(date)} '${String(date.getUTCFullYear()).slice(-2)}` : monthName(date);
      },
    };
  }

  const years = Math.ceil(span / (most * 365 * DAY_MS));
  return {
    ticks: ticksWithin(start, end, (n) => Date.UTC(year + 1 + n * years, 0)),
    format: (tick) => String(new Date(tick).getUTCFullYear()),
  };
}

function ticksWithin(start: number, end: number, tickAt: (n: number) => number): number[] {
  const ticks: number[] = [];
  for (let n = 0, tick = tickAt(0); tick <= end; tick = tickAt(++n)) if (tick >= start) ticks.push(tick);
  return ticks;
}

/** Returns the time that a bucket covers in UTC, such as "Mar 4–10, 2024". */
export function bucketLabel(start: number, width: number): string {
  const first = new Date(start);
  const day = `${monthAndDay(first)}, ${first.getUTCFullYear()}`;
  if (width < DAY_MS) {
    const hour = first.getUTCHours();
    return `${day}, ${hour % 12 || 12} ${hour < 12 ? "AM" : "PM"} UTC`;
  }
  if (width === DAY_MS) return day;
  if (width >= 28 * DAY_MS) return `${monthName(first)} ${first.getUTCFullYear()}`;
  const last = new Date(start + width - DAY_MS);
  const lastDay = first.getUTCMonth() === last.getUTCMonth() ? last.getUTCDate() : monthAndDay(last);
  return `${monthAndDay(first)}–${lastDay}, ${last.getUTCFullYear()}`;
}
