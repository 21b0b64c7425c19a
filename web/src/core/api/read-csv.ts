const BYTE_ORDER_MARKS = [
  { encoding: "utf-8", mark: [0xef, 0xbb, 0xbf] },
  { encoding: "utf-16le", mark: [0xff, 0xfe] },
  { encoding: "utf-16be", mark: [0xfe, 0xff] },
];

function decodeText(bytes: Uint8Array): string {
  const knownMark = BYTE_ORDER_MARKS.find(({ mark }) => mark.every((byte, i) => bytes[i] === byte));
  if (knownMark) return new TextDecoder(knownMark.encoding).decode(bytes);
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
export const readTextFile = async (file: Blob): Promise<string> =>
  decodeText(new Uint8Array(await file.arrayBuffer())).replace(/^"?sep=."?(?=[\r\n])/i, "");

const QUOTED = '[^"]*(?:""[^"]*)*';

/**
 * Returns a pattern for one cell. Quotes around a whole cell allow it to contain separators and line breaks. Any other
 * quotes are part of the text, as in `12" pan`.
 */
function buildCellPattern(separator: string, keyPattern?: string): string {
  const end = `[${separator}\\r\\n]`;
  // A quoted cell with a line break and a key is really several rows, so this treats its quotes as text.
  const singleRowCheck = keyPattern
    ? `(?!(?=${QUOTED}[\\r\\n])${QUOTED}${end} *(?:${keyPattern}) *${end})`
    : "";
  return ` *"${singleRowCheck}(${QUOTED})" *(?![^${separator}\\r\\n])|([^${separator}\\r\\n]*)`;
}

/** Returns the cells of a line. Each match of `cellPattern` is one cell with the separator in front of it. */
const parseCells = (line: string, cellPattern: RegExp): string[] =>
  Array.from(line.matchAll(cellPattern), ([, quoted, plain = ""]) => {
    const text = quoted?.replaceAll('""', '"') ?? plain;
    return text.trim();
  });

/**
 * Returns the cells of each line that isn't blank. If every row matches `keyPattern`, quotes that reach from one
 * row into the next are treated as text.
 */
export function* parseCsvRows(
  text: string,
  separator: string,
  keyPattern?: string,
): Generator<string[], undefined> {
  const cell = `(?:${buildCellPattern(separator, keyPattern)})`;
  const linePattern = new RegExp(`${cell}(?:${separator}${cell})*`, "g");
  const cellPattern = new RegExp(separator + cell, "g");
  for (const [line] of text.matchAll(linePattern))
    if (line.trim() !== "") yield parseCells(separator + line, cellPattern);
}

/** "Unit Cost", "unit-cost" and "unit_cost" all become "unitcost". */
export const normalizeHeading = (heading: string) => heading.toLowerCase().replace(/[^\p{L}\d]+/gu, "");

/**
 * Returns the separator that splits the line into the most known headings. If none are known, returns the first one
 * that splits the line at all.
 */
export function detectSeparator(text: string, isKnown: (heading: string) => boolean): string {
  const candidates = ["\t", ",", ";"].map((separator) => {
    const headings = parseCsvRows(text, separator).next().value ?? [];
    return { separator, knownCount: headings.filter(isKnown).length, splitsLine: headings.length > 1 };
  });
  const maxKnown = Math.max(...candidates.map(({ knownCount }) => knownCount));
  return (
    candidates.find(({ knownCount, splitsLine }) => splitsLine && knownCount === maxKnown)?.separator ?? ","
  );
}
