export const blankToNull = (text: string) => text.trim() || null;

/** Wider than `isAsin`: the ten-digit number of a book passes too. */
export const looksLikeAsin = (text: string) => /^[A-Z0-9]{10}$/.test(text);

export const piecesOf = (text: string, separator: string | RegExp) =>
  text
    .split(separator)
    .map((piece) => piece.trim())
    .filter(Boolean);
