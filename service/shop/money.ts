import { Decimal } from "decimal.js";

/** A whole number. */
export type Cents = number;

export const centsOf = (amount: Decimal.Value): Cents => new Decimal(amount).mul(100).round().toNumber();

/** An amount as it travels: "-12.50". */
export function money(cents: Cents): string;
export function money(cents: Cents | null): string | null;
export function money(cents: Cents | null): string | null {
  return cents === null ? null : (Math.round(cents) / 100).toFixed(2);
}

/** With two decimals; null where either side is unknown or the whole is nothing. */
export const percent = (part: number | null, whole: number | null): number | null =>
  part === null || !whole ? null : Math.round((part / whole) * 10_000) / 100;
