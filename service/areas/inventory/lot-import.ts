/**
 * Compares a file of purchases with those on record. Each step looks at all rows that are left, and each purchase on record
 * matches only one row:
 *
 * 1. The same SKU, day, units and cost: the row is on record, or was deleted there, and is left out. If one of the two has
 *    no day, the rest is enough.
 * 2. The same SKU, day and units: the row corrects the cost.
 * 3. Every other row is a new purchase. If it resembles one on record, the page names both.
 *
 * Costs that were entered with shipments and offers match no row: `claims.ts` sees to them.
 */
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { isClaim, type Lot } from "#service/shop/sku.ts";

export interface PurchaseRow {
  lot: NewLot;
  /** False if the extra costs are the SKU's defaults: a purchase on record keeps its own then. */
  namesExtras: boolean;
}

interface Match {
  row: PurchaseRow;
  recorded: Lot;
}

/** In days. */
const MONTH = 30;

/** The purchase on record, at the cost that the row names. */
function corrected({ lot, namesExtras }: PurchaseRow, recorded: Lot) {
  const extra = namesExtras ? lot.extra : recorded.extra;
  return { ...recorded, sku: lot.sku, extra, landed: lot.landed - lot.extra + extra };
}

const isSame = (row: PurchaseRow, recorded: Lot) =>
  row.lot.units === recorded.units && corrected(row, recorded).landed === recorded.landed;

const isDeleted = ({ removedOn }: Lot) => removedOn !== undefined;

export function compareRows(account: Account, file: readonly PurchaseRow[]) {
  let rows = file;
  const purchases = new Map(
    [...new Set(file.map(({ lot }) => lot.sku))].map((name): [string, Lot[]] => {
      const { lots = [], removedLots = [] } = account.sku(name) ?? {};
      return [name, [...lots.filter((lot) => !isClaim(lot)), ...removedLots]];
    }),
  );

  /** Takes out the rows that match a purchase on record, and that purchase. */
  function take(isMatch: (row: PurchaseRow, recorded: Lot) => boolean): Match[] {
    const matches: Match[] = [];
    rows = rows.filter((row) => {
      const open = purchases.get(row.lot.sku)!;
      const place = open.findIndex((recorded) => isMatch(row, recorded));
      if (place >= 0) matches.push({ row, recorded: open.splice(place, 1)[0]! });
      return place < 0;
    });
    return matches;
  }

  const known = [
    ...take((row, it) => isSame(row, it) && row.lot.day === it.day),
    ...take((row, it) => isSame(row, it) && Boolean(row.lot.isDayGuessed || it.isDayGuessed)),
  ];
  const corrections = take(
    ({ lot }, it) => !isDeleted(it) && lot.day === it.day && lot.units === it.units,
  ).map(({ row, recorded }) => ({ listed: corrected(row, recorded), recorded }));
  const added = rows.map(({ lot }) => lot);
  const similar = take(({ lot }, it) => {
    const isNear = lot.units === it.units && Math.abs(lot.day - it.day) < MONTH;
    return !isDeleted(it) && (lot.day === it.day || isNear);
  }).map(({ row, recorded }) => ({ listed: row.lot, recorded }));
  return { known, corrections, added, similar };
}
