import { readNumber, withoutSigns } from "#ui/controls/typed-number.ts";

/** A number as people write it in a filter: "$20", "100,000", "25k", "2%". Null for anything else. */
export function readTypedNumber(text: string): number | null {
  const bare = withoutSigns(text, " ", "$", "%");
  const number = readNumber(bare.replace(/k$/i, ""), ",");
  if (number === null || !/k$/i.test(bare)) return number;
  return Number((number * 1000).toPrecision(15));
}

/** Such a text filters nothing, so its field has to say so. */
export const isUnreadableNumber = (text = "") => text.trim() !== "" && readTypedNumber(text) === null;
