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
 * What a file of text holds: by its mark, else as UTF-8, else in the code page of Windows. A first line like "sep=;",
 * which tells spreadsheets the separator, is left blank.
 */
export const fileText = async (file: Blob): Promise<string> =>
  decoded(new Uint8Array(await file.arrayBuffer())).replace(/^"?sep=."?(?=[\r\n])/i, "");

const QUOTED = '[^"]*(?:""[^"]*)*';

/** Quotes count only around a whole cell, which may then hold line breaks. Any other is text, as in `12" pan`. */
function cellPattern(separator: string, key?: string): string {
  const end = `[${separator}\\r\\n]`;
  const notOverRows = key ? `(?!(?=${QUOTED}[\\r\\n])${QUOTED}${end} *(?:${key}) *${end})` : "";
  return ` *"${notOverRows}(${QUOTED})" *(?![^${separator}\\r\\n])|([^${separator}\\r\\n]*)`;
}

/**
 * The cells of each line that isn't blank. With the pattern of a `key` that every row has, quotes which enclose
 * one row's key and the next row's beginning are text too.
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

/** "Unit Cost", "unit-cost" and "unit_cost" are all "unitcost". */
export const plainHeading = (heading: string) => heading.toLowerCase().replace(/[^\p{L}\d]+/gu, "");

/** The separator that gives most of the headings that the reader knows; without any, the first that separates. */
export function separatorOf(text: string, isKnown: (heading: string) => boolean): string {
  const choices = ["\t", ",", ";"].map((separator) => {
    const headings = csvRows(text, separator).next().value ?? [];
    return { separator, known: headings.filter(isKnown).length, separates: headings.length > 1 };
  });
  const most = Math.max(...choices.map(({ known }) => known));
  return choices.find(({ known, separates }) => separates && known === most)?.separator ?? ",";
}
