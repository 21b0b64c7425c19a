import { z } from "zod";
import { formatInteger } from "#shared/format.ts";
import { getCurrencyError, removeSigns } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { UNAMBIGUOUS_AMOUNT } from "#ui/form/number-text.ts";

/** Turns "$1,250.00" into "1250.00", and "10%" into "10". */
export const cleanNumberInput = (text: string) => removeSigns(text, " ", "¤", "%", ",") || null;

/** Returns true for an empty string. */
export function isNumberInRange(text: string, { min = 0, max = 100_000 } = {}): boolean {
  const numberText = cleanNumberInput(text);
  if (numberText === null) return true;
  const number = /^-?\d+(\.\d+)?$/.test(numberText) ? Number(numberText) : Number.NaN;
  return number >= min && number <= max;
}

/** Creates the schema of a number field. The parsed value is the cleaned text, or null if the field is empty. */
export const createNumberSchema = (max = 100_000) =>
  z
    .string()
    .refine((text) => isNumberInRange(text, { max }), `A number, 0 to ${formatInteger(max)}`)
    .transform(cleanNumberInput);

export const createMoneySchema = (currency?: string | null) =>
  z
    .string()
    .refine(...UNAMBIGUOUS_AMOUNT)
    .refine((text) => !getCurrencyError(text, currency), {
      error: ({ input }) => getCurrencyError(String(input), currency),
    })
    .pipe(createNumberSchema());

export const optionalText = z.string().transform(blankToNull);
