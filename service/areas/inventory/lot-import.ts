/**
 * Compares a file of purchases with those on record. Each step only looks at the remaining rows, and each purchase on
 * record can match one row:
 *
 * 1. Same SKU, day, units and cost: the purchase is already on record or was deleted, so the row is skipped. If one of
 *    the two has no day, the rest is enough.
 * 2. Same SKU, day and units: the row corrects the cost.
 * 3. All other rows are new purchases. The page warns if the SKU has another purchase on that day, or one with the same
 *    number of units less than a month earlier or later.
 *
 * Costs entered with shipments and offers don't match any row. `claims.ts` handles them.
 */
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { isClaim, type Lot } from "#service/shop/sku.ts";

export interface PurchaseRow {
  lot: NewLot;
  /** Whether the file specifies the extra costs. If it doesn't, a purchase on record keeps its own. */
  namesExtras: boolean;
}

interface Match {
  row: PurchaseRow;
  recorded: Lot;
}

/** In days. */
const MONTH = 30;

/** Returns the purchase on record, with the cost from the row. */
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

  /** Removes and returns the rows that match a purchase on record. Each purchase can only match once. */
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
