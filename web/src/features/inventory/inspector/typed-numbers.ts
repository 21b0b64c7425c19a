import { z } from "zod";
import { formatInteger } from "#shared/format.ts";
import { foreignMoney, withoutSigns } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { ONE_MEANING } from "#ui/form/number-text.ts";

/** Turns "$1,250.00" into "1250.00", and "10%" into "10". */
export const cleanNumberInput = (text: string) => withoutSigns(text, " ", "¤", "%", ",") || null;

/** Returns true for an empty string. */
export function isNumberInRange(text: string, { min = 0, max = 100_000 } = {}): boolean {
  const cleaned = cleanNumberInput(text);
  return (
    cleaned === null || (/^-?\d+(\.\d+)?$/.test(cleaned) && Number(cleaned) >= min && Number(cleaned) <= max)
  );
}

/** Creates the schema of a number field. The parsed value is the cleaned text, or null if the field is empty. */
export const typedNumber = (max = 100_000) =>
  z
    .string()
    .refine((text) => isNumberInRange(text, { max }), `A number, 0 to ${formatInteger(max)}`)
    .transform(cleanNumberInput);

export const typedMoney = (currency?: string | null) =>
  z
    .string()
    .refine(...ONE_MEANING)
    .refine((text) => !foreignMoney(text, currency), {
      error: ({ input }) => foreignMoney(String(input), currency),
    })
    .pipe(typedNumber());

export const optionalText = z.string().transform(blankToNull);
