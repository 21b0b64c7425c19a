/*
 * Turns the raw cells of a report section into text. The column's type picks the formatter, except
 * in "value" columns, where each row has its own type. Blank cells are answered before any
 * formatter runs, and a value that no formatter handles is shown as it is.
 */
import type { ReportCell, ReportSection } from "#core/api/records/business.ts";
import {
  formatCurrency,
  formatDate,
  formatDateTime,
  formatDecimal,
  formatInteger,
  formatPercent,
} from "#shared/format.ts";

/** Cells of these types are right-aligned. */
export const NUMERIC_REPORT_CELL_TYPES: readonly string[] = ["usd", "pct", "count", "number", "days"];

export function reportCellType(section: ReportSection, row: number, column: number): string {
  const type = section.column_types?.[column] ?? "text";
  // Uses || so that an empty row type also becomes "number".
  return type === "value" ? section.row_types?.[row] || "number" : type;
}

function formatByType(type: string, value: NonNullable<ReportCell>, currency?: string): string | null {
  switch (type) {
    case "usd":
      return formatCurrency(value, currency);
    case "pct":
      return formatPercent(value);
    case "count":
      return formatInteger(value);
    case "number":
      return formatDecimal(value, 2);
    case "days":
      return formatDecimal(value)?.concat(" days") ?? null;
    case "date":
      return formatDate(String(value));
    case "datetime":
      return formatDateTime(String(value));
    default:
      // A real boolean becomes Yes or No even in a text column. Other text gives null, so the
      // caller shows the raw value.
      if (type !== "bool" && typeof value !== "boolean") return null;
      return value ? "Yes" : "No";
  }
}

export function formatReportCell(
  value: ReportCell | undefined,
  section: ReportSection,
  row: number,
  column: number,
): string {
  if (value === null || value === undefined || value === "") {
    // The column's own blank text wins over the section's.
    return section.blanks?.[column] ?? section.blank ?? "Unknown";
  }
  return formatByType(reportCellType(section, row, column), value, section.currency) ?? String(value);
}

export function describeTruncation({ truncated, total, returned, ordering }: ReportSection): string | null {
  // Loose equality catches null and undefined but lets a count of 0 through.
  if (!truncated || total == null || returned == null) return null;
  const order = ordering ? ` (${ordering})` : "";
  return `Includes ${formatInteger(returned)} of ${formatInteger(total)} rows${order}. The rest are not in this report.`;
}
