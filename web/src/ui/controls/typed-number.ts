/** Parses numbers as people type and paste them. Callers specify which signs a field accepts, such as "$" or "%". */
import { currencyCode, currencySign } from "#shared/format.ts";

export const NUMBER_OR_BLANK_MESSAGE = "Enter a number, or leave it blank for no limit.";

type FieldText = string | null | undefined;

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/** Matches currency signs such as "€" and "CA$", and currency codes such as "PLN". */
const CURRENCY = `[A-Z]{0,2}\\p{Sc}|${Intl.supportedValuesOf("currency").join("|")}`;

/**
 * Creates a function that removes a sign before or after a number. A sign inside a number stays, because "8€50" doesn't
 * mean 850.
 */
function beside(sign: string) {
  const pattern = new RegExp(`(?<!\\d)(?:${sign})|(?:${sign})(?!\\d)`, "gu");
  return (text: string) => text.replace(pattern, "");
}

/**
 * Removes the commas from "1,250.00". Commas that don't separate thousands stay, because "8,50" doesn't mean 850, and
 * "0,125" doesn't mean 125.
 */
export const ungrouped = (text: string) =>
  /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(text) ? text.replaceAll(",", "") : text;

/** Functions that remove each sign, in the order in which they must run. */
const WITHOUT = {
  " ": (text: string) => text.replace(/\s/g, ""),
  /** US dollars only. */
  $: beside("(?:US)?\\$"),
  /** Any currency. */
  "¤": beside(CURRENCY),
  "%": beside("%"),
  ",": (text: string) => ungrouped(text.trim()),
};
type NumberSign = keyof typeof WITHOUT;
const SIGNS = Object.keys(WITHOUT) as NumberSign[];

export const withoutSigns = (text: string, ...allowed: NumberSign[]): string =>
  SIGNS.filter((sign) => allowed.includes(sign))
    .reduce((rest, sign) => WITHOUT[sign](rest), text)
    .trim();

/**
 * Returns a number as typed, but without the allowed signs: "$1,250.00" becomes "1250.00". Returns null if the rest
 * isn't a number.
 */
export function numberDigits(text: string, ...allowed: NumberSign[]): string | null {
  const digits = withoutSigns(text, ...allowed);
  return DECIMAL.test(digits) && Number.isFinite(Number(digits)) ? digits : null;
}

export function readNumber(text: string, ...allowed: NumberSign[]): number | null {
  const digits = numberDigits(text, ...allowed);
  return digits === null ? null : Number(digits);
}

/** Matches numbers such as "1.250" and "1,250", which mean 1250 in some countries and 1.25 in others. */
export const EITHER = /^-?[1-9]\d{0,2}[.,]\d{3}$/;

/** Returns an error message that shows both meanings of an ambiguous number, each written unambiguously. */
export function twoMeanings(written: string): string {
  const text = written.replace(/[^\d.,-]/g, "");
  const decimal = String(Number(text.replace(",", ".")));
  return `“${written}” can mean ${text.replace(/[.,]/, "")} or ${EITHER.test(decimal) ? `${decimal}0` : decimal}. Write the one you mean.`;
}

/** Removes the sign or code of the expected currency: "CA$", "$" or "CAD" for Canadian dollars. */
export function withoutCurrency(text: string, currency?: string | null): string {
  const sign = currencySign(currency);
  const abroad = sign === "$" ? "US$" : sign;
  const own = [currencyCode(currency), abroad, sign.replace(/[A-Z]+/, "")].filter(Boolean);
  return beside(own.map((it) => it.replace("$", "\\$")).join("|"))(withoutSigns(text, " "));
}

/** Returns an error message if an amount is in another currency. */
export const foreignMoney = (text: string, currency?: string | null): string | undefined =>
  withoutCurrency(text, currency) === withoutSigns(text, " ", "¤")
    ? undefined
    : `Enter the amount in ${currencyCode(currency)}`;

/**
 * Returns an error message for an amount such as "1.250", which could mean 1250 or 1.25. "1,250" always means 1250,
 * because Zanquill itself writes 1250 that way.
 */
export function unclearMoney(text: string): string | undefined {
  const digits = withoutSigns(text, " ", "¤");
  return digits.includes(".") && EITHER.test(digits) ? twoMeanings(text.trim()) : undefined;
}

/**
 * Parses a limit such as "1,250" or "15%". "%" without a number means 0. Returns undefined if the text is blank or
 * isn't a number.
 */
export const parseLimit = (text: string): number | undefined =>
  readNumber(text.trim() === "%" ? "0" : text, "%", ",") ?? undefined;

/** Whether the text is neither blank nor a number. */
export const isInvalidNumber = (text: FieldText): boolean =>
  Boolean(text?.trim()) && parseLimit(text!) === undefined;

/** Whether a list of numbers, separated by spaces or commas, contains anything but whole numbers. */
export function hasInvalidInteger(text: FieldText): boolean {
  const pieces = (text ?? "").split(/[\s,]+/).filter(Boolean);
  return pieces.some((piece) => !/^-?\d+$/.test(piece));
}

export const invalidNumberFields = <K extends string>(
  values: Partial<Record<K, FieldText>>,
  keys: readonly K[],
): K[] => keys.filter((key) => isInvalidNumber(values[key]));
