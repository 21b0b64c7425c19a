import type { ImportMatch, InventoryImportResult } from "#core/api/records/inventory.ts";
import { countOf, firstNames, formatDate, formatInteger, unreadColumnsText } from "#shared/format.ts";

type Money = (amount: unknown) => string | null;
/** A SKU, or a line, and what is said of it. */
export type Entry = readonly [name: string, text: string];

export interface Note {
  text: string;
  entries?: Entry[];
}

/** What the number of rows doesn't say. */
export function importNotes(
  {
    known = 0,
    corrected = [],
    similar = [],
    undated = 0,
    overtaken = [],
    unknown = [],
    ignored = [],
  }: InventoryImportResult,
  money: Money,
): Note[] {
  const purchase = ({ units, landed_unit_cost, acquired_on }: ImportMatch["listed"]) =>
    `${formatInteger(units)}\u00a0×\u00a0${money(landed_unit_cost)} of ${formatDate(acquired_on)}`;
  const notes = [
    known > 0 &&
      `${countOf(known, "row")} left out: on record already, or deleted here before. If you bought the same again, add it under the SKU's buy costs.`,
    corrected.length > 0 && {
      text: `${countOf(corrected.length, "row")} corrected a cost. If both were bought, add the earlier one again:`,
      entries: corrected.map(
        ({ seller_sku, listed, recorded }): Entry => [
          seller_sku,
          `${purchase(listed)}, before at ${money(recorded.landed_unit_cost)}`,
        ],
      ),
    },
    similar.length > 0 && {
      text: `${countOf(similar.length, "new purchase")} similar to one on record. If both are the same, delete one:`,
      entries: similar.map(
        ({ seller_sku, listed, recorded }): Entry => [
          seller_sku,
          `${purchase(listed)}, and ${purchase(recorded)}`,
        ],
      ),
    },
    undated > 0 &&
      `${countOf(undated, "row")} without a purchase_date: the cost counts from today, not for earlier sales.`,
    overtaken.length > 0 &&
      `Settings that were changed after this file was exported stay as they are: ${firstNames(overtaken)}. To take the file's values all the same, import it without its column exported_at.`,
    unknown.length > 0 &&
      `You have no listing of these, so check their SKUs: ${firstNames(unknown)}. What you bought of them counts as stock: hide in Inventory what is sold out.`,
    ignored.length > 0 && unreadColumnsText(ignored),
  ];
  return notes.flatMap((note) => (typeof note === "string" ? { text: note } : note || []));
}
