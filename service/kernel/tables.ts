import { isDeepStrictEqual } from "node:util";
import { parse } from "csv-parse/sync";
import { formatDecimalCell, removeFormulaGuard } from "#core/api/csv.ts";
import { detectSeparator, normalizeHeading, readTextFile } from "#core/api/read-csv.ts";
import { HttpError, rejectRequest } from "./refusal.ts";
import {
  explainUnclearNumber,
  isForeignCurrency,
  type NumberKind,
  normalizeDate,
  normalizeNumber,
} from "./written-values.ts";

export interface TableRow {
  /** The line where the row starts, counted from 1. */
  line: number;
  cells: string[];
}

interface Table {
  /** Null for a workbook. */
  separator: string | null;
  rows: TableRow[];
}

/** A column of an import. It contains text unless `type` says otherwise. */
export interface Column {
  /** Matches other headings for this column, in lowercase without spaces or punctuation. */
  headingPattern?: RegExp;
  type?: NumberKind | "day";
}

/**
 * A row's values, or the reason why it is refused. Use `originalValues`, the original text, only to show people which
 * row it is.
 */
export type TableRecord<Name extends string> = {
  line: number;
  originalValues: Partial<Record<Name, string>>;
} & ({ values: Partial<Record<Name, string>>; error?: undefined } | { error: string; values?: undefined });

/** The first characters of every ZIP file. Workbooks are ZIP files. */
const ZIP_SIGNATURE = "PK\x03\x04";

/**
 * Reads a CSV, TSV or XLSX file as trimmed text, without empty rows. Only reads the first sheet. Refuses other files
 * with 422.
 */
async function readTable(file: Blob, isKnownHeading: (heading: string) => boolean): Promise<Table> {
  const isWorkbook = (await file.slice(0, 4).text()) === ZIP_SIGNATURE;
  const table = isWorkbook
    ? await readWorkbook(file)
    : parseTextTable(await readTextFile(file), isKnownHeading);
  return { ...table, rows: table.rows.filter(({ cells }) => cells.some(Boolean)) };
}

export const readRows = async (
  file: Blob,
  isKnownHeading: (heading: string) => boolean,
): Promise<TableRow[]> => (await readTable(file, isKnownHeading)).rows;

const isColumnHeading = (name: string, { headingPattern }: Column, heading: string) =>
  normalizeHeading(heading) === normalizeHeading(name) ||
  Boolean(headingPattern?.test(normalizeHeading(heading)));

/** A column of an import that the file contains. */
interface FoundColumn<Name extends string> {
  name: Name;
  index: number;
  heading: string;
  type: Column["type"];
}

interface RecordOptions<Name extends string> {
  currency: string | ((originalValues: TableRecord<Name>["originalValues"]) => string);
  /** Determines whether 10/1/2026 is in October or January. */
  country: string;
  maxRows?: number;
  chosenHeadings?: Record<string, string>;
}

/**
 * Returns the rows under a header row. Numbers become "1250.00" and dates "2026-10-01". A cell that can't be read as a
 * number or date keeps its text. Rows with an amount in another currency are refused. `currency` can depend on the row.
 * `chosenHeadings` maps columns to the headings that the user picked for them.
 */
export async function readRecords<Name extends string>(
  file: Blob,
  columns: Record<Name, Column>,
  options: RecordOptions<Name>,
) {
  const { maxRows = Infinity, chosenHeadings = {} } = options;
  const names = Object.keys(columns) as Name[];
  const isKnownHeading = (heading: string) =>
    names.some((name) => isColumnHeading(name, columns[name], heading));
  const { separator, rows: allRows } = await readTable(file, isKnownHeading);
  const [header, ...rows] = allRows;
  if (!header) rejectRequest(422, "This file is empty.");
  if (rows.length > maxRows)
    rejectRequest(422, `A file may have up to ${maxRows.toLocaleString("en-US")} rows.`);

  const foundColumns: FoundColumn<Name>[] = [];
  const headings: TableRecord<Name>["originalValues"] = {};
  for (const name of names) {
    const index = findColumnIndex(header.cells, name, columns[name], chosenHeadings[name]);
    if (index < 0) continue;
    const heading = header.cells[index]!;
    foundColumns.push({ name, index, heading, type: columns[name].type });
    headings[name] = heading;
  }
  const ignoredHeadings = header.cells.filter(
    (heading, index) => heading && !foundColumns.some((column) => column.index === index),
  );
  const records = rows.map((row): TableRecord<Name> => {
    const originalValues: TableRecord<Name>["originalValues"] = {};
    for (const { name, index } of foundColumns) originalValues[name] = row.cells[index] ?? "";
    // Values that contain the separator must be in quotes. Without them, 1,250.00 becomes two cells.
    if (row.cells.length > header.cells.length) {
      const separatorName = SEPARATOR_NAMES[separator ?? ","];
      const error = `More cells than the header row. Put values that contain a ${separatorName} in quotes.`;
      return { line: row.line, originalValues, error };
    }
    return {
      line: row.line,
      originalValues,
      ...parseValues(originalValues, foundColumns, separator, options),
    };
  });
  return { headings, records, ignoredHeadings };
}

