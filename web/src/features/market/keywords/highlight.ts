const escapeForPattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** The text in pieces, of which those that spell a term are marked. Where terms overlap, the longer wins. */
export function highlightSegments(
  text: string,
  terms: readonly string[],
): { text: string; match: boolean }[] {
  const wanted = [...new Set(terms.map((term) => term.trim()))]
    .filter((term) => term.length > 1)
    .sort((a, b) => b.length - a.length);
  const pieces =
    wanted.length > 0 ? text.split(new RegExp(`(${wanted.map(escapeForPattern).join("|")})`, "gi")) : [text];
  // What the group caught stands at every second place.
  return pieces
    .map((piece, place) => ({ text: piece, match: place % 2 === 1 }))
    .filter((piece) => piece.text);
}
