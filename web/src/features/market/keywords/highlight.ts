const escapeForPattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** Splits the text into pieces and marks those that match a term. If terms overlap, the longer one wins. */
export function highlightSegments(
  text: string,
  terms: readonly string[],
): { text: string; match: boolean }[] {
  const uniqueTerms = [...new Set(terms.map((term) => term.trim()))]
    .filter((term) => term.length > 1)
    .sort((a, b) => b.length - a.length);
  const pieces =
    uniqueTerms.length > 0
      ? text.split(new RegExp(`(${uniqueTerms.map(escapeForPattern).join("|")})`, "gi"))
      : [text];
  // `split` returns the matches at the odd indexes.
  return pieces
    .map((piece, index) => ({ text: piece, match: index % 2 === 1 }))
    .filter((piece) => piece.text);
}
