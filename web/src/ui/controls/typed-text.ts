/** Whether the typed name differs from the current one, and isn't empty. */
export const isNewName = (typed: string, name: string) => typed.trim() !== "" && typed.trim() !== name;

export const blankToNull = (text: string) => text.trim() || null;

/** Unlike `isAsin`, this also accepts ten-digit ISBNs, which Amazon uses as the ASINs of books. */
export const looksLikeAsin = (text: string) => /^[A-Z0-9]{10}$/.test(text);

export const piecesOf = (text: string, separator: string | RegExp) =>
  text
    .split(separator)
    .map((piece) => piece.trim())
    .filter(Boolean);

export const singleSpaced = (text: string) => text.replace(/\s+/g, " ").trim();

/** Returns the rows that match what the user typed. `textsOf` returns the strings of a row to search. */
export function matching<Row>(
  rows: readonly Row[],
  typed: string,
  textsOf: (row: Row) => (string | null | undefined)[],
) {
  const needle = typed.trim().toLowerCase();
  return needle
    ? rows.filter((row) => textsOf(row).some((text) => text?.toLowerCase().includes(needle)))
    : [...rows];
}
