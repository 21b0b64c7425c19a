import { endpoints } from "#core/api/endpoints.ts";
import { profitAnalyticsApi } from "#core/api/operations/business-analytics.ts";
import type { PeriodQuery } from "#core/api/records/business.ts";
import type { ProfitTable } from "#core/api/records/business-analytics.ts";
import { isValidProfitPeriod, type ProfitPeriod } from "#ui/money/profit-period.ts";
import { REPORT_PERIODS, reportUrl } from "../report-definition.ts";
import { BREAKDOWN_DIMENSIONS, dimensionInSentence } from "./breakdown/breakdown-rows.ts";
import type { ProfitChoice } from "./profit-tabs.ts";

/** The dates of the period, as calculated by the service. */
type Resolved = { start: string; end: string } | undefined;

/**
 * Converts a period for reports. Reports only support some of the presets. The others need the dates from the service.
 */
export function reportPeriodOf(range: ProfitPeriod, resolved?: Resolved): PeriodQuery | null {
  if (resolved) return { period: "custom", start: resolved.start, end: resolved.end };
  const { preset: period, start, end } = range;
  if (period === "custom") return isValidProfitPeriod(range) ? { period, start, end } : null;
  return REPORT_PERIODS.some(({ value }) => value === period) ? { period, start: null, end: null } : null;
}

export function performanceReportLink(range: ProfitPeriod, resolved: Resolved): string {
  const period = reportPeriodOf(range, resolved);
  return period ? reportUrl("seller_performance", period) : "/reports?type=seller_performance";
}

export interface ProfitExport {
  id: string;
  label: string;
  /** The table to export. Undefined for the product profitability report. */
  table?: ProfitTable;
  options?: (choice: ProfitChoice) => object;
}

const table = (id: ProfitTable, label: string, options: ProfitExport["options"]): ProfitExport => ({
  id,
  label,
  table: id,
  options,
});

const charted = ({ compare, step }: ProfitChoice) => ({ compare, granularity: step });
const ofSales = ({ compare }: ProfitChoice) => ({
  compare: compare === "none" ? "previous" : compare,
  metric: "revenue",
});

export const PROFIT_EXPORTS: ProfitExport[] = [
  table("kpis", "Key figures (CSV)", charted),
  table("trend", "Trend (CSV)", charted),
  { id: "products", label: "Products: profit per SKU (CSV)" },
  ...BREAKDOWN_DIMENSIONS.filter(({ value }) => value !== "sku").map(({ value, label }) => ({
    ...table("breakdown", `Profit by ${dimensionInSentence(label)} (CSV)`, () => ({
      dimension: value,
      sort: "revenue",
      order: "desc",
    })),
    id: `breakdown-${value}`,
  })),
  table("periods", "Sales by period (CSV)", ofSales),
  table("movers", "Top movers (CSV)", ofSales),
  table("losing", "Products losing money (CSV)", ofSales),
  table("missing_costs", "Products missing a buy cost (CSV)", ofSales),
];

export async function askForExport(
  { table, options }: ProfitExport,
  choice: ProfitChoice,
  resolved: Resolved,
): ReturnType<typeof endpoints.exportReport> {
  if (table) return profitAnalyticsApi.exportCsv(table, choice.range, options?.(choice));
  const period = reportPeriodOf(choice.range, resolved);
  if (!period) throw new Error("Choose a valid period first.");
  return endpoints.exportReport("product_profitability", period, "csv");
}

export const exportFailureText = (error: unknown, otherwise = "The export failed. Try again.") =>
  (error instanceof Error && error.message) || otherwise;
