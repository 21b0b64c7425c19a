import type { CsvValue } from "#core/api/csv.ts";
import type { Report, ReportCell, ReportSection } from "#core/api/records/business.ts";
import {
  describeTruncation,
  NUMERIC_REPORT_CELL_TYPES,
  reportCellType,
} from "#features/business/report-cells.ts";
import { createCsvResponse, createXlsxResponse, type SheetCell } from "#service/kernel/files.ts";
import { getCurrencySymbol, toLocalMidnight, toLocalTimeAsUtc } from "#shared/format.ts";

type CsvLines = CsvValue[][];

/** Puts each remark on its own line, and leaves out missing ones. */
const toRemarkLines = (remarks: readonly (string | null | undefined)[]): CsvLines =>
  remarks.filter((remark) => remark != null).map((remark) => [remark]);

const getSectionRemarks = (section: ReportSection): CsvLines =>
  toRemarkLines([describeTruncation(section), ...(section.notes ?? [])]);

const getAboutLines = ({ subtitle, generated_at, data_sources, is_sample, disclaimer }: Report): CsvLines =>
  toRemarkLines([
    subtitle,
    `Generated ${generated_at}`,
    `Data sources: ${data_sources.join("; ")}`,
    is_sample ? "Sample data from the Demo Workspace, not real Amazon data." : null,
    disclaimer,
  ]);

/**
 * A single table is exported without any other text, so that other programs can read it. Several tables are listed with
 * their titles.
 */
export function createReportCsv(name: string, report: Report): Response {
  const tables = report.sections.filter(({ columns }) => columns);
  if (tables.length === 1) return createCsvResponse(name, tables[0]!.columns!, tables[0]!.rows!);
  return createCsvResponse(
    name,
    [report.title],
    [
      ...getAboutLines(report),
      ...report.sections.flatMap((section) => [
        [],
        [section.title],
        ...(section.columns ? [section.columns, ...section.rows!] : []),
        ...getSectionRemarks(section),
      ]),
    ],
  );
}

const CELL_FORMATS: Partial<Record<string, string>> = {
  pct: '0.0"%"',
  count: "#,##0",
  date: "yyyy-mm-dd",
  datetime: "yyyy-mm-dd hh:mm",
};

/** Formats amounts in their currency, and dates in this computer's time zone, just as the page does. */
function toSheetCell(cell: ReportCell, type: string, currency?: string): SheetCell {
  if (cell === null || cell === "") return null;
  if (type === "usd") return { value: Number(cell), format: `[$${getCurrencySymbol(currency)}]#,##0.00` };
  if (type === "date" || type === "datetime") {
    const date = new Date(toLocalTimeAsUtc(toLocalMidnight(String(cell))));
    return { value: date, format: CELL_FORMATS[type] };
  }
  if (NUMERIC_REPORT_CELL_TYPES.includes(type)) return { value: Number(cell), format: CELL_FORMATS[type] };
  return cell;
}

const toSheetRows = (section: ReportSection): SheetCell[][] =>
  section.rows!.map((cells, row) =>
    cells.map((cell, column) => toSheetCell(cell, reportCellType(section, row, column), section.currency)),
  );

/** Creates a sheet for each table, and one for all the notes. */
export function createReportWorkbook(name: string, report: Report): Promise<Response> {
  const tables = report.sections.filter(({ columns }) => columns);
  return createXlsxResponse(name, [
    ...tables.map((section) => ({
      name: section.title,
      header: section.columns!,
      rows: toSheetRows(section),
    })),
    {
      name: "About",
      header: [report.title],
      rows: [...getAboutLines(report), ...report.sections.flatMap(getSectionRemarks)],
    },
  ]);
}
