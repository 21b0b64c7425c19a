/** Reads numbers and dates as spreadsheets write them. Each cell is read independently. */

import { currencySign } from "#shared/format.ts";
import { EITHER, twoMeanings, ungrouped } from "#ui/controls/typed-number.ts";

/** Amounts can include a currency and percentages a percent sign. Counts are whole numbers. */
export type NumberKind = "amount" | "percentage" | "count";

const SIGNS = { amount: /(?<=^-?)\p{Sc}\s*|\s*\p{Sc}$/gu, percentage: /\s*%$/, count: "" };

const PLAIN = /^-?(\d+\.?\d*|\.\d+)$/;
/** Some spreadsheet formats show zero as "$ -". */
const NOTHING = /^(\p{Sc}\s*-|-\s*\p{Sc})$/u;

/** Removes the currency or percent sign. "$(3.22)" and "($3.22)" become negative. */
const digitsOf = (cell: string, kind: NumberKind) =>
  cell.replace(/^(\p{Sc}?)\s*\(([^()]+)\)$/u, "-$1$2").replace(SIGNS[kind], "");

const pointed = (text: string) => (PLAIN.test(ungrouped(text)) ? ungrouped(text) : null);
/** Turns "1.250,50" into "1,250.50". */
const swapped = (text: string) => text.replace(/[.,]/g, (sign) => (sign === "." ? "," : "."));

/** Turns "$1,250.50" and "1.250,50 €" into "1250.50". Returns anything else unchanged. */
export function numberIn(cell: string, kind: NumberKind): string {
  if (kind === "amount" && NOTHING.test(cell)) return "0";
  const digits = digitsOf(cell, kind);
  if (kind === "count" && EITHER.test(digits)) return digits.replace(/[.,]/, "");
  return pointed(digits) ?? pointed(swapped(digits)) ?? cell;
}

/**
 * Explains how a number could be misread. "1.250" is 1250 in Germany, but not in comma-separated files, which are
 * American. In workbooks, which have no separator, "0.1" can also mean 10%.
 */
export function unclearNumber(cell: string, kind: NumberKind, separator: string | null): string | undefined {
  const digits = digitsOf(cell, kind);
  if (kind !== "count" && separator !== "," && EITHER.test(digits)) return twoMeanings(cell);
  const share = Number(digits);
  if (kind === "percentage" && separator === null && digits === cell && share > 0 && share < 1)
    return `“${cell}” can mean ${Number((100 * share).toPrecision(15))}% or ${share}%. To make it clear, save the sheet as a CSV file.`;
}

/** Whether an amount, such as "€8.50" or "8.5CHF", is in another currency. */
export function isForeign(amount: string, currency: string): boolean {
  const [sign] = /\p{Sc}|\p{L}+$/u.exec(amount) ?? [];
  return sign !== undefined && !(currency + currencySign(currency)).includes(sign);
}

const DAY = /^(\d\d?)([./])(\d\d?)\2(\d{4}|\d\d)(?!\d)/;

/**
 * Turns "1.10.2026" into "2026-10-01" and keeps a time after it. The country decides how 10/1/2026 is read. Returns
 * anything else unchanged.
 */
export function dayIn(cell: string, country: string): string {
  const [written, first = "", mark, second = "", year = ""] = DAY.exec(cell) ?? [];
  if (written === undefined) return cell;
  const [day, month] = mark === "/" && country === "US" ? [second, first] : [first, second];
  const text = [year.padStart(4, "20"), month.padStart(2, "0"), day.padStart(2, "0")].join("-");
  const date = new Date(`${text}T00:00:00Z`);
  const isDay = !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text);
  return isDay ? text + cell.slice(written.length) : cell;
}

/** Removes the time from a date, because spreadsheets add midnight. */
export const withoutTime = (day: string) => day.replace(/[T ][\d:.]+( ?[AP]M|Z)?$/i, "");
