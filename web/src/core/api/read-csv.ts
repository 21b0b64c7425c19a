const MARKS: [encoding: string, ...bytes: number[]][] = [
  ["utf-8", 0xef, 0xbb, 0xbf],
  ["utf-16le", 0xff, 0xfe],
  ["utf-16be", 0xfe, 0xff],
];

function decoded(bytes: Uint8Array): string {
  const [marked] = MARKS.find(([, ...mark]) => mark.every((byte, i) => bytes[i] === byte)) ?? [];
  if (marked) return new TextDecoder(marked).decode(bytes);
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder("windows-1252").decode(bytes);
  }
}

/**
 * Decodes a text file by its byte order mark, or else as UTF-8, or else in the Windows code page. Clears a first line
 * such as "sep=;", which tells spreadsheets the separator.
 */
export const fileText = async (file: Blob): Promise<string> =>
  decoded(new Uint8Array(await file.arrayBuffer())).replace(/^"?sep=."?(?=[\r\n])/i, "");

const QUOTED = '[^"]*(?:""[^"]*)*';

/**
 * Returns a pattern for one cell. Quotes around a whole cell allow it to contain separators and line breaks. Any other
 * quotes are part of the text, as in `12" pan`.
 */
function cellPattern(separator: string, key?: string): string {
  const end = `[${separator}\\r\\n]`;
  const notOverRows = key ? `(?!(?=${QUOTED}[\\r\\n])${QUOTED}${end} *(?:${key}) *${end})` : "";
  return ` *"${notOverRows}(${QUOTED})" *(?![^${separator}\\r\\n])|([^${separator}\\r\\n]*)`;
}

/**
 * Returns the cells of each line that isn't blank. If every row contains the pattern `key`, quotes that reach from one
 * row into the next are treated as text.
 */
export function* csvRows(text: string, separator: string, key?: string): Generator<string[], undefined> {
  const cell = cellPattern(separator, key);
  const cells = new RegExp(`${separator}(?:${cell})`, "g");
  for (const [line] of text.matchAll(new RegExp(`(?:${cell})(?:${separator}(?:${cell}))*`, "g")))
    if (line.trim() !== "")
      yield Array.from((separator + line).matchAll(cells), ([, quoted, plain = ""]) =>
        (quoted?.replaceAll('""', '"') ?? plain).trim(),
      );
}

/** "Unit Cost", "unit-cost" and "unit_cost" all become "unitcost". */
export const plainHeading = (heading: string) => heading.toLowerCase().replace(/[^\p{L}\d]+/gu, "");

/**
 * Returns the separator that splits the line into the most known headings. If none are known, returns the first one
 * that splits the line at all.
 */
export function separatorOf(text: string, isKnown: (heading: string) => boolean): string {
  const choices = ["\t", ",", ";"].map((separator) => {
    const headings = csvRows(text, separator).next().value ?? [];
    return { separator, known: headings.filter(isKnown).length, separates: headings.length > 1 };
  });
  const most = Math.max(...choices.map(({ known }) => known));
  return choices.find(({ known, separates }) => separates && known === most)?.separator ?? ",";
}
