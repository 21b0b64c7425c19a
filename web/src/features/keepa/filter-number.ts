import { readNumber, withoutSigns } from "#ui/controls/typed-number.ts";

/** Parses a number as people type it in a filter: "$20", "100,000", "25k" or "2%". Returns null for anything else. */
export function readTypedNumber(text: string): number | null {
  const bare = withoutSigns(text, " ", "$", "%");
  const number = readNumber(bare.replace(/k$/i, ""), ",");
  if (number === null || !/k$/i.test(bare)) return number;
  return Number((number * 1000).toPrecision(15));
}

/** A filter with unreadable text has no effect, so its field must show an error. */
export const isUnreadableNumber = (text = "") => text.trim() !== "" && readTypedNumber(text) === null;
