import { parse } from "csv-parse/sync";
import { withoutGuard } from "#core/api/csv.ts";
import { fileText, plainHeading, separatorOf } from "#core/api/read-csv.ts";
import { twoMeanings, ungrouped } from "#ui/controls/typed-number.ts";
import { Refusal, refuse } from "./refusal.ts";
import { dayReader, isForeign, type NumberKind, numberReader } from "./written-values.ts";

export interface TableRow {
  /** Where it begins in the file, counted from 1. */
  line: number;
  cells: string[];
}

interface Table {
  /** Null for a workbook. */
  separator: string | null;
  rows: (TableRow & { numbers?: (string | undefined)[] })[];
}

/** A column of an import: a text, unless said. */
export interface Column {
  /** The other names it may have, in lower case and without blanks and signs. */
  named?: RegExp;
  holds?: NumberKind | "day";
}

/** Either its values or the reason why it is refused. `written` only tells people which row it is. */
export type TableRecord<Name extends string> = {
  line: number;
  written: Partial<Record<Name, string>>;
} & (
  | { values: Partial<Record<Name, string>>; refused?: undefined }
  | { refused: string; values?: undefined }
);

/** Reads a CSV, TSV or XLSX (its first sheet) into trimmed texts, without the empty rows; else 422. */
async function readTable(file: Blob, isKnown: (heading: string) => boolean): Promise<Table> {
  const isWorkbook = (await file.slice(0, 4).text()) === "PK\x03\x04";
  const table = isWorkbook ? await workbookTable(file, isKnown) : textTable(await fileText(file), isKnown);
  return { ...table, rows: table.rows.filter(({ cells }) => cells.some(Boolean)) };
}

export const readRows = async (file: Blob, isKnown: (heading: string) => boolean): Promise<TableRow[]> =>
  (await readTable(file, isKnown)).rows;

const namesColumn = (name: string, { named }: Column, heading: string) =>
  plainHeading(heading) === plainHeading(name) || Boolean(named?.test(plainHeading(heading)));

/**
 * The rows under a header row. A number comes as "1250.00" and a day as "2026-10-01"; what can't be read as one stays as
 * it is written. Nothing is converted: an amount in another currency is refused, where each row may have its own. `chosen`
 * names the headings that people picked for a column.
 */
