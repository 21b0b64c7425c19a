import { ungrouped } from "./typed-text.ts";

export const NUMBER_OR_BLANK_MESSAGE = "Enter a number, or leave it blank for no limit.";

type FieldText = string | null | undefined;

const digitsOf = (text: string) => ungrouped(text.replaceAll("%", "").trim());

/** A blank text counts as valid, and so does a lone "%", which reads as 0. */
export function isInvalidNumber(text: FieldText): boolean {
  const digits = digitsOf(text ?? "");
  if (!digits) return false;
  return !/^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(digits) || !Number.isFinite(Number(digits));
}

/** For a list of whole numbers, separated by spaces or commas. */
export function hasInvalidInteger(text: FieldText): boolean {
  const pieces = (text ?? "").split(/[\s,]+/).filter(Boolean);
  return pieces.some((piece) => !/^-?\d+$/.test(piece));
}

export const invalidNumberFields = <K extends string>(
  values: Partial<Record<K, FieldText>>,
  keys: readonly K[],
): K[] => keys.filter((key) => isInvalidNumber(values[key]));

/** A typed limit, such as "1,250" or "15%". A blank text sets none, and neither does one that is no number. */
export const parseLimit = (text: string): number | undefined =>
  !text.trim() || isInvalidNumber(text) ? undefined : Number(digitsOf(text));
