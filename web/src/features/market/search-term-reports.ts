/*
 * Turns search term reports and their rows into what the page shows: status, period, truncation
 * and a summary of the list. It also filters a report's rows by a search text. All functions are
 * pure and read only their arguments and the constants here.
 */
import type { SearchReportRow, SearchTermReport } from "#core/api/records/market.ts";
import { formatDate, formatInteger } from "#shared/format.ts";

/** The maximum number of ASINs in a Search Query Performance report. */
export const MAX_ASINS = 18;

/**
 * Shared by the "failed" status and by statuses that the map doesn't know.
 */
const FAILED = { label: "Failed", tone: "fail" } as const;
const SEARCH_TERM_REPORT_STATUSES = new Map<
  string,
  { label: string; tone: "neutral" | "pass" | "warn" | "fail" }
>([
  ["requested", { label: "Processing", tone: "neutral" }],
  ["done", { label: "Ready", tone: "pass" }],
  ["failed", FAILED],
  ["not_eligible", { label: "Not eligible", tone: "warn" }],
]);

/**
 * An unknown status reads as "Failed", but `isDone` and `isProcessing` are both false for it.
 */
export const getReportStatus = ({ status }: SearchTermReport) =>
  SEARCH_TERM_REPORT_STATUSES.get(status) ?? FAILED;
export const isDone = ({ status }: SearchTermReport) => status === "done";
export const isProcessing = ({ status }: SearchTermReport) => status === "requested";
/**
 * Looks only at the end of the type. Any other type is labelled as search terms.
 */
export const isSearchQueryPerformance = ({ report_type }: SearchTermReport) =>
  report_type.endsWith("PERFORMANCE_REPORT");

/**
 * A date that gives no text leaves its side of the dash empty.
 */
export const formatWeek = ({ data_start, data_end }: SearchTermReport) =>
  `${formatDate(data_start) ?? ""} – ${formatDate(data_end) ?? ""}`;

export const reportPeriodLabel = (report: SearchTermReport) =>
  `${isSearchQueryPerformance(report) ? "Search Query Performance" : "Search terms"} · ${formatWeek(report)}`;

/** Returns how many rows Amazon's report had and how many are kept, or null if none were left out. */
export const getTruncation = ({ truncated, total_rows, max_rows }: SearchTermReport) =>
  truncated && total_rows != null
    ? { total: formatInteger(total_rows), limit: formatInteger(max_rows) }
    : null;

export function describeReports(reports: readonly SearchTermReport[]): string {
  // Only reports with the status "requested" count. With one of those among five, the text begins
  // "1 report is still processing".
  const count = reports.filter(isProcessing).length;
  return count === 0
    ? "Every report requested from this workspace. Open a finished one to read its rows."
    : `${count} ${count === 1 ? "report is" : "reports are"} still processing; this list refreshes every 30 seconds.`;
}

/** Formats a share as a percentage. Shares up to 1 are fractions, and larger ones are already percentages. */
export const formatShare = (value: unknown) =>
  typeof value === "number" ? `${(value <= 1 ? value * 100 : value).toFixed(1)}%` : "Unknown";

export function filterRows(rows: readonly SearchReportRow[], search: string): readonly SearchReportRow[] {
  // A blank search becomes an empty text, which every value includes, so all rows stay.
  const searchText = search.trim().toLowerCase();
  // Missing values become empty text, so that searching for "null" doesn't find them.
  const includesSearchText = (value: unknown) =>
    String(value ?? "")
      .toLowerCase()
      .includes(searchText);
  // The term and the ASIN each have two possible field names, and the second is read only if the
  // first is missing. A match in either the term or the ASIN is enough.
  return rows.filter(
    (row) =>
      includesSearchText(row.search_term ?? row.search_query) ||
      includesSearchText(row.clicked_asin ?? row.asin),
  );
}
