import type { Report, ReportCell, ReportSection } from "#core/api/records/business.ts";
import type { Span } from "../periods.ts";

type CellType = "usd" | "pct" | "count" | "number" | "days" | "date" | "datetime" | "bool" | "text";

/** `blank` is what an empty cell of the column says. */
export type Column<Row> = [heading: string, type: CellType, cell: (row: Row) => ReportCell, blank?: string];
export type MetricRow = [label: string, type: CellType, ...values: ReportCell[]];

/** What differs from report to report. */
export interface ReportBody extends Pick<Report, "title" | "subtitle" | "sections"> {
  /** Of a report over a period; they name its files. */
  days?: Span;
}

export const metricsSection = (
  title: string,
  rows: readonly MetricRow[],
  { columns = ["Value"], ...more }: Partial<ReportSection> & { columns?: string[] } = {},
): ReportSection => ({
  title,
  kind: "metrics",
  columns: ["Figure", ...columns],
  column_types: ["text", ...columns.map(() => "value")],
  row_types: rows.map(([, type]) => type),
  rows: rows.map(([label, , ...values]) => [label, ...values]),
  ...more,
});

/** With `most`, the rows are in the order that `ordering` names. */
export function tableSection<Row>(
  title: string,
  all: readonly Row[],
  columns: readonly Column<Row>[],
  { most = all.length, ...more }: Partial<ReportSection> & { most?: number } = {},
): ReportSection {
  const rows = all.slice(0, most);
  return {
    title,
    kind: "table",
    columns: columns.map(([heading]) => heading),
    column_types: columns.map(([, type]) => type),
    blanks: columns.map(([, , , blank = more.blank ?? "Unknown"]) => blank),
    rows: rows.map((row) => columns.map(([, , cell]) => cell(row))),
    truncated: rows.length < all.length,
    total: all.length,
    returned: rows.length,
    ...more,
  };
}

export const notesSection = (...notes: (string | false)[]): ReportSection => ({
  title: "Coverage notes",
  kind: "notes",
  notes: notes.filter((note) => note !== false),
});
