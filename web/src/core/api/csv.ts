export type CsvValue = string | number | boolean | null | undefined;

const FORMULA_START = /^[=+\-@\t\r]/;
/** Amounts travel as texts, and a negative one has to add up in a spreadsheet. */
const PLAIN_NUMBER = /^-(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

/** A number with three decimals gets a fourth: a German spreadsheet opens 18.568 as thousands. */
export const decimalCell = (value: CsvValue) => (/\.\d{3}$/.test(String(value)) ? `${value}0` : value);

/** One field. Text that a spreadsheet would run as a formula gets an apostrophe in front. */
export function csvCell(value: CsvValue): string {
  if (value === null || value === undefined) return "";
  if (typeof value !== "string") return String(decimalCell(value));
  const text = FORMULA_START.test(value) && !PLAIN_NUMBER.test(value) ? `'${value}` : value;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** The text of a cell that comes back. */
export const withoutGuard = (cell: string) => cell.replace(/^'(?=[=+\-@\t\r])/, "");

export const csvLine = (row: readonly CsvValue[]) => row.map(csvCell).join(",");

/** A whole file, each line ended by CRLF. */
export const csvText = (rows: readonly (readonly CsvValue[])[]) =>
  rows.map((row) => `${csvLine(row)}\r\n`).join("");
