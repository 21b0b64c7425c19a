import type { KeepaFinderField, KeepaUnit } from "#core/api/records/keepa.ts";
import { type Day, lastDays, type Reader } from "../days.ts";

/** A field's value, in its stored unit. Null if Keepa has no value, and then no filter matches. */
export type FieldValue = number | boolean | string | (string | number)[] | null;

/** A field of the Product Finder, and how to get its value for a product. */
export interface Field extends KeepaFinderField {
  of(today: Day, reader: Reader): FieldValue;
  /**
   * The relative cost of reading past days, or 0 if the field only needs today. A search applies the cheapest filters
   * first, and caches the values of the others.
   */
  effort: number;
}

const fieldOf =
  (kind: Field["kind"], unit: Field["unit"]) =>
  (name: string, label: string, of: Field["of"]): Field => ({ name, label, unit, kind, of, effort: 0 });

export const range = (name: string, label: string, unit: KeepaUnit, of: Field["of"]) =>
  fieldOf("range", unit)(name, label, of);
export const yesNo = fieldOf("flag", "flag");
export const text = fieldOf("text", "text");
export const texts = fieldOf("text_list", "text");
export const ids = fieldOf("int_list", "id");

export const noted = (field: Field, note: string): Field => ({ ...field, note });

/** Reads at most this many days of a longer period, because the offers of each day are slow to calculate. */
const MOST_READINGS = 30;
const MOST_CHEAP_READINGS = 90;

/** Returns the `of` and `effort` of a field that reads past days. */
export function lookingBack(
  count: number,
  read: (days: Day[]) => FieldValue,
  isCheap = false,
): Pick<Field, "of" | "effort"> {
  const step = Math.ceil(count / (isCheap ? MOST_CHEAP_READINGS : MOST_READINGS));
  return {
    of: ({ product }, reader) => read(lastDays(reader, product, count, step)),
    effort: (count / step) * (isCheap ? 1 : 10),
  };
}

export const pastRange = (
  name: string,
  label: string,
  unit: KeepaUnit,
  past: ReturnType<typeof lookingBack>,
): Field => ({ name, label, unit, kind: "range", ...past });
