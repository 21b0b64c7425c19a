/** Schemas for fields that contain a number. They keep the value as text, and don't allow signs such as "$" or "%". */
import { z } from "zod";
import { getAmbiguityError, parseNumber } from "../controls/typed-number.ts";

export const toFormText = (value: string | number | null | undefined) => String(value ?? "");

/** Converts a stored amount to text for a field. 1.375 becomes "1.3750", because "1.375" could also mean 1375. */
export function toMoneyText(value: string | number | null | undefined): string {
  const text = toFormText(value).trim();
  return getAmbiguityError(text) ? `${text}0` : text;
}

interface NumberRule {
  min?: number;
  max?: number;
  whole?: boolean;
  /** Whether the field can be empty. */
  optional?: boolean;
}

export const createNumberSchema = (
  message: string,
  { min = -Infinity, max = Infinity, whole = false, optional = false }: NumberRule = {},
) =>
  z
    .string()
    .trim()
    .refine((text) => {
      if (text === "") return optional;
      const number = parseNumber(text);
      return number !== null && (!whole || /^\d+$/.test(text)) && number >= min && number <= max;
    }, message);

/**
 * Rejects an ambiguous amount such as "1.250", which could mean 1250 or 1.25. Use it as
 * `rule.refine(...UNAMBIGUOUS_AMOUNT)`.
 */
export const UNAMBIGUOUS_AMOUNT = [
  (text: string) => !getAmbiguityError(text),
  { error: ({ input }: { input?: unknown }) => getAmbiguityError(String(input)) },
] as const;

/** Checks an upper limit that has its own message: `rule.refine(isAtMost(100), "…")`. */
export const isAtMost = (limit: number) => (text: string) => !(Number(text) > limit);

export const nonNegativeNumberText = (label: string) =>
  createNumberSchema(`${label} must be 0 or more`, { min: 0 });

export const percentText = (label: string) =>
  createNumberSchema(`${label} must be between 0 and 100`, { min: 0, max: 100 });

export const optionalTargetText = (label: string) =>
  createNumberSchema(`${label} must be a number, or blank for no target`, { min: 0, optional: true });

export const optionalWholeNumberText = (label: string) =>
  createNumberSchema(`${label} must be a whole number above 0, or blank`, {
    min: 1,
    whole: true,
    optional: true,
  });
