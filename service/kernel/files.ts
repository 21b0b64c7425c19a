/** An answer that the caller saves as a file. */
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

export type Cell = string | number | boolean | null | undefined;

export function csv(name: string, header: readonly string[], rows: readonly (readonly Cell[])[]): Response {
  const text = [header, ...rows].map((row) => `${row.map(csvCell).join(",")}\r\n`).join("");
  return file(name, text, "text/csv; charset=utf-8");
}

/** Text that a spreadsheet would run as a formula gets an apostrophe in front. */
export function csvCell(value: Cell): string {
  if (value === null || value === undefined) return "";
  if (typeof value !== "string") return String(value);
  const text = /^[=+\-@\t\r]/.test(value) ? `'${value}` : value;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
