/*
 * Turns codes, amounts, times and sources from listing records into display text. Missing data is
 * handled in two ways: some functions return a phrase such as "Unknown", while others return null
 * so that the caller can choose what to show. Layouts differ in how they show codes without a
 * label, and the source labels build on that.
 */
import type { Decimal } from "#core/api/records/common.ts";
import { capitalize, formatCurrency, joinWithDots, parseServerTime } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { toLowercaseWords } from "../amazon-names.ts";

type Amount = Decimal | null | undefined;

export const humanizeCode = (code: string) => capitalize(toLowercaseWords(code));

export const humanizeCodes = (codes: readonly string[]) => codes.map(humanizeCode).join(", ");

/** Formats a code that has no label. Sleek shows it unchanged. */
export const formatCode = byLayout((code: string) => code, humanizeCode);

/**
 * Falls back to "Unknown" when no currency text can be made from the amount.
 */
export const moneyText = (amount: Amount, currency?: string | null) =>
  formatCurrency(amount, currency) ?? "Unknown";

/**
 * The number 0 is falsy but is a real amount, so it needs its own test. Null, undefined and ""
 * aren't set.
 */
export const isAmountSet = (amount: Amount) => Boolean(amount) || amount === 0;

/** Returns null if the amount isn't set. */
export const formatOptionalMoney = (amount: Amount, currency?: string | null) =>
  isAmountSet(amount) ? moneyText(amount, currency) : null;

interface PriceLimits {
  min_price: Amount;
  max_price: Amount;
  currency?: string | null;
}

/** Returns null if neither limit is set. */
export const formatLimits = ({ min_price, max_price, currency }: PriceLimits, separator = " / ") =>
  isAmountSet(min_price) || isAmountSet(max_price)
    ? moneyText(min_price, currency) + separator + moneyText(max_price, currency)
    : null;

/**
 * Each unit is rounded from the previous rounded one, and the limits apply after rounding. 5370
 * seconds are 89.5 minutes, which round to 90 and so are shown as "2 h ago".
 */
export function ageText(seconds: number | null | undefined): string {
  if (seconds === null || seconds === undefined) return "unknown age";
  if (seconds < 90) return "just now";
  const minutes = Math.round(seconds / 60);
  if (minutes < 90) return `${minutes} min ago`;
  const hours = Math.round(minutes / 60);
  return hours < 48 ? `${hours} h ago` : `${Math.round(hours / 24)} d ago`;
}

/**
 * Numbers are milliseconds since the epoch. A time that can't be parsed gives null, and one in the
 * future, as when clocks differ, counts as age 0.
 */
export function timestampAge(time: string | number | null | undefined): string | null {
  const timestamp = typeof time === "number" ? time : parseServerTime(time ?? "");
  return Number.isNaN(timestamp) ? null : ageText(Math.max(0, (Date.now() - timestamp) / 1000));
}

/**
 * A Map has no inherited keys, so a source named like an object property can't find a false label.
 */
const SOURCE_LABELS = new Map([
  ["amazon_spapi", "Amazon"],
  ["amazon_spapi_sandbox", "Amazon sandbox"],
  ["sample", "Sample"],
  ["demo", "Sample"],
  ["csv", "Your upload"],
  ["upload", "Your upload"],
  ["manual", "Entered here"],
  ["local", "Entered here"],
]);

/**
 * Underscores are replaced here because Sleek's `formatCode` leaves them in: "my_feed" becomes "my
 * feed".
 */
export const listingSourceLabel = (source: string | null | undefined) =>
  source ? (SOURCE_LABELS.get(source) ?? formatCode(source).replaceAll("_", " ")) : "Unknown source";

/** The message to show if a request was sent, but Amazon's response was lost. */
export const RESPONSE_LOST_MESSAGE = "Amazon's answer never arrived. Check the outcome before sending again.";

export const formatPrep = (category: string | null, types: readonly string[]) =>
  joinWithDots(category && humanizeCode(category), humanizeCodes(types));

export const FULFILLMENT_LABELS = { FBA: "FBA (Amazon ships)", FBM: "FBM (you ship)" };
