import type { SearchReportRow, SearchTermReport } from "#core/api/records/market.ts";
import { formatDate, formatInteger } from "#shared/format.ts";

/** The maximum number of ASINs in a Search Query Performance report. */
export const MOST_ASINS = 18;

const FAILED = { word: "Failed", tone: "fail" } as const;
const SEARCH_TERM_REPORT_STATUSES = new Map<
  string,
  { word: string; tone: "neutral" | "pass" | "warn" | "fail" }
>([
  ["requested", { word: "Processing", tone: "neutral" }],
  ["done", { word: "Ready", tone: "pass" }],
  ["failed", FAILED],
  ["not_eligible", { word: "Not eligible", tone: "warn" }],
]);

export const statusOf = ({ status }: SearchTermReport) => SEARCH_TERM_REPORT_STATUSES.get(status) ?? FAILED;
export const isDone = ({ status }: SearchTermReport) => status === "done";
export const isProcessing = ({ status }: SearchTermReport) => status === "requested";
export const isSearchQueryPerformance = ({ report_type }: SearchTermReport) =>
  report_type.endsWith("PERFORMANCE_REPORT");

export const weekOf = ({ data_start, data_end }: SearchTermReport) =>
  `${formatDate(data_start) ?? ""} – ${formatDate(data_end) ?? ""}`;

export const reportPeriodLabel = (report: SearchTermReport) =>
  `${isSearchQueryPerformance(report) ? "Search Query Performance" : "Search terms"} · ${weekOf(report)}`;

/** Returns how many rows Amazon's report had and how many are kept, or null if none were left out. */
export const truncationOf = ({ truncated, total_rows, max_rows }: SearchTermReport) =>
  truncated && total_rows != null
    ? { total: formatInteger(total_rows), kept: formatInteger(max_rows) }
    : null;

export function reportsDescription(reports: readonly SearchTermReport[]): string {
  const count = reports.filter(isProcessing).length;
  return count === 0
    ? "Every report requested from this workspace. Open a finished one to read its rows."
    : `${count} ${count === 1 ? "report is" : "reports are"} still processing; this list refreshes every 30 seconds.`;
}

/** Formats a share as a percentage. Shares up to 1 are fractions, and larger ones are already percentages. */
export const formatShare = (value: unknown) =>
  typeof value === "number" ? `${(value <= 1 ? value * 100 : value).toFixed(1)}%` : "Unknown";

export function matchingRows(rows: readonly SearchReportRow[], search: string): readonly SearchReportRow[] {
  const wanted = search.trim().toLowerCase();
  const holds = (value: unknown) =>
    String(value ?? "")
      .toLowerCase()
      .includes(wanted);
  return rows.filter(
    (row) => holds(row.search_term ?? row.search_query) || holds(row.clicked_asin ?? row.asin),
  );
}
