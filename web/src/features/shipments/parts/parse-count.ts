import { parseNumber } from "#ui/controls/typed-number.ts";

/** Returns the whole part of a typed number, or null if it is less than 1. */
export function parseCount(text: string): number | null {
  const count = Math.trunc(parseNumber(text, ",", ".") ?? 0);
  return count >= 1 ? count : null;
}
