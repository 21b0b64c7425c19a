import { type CsvValue, formatCsv } from "#core/api/csv.ts";
import type { Workspace } from "./workspace.ts";

/** The workspace's name as part of a file name: "harbor-lane". */
export const getWorkspaceSlug = ({ name }: Workspace) =>
  name
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
    ?.join("-") ?? "workspace";

/** A response that the caller saves as a file. */
export function createFileResponse(
  name: string,
  content: string | Uint8Array<ArrayBuffer>,
  type: string,
): Response {
  const asciiName = name.replace(/[^\x20-\x7e]|["\\]/g, "_");
  const encodedName = encodeURIComponent(name).replace(/['()*]/g, (c) => `%${c.charCodeAt(0).toString(16)}`);
  return new Response(content, {
    headers: {
      "content-type": type,
      "content-disposition": `attachment; filename="${asciiName}"; filename*=UTF-8''${encodedName}`,
    },
  });
}

/** The byte order mark at the start tells spreadsheets that the text is UTF-8. */
export function createCsvResponse(
  name: string,
  header: readonly string[],
  rows: readonly (readonly CsvValue[])[],
): Response {
  return createFileResponse(name, `\ufeff${formatCsv([header, ...rows])}`, "text/csv; charset=utf-8");
}

export const formatPercentCell = (value: string | number | null) => value && Number(value).toFixed(2);

/** `format` is a spreadsheet format, such as "#,##0.00". Dates are written in UTC. */
export type SheetCell = CsvValue | { value: number | Date; format?: string };

const SEPARATORS_WIDTH = 4;
const MAX_COLUMN_WIDTH = 70;

/** Returns a column width that fits the longest cell and its thousands separators, up to a limit. */
const getColumnWidth = (cells: readonly SheetCell[]) =>
  cells.reduce((width: number, cell) => {
    const { value, format = "" } = cell instanceof Object ? cell : { value: cell };
    const text = value instanceof Date ? format : String(value ?? "");
    return Math.min(Math.max(width, text.length + SEPARATORS_WIDTH), MAX_COLUMN_WIDTH);
  }, 0);

/** Excel allows 31 characters. The others are for a number, in case two titles are the same. */
const MAX_TITLE_LENGTH = 27;

/** Returns an Excel workbook. Strings always become text, never formulas or numbers, so pass amounts as numbers. */
export async function createXlsxResponse(
  name: string,
  sheets: readonly { name: string; header: readonly string[]; rows: readonly (readonly SheetCell[])[] }[],
): Promise<Response> {
  const { default: writeWorkbook } = await import("write-excel-file/node");
  const workbook = writeWorkbook(
    sheets.map(({ name, header, rows }, i) => {
      const title = name.replace(/[[\]/\\:*?]/g, " ").slice(0, MAX_TITLE_LENGTH);
      const isTaken = sheets
        .slice(0, i)
        .some(
          (previousSheet) =>
            previousSheet.name.slice(0, MAX_TITLE_LENGTH) === name.slice(0, MAX_TITLE_LENGTH),
        );
      return {
        sheet: isTaken ? `${title} ${i + 1}` : title,
        stickyRowsCount: 1,
        columns: header.map((heading, column) => ({
          width: getColumnWidth([heading, ...rows.map((row) => row[column])]),
        })),
        data: [
          header.map((value) => ({ value, fontWeight: "bold" as const })),
          ...rows.map((row) => [...row]),
        ],
      };
    }),
  );
  const type = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";
  return createFileResponse(name, new Uint8Array(await workbook.toBuffer()), type);
}
