/*
 * Draws one report section as a table, with one version for the screen and a plainer one for
 * print. Both take their headings from the section's columns and their body cells from getCells,
 * so text, numeric marking and blank styling agree between them. Rows travel as indexes and not as
 * data, because formatting a cell needs its position in the section.
 */
import type { ReportSection } from "#core/api/records/business.ts";
import { useIsPrinting } from "#ui/hooks/use-is-printing.ts";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { formatReportCell, NUMERIC_REPORT_CELL_TYPES, reportCellType } from "../report-cells.ts";

interface SectionTableProps {
  section: ReportSection;
}

/**
 * The two tables are separate components, so React unmounts one and mounts the other when the
 * printing state changes.
 */
export const SectionTable = ({ section }: SectionTableProps) =>
  useIsPrinting() ? <PrintTable section={section} /> : <ScreenTable section={section} />;

/**
 * Headings serve as React keys, so a section's column names must be unique. In a metrics section,
 * the columns after the first each get a quarter of the width.
 */
const ScreenTable = ({ section }: SectionTableProps) => (
  <Table density="compact" resizableColumns={false} aria-label={section.title}>
    <TableHeader>
      <TableRow>
        {section.columns?.map((heading, column) => (
          <TableHead
            key={heading}
            numeric={isNumeric(section, 0, column)}
            className={section.kind === "metrics" && column > 0 ? "w-1/4" : undefined}
          >
            {heading}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      <RowsInView as="tr" rows={getRowIndexes(section)} rowKey={String}>
        {(row, rowProps) => (
          <TableRow {...rowProps}>
            {getCells(section, row).map(({ key, ...cell }) => (
              <TableCell key={key} {...cell} />
            ))}
          </TableRow>
        )}
      </RowsInView>
    </TableBody>
  </Table>
);

/**
 * This table is only for printing and is hidden on screen. It consists of plain elements, because with thousands of
 * cells, the UI kit's components would slow down printing. The outer box keeps the page from getting shorter while it
 * prints.
 */
const PrintTable = ({ section }: SectionTableProps) => (
  <div className="h-112 print:h-auto">
    <table aria-label={section.title} className="hidden print:table">
      <thead>
        <tr>
          {section.columns?.map((heading, column) => (
            <th key={heading} scope="col" data-numeric={isNumeric(section, 0, column) || undefined}>
              {heading}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {getRowIndexes(section).map((row) => (
          <tr key={row}>
            {getCells(section, row).map(({ key, numeric, ...cell }) => (
              <td key={key} data-numeric={numeric || undefined} {...cell} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
);

/**
 * Gives [0, 1, 2] for three rows and an empty list when the section has no rows.
 */
const getRowIndexes = ({ rows }: ReportSection) => [...(rows ?? []).keys()];

/**
 * The type is looked up per cell, so it can differ between rows. Headings ask about row 0 even if
 * the section is empty, so reportCellType must cope with an index that has no row.
 */
const isNumeric = (section: ReportSection, row: number, column: number) =>
  NUMERIC_REPORT_CELL_TYPES.includes(reportCellType(section, row, column));

/**
 * Builds the props of a row's cells. It walks the columns and not the values, so a short row is
 * filled up with blank cells: with three columns and two values, the third value is undefined.
 * Callers take out the key and spread the rest, which is why the text is passed as children.
 */
function getCells(section: ReportSection, row: number) {
  const { kind, columns, rows } = section;
  return (columns ?? []).map((key, column) => {
    const value = rows?.[row]?.[column];
    const text = formatReportCell(value, section, row, column);
    const isLabel = kind === "metrics" && column === 0;
    // Null, undefined and an empty string are blank, but 0 is not, because only null and undefined
    // are replaced here.
    const isBlank = (value ?? "") === "";
    const valueClass = isLabel ? "font-medium" : undefined;
    // Blank styling wins over the label weight. The tooltip starts at 31 characters, so a text of
    // exactly 30 has none.
    return {
      key,
      numeric: isNumeric(section, row, column),
      title: text.length > 30 ? text : undefined,
      className: isBlank ? "text-ink-3" : valueClass,
      children: text,
    };
  });
}
