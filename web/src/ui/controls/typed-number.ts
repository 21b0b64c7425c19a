/** Parses numbers as people type and paste them. Callers specify which signs a field accepts, such as "$" or "%". */
import { getCurrencySymbol, toCurrencyCode } from "#shared/format.ts";

export const NUMBER_OR_BLANK_MESSAGE = "Enter a number, or leave it blank for no limit.";

type FieldText = string | null | undefined;

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/** Matches currency signs such as "€" and "CA$", and currency codes such as "PLN". */
const CURRENCY = `[A-Z]{0,2}\\p{Sc}|${Intl.supportedValuesOf("currency").join("|")}`;

/**
 * Creates a function that removes a sign before or after a number. A sign inside a number stays, because "8€50" doesn't
 * mean 850.
 */
function createSignRemover(signPattern: string) {
  const pattern = new RegExp(`(?<!\\d)(?:${signPattern})|(?:${signPattern})(?!\\d)`, "gu");
  return (text: string) => text.replace(pattern, "");
}

/**
 * Removes the commas from "1,250.00". Commas that don't separate thousands stay, because "8,50" doesn't mean 850, and
 * "0,125" doesn't mean 125.
 */
export const removeThousandsCommas = (text: string) =>
  /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(text) ? text.replaceAll(",", "") : text;

/** Removes the points from "1.250" and "1.250.000". */
const removeThousandsPoints = (text: string) =>
  /^-?[1-9]\d{0,2}(\.\d{3})+$/.test(text) ? text.replaceAll(".", "") : text;

/** Functions that remove each sign, in the order in which they must run. */
const SIGN_REMOVERS = {
  " ": (text: string) => text.replace(/\s/g, ""),
  /** US dollars only. */
  $: createSignRemover("(?:US)?\\$"),
  /** Any currency. */
  "¤": createSignRemover(CURRENCY),
  "%": createSignRemover("%"),
  ",": (text: string) => removeThousandsCommas(text.trim()),
  /** Only for counts and ranks. They have no decimals, so "1.250" can only mean 1250. */
  ".": (text: string) => removeThousandsPoints(text.trim()),
};
type NumberSign = keyof typeof SIGN_REMOVERS;
const SIGNS = Object.keys(SIGN_REMOVERS) as NumberSign[];

export const removeSigns = (text: string, ...signsToRemove: NumberSign[]): string =>
  SIGNS.filter((sign) => signsToRemove.includes(sign))
    .reduce((rest, sign) => SIGN_REMOVERS[sign](rest), text)
    .trim();

/**
 * Returns a number as typed, but without the allowed signs: "$1,250.00" becomes "1250.00". Returns null if the rest
 * isn't a number.
 */
export function normalizeNumber(text: string, ...allowedSigns: NumberSign[]): string | null {
  const digits = removeSigns(text, ...allowedSigns);
  return DECIMAL.test(digits) && Number.isFinite(Number(digits)) ? digits : null;
}

export function parseNumber(text: string, ...allowedSigns: NumberSign[]): number | null {
  const digits = normalizeNumber(text, ...allowedSigns);
  return digits === null ? null : Number(digits);
}

/** Matches numbers such as "1.250" and "1,250", which mean 1250 in some countries and 1.25 in others. */
export const AMBIGUOUS_NUMBER = /^-?[1-9]\d{0,2}[.,]\d{3}$/;

/** Returns an error message that shows both meanings of an ambiguous number, each written unambiguously. */
export function describeAmbiguity(typedNumber: string): string {
  const text = typedNumber.replace(/[^\d.,-]/g, "");
  const thousands = text.replace(/[.,]/, "");
  const decimal = String(Number(text.replace(",", ".")));
  const clearDecimal = AMBIGUOUS_NUMBER.test(decimal) ? `${decimal}0` : decimal;
  return `“${typedNumber}” can mean ${thousands} or ${clearDecimal}. Write the one you mean.`;
}

/** Removes the sign or code of the expected currency: "CA$", "$" or "CAD" for Canadian dollars. */
export function removeCurrency(text: string, currency?: string | null): string {
  const sign = getCurrencySymbol(currency);
  const unambiguousSign = sign === "$" ? "US$" : sign;
  const acceptedSigns = [toCurrencyCode(currency), unambiguousSign, sign.replace(/[A-Z]+/, "")].filter(
    Boolean,
  );
  const escapedSigns = acceptedSigns.map((it) => it.replace("$", "\\$"));
  const removeAcceptedSign = createSignRemover(escapedSigns.join("|"));
  return removeAcceptedSign(removeSigns(text, " "));
}

/**
 * Converts a decimal comma to a point: "1.299,00" becomes "1299.00". Leaves "1,250" unchanged, because it's ambiguous.
 */
const toDecimalPoint = (text: string) =>
  /^\D*\d[\d.]*,\d{1,2}\D*$/.test(text) ? text.replaceAll(".", "").replace(",", ".") : text;

/**
 * Converts a pasted number to the notation that number fields expect: "$1,050.00" and "1.050,00" become "1050.00".
 * Keeps the signs of other currencies, and everything else that isn't clearly a single number.
 */
export function convertPastedNumber(text: string, currency?: string | null): string {
  const textWithPoint = toDecimalPoint(text);
  const number = removeCurrency(textWithPoint, currency);
  const hasInnerSpace = /\d.*\s.*\d/.test(text);
  if (hasInnerSpace || AMBIGUOUS_NUMBER.test(number)) return textWithPoint;
  return normalizeNumber(number, ",") ?? textWithPoint;
}

/** Returns an error message if an amount is in another currency. */
export function getCurrencyError(text: string, currency?: string | null): string | undefined {
  const isOtherCurrency = removeCurrency(text, currency) !== removeSigns(text, " ", "¤");
  return isOtherCurrency ? `Enter the amount in ${toCurrencyCode(currency)}` : undefined;
}

/**
 * Returns an error message for an amount such as "1.250", which could mean 1250 or 1.25. "1,250" always means 1250,
 * because Zanquill itself writes 1250 that way.
 */
export function getAmbiguityError(text: string): string | undefined {
  const digits = removeSigns(text, " ", "¤");
  return digits.includes(".") && AMBIGUOUS_NUMBER.test(digits) ? describeAmbiguity(text.trim()) : undefined;
}

/**
 * Parses a limit such as "1,250" or "15%". "%" without a number means 0. Returns undefined if the text is blank or
 * isn't a number.
 */
export const parseLimit = (text: string): number | undefined =>
  parseNumber(text.trim() === "%" ? "0" : text, "%", ",") ?? undefined;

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
