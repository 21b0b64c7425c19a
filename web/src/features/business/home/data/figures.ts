import type { BusinessOverview, FigureStatus } from "#core/api/records/business.ts";
import { rounded } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { percentOf } from "../../parts/change.ts";
import { comparePostedDays, type HomeDay } from "./days.ts";

export interface HomeMetricFigure {
  value: number | null;
  previous: number | null;
  /** In percent. */
  change: number | null;
  status: FigureStatus;
  note: string | null;
}

export function figureOf(overview: BusinessOverview | undefined, key: string): HomeMetricFigure {
  const metric = overview?.metrics.find((it) => it.key === key);
  const value = metric?.available === false ? null : toNumberOrNull(metric?.value);
  return {
    value,
    previous: toNumberOrNull(metric?.previous),
    change: toNumberOrNull(metric?.change_pct),
    status: value === null ? "unknown" : (metric?.status ?? "complete"),
    note: metric?.note ?? null,
  };
}

/**
 * The changes since the previous period. `netAmount` is an amount, `marginPoints` is in percentage points, and the
 * others are in percent.
 */
export type Changes = Record<"net" | "revenue" | "units" | "netAmount" | "marginPoints", number | null>;

/**
 * Rounds to two decimals. Otherwise, a tiny floating-point error could make the displayed change differ from the one on
 * other pages.
 */
const differenceOf = (now: number, before: number) => rounded(now - before, 2);

export function wholePeriodChanges(overview: BusinessOverview | undefined): Changes {
  const difference = (key: string) => {
    const { value, previous } = figureOf(overview, key);
    return value === null || previous === null ? null : differenceOf(value, previous);
  };
  return {
    net: figureOf(overview, "net_profit").change,
    revenue: figureOf(overview, "revenue").change,
    units: figureOf(overview, "units").change,
    netAmount: difference("net_profit"),
    marginPoints: difference("margin"),
  };
}

/**
 * Leaves out the changes in profit if the previous net profit is unknown. In that case, each period is missing
 * different buy costs, so their profits can't be compared.
 */
export function postedDayChanges(
  current: readonly HomeDay[],
  previous: readonly HomeDay[],
  { previous: netBefore }: Pick<HomeMetricFigure, "previous">,
): Changes {
  const compare = (pick: (day: HomeDay) => number | null) => comparePostedDays(current, previous, pick);
  const profit = netBefore === null ? null : compare((day) => day.countedProfit);
  const sales = compare((day) => (day.countedProfit === null ? null : day.revenue));
  return {
    net: profit?.change ?? null,
    revenue: compare((day) => day.revenue)?.change ?? null,
    units: compare((day) => day.units)?.change ?? null,
    netAmount: profit && profit.change !== null ? differenceOf(profit.cur, profit.prev) : null,
    marginPoints:
      profit && sales?.cur && sales.prev
        ? differenceOf(percentOf(profit.cur, sales.cur), percentOf(profit.prev, sales.prev))
        : null,
  };
}
