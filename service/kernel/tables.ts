import { parse } from "csv-parse/sync";
import { refuse } from "./refusal.ts";

export interface TableRow {
  /** Where it begins in the file, counted from 1. */
  line: number;
  cells: string[];
}

/** The rows of an uploaded CSV, TSV or XLSX (its first sheet) as trimmed texts, without the empty ones; else 422. */
export async function readRows(file: Blob): Promise<TableRow[]> {
  const bytes = Buffer.from(await file.arrayBuffer());
  const isWorkbook = bytes.toString("latin1", 0, 4) === "PK\x03\x04";
  const rows = isWorkbook ? await sheetRows(bytes) : textRows(decoded(bytes));
  return rows.filter(({ cells }) => cells.some(Boolean));
}

/**
 * The rows of an uploaded file below its header, whose names become keys: "Unit Cost" and "unit-cost" are
 * `unit_cost`. A row that `overflows` has cells beyond the last name.
 */
export async function readRecords(file: Blob, mostRows: number) {
  const [header, ...rows] = await readRows(file);
  if (!header) refuse(422, "This file is empty.");
  if (rows.length > mostRows) refuse(422, `A file may have up to ${mostRows.toLocaleString("en-US")} rows.`);
  const columns = header.cells.map((name) => (name.toLowerCase().match(/[\p{L}\d]+/gu) ?? []).join("_"));
  const records = rows.map(({ line, cells }) => ({
    line,
    values: Object.fromEntries(columns.map((column, i) => [column, cells[i] ?? ""])),
    ...(cells.slice(columns.length).some(Boolean) && { overflows: true }),
  }));
  return { columns, records };
}

/** Spreadsheets save UTF-8, UTF-16 with its mark, or the Windows code page. */
function decoded(bytes: Buffer): string {
  try {
    return new TextDecoder(bytes[0] === 0xff && bytes[1] === 0xfe ? "utf-16le" : "utf-8", {
      fatal: true,
    }).decode(bytes);
  } catch {
    return new TextDecoder("windows-1252").decode(bytes);
  }
}

function textRows(text: string): TableRow[] {
  const first = /\S.*/.exec(text)?.[0] ?? "";
  const delimiter = ["\t", ",", ";"].find((it) => first.includes(it)) ?? ",";
  const rows: TableRow[] = [];
  let line = 1;
  try {
    parse(text.replace(/\r\n?/g, "\n"), {
      delimiter,
      relax_column_count: true,
      relax_quotes: true,
      on_record(cells: string[], { lines }) {
        // The apostrophe that keeps an exported text from being a formula comes off again.
        rows.push({ line, cells: cells.map((cell) => cell.replace(/^'(?=[=+\-@\t\r])/, "").trim()) });
        line = lines + 1;
        return null;
      },
    });
  } catch {
    refuse(422, `Line ${line} can't be read: a quotation mark isn't closed.`);
  }
  return rows;
}

async function sheetRows(bytes: Buffer): Promise<TableRow[]> {
  const { readSheet } = await import("read-excel-file/node");
  const sheet = await readSheet(bytes).catch(() => refuse(422, "This file can't be read as a workbook."));
  const textOf = (cell: unknown) =>
    cell instanceof Date ? cell.toISOString().replace("T00:00:00.000Z", "") : String(cell ?? "").trim();
  return sheet.map((row, i) => ({ line: i + 1, cells: row.map(textOf) }));
}
