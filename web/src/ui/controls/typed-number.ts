/** Numbers as people type and paste them. Each field says which signs it lets through. */
import { currencyCode, currencySign } from "#shared/format.ts";

export const NUMBER_OR_BLANK_MESSAGE = "Enter a number, or leave it blank for no limit.";

type FieldText = string | null | undefined;

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/** "€", "CA$", and codes such as "PLN", where a currency has no sign. */
const CURRENCY = `[A-Z]{0,2}\\p{Sc}|${Intl.supportedValuesOf("currency").join("|")}`;

/** Takes a sign away at either end of the number, not within it: "8€50" is no 850. */
function beside(sign: string) {
  const pattern = new RegExp(`(?<!\\d)(?:${sign})|(?:${sign})(?!\\d)`, "gu");
  return (text: string) => text.replace(pattern, "");
}

/** "1,250.00" without its commas. One that groups no thousands stays: "8,50" is no 850, and "0,125" no 125. */
export const ungrouped = (text: string) =>
  /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(text) ? text.replaceAll(",", "") : text;

/** In the order in which they have to go. */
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

/** The digits as they were typed: "$1,250.00" is "1250.00". Null for what is no number. */
export function numberDigits(text: string, ...allowed: NumberSign[]): string | null {
  const digits = withoutSigns(text, ...allowed);
  return DECIMAL.test(digits) && Number.isFinite(Number(digits)) ? digits : null;
}

export function readNumber(text: string, ...allowed: NumberSign[]): number | null {
  const digits = numberDigits(text, ...allowed);
  return digits === null ? null : Number(digits);
}

/** "1.250" and "1,250" are 1250 in one country and 1.25 in another. */
export const EITHER = /^-?[1-9]\d{0,2}[.,]\d{3}$/;

/** Tells both meanings of such a number, each in a form that has no other. */
export function twoMeanings(written: string): string {
  const text = written.replace(/[^\d.,-]/g, "");
  const decimal = String(Number(text.replace(",", ".")));
  return `“${written}” can mean ${text.replace(/[.,]/, "")} or ${EITHER.test(decimal) ? `${decimal}0` : decimal}. Write the one you mean.`;
}

/** Money without its own currency's sign or code, as written there or abroad: "$" for "CA$", "US$" for "$". */
export function withoutCurrency(text: string, currency?: string | null): string {
  const sign = currencySign(currency);
  const abroad = sign === "$" ? "US$" : sign;
  const own = [currencyCode(currency), abroad, sign.replace(/[A-Z]+/, "")].filter(Boolean);
  return beside(own.map((it) => it.replace("$", "\\$")).join("|"))(withoutSigns(text, " "));
}

/** What to say of typed money in another currency. */
export const foreignMoney = (text: string, currency?: string | null): string | undefined =>
  withoutCurrency(text, currency) === withoutSigns(text, " ", "¤")
    ? undefined
    : `Enter the amount in ${currencyCode(currency)}`;

/** What to say of typed money that is 1250 to some and 1.25 to others. "1,250" is read as it is shown here. */
export function unclearMoney(text: string): string | undefined {
  const digits = withoutSigns(text, " ", "¤");
  return digits.includes(".") && EITHER.test(digits) ? twoMeanings(text.trim()) : undefined;
}

/** A typed limit, such as "1,250" or "15%". A lone "%" is 0. A blank text sets none, and neither does one that is no number. */
export const parseLimit = (text: string): number | undefined =>
  readNumber(text.trim() === "%" ? "0" : text, "%", ",") ?? undefined;

/** Whether a text sets no limit though it isn't blank. */
export const isInvalidNumber = (text: FieldText): boolean =>
  Boolean(text?.trim()) && parseLimit(text!) === undefined;

/** For a list of whole numbers, separated by spaces or commas. */
export function hasInvalidInteger(text: FieldText): boolean {
  const pieces = (text ?? "").split(/[\s,]+/).filter(Boolean);
  return pieces.some((piece) => !/^-?\d+$/.test(piece));
}

export const invalidNumberFields = <K extends string>(
  values: Partial<Record<K, FieldText>>,
  keys: readonly K[],
): K[] => keys.filter((key) => isInvalidNumber(values[key]));
