/** Amounts and days as spreadsheets write them into text files. */
import { EITHER, ungrouped } from "#ui/controls/typed-number.ts";
import { currencySign } from "#ui/format.ts";

/** An amount may name its currency, a percentage its sign; a count is whole. */
export type NumberKind = "amount" | "percentage" | "count";

const SIGNS = { amount: /(?<=^-?)\p{Sc}\s*|\s*\p{Sc}$/gu, percentage: /\s*%$/, count: "" };

const PLAIN = /^-?(\d+\.?\d*|\.\d+)$/;
/** "$ -", as spreadsheets write a 0 among amounts. */
const NOTHING = /^(\p{Sc}\s*-|-\s*\p{Sc})$/u;

/** "$(3.22)" and "($3.22)" as "-$3.22". */
const signed = (cell: string) => cell.replace(/^(\p{Sc}?)\s*\(([^()]+)\)$/u, "-$1$2");
const pointed = (text: string) => (PLAIN.test(ungrouped(text)) ? ungrouped(text) : null);
/** "1.250,50" as "1,250.50". */
const swapped = (text: string) => text.replace(/[.,]/g, (sign) => (sign === "." ? "," : "."));

/**
 * How the numbers of one file are read: "$1,250.00" and "1.250,00 €" are both "1250.00", and what is no number stays as
 * it is written. Null is one that can be read in two ways, unless another such as "8.50" or "8,50" tells the file's
 * decimal sign; without any, a point is a point in a file with commas.
 */
export function numberReader(numbers: readonly string[], separator: string | null) {
  const telling = numbers
    .map((cell) => signed(cell).replace(SIGNS.amount, "").replace(SIGNS.percentage, ""))
    .filter((text) => /[.,]/.test(text) && !EITHER.test(text));
  const hasPoints = telling.some(pointed);
  const hasCommas = telling.some((text) => !pointed(text) && pointed(swapped(text)));
  const isOpen = hasPoints === hasCommas && (hasPoints || separator !== ",");
  const [usual, other] = hasCommas && !hasPoints ? [swapped, String] : [String, swapped];
  return (cell: string, kind: NumberKind): string | null => {
    if (kind === "amount" && NOTHING.test(cell)) return "0";
    const text = signed(cell).replace(SIGNS[kind], "");
    if (isOpen && EITHER.test(text) && !(kind === "count" && text.includes(","))) return null;
    return pointed(usual(text)) ?? pointed(other(text)) ?? cell;
  };
}

/** Whether an amount, such as "€8.50" or "8.5CHF", is in another currency. */
export function isForeign(amount: string, currency: string): boolean {
  const [sign] = /\p{Sc}|\p{L}+$/u.exec(amount) ?? [];
  return sign !== undefined && !(currency + currencySign(currency)).includes(sign);
}

export type DayOrder = "day first" | "month first";

/** In English and German. */
const MONTHS = "jan feb mar|mär|mrz apr may|mai jun jul aug sep oct|okt nov dec|dez"
  .split(" ")
  .map((names) => new RegExp(`^(${names})`, "i"));
const monthOf = (word: string) => MONTHS.findIndex((names) => names.test(word)) + 1;
const DAY = /^(\d{1,4}|\p{L}{3,9})\.?([-/. ]) ?(\d{1,2}|\p{L}{3,9})[-/., ]+(\d{4}|\d\d?)(?!\d)(.*)$/isu;

function dayText(year: string, month: number | string, day: string): string | null {
  const [full, ...rest] = [year.length === 2 ? `20${year}` : year, String(month), day];
  const text = [full, ...rest.map((it) => it.padStart(2, "0"))].join("-");
  const date = new Date(`${text}T00:00:00Z`);
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text) ? text : null;
}

/** The day at a text's beginning as "YYYY-MM-DD", followed by the time behind it; null where there is none. */
export function writtenDay(cell: string, order: DayOrder): string | null {
  const [, first = "", mark, second = "", third = "", time = ""] = DAY.exec(cell) ?? [];
  let day: string | null;
  if (monthOf(second)) day = dayText(third, monthOf(second), first);
  else if (monthOf(first)) day = dayText(third, monthOf(first), second);
  else if (first.length === 4) day = dayText(first, second, third);
  else if (mark === "-" && third.length < 4) day = null;
  else if (mark === "." || order === "day first") day = dayText(third, second, first);
  else day = dayText(third, first, second);
  return day && day + time;
}

/** Whichever number is its month. */
const daysIn = (cell: string) =>
  (["month first", "day first"] as const).flatMap((order) => writtenDay(cell, order) ?? []);

/** A spreadsheet adds midnight to a day. */
export const withoutTime = (day: string) => day.replace(/[T ][\d:.]+( ?[AP]M|Z)?$/i, "");

/** What to do about days that can be read in two ways. A spreadsheet writes 2026-10-01 as 10/1/2026 each time it saves. */
export function twoDays(cell = ""): string | undefined {
  const [one, two] = daysIn(withoutTime(cell));
  if (!one || !two || one === two) return undefined;
  return `“${cell}” can mean ${one} or ${two}. Write all days as YYYY-MM-DD. If your spreadsheet turns them back, save the list as an Excel workbook (.xlsx) and drop that here.`;
}

/** Whether one of a file's cells is a day before this one, whichever number is its month. */
export function holdsPastDay(cells: readonly string[], today: string): boolean {
  const read = dayReader(cells);
  return cells.some((cell) => {
    const days = daysIn(read(cell));
    return days.length > 0 && days.every((day) => day < today && /^[\d-]{10}$/.test(withoutTime(day)));
  });
}

/** Which number comes first in the cells that fit the pattern, as far as one above 12 tells. */
function orderIn(cells: readonly string[], pattern: RegExp): DayOrder | undefined {
  const numbers = cells.map((cell) => pattern.exec(cell)?.map(Number) ?? []);
  const isDayFirst = numbers.some(([, first = 0]) => first > 12);
  const isMonthFirst = numbers.some(([, , second = 0]) => second > 12);
  if (isDayFirst !== isMonthFirst) return isDayFirst ? "day first" : "month first";
}

const WITH_POINTS = /^(\d\d?)\.(\d\d?)\./;

/**
 * How the days of one file are read: the others tell whether 12/01 is in January. What stays open, or is no day, stays
 * as it is written. A point stands behind the day, but a German spreadsheet shows an American 12/25/2026 as 12.25.2026.
 */
export function dayReader(cells: readonly string[]) {
  const order = orderIn(cells, /^(\d\d?)[-/](\d\d?)[-/]/);
  const isAmerican = orderIn(cells, WITH_POINTS) === "month first";
  return (written: string): string => {
    if (/^\d{4}-\d\d-\d\d/.test(written)) return written;
    const cell = isAmerican ? written.replace(WITH_POINTS, "$2.$1.") : written;
    if (order) return writtenDay(cell, order) ?? written;
    const [one, two] = [writtenDay(cell, "day first"), writtenDay(cell, "month first")];
    return (one && two && one !== two ? null : (one ?? two)) ?? written;
  };
}
