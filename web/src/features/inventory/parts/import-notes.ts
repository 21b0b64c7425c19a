import type { ImportDoubt, InventoryImportResult } from "#core/api/records/inventory.ts";
import { countOf, firstNames, formatDate, formatInteger, unreadColumnsText } from "#ui/format.ts";

type Money = (amount: unknown) => string | null;
/** A SKU, or a line, and what is said of it. */
export type Entry = readonly [name: string, text: string];

export interface Note {
  text: string;
  entries?: Entry[];
}

/** Of two purchases, the day and the supplier are told where they differ. */
function doubtText({ recorded, listed }: ImportDoubt, money: Money, between: string): string {
  const textOf = (it: typeof recorded, other = listed) => {
    const day = it.acquired_on !== other?.acquired_on && it.acquired_on;
    const supplier = other && it.supplier !== other.supplier && it.supplier;
    return [
      `${formatInteger(it.units)}\u00a0×\u00a0${money(it.landed_unit_cost)}`,
      day && `of ${formatDate(day)}`,
      supplier && `from ${supplier}`,
    ]
      .filter(Boolean)
      .join(" ");
  };
  return listed ? `${textOf(listed, recorded)} ${between} ${textOf(recorded)}` : textOf(recorded);
}

/** What the number of rows doesn't say. */
export function importNotes(
  {
    corrected = [],
    known = 0,
    repeated = 0,
    doubted = [],
    replaced = [],
    undated = 0,
    early = 0,
    future = 0,
    short = [],
    omitted = [],
    beside = [],
    overtaken = [],
    unknown = [],
    ignored = [],
  }: InventoryImportResult,
  money: Money,
): Note[] {
  /** A SKU may have several purchases. */
  const named = (skus: readonly string[]) => firstNames([...new Set(skus)]);
  const told = (doubts: ImportDoubt[], text: string, between = "") =>
    doubts.length > 0 && {
      text: `${text}:`,
      entries: doubts.map((it): Entry => [it.seller_sku, doubtText(it, money, between)]),
    };
  const notes = [
    told(
      corrected,
      `${countOf(corrected.length, "row")} corrected a purchase on record. If both were bought, add the earlier one again`,
      "in place of",
    ),
    known > 0 && `${countOf(known, "row")} left out: already on record.`,
    repeated > 0 &&
      "If you bought the same again, add a purchase_date to this list and the earlier one, and import both once more.",
    told(
      doubted,
      `${countOf(doubted.length, "row")} left out, as an equal purchase is from another list, or was deleted here. Add by hand what you bought besides`,
    ),
    told(
      replaced,
      "Without a purchase_date, these count in place of what your shipments or offers told. If they are other purchases, add it, and import the list once more",
    ),
    undated > 0 &&
      `${countOf(undated, "row")} dated today, or like a purchase that a shipment told, for lack of a purchase_date: the cost counts from then on, once older purchases have sold out, and cash flow takes it as spent that day.`,
    early > 0 &&
      `${countOf(early, "row")} from before the first sales that are known here. Delete the purchases that had sold out by then, or later sales take their cost.`,
    future > 0 && `${countOf(future, "row")} dated after today, which count only from then. Check the year.`,
    short.length > 0 &&
      `More was sold than these purchases cover: ${named(short)}. List all units that you bought, not only those that one period sold.`,
    told(
      omitted,
      `${countOf(omitted.length, "purchase")} on record, but not in this list. Delete what was called off, or it counts as bought`,
    ),
    told(
      beside,
      `${countOf(beside.length, "row")} filed beside a similar purchase. Where both are one, delete the old one, or both count`,
      "beside",
    ),
    overtaken.length > 0 &&
      `Settings that were changed after this file was exported stay as they are: ${named(overtaken)}. To take the file's values all the same, import it without its column exported_at.`,
    unknown.length > 0 &&
      `You have no listing of these, so check their SKUs: ${named(unknown)}. What you bought of them counts as stock: hide in Inventory what is sold out.`,
    ignored.length > 0 && unreadColumnsText(ignored),
  ];
  return notes.flatMap((note) => (typeof note === "string" ? { text: note } : note || []));
}
