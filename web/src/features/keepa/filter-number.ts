import { parseNumber, removeSigns } from "#ui/controls/typed-number.ts";

/** Parses a number as people type it in a filter: "$20", "100,000", "25k" or "2%". Returns null for anything else. */
export function parseFilterNumber(text: string): number | null {
  const strippedText = removeSigns(text, " ", "$", "%");
  const number = parseNumber(strippedText.replace(/k$/i, ""), ",");
  if (number === null || !/k$/i.test(strippedText)) return number;
  return Number((number * 1000).toPrecision(15));
}

/** A filter with unreadable text has no effect, so its field must show an error. */
export const isInvalidFilterNumber = (text = "") => text.trim() !== "" && parseFilterNumber(text) === null;
