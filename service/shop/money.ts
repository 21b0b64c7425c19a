import { Decimal } from "decimal.js";

/** Always a whole number. */
export type Cents = number;

export const toWholeCents = (amount: Decimal.Value): Cents => new Decimal(amount).mul(100).round().toNumber();

/** Formats an amount for JSON: "-12.50". */
export function centsToAmount(cents: Cents): string;
export function centsToAmount(cents: Cents | null): string | null;
export function centsToAmount(cents: Cents | null): string | null {
  return cents === null ? null : (Math.round(cents) / 100).toFixed(2);
}

/** Rounds to two decimals. Null if a number is unknown or the whole is 0. */
export const getPercent = (part: number | null, whole: number | null): number | null =>
  part === null || !whole ? null : Math.round((part / whole) * 10_000) / 100;
