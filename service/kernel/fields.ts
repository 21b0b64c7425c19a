import { z } from "zod";

/** Yes or no, in a body or as a query's text; no unless sent. */
export const flag = z.union([z.boolean(), z.stringbool()]).default(false);

/** A query value that may come once, several times or not at all. */
export const listOf = <Item extends z.ZodType>(item: Item) =>
  z.preprocess((value) => [value ?? []].flat(), z.array(item));

export const asin = z
  .string()
  .trim()
  .toUpperCase()
  .regex(/^[A-Z0-9]{10}$/, "An ASIN has 10 letters and digits.");

/** Of a cell in a file. A book's ASIN is its ISBN-10, whose first zero a spreadsheet drops. */
export const wholeAsin = (cell: string) => (/^\d{8}[\dX]$/i.test(cell) ? `0${cell}` : cell);

/** A number, sent as one or as a text, kept as a decimal text. */
export const decimal = z
  .union([z.string().trim(), z.number()], "Enter a number")
  .transform(String)
  .refine((text) => /^-?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) && Number.isFinite(Number(text)), {
    error: "Enter a number",
    abort: true,
  });

/** A `decimal` that isn't negative. */
export const amount = decimal.refine((text) => !(Number(text) < 0), "Enter a number ≥ 0");

/** A day that somebody typed. A year of two digits arrives as 0028, which no sale, label or reminder can use. */
export const typedDate = z.iso
  .date({ error: "Enter a date as YYYY-MM-DD", abort: true })
  .refine((date) => date >= "2000" && date < "2100", "Check the year");

/** A date and time, as milliseconds since the epoch. */
export const moment = z.iso.datetime({ offset: true }).transform(Date.parse);

export const line = (most: number) => z.string().trim().min(1).max(most);