export async function readRecords<Name extends string>(
  file: Blob,
  columns: Record<Name, Column>,
  {
    currency,
    mostRows = Infinity,
    chosen = {},
  }: {
    currency: string | ((written: TableRecord<Name>["written"]) => string);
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
  const textsIn = (those: typeof places) =>
    those.flatMap(({ place }) =>
      rows.flatMap((row) => (row.numbers?.[place] ? [] : (row.cells[place] ?? []))),
    );
  const readNumber = numberReader(textsIn(places.filter(({ holds }) => holds && holds !== "day")), separator);
  const readDay = dayReader(textsIn(places.filter(({ holds }) => holds === "day")));
  const surplus = surplusOf(header, rows, separator);
  /** 1,250.00 without quotes fills an amount and the count behind it. */
  const isSplit = ({ cells }: TableRow, place: number) =>
    separator === "," &&
    cells.length < header.cells.length &&
    places.some((it) => it.place === place - 1 && it.holds === "amount") &&
    Boolean(cells[place]?.includes(".")) &&
    isOneAmount(cells[place - 1], cells[place]);

  const records = rows.map((row): TableRecord<Name> => {
    const written: TableRecord<Name>["written"] = {};
    const read: TableRecord<Name>["written"] = {};
    const reasons: string[] = [];
    for (const { name, place } of places) written[name] = row.cells[place] ?? "";
    const own = typeof currency === "string" ? currency : currency(written);
    for (const { name, place, heading, holds } of places) {
      const cell = written[name]!;
      if (!holds || !cell) continue;
      const number = row.numbers?.[place];
      const shown = number ?? cell;
      const value = holds === "day" ? readDay(cell) : number ? cell : readNumber(cell, holds);
      if (value === null) reasons.push(`${heading}: ${twoMeanings(cell)}`);
      else if (holds === "amount" && Number(value) && isForeign(shown, own))
        reasons.push(`${heading}: “${shown}” isn't in ${own}, and nothing is converted.`);
      else if (holds === "count" && isSplit(row, place))
        reasons.push(`“${row.cells[place - 1]},${cell}” was read as two cells. ${inQuotes(separator)}`);
      else if (value !== cell) read[name] = value;
    }
    const refused = surplus.has(row)
      ? `More cells than the header row. ${inQuotes(separator)}`
      : reasons.join(" ");
    if (refused) return { line: row.line, written, refused };
    // A report may have half a million rows, most of them written plainly.
    const isPlain = Object.keys(read).length === 0;
    return { line: row.line, written, values: isPlain ? written : { ...written, ...read } };
  });
  const unread = header.cells.flatMap((heading, at) =>
    heading && !places.some(({ place }) => place === at)
      ? { heading, cells: () => rows.map(({ cells }) => cells[at] ?? "") }
      : [],
  );
  const headings: TableRecord<Name>["written"] = {};
  for (const { name, heading } of places) headings[name] = heading;
  return { headings, records, unread };
}

const SEPARATOR_WORDS: Record<string, string> = { ",": "comma", ";": "semicolon", "\t": "tab" };

const inQuotes = (separator: string | null) =>
  `Put a value with a ${SEPARATOR_WORDS[separator ?? ","]} in quotes.`;

/**
 * The rows with cells beyond the header row, as an unquoted 1,250.00 leaves them. Blank ones mean nothing, unless two
 * neighbours read as one amount and no other row ends in as many.
 */
function surplusOf(header: TableRow, rows: readonly TableRow[], separator: string | null): Set<TableRow> {
  const long = separator
    ? rows
        .filter(({ cells }) => cells.length > header.cells.length)
        .map((row) => ({
          row,
          count: row.cells.length,
          isFilled: row.cells.slice(header.cells.length).some(Boolean),
          isSplit: separator === "," && row.cells.some((cell, i) => isOneAmount(cell, row.cells[i + 1])),
        }))
    : [];
  const usual = new Set(long.flatMap(({ count, isFilled, isSplit }) => (isFilled || isSplit ? [] : count)));
  return new Set(
    long.flatMap(({ row, count, isFilled, isSplit }) =>
      isFilled || (isSplit && !usual.has(count)) ? row : [],
    ),
  );
}

function isOneAmount(cell = "", next = ""): boolean {
  const joined = `${cell.replace(/^\p{Sc}\s*/u, "")},${next}`;
  return ungrouped(joined) !== joined;
}

function textTable(text: string, isKnown: (heading: string) => boolean): Table {
  const separator = separatorOf(text, isKnown);
  const rows: TableRow[] = [];
  const options = { delimiter: separator, relax_column_count: true, relax_quotes: true };
  let line = 1;
  try {
    parse(text.replace(/\r\n?/g, "\n"), {
      ...options,
      on_record(record: string[], { lines }) {
        // A German spreadsheet opens a line with commas as one cell, and puts it in quotes when it saves it.
        const hasColumns = rows[0] ? rows[0].cells.length > 1 : record[0]!.split(separator).some(isKnown);
        const isWrapped = hasColumns && record.length === 1 && record[0]!.includes(separator);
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

/** Enough of a sheet for its headings and a row below them. */
const FIRST_TAGS = 1000;

async function workbookTable(file: Blob, isKnown: (heading: string) => boolean): Promise<Table> {
  const { sheetsOf } = await import("./workbook.ts");
  try {
    const [first, ...others] = sheetsOf(new Uint8Array(await file.arrayBuffer()));
    const rows = first!.rows();
    const headings = rows[0]?.cells.filter(isKnown).map(plainHeading) ?? [];
    const isAlike = ([header, row]: TableRow[]) => {
      const its = new Set(header?.cells.map(plainHeading));
      return row && headings.length > 0 && headings.every((heading) => its.has(heading));
    };
    const other = others.find((sheet) => isAlike(sheet.rows(FIRST_TAGS)));
    if (other)
      refuse(
        422,
        `This workbook has such a table on “${first!.name}” and on “${other.name}”, and one file is one table. Put all rows on one sheet, or save each sheet as a file of its own.`,
      );
    return { separator: null, rows };
  } catch (error) {
    if (error instanceof Refusal) throw error;
    return refuse(422, "This file can't be read as a workbook. Save the sheet as a CSV file.");
  }
}
