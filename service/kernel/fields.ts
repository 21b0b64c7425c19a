import { z } from "zod";

/** A boolean in a body or query. False if missing. */
export const flag = z.union([z.boolean(), z.stringbool()]).default(false);

/** A query parameter that can appear once, several times or not at all. */
export const repeatable = <Item extends z.ZodType>(item: Item) =>
  z.preprocess((value) => [value ?? []].flat(), z.array(item));

export const asin = z
  .string()
  .trim()
  .toUpperCase()
  .regex(/^[A-Z0-9]{10}$/, "An ASIN has 10 letters and digits.");

/** Restores an ASIN from a spreadsheet. A book's ASIN is its ISBN-10, and spreadsheets drop the leading zero. */
export const restoreAsin = (cell: string) => (/^\d{8}[\dX]$/i.test(cell) ? `0${cell}` : cell);

/** A number, sent as a number or a string, and returned as a string. */
export const decimal = z
  .union([z.string().trim(), z.number()], "Enter a number")
  .transform(String)
  .refine((text) => /^-?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) && Number.isFinite(Number(text)), {
    error: "Enter a number",
    abort: true,
  });

/** A `decimal` that isn't negative. */
export const amount = decimal.refine((text) => !(Number(text) < 0), "Enter a number ≥ 0");

/** A date that someone typed. Two-digit years arrive as 0028, so the year is checked too. */
export const typedDate = z.iso
  .date({ error: "Enter a date as YYYY-MM-DD", abort: true })
  .refine((date) => date >= "2000" && date < "2100", "Check the year");

/** A date and time, as milliseconds since the epoch. */
export const timestamp = z.iso.datetime({ offset: true }).transform(Date.parse);

export const requiredText = (maxLength: number) => z.string().trim().min(1).max(maxLength);
