/** Reads numbers and dates as spreadsheets write them. Each cell is read independently. */

import { getCurrencySymbol } from "#shared/format.ts";
import { AMBIGUOUS_NUMBER, describeAmbiguity, removeThousandsCommas } from "#ui/controls/typed-number.ts";

/** Amounts can include a currency and percentages a percent sign. Counts are whole numbers. */
export type NumberKind = "amount" | "percentage" | "count";

const UNIT_SYMBOL_PATTERNS = { amount: /(?<=^-?)\p{Sc}\s*|\s*\p{Sc}$/gu, percentage: /\s*%$/, count: "" };

const PLAIN_NUMBER = /^-?(\d+\.?\d*|\.\d+)$/;
/** Some spreadsheet formats show zero as "$ -". */
const ZERO_PATTERN = /^(\p{Sc}\s*-|-\s*\p{Sc})$/u;

/** Removes the currency or percent sign. "$(3.22)" and "($3.22)" become negative. */
const removeUnitSymbol = (cell: string, kind: NumberKind) =>
  cell.replace(/^(\p{Sc}?)\s*\(([^()]+)\)$/u, "-$1$2").replace(UNIT_SYMBOL_PATTERNS[kind], "");

const toPlainNumber = (text: string) =>
  PLAIN_NUMBER.test(removeThousandsCommas(text)) ? removeThousandsCommas(text) : null;
/** Turns "1.250,50" into "1,250.50". */
const swapSeparators = (text: string) => text.replace(/[.,]/g, (sign) => (sign === "." ? "," : "."));

/** Turns "$1,250.50" and "1.250,50 €" into "1250.50". Returns anything else unchanged. */
export function normalizeNumber(cell: string, kind: NumberKind): string {
  if (kind === "amount" && ZERO_PATTERN.test(cell)) return "0";
  const digits = removeUnitSymbol(cell, kind);
  if (kind === "count" && AMBIGUOUS_NUMBER.test(digits)) return digits.replace(/[.,]/, "");
  return toPlainNumber(digits) ?? toPlainNumber(swapSeparators(digits)) ?? cell;
}

/**
 * Explains how a number could be misread. "1.250" is 1250 in Germany, but not in comma-separated files, which are
 * American. In workbooks, which have no separator, "0.1" can also mean 10%.
 */
export function explainUnclearNumber(
  cell: string,
  kind: NumberKind,
  separator: string | null,
): string | undefined {
  const digits = removeUnitSymbol(cell, kind);
  if (kind !== "count" && separator !== "," && AMBIGUOUS_NUMBER.test(digits)) return describeAmbiguity(cell);
  const share = Number(digits);
  const isWorkbook = separator === null;
  const hasPercentSign = digits !== cell;
  if (kind === "percentage" && isWorkbook && !hasPercentSign && share > 0 && share < 1)
    return `“${cell}” can mean ${Number((100 * share).toPrecision(15))}% or ${share}%. To make it clear, save the sheet as a CSV file.`;
}

/** Whether an amount, such as "€8.50" or "8.5CHF", is in another currency. */
export function isForeignCurrency(amount: string, currency: string): boolean {
  const [currencySymbol] = /\p{Sc}|\p{L}+$/u.exec(amount) ?? [];
  return currencySymbol !== undefined && !(currency + getCurrencySymbol(currency)).includes(currencySymbol);
}

const DATE_PATTERN = /^(\d\d?)([./])(\d\d?)\2(\d{4}|\d\d)(?!\d)/;

/**
 * Turns "1.10.2026" into "2026-10-01" and keeps a time after it. The country decides how 10/1/2026 is read. Returns
 * anything else unchanged.
 */
export function normalizeDate(cell: string, country: string): string {
  const [dateText, first = "", separator, second = "", year = ""] = DATE_PATTERN.exec(cell) ?? [];
  if (dateText === undefined) return cell;
  const [day, month] = separator === "/" && country === "US" ? [second, first] : [first, second];
  const text = [year.padStart(4, "20"), month.padStart(2, "0"), day.padStart(2, "0")].join("-");
  const date = new Date(`${text}T00:00:00Z`);
  const isValidDate = !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text);
  return isValidDate ? text + cell.slice(dateText.length) : cell;
}

/** Removes the time from a date, because spreadsheets add midnight. */
export const removeTime = (day: string) => day.replace(/[T ][\d:.]+( ?[AP]M|Z)?$/i, "");
