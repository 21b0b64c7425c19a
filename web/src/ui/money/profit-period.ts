/*
 * Turns a chosen reporting period into a number of days, and derives from that how finely a chart
 * may be divided. The option lists are the source of the union types, so a new entry in a list
 * widens the matching type. Both chart functions start from `periodDayCount`, and each handles its
 * null for an invalid custom period differently. Calendar periods are cut at UTC boundaries,
 * measured from `now`.
 */
import { DAY_MS } from "#shared/durations.ts";

export const PROFIT_PERIOD_PRESETS = [
  { value: "today", label: "Today", short: "Today" },
  { value: "7d", label: "Last 7 days", short: "7D" },
  { value: "30d", label: "Last 30 days", short: "30D" },
  { value: "90d", label: "Last 90 days", short: "90D" },
  { value: "mtd", label: "Month to date", short: "MTD" },
  { value: "qtd", label: "Quarter to date", short: "QTD" },
  { value: "ytd", label: "Year to date", short: "YTD" },
  { value: "last_year", label: "Last year", short: "Last yr" },
  { value: "custom", label: "Custom range", short: "Custom" },
] as const;

export const COMPARISON_OPTIONS = [
  { value: "previous", label: "Previous period" },
  { value: "last_year", label: "Same period last year" },
  { value: "none", label: "No comparison" },
] as const;

export const CHART_STEPS = [
  { value: "day", label: "Daily" },
  { value: "week", label: "Weekly" },
  { value: "month", label: "Monthly" },
] as const;

/** The presets don't include "yesterday", but other pages use it. */
export type PeriodPreset = (typeof PROFIT_PERIOD_PRESETS)[number]["value"] | "yesterday";
export type Comparison = (typeof COMPARISON_OPTIONS)[number]["value"];
export type ChartStep = (typeof CHART_STEPS)[number]["value"];

export interface ProfitPeriod {
  preset: PeriodPreset;
  /** Days as "YYYY-MM-DD", only for a custom period. */
  start?: string;
  end?: string;
}

export const DAILY_STEP_MAX_DAYS = 400;

/**
 * Comparing the strings works because "YYYY-MM-DD" sorts in date order. Equal dates are valid and
 * make a one-day period.
 */
export const isValidProfitPeriod = ({ preset, start, end }: ProfitPeriod): boolean =>
  preset !== "custom" || Boolean(start && end && start <= end);

/**
 * Counts both ends: midnight to noon on the same day is 0.5 days, which gives 0 + 1 = 1.
 */
const countDays = (start: number, end: number) => Math.floor((end - start) / DAY_MS) + 1;

/**
 * Returns the number of days in a period, based on today's date in UTC. Returns null if the dates of a custom period
 * aren't valid.
 */
export function periodDayCount(period: ProfitPeriod, now = Date.now()): number | null {
  const today = new Date(now);
  const year = today.getUTCFullYear();
  const month = today.getUTCMonth();
  switch (period.preset) {
    case "today":
    case "yesterday":
      return 1;
    case "7d":
      return 7;
    case "30d":
      return 30;
    case "90d":
      return 90;
    case "mtd":
      return today.getUTCDate();
    case "qtd":
      // Goes back to the first month of the quarter. In August, month 7 becomes 7 - 1 = 6, which
      // is July, so 10 August gives 41 days.
      return countDays(Date.UTC(year, month - (month % 3)), now);
    case "ytd":
      return countDays(Date.UTC(year, 0), now);
    case "last_year":
      return (Date.UTC(year, 0) - Date.UTC(year - 1, 0)) / DAY_MS;
    case "custom":
      return isValidProfitPeriod(period)
        ? countDays(Date.parse(period.start!), Date.parse(period.end!))
        : null;
  }
}

export function allowedChartSteps(period: ProfitPeriod, now = Date.now()): ChartStep[] {
  const days = periodDayCount(period, now);
  if (days === null) return ["day", "week", "month"];
  const steps: ChartStep[] = [];
  // Seven days get only daily steps, 30 days add weekly ones, and 90 days get all three. Above the
  // daily limit the other two remain, so the list is never empty.
  if (days <= DAILY_STEP_MAX_DAYS) steps.push("day");
  if (days >= 8) steps.push("week");
  if (days >= 32) steps.push("month");
  return steps;
}

export function defaultChartStep(period: ProfitPeriod, now = Date.now()): ChartStep {
  const days = periodDayCount(period, now) ?? 30;
  // No quarter is longer than 92 days, so a quarter to date stays daily.
  if (days <= 92) return "day";
  return days <= 366 ? "week" : "month";
}
