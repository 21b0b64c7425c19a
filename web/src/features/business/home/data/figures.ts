import type { BusinessOverview, FigureStatus } from "#core/api/records/business.ts";
import { roundTo } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { getPercentage } from "../../parts/change.ts";
import { comparePostedDays, type HomeDay } from "./days.ts";

export interface HomeMetricFigure {
  value: number | null;
  previous: number | null;
  /** In percent. */
  change: number | null;
  status: FigureStatus;
  note: string | null;
}

export function getOverviewFigure(overview: BusinessOverview | undefined, key: string): HomeMetricFigure {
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
export type PeriodChanges = Record<"net" | "revenue" | "units" | "netAmount" | "marginPoints", number | null>;

/**
 * Rounds to two decimals. Otherwise, a tiny floating-point error could make the displayed change differ from the one on
 * other pages.
 */
const getDifference = (current: number, previous: number) => roundTo(current - previous, 2);

export function getPeriodChanges(overview: BusinessOverview | undefined): PeriodChanges {
  const getAbsoluteChange = (key: string) => {
    const { value, previous } = getOverviewFigure(overview, key);
    return value === null || previous === null ? null : getDifference(value, previous);
  };
  return {
    net: getOverviewFigure(overview, "net_profit").change,
    revenue: getOverviewFigure(overview, "revenue").change,
    units: getOverviewFigure(overview, "units").change,
    netAmount: getAbsoluteChange("net_profit"),
    marginPoints: getAbsoluteChange("margin"),
  };
}

/**
 * Leaves out the changes in profit if the previous net profit is unknown. In that case, each period is missing
 * different buy costs, so their profits can't be compared.
 */
export function getPostedDayChanges(
  current: readonly HomeDay[],
  previous: readonly HomeDay[],
  netProfit: Pick<HomeMetricFigure, "previous">,
): PeriodChanges {
  const compare = (getValue: (day: HomeDay) => number | null) =>
    comparePostedDays(current, previous, getValue);
  const profit = netProfit.previous === null ? null : compare((day) => day.countedProfit);
  const salesWithProfit = compare((day) => (day.countedProfit === null ? null : day.revenue));
  return {
    net: profit?.change ?? null,
    revenue: compare((day) => day.revenue)?.change ?? null,
    units: compare((day) => day.units)?.change ?? null,
    netAmount: profit && profit.change !== null ? getDifference(profit.currentSum, profit.previousSum) : null,
    marginPoints: profit && salesWithProfit && getMarginChange(profit, salesWithProfit),
  };
}

type DayComparison = NonNullable<ReturnType<typeof comparePostedDays>>;

function getMarginChange(profit: DayComparison, sales: DayComparison): number | null {
  if (sales.currentSum === 0 || sales.previousSum === 0) return null;
  return getDifference(
    getPercentage(profit.currentSum, sales.currentSum),
    getPercentage(profit.previousSum, sales.previousSum),
  );
}
