import type { BusinessSeriesPoint } from "#core/api/records/business.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { shortDayLabel } from "#ui/filter/date-range.ts";
import { pctChange } from "../../parts/change.ts";

export interface HomeDay {
  date: string;
  label: string;
  isPosted: boolean;
  revenue: number;
  /** Null if a sold unit has no buy cost. */
  profit: number | null;
  /** The profit after subtracting only the known buy costs, as in the total for the period. */
  countedProfit: number | null;
  units: number;
}

const hasFigures = ({
  revenue,
  refunds,
  fees,
  advertising,
  cogs,
  profit,
  profit_partial,
  units,
}: BusinessSeriesPoint) =>
  [revenue, refunds, fees, advertising, cogs, profit, profit_partial, units].some(
    (value) => (toNumberOrNull(value) ?? 0) !== 0,
  );

/**
 * Returns the figures for each day. Posted days without figures count as 0. If we don't know which days are posted, all
 * days up to the last one with figures count as posted.
 */
export function toHomeDays(series: readonly BusinessSeriesPoint[], postedThrough = ""): HomeDay[] {
  const lastPostedIndex = series.findLastIndex((point) => point.bucket <= postedThrough || hasFigures(point));
  return series.map((point, i) => {
    const { bucket, revenue, units, profit, profit_partial } = point;
    const isEmpty = !hasFigures(point);
    return {
      date: bucket,
      label: shortDayLabel(bucket),
      isPosted: i <= lastPostedIndex,
      revenue: toNumberOrNull(revenue) ?? 0,
      profit: isEmpty ? 0 : toNumberOrNull(profit),
      countedProfit: isEmpty ? 0 : toNumberOrNull(profit ?? profit_partial),
      units: toNumberOrNull(units) ?? 0,
    };
  });
}

/** For example, "Mar 5–9" or "Mar 28–Apr 2". */
export function dayRangeLabel(first: string, last: string): string {
  const from = shortDayLabel(first);
  const to = shortDayLabel(last);
  if (first === last) return from;
  const [month, day] = to.split(" ");
  return `${from}–${from.startsWith(`${month} `) ? day : to}`;
}

export const periodRangeLabel = (start?: string | null, end?: string | null) =>
  start && end ? dayRangeLabel(start, end) : null;

/** Returns all days after the last posted day. */
export const getUnpostedDays = (days: readonly HomeDay[]) =>
  days.slice(days.findLastIndex(({ isPosted }) => isPosted) + 1);

/** Sums in cents. With floats, amounts that cancel out could leave a tiny remainder to divide by. */
const sumAmounts = (amounts: readonly number[]) => sumBy(amounts, (amount) => Math.round(amount * 100)) / 100;

/**
 * Pairs the days of both periods by position. Leaves out days of the current period that aren't posted yet, because
 * sales would otherwise always seem to have declined. Also leaves out pairs with an unknown value.
 */
export function comparePostedDays(
  current: readonly HomeDay[],
  previous: readonly HomeDay[],
  getValue: (day: HomeDay) => number | null,
) {
  const currentValues: number[] = [];
  const previousValues: number[] = [];
  for (const [i, day] of current.entries()) {
    const previousDay = previous[i];
    if (!previousDay || !day.isPosted) continue;
    const currentValue = getValue(day);
    const previousValue = previousDay.isPosted ? getValue(previousDay) : 0;
    if (currentValue === null || previousValue === null) continue;
    currentValues.push(currentValue);
    previousValues.push(previousValue);
  }
  if (currentValues.length === 0) return null;
  const currentSum = sumAmounts(currentValues);
  const previousSum = sumAmounts(previousValues);
  return { currentSum, previousSum, change: pctChange(currentSum, previousSum) };
}

type HomeDayStats = Record<"best" | "worst", { profit: number; label: string } | undefined> &
  Record<"inProfit" | "posted" | "unknown", number>;

/**
 * Finds the best and the worst day, and counts the days. If days are tied, the earliest one wins. A day with a profit
 * of zero is neither the best nor the worst.
 */
export function dayStatsOf(days: readonly HomeDay[]): HomeDayStats {
  const postedDays = days.filter((day) => day.isPosted);
  const nonZeroDays = postedDays.flatMap(({ profit, label }) => (profit ? { profit, label } : []));
  return {
    best: nonZeroDays.toSorted((a, b) => b.profit - a.profit)[0],
    worst: nonZeroDays.toSorted((a, b) => a.profit - b.profit)[0],
    inProfit: nonZeroDays.filter(({ profit }) => profit > 0).length,
    posted: postedDays.length,
    unknown: postedDays.filter(({ profit }) => profit === null).length,
  };
}
