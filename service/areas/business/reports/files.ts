import type { CsvValue } from "#core/api/csv.ts";
import type { Report, ReportSection } from "#core/api/records/business.ts";
import {
  NUMERIC_REPORT_CELL_TYPES,
  reportCellType,
  truncationNote,
} from "#features/business/report-cells.ts";
import { csv, type SheetCell, xlsx } from "#service/kernel/files.ts";
import { clockAt, currencySign, ownMidnight } from "#shared/format.ts";

type Lines = CsvValue[][];

const remarksOn = (section: ReportSection): Lines =>
  [truncationNote(section) ?? [], section.notes ?? []].flat().map((remark) => [remark]);

const aboutOf = ({ subtitle, generated_at, data_sources, is_sample, disclaimer }: Report): Lines =>
  [
    subtitle ?? [],
    `Generated ${generated_at}`,
    `Data sources: ${data_sources.join("; ")}`,
    is_sample ? "Sample data from the Demo Workspace, not real Amazon data." : [],
    disclaimer,
  ]
    .flat()
    .map((remark) => [remark]);

/**
 * A single table is exported without any other text, so that other programs can read it. Several tables are listed with
 * their titles.
 */
export function reportCsv(name: string, report: Report): Response {
  const [only, ...others] = report.sections.filter(({ columns }) => columns);
  if (only && others.length === 0) return csv(name, only.columns!, only.rows!);
  return csv(
    name,
    [report.title],
    [
      ...aboutOf(report),
      ...report.sections.flatMap((section) => [
        [],
        [section.title],
        ...(section.columns ? [section.columns, ...section.rows!] : []),
        ...remarksOn(section),
      ]),
    ],
  );
}

const FORMATS: Partial<Record<string, string>> = {
  pct: '0.0"%"',
  count: "#,##0",
  date: "yyyy-mm-dd",
  datetime: "yyyy-mm-dd hh:mm",
};

/** Formats amounts in their currency, and dates in this computer's time zone, just as the page does. */
const sheetRows = (section: ReportSection): SheetCell[][] =>
  section.rows!.map((cells, row) =>
    cells.map((cell, column) => {
      const type = reportCellType(section, row, column);
      if (cell === null || cell === "") return null;
      if (type === "usd")
        return { value: Number(cell), format: `[$${currencySign(section.currency)}]#,##0.00` };
      if (type === "date" || type === "datetime")
        return { value: new Date(clockAt(ownMidnight(String(cell)))), format: FORMATS[type] };
      return NUMERIC_REPORT_CELL_TYPES.includes(type) ? { value: Number(cell), format: FORMATS[type] } : cell;
    }),
  );

/** Creates a sheet for each table, and one for all the notes. */
export const reportWorkbook = (name: string, report: Report) =>
  xlsx(name, [
    ...report.sections.flatMap((section) =>
      section.columns ? { name: section.title, header: section.columns, rows: sheetRows(section) } : [],
    ),
    {
      name: "About",
      header: [report.title],
      rows: [...aboutOf(report), ...report.sections.flatMap(remarksOn)],
    },
  ]);
