import type { BusinessSeriesPoint } from "#core/api/records/business.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { shortDayLabel } from "#ui/filter/date-range.ts";
import { pctChange } from "../../parts/change.ts";

export interface HomeDay {
  date: string;
  label: string;
  posted: boolean;
  revenue: number;
  /** Null where a sold unit has no buy cost. */
  profit: number | null;
  /** The day's share of the period's profit, which takes such a unit without a cost. */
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
  [revenue, refunds, fees, advertising, cogs, profit, profit_partial, units].some(toNumberOrNull);

/** An empty day counts as 0 up to the last posted one; where that isn't known, up to the last with figures. */
export function homeDaysOf(series: readonly BusinessSeriesPoint[], postedThrough = ""): HomeDay[] {
  const last = series.findLastIndex((point) => point.bucket <= postedThrough || hasFigures(point));
  return series.map((point, i) => {
    const { bucket, revenue, units, profit, profit_partial } = point;
    const [known, counted] = hasFigures(point) ? [profit, profit ?? profit_partial] : [0, 0];
    return {
      date: bucket,
      label: shortDayLabel(bucket),
      posted: i <= last,
      revenue: toNumberOrNull(revenue) ?? 0,
      profit: toNumberOrNull(known),
      countedProfit: toNumberOrNull(counted),
      units: toNumberOrNull(units) ?? 0,
    };
  });
}

/** "Mar 5–9", "Mar 28–Apr 2". */
export function dayRangeLabel(first: string, last: string): string {
  const [from, to] = [shortDayLabel(first), shortDayLabel(last)];
  if (first === last) return from;
  const [month, day] = to.split(" ");
  return `${from}–${from.startsWith(`${month} `) ? day : to}`;
}

export const periodRangeLabel = (start?: string | null, end?: string | null) =>
  start && end ? dayRangeLabel(start, end) : null;

/** The days at the end that aren't posted yet. */
export const pendingRun = (days: readonly HomeDay[]) =>
  days.slice(days.findLastIndex(({ posted }) => posted) + 1);

/**
 * Pairs the days by position and counts the posted ones only: against a whole period, one whose last days are
 * missing would always seem to have fallen. A pair with an unknown value is left out of both sums.
 */
export function comparePostedDays(
  current: readonly HomeDay[],
  previous: readonly HomeDay[],
  pick: (day: HomeDay) => number | null,
) {
  const pairs = current.flatMap((day, i) => {
    const earlier = previous[i];
    if (!earlier || !day.posted) return [];
    const [cur, prev] = [pick(day), earlier.posted ? pick(earlier) : 0];
    return cur === null || prev === null ? [] : { cur, prev };
  });
  if (pairs.length === 0) return null;
  // In cents, or amounts that cancel out would leave a speck to divide by.
  const sum = (side: "cur" | "prev") => sumOf(pairs, (pair) => Math.round(pair[side] * 100)) / 100;
  const [cur, prev] = [sum("cur"), sum("prev")];
  return { cur, prev, change: pctChange(cur, prev) };
}

type HomeDayStats = Record<"best" | "worst", { profit: number; label: string } | undefined> &
  Record<"inProfit" | "posted" | "unknown", number>;

/** Of equal days the earlier is the best, and the worst. One that brought nothing is neither. */
export function dayStatsOf(days: readonly HomeDay[]): HomeDayStats {
  const posted = days.filter((day) => day.posted);
  const earning = posted.flatMap(({ profit, label }) => (profit ? { profit, label } : []));
  return {
    best: earning.toSorted((a, b) => b.profit - a.profit)[0],
    worst: earning.toSorted((a, b) => a.profit - b.profit)[0],
    inProfit: earning.filter(({ profit }) => profit > 0).length,
    posted: posted.length,
    unknown: posted.filter(({ profit }) => profit === null).length,
  };
}
