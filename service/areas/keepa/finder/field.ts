import type { KeepaFinderField, KeepaUnit } from "#core/api/records/keepa.ts";
import { type Day, getLastDays, type MarketContext } from "../days.ts";

/** A field's value, in its stored unit. Null if Keepa has no value, and then no filter matches. */
export type FieldValue = number | boolean | string | (string | number)[] | null;

/** A field of the Product Finder, and how to get its value for a product. */
export interface Field extends KeepaFinderField {
  getValue(today: Day, context: MarketContext): FieldValue;
  /**
   * The relative cost of reading past days, or 0 if the field only needs today. A search applies the cheapest filters
   * first, and caches the values of the others.
   */
  effort: number;
}

const createFieldBuilder =
  (kind: Field["kind"], unit: Field["unit"]) =>
  (name: string, label: string, getValue: Field["getValue"]): Field => ({
    name,
    label,
    unit,
    kind,
    getValue,
    effort: 0,
  });

export const createRangeField = (name: string, label: string, unit: KeepaUnit, getValue: Field["getValue"]) =>
  createFieldBuilder("range", unit)(name, label, getValue);
export const createFlagField = createFieldBuilder("flag", "flag");
export const createTextField = createFieldBuilder("text", "text");
export const createTextListField = createFieldBuilder("text_list", "text");
export const createIdListField = createFieldBuilder("int_list", "id");

export const addNote = (field: Field, note: string): Field => ({ ...field, note });

/** Reads at most this many days of a longer period, because the offers of each day are slow to calculate. */
const MAX_READINGS = 30;
const MAX_CHEAP_READINGS = 90;

/** Returns the `getValue` and `effort` of a field that reads past days. */
export function createPastDaysReader(
  count: number,
  calculate: (days: Day[]) => FieldValue,
  { isCheap = false } = {},
): Pick<Field, "getValue" | "effort"> {
  const step = Math.ceil(count / (isCheap ? MAX_CHEAP_READINGS : MAX_READINGS));
  return {
    getValue: ({ product }, context) => calculate(getLastDays(context, product, count, step)),
    effort: (count / step) * (isCheap ? 1 : 10),
  };
}

export const createPastRangeField = (
  name: string,
  label: string,
  unit: KeepaUnit,
  reader: ReturnType<typeof createPastDaysReader>,
): Field => ({ name, label, unit, kind: "range", ...reader });
