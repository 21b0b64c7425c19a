/*
 * Defines the downloads of the profit page and fetches the chosen one. An entry with a table goes
 * to the profit analytics export with the selected range as it is. An entry without one is the
 * product profitability report, whose endpoint needs the range converted by reportPeriodOf first.
 * The same conversion builds the link to the seller performance report.
 */
import { endpoints } from "#core/api/endpoints.ts";
import { profitAnalyticsApi } from "#core/api/operations/business-analytics.ts";
import type { PeriodQuery } from "#core/api/records/business.ts";
import type { ProfitTable } from "#core/api/records/business-analytics.ts";
import { isValidProfitPeriod, type ProfitPeriod } from "#ui/money/profit-period.ts";
import { REPORT_PERIODS, reportUrl } from "../report-definition.ts";
import { BREAKDOWN_DIMENSIONS, dimensionInSentence } from "./breakdown/breakdown-rows.ts";
import type { PeriodSelection } from "./profit-tabs.ts";

/** The dates of the period, as calculated by the service. */
type ResolvedPeriod = { start: string; end: string } | undefined;

/**
 * Converts a period for reports. Reports only support some of the presets. The others need the dates from the service.
 */
export function reportPeriodOf(range: ProfitPeriod, resolvedPeriod?: ResolvedPeriod): PeriodQuery | null {
  // Resolved dates win over whatever the range says, and the result is then a custom period even
  // for a preset that reports support.
  if (resolvedPeriod) return { period: "custom", start: resolvedPeriod.start, end: resolvedPeriod.end };
  const { preset: period, start, end } = range;
  // Without resolved dates, a custom range has to be valid, and a preset has to be listed in
  // REPORT_PERIODS, where it is sent by name with null dates. In all other cases the result is
  // null, which callers must handle.
  if (period === "custom") return isValidProfitPeriod(range) ? { period, start, end } : null;
  return REPORT_PERIODS.some(({ value }) => value === period) ? { period, start: null, end: null } : null;
}

/**
 * If the period can't be converted, the link still opens the right report type, just without a
 * period.
 */
export function getPerformanceReportUrl(range: ProfitPeriod, resolvedPeriod: ResolvedPeriod): string {
  const period = reportPeriodOf(range, resolvedPeriod);
  return period ? reportUrl("seller_performance", period) : "/reports?type=seller_performance";
}

export interface ProfitExport {
  id: string;
  label: string;
  /** The table to export. Undefined for the product profitability report. */
  table?: ProfitTable;
  /**
   * Builds the extra request options from the current selection. It is called at export time, so
   * the options follow the latest choices.
   */
  getOptions?: (selection: PeriodSelection) => object;
}

const createTableExport = (
  id: ProfitTable,
  label: string,
  getOptions: ProfitExport["getOptions"],
): ProfitExport => ({
  id,
  label,
  table: id,
  getOptions,
});

const getTrendOptions = ({ compare, step }: PeriodSelection) => ({ compare, granularity: step });
/**
 * These tables are always requested with a comparison: "none" becomes "previous", and any other
 * choice is passed on unchanged.
 */
const getSalesOptions = ({ compare }: PeriodSelection) => ({
  compare: compare === "none" ? "previous" : compare,
  metric: "revenue",
});

/**
 * The products entry has no table, which is what sends it down the report path in fetchExport. The
 * breakdown entries all share the table "breakdown", so each gets its own id, such as
 * "breakdown-brand" for a dimension "brand". That id has to come after the spread to replace the
 * one set by createTableExport. The "sku" dimension is left out, as the products entry already
 * gives profit per SKU.
 */
export const PROFIT_EXPORTS: ProfitExport[] = [
  createTableExport("kpis", "Key figures (CSV)", getTrendOptions),
  createTableExport("trend", "Trend (CSV)", getTrendOptions),
  { id: "products", label: "Products: profit per SKU (CSV)" },
  ...BREAKDOWN_DIMENSIONS.filter(({ value }) => value !== "sku").map(({ value, label }) => ({
    ...createTableExport("breakdown", `Profit by ${dimensionInSentence(label)} (CSV)`, () => ({
      dimension: value,
      sort: "revenue",
      order: "desc",
    })),
    id: `breakdown-${value}`,
  })),
  createTableExport("periods", "Sales by period (CSV)", getSalesOptions),
  createTableExport("movers", "Top movers (CSV)", getSalesOptions),
  createTableExport("losing", "Products losing money (CSV)", getSalesOptions),
  createTableExport("missing_costs", "Products missing a buy cost (CSV)", getSalesOptions),
];

export async function fetchExport(
  { table, getOptions }: ProfitExport,
  selection: PeriodSelection,
  resolvedPeriod: ResolvedPeriod,
): ReturnType<typeof endpoints.exportReport> {
  if (table) return profitAnalyticsApi.exportCsv(table, selection.range, getOptions?.(selection));
  const period = reportPeriodOf(selection.range, resolvedPeriod);
  // The function is async, so the caller sees this as a rejected promise. getExportErrorMessage
  // then passes the text on to the user.
  if (!period) throw new Error("Choose a valid period first.");
  return endpoints.exportReport("product_profitability", period, "csv");
}

/**
 * An Error with an empty message also gets the fallback, because || skips empty strings.
 */
export const getExportErrorMessage = (error: unknown, fallback = "The export failed. Try again.") =>
  (error instanceof Error && error.message) || fallback;
