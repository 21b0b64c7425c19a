import { isInvalidNumber } from "#ui/controls/numeric-input.ts";
import { ungrouped } from "#ui/controls/typed-text.ts";
import { toNumberOrNull } from "#ui/format.ts";

/** A number as people write it in a filter: "$20", "100,000", "25k", "2%". Null for anything else. */
export function readTypedNumber(text: string): number | null {
  const bare = text.replace(/[$%\s]/g, "");
  const digits = ungrouped(bare.replace(/k$/i, ""));
  const number = isInvalidNumber(digits) ? null : toNumberOrNull(digits);
  if (number === null || !/k$/i.test(bare)) return number;
  return Number((number * 1000).toPrecision(15));
}

/** Such a text filters nothing, so its field has to say so. */
export const isUnreadableNumber = (text = "") => text.trim() !== "" && readTypedNumber(text) === null;
