/** Whether the typed name differs from the current one, and isn't empty. */
export const isNewName = (typed: string, currentName: string) =>
  typed.trim() !== "" && typed.trim() !== currentName;

export const blankToNull = (text: string) => text.trim() || null;

/** Unlike `isAsin`, this also accepts ten-digit ISBNs, which Amazon uses as the ASINs of books. */
export const looksLikeAsin = (text: string) => /^[A-Z0-9]{10}$/.test(text);

export const splitAndTrim = (text: string, separator: string | RegExp) =>
  text
    .split(separator)
    .map((piece) => piece.trim())
    .filter(Boolean);

export const collapseSpaces = (text: string) => text.replace(/\s+/g, " ").trim();

/** Returns the rows that match what the user typed. `getTexts` returns the strings of a row to search. */
export function filterByText<Row>(
  rows: readonly Row[],
  typed: string,
  getTexts: (row: Row) => (string | null | undefined)[],
) {
  const needle = typed.trim().toLowerCase();
  return needle
    ? rows.filter((row) => getTexts(row).some((text) => text?.toLowerCase().includes(needle)))
    : [...rows];
}
