import { z } from "zod";
import { foreignMoney, withoutCurrency, withoutSigns } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { ONE_MEANING } from "#ui/form/number-text.ts";
import { formatInteger } from "#ui/format.ts";

type Currency = string | null | undefined;

/** "$1,250.00" is "1250.00" where one pays in dollars, and "10%" is "10". */
export const cleanNumberInput = (text: string, currency: Currency) =>
  withoutSigns(withoutCurrency(text, currency), "%", ",") || null;

/** Nothing typed is in range. */
export function isNumberInRange(text: string, currency: Currency, { min = 0, max = 100_000 } = {}): boolean {
  const cleaned = cleanNumberInput(text, currency);
  return (
    cleaned === null || (/^-?\d+(\.\d+)?$/.test(cleaned) && Number(cleaned) >= min && Number(cleaned) <= max)
  );
}

/** Gives the cleaned text, or null for none. */
export const typedNumber = (currency: Currency, max = 100_000) =>
  z
    .string()
    .refine((text) => isNumberInRange(text, currency, { max }), `A number, 0 to ${formatInteger(max)}`)
    .transform((text) => cleanNumberInput(text, currency));

export const typedMoney = (currency: Currency) =>
  z
    .string()
    .refine(...ONE_MEANING)
    .refine((text) => !foreignMoney(text, currency), {
      error: ({ input }) => foreignMoney(String(input), currency),
    })
    .pipe(typedNumber(currency));

export const optionalText = z.string().transform(blankToNull);
