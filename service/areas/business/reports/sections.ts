import type { Report, ReportCell, ReportSection } from "#core/api/records/business.ts";
import type { Span } from "../periods.ts";

type CellType = "usd" | "pct" | "count" | "number" | "days" | "date" | "datetime" | "bool" | "text";

/** `blank` is the text for empty cells. */
export type Column<Row> = [
  heading: string,
  type: CellType,
  getCell: (row: Row) => ReportCell,
  blank?: string,
];
export type MetricRow = [label: string, type: CellType, ...values: ReportCell[]];

/** The parts that each report defines itself. */
export interface ReportBody extends Pick<Report, "title" | "subtitle" | "sections"> {
  /** The posted part of the report's period, if it has one. It's part of the names of its files. */
  postedSpan?: Span;
}

export const createMetricsSection = (
  title: string,
  rows: readonly MetricRow[],
  { columns = ["Value"], ...extraFields }: Partial<ReportSection> & { columns?: string[] } = {},
): ReportSection => ({
  title,
  kind: "metrics",
  columns: ["Figure", ...columns],
  column_types: ["text", ...columns.map(() => "value")],
  row_types: rows.map(([_label, type]) => type),
  rows: rows.map(([label, _type, ...values]) => [label, ...values]),
  ...extraFields,
});

/** `maxRows` limits the number of rows. If it's set, `ordering` must describe their order. */
export function createTableSection<Row>(
  title: string,
  allRows: readonly Row[],
  columns: readonly Column<Row>[],
  { maxRows = allRows.length, ...extraFields }: Partial<ReportSection> & { maxRows?: number } = {},
): ReportSection {
  const rows = allRows.slice(0, maxRows);
  const defaultBlank = extraFields.blank ?? "Unknown";
  return {
    title,
    kind: "table",
    columns: columns.map(([heading]) => heading),
    column_types: columns.map(([_heading, type]) => type),
    blanks: columns.map(([_heading, _type, _getCell, blank = defaultBlank]) => blank),
    rows: rows.map((row) => columns.map(([_heading, _type, getCell]) => getCell(row))),
    truncated: rows.length < allRows.length,
    total: allRows.length,
    returned: rows.length,
    ...extraFields,
  };
}

export const createNotesSection = (...notes: (string | false)[]): ReportSection => ({
  title: "Coverage notes",
  kind: "notes",
  notes: notes.filter((note) => note !== false),
});
