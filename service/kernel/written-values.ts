/** Numbers and days as spreadsheets write them into files. Each cell is read on its own. */

import { currencySign } from "#shared/format.ts";
import { EITHER, twoMeanings, ungrouped } from "#ui/controls/typed-number.ts";

/** An amount may name its currency, a percentage its sign; a count is whole. */
export type NumberKind = "amount" | "percentage" | "count";

const SIGNS = { amount: /(?<=^-?)\p{Sc}\s*|\s*\p{Sc}$/gu, percentage: /\s*%$/, count: "" };

const PLAIN = /^-?(\d+\.?\d*|\.\d+)$/;
/** "$ -", as spreadsheets write a 0 among amounts. */
const NOTHING = /^(\p{Sc}\s*-|-\s*\p{Sc})$/u;

/** Without its sign. "$(3.22)" and "($3.22)" are below zero. */
const digitsOf = (cell: string, kind: NumberKind) =>
  cell.replace(/^(\p{Sc}?)\s*\(([^()]+)\)$/u, "-$1$2").replace(SIGNS[kind], "");

const pointed = (text: string) => (PLAIN.test(ungrouped(text)) ? ungrouped(text) : null);
/** "1.250,50" as "1,250.50". */
const swapped = (text: string) => text.replace(/[.,]/g, (sign) => (sign === "." ? "," : "."));

/** Returns "$1,250.50" and "1.250,50 €" as "1250.50". What is no number stays as it is written. */
export function numberIn(cell: string, kind: NumberKind): string {
  if (kind === "amount" && NOTHING.test(cell)) return "0";
  const digits = digitsOf(cell, kind);
  if (kind === "count" && EITHER.test(digits)) return digits.replace(/[.,]/, "");
  return pointed(digits) ?? pointed(swapped(digits)) ?? cell;
}

/**
 * Says what is unclear about a number. "1.250" is 1250 in Germany, but not in a file with commas between its cells, which
 * is American. A workbook, which has no separator, holds 10% as 0.1.
 */
export function unclearNumber(cell: string, kind: NumberKind, separator: string | null): string | undefined {
  const digits = digitsOf(cell, kind);
  if (kind !== "count" && separator !== "," && EITHER.test(digits)) return twoMeanings(cell);
  const share = Number(digits);
  if (kind === "percentage" && separator === null && digits === cell && share > 0 && share < 1)
    return `“${cell}” can mean ${Number((100 * share).toPrecision(15))}% or ${share}%. Save the sheet as a CSV file, which tells them apart.`;
}

/** Whether an amount, such as "€8.50" or "8.5CHF", is in another currency. */
export function isForeign(amount: string, currency: string): boolean {
  const [sign] = /\p{Sc}|\p{L}+$/u.exec(amount) ?? [];
  return sign !== undefined && !(currency + currencySign(currency)).includes(sign);
}

const DAY = /^(\d\d?)([./])(\d\d?)\2(\d{4}|\d\d)(?!\d)/;

/**
 * Returns "1.10.2026" as "2026-10-01", with the time behind it. 10/1/2026 is read as in this country. What is no day
 * stays as it is written.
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

/** A spreadsheet adds midnight to a day. */
export const withoutTime = (day: string) => day.replace(/[T ][\d:.]+( ?[AP]M|Z)?$/i, "");
