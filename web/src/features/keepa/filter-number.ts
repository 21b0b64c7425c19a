import { getAmbiguityError, parseNumber, removeSigns } from "#ui/controls/typed-number.ts";

/** Decides what "1.250" means: 1250 as a count or rank, 1250 or 1.25 as a price, and otherwise 1.25. */
export type FilterKind = "count" | "price";

/**
 * Parses a number as people type it in a filter: "$20", "100,000", "25k" or "2%". Returns null for anything else, and
 * for an ambiguous price.
 */
export function parseFilterNumber(text: string, kind?: FilterKind): number | null {
  if (kind === "price" && getAmbiguityError(text)) return null;
  const typedNumber = removeSigns(text, " ", "$", "%");
  const strippedText = kind === "count" ? removeSigns(typedNumber, ".") : typedNumber;
  const number = parseNumber(strippedText.replace(/k$/i, ""), ",");
  if (number === null || !/k$/i.test(strippedText)) return number;
  return Number((number * 1000).toPrecision(15));
}

/** Returns the error of an ambiguous price. Until it's corrected, no search can start, because searches cost tokens. */
export const getPriceRangeError = ({
  min_price = "",
  max_price = "",
}: Partial<Record<"min_price" | "max_price", string>>) =>
  getAmbiguityError(min_price) ?? getAmbiguityError(max_price);

/** A filter with unreadable text has no effect, so its field must show an error. */
export const isInvalidFilterNumber = (text = "", kind?: FilterKind) =>
  text.trim() !== "" && parseFilterNumber(text, kind) === null;
