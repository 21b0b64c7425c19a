/*
 * Turns the result of an inventory import into messages for the user. A message is a text, and the
 * ones about corrected or similar purchases also carry entries, one for each row concerned. The
 * checks are independent of each other, so one import can yield several messages, or an empty
 * array. Nothing is fetched or stored here, and the caller supplies the formatting of money.
 */
import type { ImportMatch, InventoryImportResult } from "#core/api/records/inventory.ts";
import {
  describeUnreadColumns,
  formatCount,
  formatDate,
  formatInteger,
  formatNames,
} from "#shared/format.ts";

type MoneyFormatter = (amount: unknown) => string | null;
/** A SKU or line number, and a message about it. */
export type Entry = readonly [name: string, text: string];

export interface Note {
  text: string;
  entries?: Entry[];
}

/** Returns the messages to show below the number of imported rows. */
export function getImportNotes(
  {
    known = 0,
    corrected = [],
    similar = [],
    undated = 0,
    overtaken = [],
    unknown = [],
    ignored = [],
  }: InventoryImportResult,
  formatMoney: MoneyFormatter,
): Note[] {
  // The non-breaking spaces keep the units, the sign and the cost together when the line wraps.
  // With a dollar formatter, 12 units at 4.50 start as "12 × $4.50 on", followed by the date.
  const formatPurchase = ({ units, landed_unit_cost, acquired_on }: ImportMatch["listed"]) =>
    `${formatInteger(units)}\u00a0×\u00a0${formatMoney(landed_unit_cost)} on ${formatDate(acquired_on)}`;
  // The order of the pushes is the order of the messages. A field that is undefined in the result
  // has already become 0 or an empty list, so its check fails and adds nothing.
  const notes: Note[] = [];
  if (known > 0)
    notes.push({
      text: `${formatCount(known, "row")} skipped: already on record, or deleted here before. If you bought the same again, add it under the SKU's buy costs.`,
    });
  if (corrected.length > 0)
    notes.push({
      text: `${formatCount(corrected.length, "row")} corrected a cost. If you made both purchases, add the earlier one again:`,
      entries: corrected.map(({ seller_sku, listed, recorded }) => [
        seller_sku,
        `${formatPurchase(listed)}, previously ${formatMoney(recorded.landed_unit_cost)}`,
      ]),
    });
  // Both purchases are written out in full, since the user has to compare them. A correction above
  // gives only the earlier cost.
  if (similar.length > 0)
    notes.push({
      text: `${formatCount(similar.length, "new purchase")} similar to one on record. If they are the same purchase, delete one:`,
      entries: similar.map(({ seller_sku, listed, recorded }) => [
        seller_sku,
        `${formatPurchase(listed)}, and ${formatPurchase(recorded)}`,
      ]),
    });
  if (undated > 0)
    notes.push({
      text: `${formatCount(undated, "row")} without a purchase_date: the cost applies from today, not to earlier sales.`,
    });
  if (overtaken.length > 0)
    notes.push({
      text: `Settings that were changed after this file was exported weren't overwritten: ${formatNames(overtaken)}. To use the file's values anyway, import it without the exported_at column.`,
    });
  if (unknown.length > 0)
    notes.push({
      text: `You have no listings for these, so check their SKUs: ${formatNames(unknown)}. They count as stock. If they're sold out, hide them in Inventory.`,
    });
  if (ignored.length > 0) notes.push({ text: describeUnreadColumns(ignored) });
  return notes;
}
