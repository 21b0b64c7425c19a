export type CsvValue = string | number | boolean | null | undefined;

const FORMULA_START = /^[=+\-@\t\r]/;
/** Matches negative numbers. They start like a formula, but spreadsheets must be able to add them up. */
const PLAIN_NUMBER = /^-(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

/** Adds a fourth decimal to numbers with three, because a German spreadsheet would read 18.568 as 18568. */
export const formatDecimalCell = (value: CsvValue) => (/\.\d{3}$/.test(String(value)) ? `${value}0` : value);

/** Formats one cell. Adds an apostrophe in front of text that a spreadsheet would run as a formula. */
export function csvCell(value: CsvValue): string {
  if (value === null || value === undefined) return "";
  if (typeof value !== "string") return String(formatDecimalCell(value));
  const text = FORMULA_START.test(value) && !PLAIN_NUMBER.test(value) ? `'${value}` : value;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** Removes the apostrophe that `csvCell` adds. */
export const removeFormulaGuard = (cell: string) => cell.replace(/^'(?=[=+\-@\t\r])/, "");

export const formatCsvLine = (row: readonly CsvValue[]) => row.map(csvCell).join(",");

/** Formats a whole file. Every line ends with CRLF. */
export const formatCsv = (rows: readonly (readonly CsvValue[])[]) =>
  rows.map((row) => `${formatCsvLine(row)}\r\n`).join("");