/** Prefers the heading that the user chose, then a heading with the column's exact name. Returns -1 without a match. */
function findColumnIndex(headings: string[], name: string, column: Column, chosenHeading?: string): number {
  if (chosenHeading) return headings.indexOf(chosenHeading);
  const exactIndex = headings.findIndex((heading) => normalizeHeading(heading) === normalizeHeading(name));
  if (exactIndex >= 0) return exactIndex;
  return headings.findIndex((heading) => isColumnHeading(name, column, heading));
}

/** Normalizes a row's numbers and dates. Returns an error instead if any number is ambiguous or in another currency. */
function parseValues<Name extends string>(
  originalValues: TableRecord<Name>["originalValues"],
  columns: readonly FoundColumn<Name>[],
  separator: string | null,
  { currency, country }: RecordOptions<Name>,
) {
  const values = { ...originalValues };
  const errors: string[] = [];
  const rowCurrency = typeof currency === "string" ? currency : currency(originalValues);
  for (const { name, heading, type } of columns) {
    const cell = originalValues[name]!;
    if (!type || !cell) continue;
    if (type === "day") {
      values[name] = normalizeDate(cell, country);
      continue;
    }
    const value = normalizeNumber(cell, type);
    values[name] = value;
    const ambiguity = explainUnclearNumber(cell, type, separator);
    if (ambiguity) errors.push(`${heading}: ${ambiguity}`);
    else if (type === "amount" && Number(value) && isForeignCurrency(cell, rowCurrency))
      errors.push(`${heading}: “${cell}” isn't in ${rowCurrency}, and Zanquill doesn't convert currencies.`);
  }
  return errors.length > 0 ? { error: errors.join(" ") } : { values };
}

const SEPARATOR_NAMES: Record<string, string> = { ",": "comma", ";": "semicolon", "\t": "tab" };

function parseTextTable(text: string, isKnownHeading: (heading: string) => boolean): Table {
  const separator = detectSeparator(text, isKnownHeading);
  const rows: TableRow[] = [];
  const options = { delimiter: separator, relax_column_count: true, relax_quotes: true };
  let line = 1;
  try {
    parse(text.replace(/\r\n?/g, "\n"), {
      ...options,
      on_record(record: string[], { lines }) {
        // A German spreadsheet opens a comma-separated line as a single cell, and quotes that cell when saving.
        const hasSingleColumn = rows[0]?.cells.length === 1;
        const isWrapped = !hasSingleColumn && record.length === 1 && record[0]!.includes(separator);
        const [cells = []]: string[][] = isWrapped ? parse(record[0]!, options) : [record];
        rows.push({ line, cells: cells.map((cell) => removeFormulaGuard(cell).trim()) });
        line = lines + 1;
        return null;
      },
    });
  } catch {
    rejectRequest(422, `Line ${line} can't be read: a quotation mark isn't closed.`);
  }
  return { separator, rows };
}

/** Numbers with three decimals get a fourth, so that nobody takes 1.250 for 1250. */
function formatCell(value: string | number | boolean | Date | null): string {
  // Round to 15 digits, because workbooks store 3 × 8.1 as 24.299999999999997.
  if (typeof value === "number") return String(formatDecimalCell(Number(value.toPrecision(15))));
  if (value instanceof Date)
    return value.toISOString().slice(0, 19).replace("T", " ").replace(" 00:00:00", "");
  return removeFormulaGuard(String(value ?? "")).trim();
}

async function readWorkbook(file: Blob): Promise<Table> {
  const { default: readSheets } = await import("read-excel-file/node");
  try {
    const [first, ...others] = await readSheets(await file.arrayBuffer());
    const { data, sheet } = first!;
    const duplicate = others.find((it) => it.data.length > 1 && isDeepStrictEqual(it.data[0], data[0]));
    if (duplicate)
      rejectRequest(
        422,
        `Both “${sheet}” and “${duplicate.sheet}” contain a table like this, but a file can only have one. Put all rows on one sheet, or save each sheet as its own file.`,
      );
    return { separator: null, rows: data.map((cells, i) => ({ line: i + 1, cells: cells.map(formatCell) })) };
  } catch (error) {
    if (error instanceof HttpError) throw error;
    return rejectRequest(422, "This workbook can't be read. Save the sheet as a CSV file.");
  }
}
