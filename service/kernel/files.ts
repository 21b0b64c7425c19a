import { type CsvValue, csvText } from "#core/api/csv.ts";
import type { Workspace } from "./workspace.ts";

/** The workspace's name as part of a file name: "harbor-lane". */
export const sellerInName = ({ name }: Workspace) =>
  name
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
    ?.join("-") ?? "workspace";

/** A response that the caller saves as a file. */
export function file(name: string, content: string | Uint8Array<ArrayBuffer>, type: string): Response {
  const plain = name.replace(/[^\x20-\x7e]|["\\]/g, "_");
  const extended = encodeURIComponent(name).replace(/['()*]/g, (c) => `%${c.charCodeAt(0).toString(16)}`);
  return new Response(content, {
    headers: {
      "content-type": type,
      "content-disposition": `attachment; filename="${plain}"; filename*=UTF-8''${extended}`,
    },
  });
}

/** The byte order mark at the start tells spreadsheets that the text is UTF-8. */
export function csv(
  name: string,
  header: readonly string[],
  rows: readonly (readonly CsvValue[])[],
): Response {
  return file(name, `\ufeff${csvText([header, ...rows])}`, "text/csv; charset=utf-8");
}

export const percentCell = (value: string | number | null) => value && Number(value).toFixed(2);

/** `format` is a spreadsheet format, such as "#,##0.00". Dates are written in UTC. */
export type SheetCell = CsvValue | { value: number | Date; format?: string };

/** Returns a column width that fits the longest cell and its thousands separators, up to a limit. */
const widthOf = (cells: readonly SheetCell[]) =>
  cells.reduce((width: number, cell) => {
    const { value, format = "" } = cell instanceof Object ? cell : { value: cell };
    const text = value instanceof Date ? format : String(value ?? "");
    return Math.min(Math.max(width, text.length + 4), 70);
  }, 0);

/** Returns an Excel workbook. Strings always become text, never formulas or numbers, so pass amounts as numbers. */
export async function xlsx(
  name: string,
  sheets: readonly { name: string; header: readonly string[]; rows: readonly (readonly SheetCell[])[] }[],
): Promise<Response> {
  const { default: write } = await import("write-excel-file/node");
  const workbook = write(
    sheets.map(({ name, header, rows }, i) => {
      const title = name.replace(/[[\]/\\:*?]/g, " ").slice(0, 27);
      const isTaken = sheets.slice(0, i).some((earlier) => earlier.name.slice(0, 27) === name.slice(0, 27));
      return {
        sheet: isTaken ? `${title} ${i + 1}` : title,
        stickyRowsCount: 1,
        columns: header.map((heading, at) => ({ width: widthOf([heading, ...rows.map((row) => row[at])]) })),
        data: [
          header.map((value) => ({ value, fontWeight: "bold" as const })),
          ...rows.map((row) => [...row]),
        ],
      };
    }),
  );
  const type = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";
  return file(name, new Uint8Array(await workbook.toBuffer()), type);
}
