import { isDeepStrictEqual } from "node:util";
import { parse } from "csv-parse/sync";
import { decimalCell, withoutGuard } from "#core/api/csv.ts";
import { fileText, plainHeading, separatorOf } from "#core/api/read-csv.ts";
import { Refusal, refuse } from "./refusal.ts";
import { dayIn, isForeign, type NumberKind, numberIn, unclearNumber } from "./written-values.ts";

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

/** A column of an import. It contains text unless `holds` says otherwise. */
export interface Column {
  /** Matches other headings for this column, in lowercase without spaces or punctuation. */
  named?: RegExp;
  holds?: NumberKind | "day";
}

/**
 * A row's values, or the reason why it is refused. Use `written`, the original text, only to show people which row it
 * is.
 */
export type TableRecord<Name extends string> = {
  line: number;
  written: Partial<Record<Name, string>>;
} & (
  | { values: Partial<Record<Name, string>>; refused?: undefined }
  | { refused: string; values?: undefined }
);

/**
 * Reads a CSV, TSV or XLSX file as trimmed text, without empty rows. Only reads the first sheet. Refuses other files
 * with 422.
 */
async function readTable(file: Blob, isKnown: (heading: string) => boolean): Promise<Table> {
  const isWorkbook = (await file.slice(0, 4).text()) === "PK\x03\x04";
  const table = isWorkbook ? await workbookTable(file) : textTable(await fileText(file), isKnown);
  return { ...table, rows: table.rows.filter(({ cells }) => cells.some(Boolean)) };
}

export const readRows = async (file: Blob, isKnown: (heading: string) => boolean): Promise<TableRow[]> =>
  (await readTable(file, isKnown)).rows;

const namesColumn = (name: string, { named }: Column, heading: string) =>
  plainHeading(heading) === plainHeading(name) || Boolean(named?.test(plainHeading(heading)));

/**
 * Returns the rows under a header row. Numbers become "1250.00" and dates "2026-10-01". A cell that can't be read as a
 * number or date keeps its text. Rows with an amount in another currency are refused. `currency` can depend on the row.
 * `chosen` maps columns to the headings that the user picked for them.
 */
export async function readRecords<Name extends string>(
  file: Blob,
  columns: Record<Name, Column>,
  {
    currency,
    country,
    mostRows = Infinity,
    chosen = {},
  }: {
    currency: string | ((written: TableRecord<Name>["written"]) => string);
    /** Determines whether 10/1/2026 is in October or January. */
    country: string;
    mostRows?: number;
    chosen?: Record<string, string>;
  },
) {
  const names = Object.keys(columns) as Name[];
  const isKnown = (heading: string) => names.some((name) => namesColumn(name, columns[name], heading));
  const { separator, rows: all } = await readTable(file, isKnown);
  const [header, ...rows] = all;
  if (!header) refuse(422, "This file is empty.");
  if (rows.length > mostRows) refuse(422, `A file may have up to ${mostRows.toLocaleString("en-US")} rows.`);

  const places = names.flatMap((name) => {
    const placeOf = (isIt: (heading: string) => boolean) => header.cells.findIndex(isIt);
    const own = placeOf((heading) =>
      chosen[name] ? heading === chosen[name] : plainHeading(heading) === plainHeading(name),
    );
    const place = own < 0 && !chosen[name] ? placeOf((it) => namesColumn(name, columns[name], it)) : own;
    return place < 0 ? [] : [{ name, place, heading: header.cells[place]!, holds: columns[name].holds }];
  });

  const records = rows.map(({ line, cells }): TableRecord<Name> => {
    const written: TableRecord<Name>["written"] = {};
    for (const { name, place } of places) written[name] = cells[place] ?? "";
    // Values that contain the separator must be in quotes. Without them, 1,250.00 becomes two cells.
    if (cells.length > header.cells.length) {
      const word = SEPARATOR_WORDS[separator ?? ","];
      return {
        line,
        written,
        refused: `More cells than the header row. Put values that contain a ${word} in quotes.`,
      };
    }
    const values = { ...written };
    const reasons: string[] = [];
    const own = typeof currency === "string" ? currency : currency(written);
    for (const { name, heading, holds } of places) {
      const cell = written[name]!;
      if (!holds || !cell) continue;
      if (holds === "day") {
        values[name] = dayIn(cell, country);
        continue;
      }
      const value = numberIn(cell, holds);
      const unclear = unclearNumber(cell, holds, separator);
      if (unclear) reasons.push(`${heading}: ${unclear}`);
      else if (holds === "amount" && Number(value) && isForeign(cell, own))
        reasons.push(`${heading}: “${cell}” isn't in ${own}, and Zanquill doesn't convert currencies.`);
      values[name] = value;
    }
    return reasons.length > 0 ? { line, written, refused: reasons.join(" ") } : { line, written, values };
  });
  const unread = header.cells.filter((heading, at) => heading && !places.some(({ place }) => place === at));
  const headings: TableRecord<Name>["written"] = {};
  for (const { name, heading } of places) headings[name] = heading;
  return { headings, records, unread };
}

const SEPARATOR_WORDS: Record<string, string> = { ",": "comma", ";": "semicolon", "\t": "tab" };

function textTable(text: string, isKnown: (heading: string) => boolean): Table {
  const separator = separatorOf(text, isKnown);
  const rows: TableRow[] = [];
  const options = { delimiter: separator, relax_column_count: true, relax_quotes: true };
  let line = 1;
  try {
    parse(text.replace(/\r\n?/g, "\n"), {
      ...options,
      on_record(record: string[], { lines }) {
        // A German spreadsheet opens a comma-separated line as a single cell, and quotes that cell when saving.
        const isWrapped =
          record.length === 1 && rows[0]?.cells.length !== 1 && record[0]!.includes(separator);
        const [cells = []]: string[][] = isWrapped ? parse(record[0]!, options) : [record];
        rows.push({ line, cells: cells.map((cell) => withoutGuard(cell).trim()) });
        line = lines + 1;
        return null;
      },
    });
  } catch {
    refuse(422, `Line ${line} can't be read: a quotation mark isn't closed.`);
  }
  return { separator, rows };
}

/** Numbers with three decimals get a fourth, so that nobody takes 1.250 for 1250. */
function textOf(value: string | number | boolean | Date | null): string {
  // Round to 15 digits, because workbooks store 3 × 8.1 as 24.299999999999997.
  if (typeof value === "number") return String(decimalCell(Number(value.toPrecision(15))));
  if (value instanceof Date)
    return value.toISOString().slice(0, 19).replace("T", " ").replace(" 00:00:00", "");
  return withoutGuard(String(value ?? "")).trim();
}

async function workbookTable(file: Blob): Promise<Table> {
  const { default: read } = await import("read-excel-file/node");
  try {
    const [first, ...others] = await read(await file.arrayBuffer());
    const { data, sheet } = first!;
    const other = others.find((it) => it.data.length > 1 && isDeepStrictEqual(it.data[0], data[0]));
    if (other)
      refuse(
        422,
        `Both “${sheet}” and “${other.sheet}” contain a table like this, but a file can only have one. Put all rows on one sheet, or save each sheet as its own file.`,
      );
    return { separator: null, rows: data.map((cells, i) => ({ line: i + 1, cells: cells.map(textOf) })) };
  } catch (error) {
    if (error instanceof Refusal) throw error;
    return refuse(422, "This workbook can't be read. Save the sheet as a CSV file.");
  }
}
