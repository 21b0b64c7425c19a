import { type CsvValue, csvText } from "#core/api/csv.ts";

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

export function csv(
  name: string,
  header: readonly string[],
  rows: readonly (readonly CsvValue[])[],
): Response {
  return file(name, csvText([header, ...rows]), "text/csv; charset=utf-8");
}
