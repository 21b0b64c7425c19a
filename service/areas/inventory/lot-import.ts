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
  hasExtraCosts: boolean;
}

interface Match {
  row: PurchaseRow;
  recorded: Lot;
}

/** In days. */
const MONTH_DAYS = 30;

/** Returns the purchase on record, with the cost from the row. */
function correctCost({ lot, hasExtraCosts }: PurchaseRow, recordedLot: Lot) {
  const unitCost = lot.landed - lot.extra;
  const extra = hasExtraCosts ? lot.extra : recordedLot.extra;
  return { ...recordedLot, sku: lot.sku, extra, landed: unitCost + extra };
}

const isSamePurchase = (row: PurchaseRow, recordedLot: Lot) =>
  row.lot.units === recordedLot.units && correctCost(row, recordedLot).landed === recordedLot.landed;

const isDeleted = ({ removedOn }: Lot) => removedOn !== undefined;

/**
 * Separates the rows that match a purchase on record from the others. Each purchase can only match once, so this
 * removes it from `purchases`.
 */
function takeMatches(
  rows: readonly PurchaseRow[],
  purchases: ReadonlyMap<string, Lot[]>,
  isMatch: (row: PurchaseRow, recorded: Lot) => boolean,
) {
  const matches: Match[] = [];
  const otherRows: PurchaseRow[] = [];
  for (const row of rows) {
    const unmatchedLots = purchases.get(row.lot.sku)!;
    const recorded = unmatchedLots.find((lot) => isMatch(row, lot));
    if (recorded) {
      unmatchedLots.splice(unmatchedLots.indexOf(recorded), 1);
      matches.push({ row, recorded });
    } else otherRows.push(row);
  }
  return { matches, otherRows };
}

export function comparePurchases(account: Account, fileRows: readonly PurchaseRow[]) {
  const purchases = new Map<string, Lot[]>();
  for (const name of new Set(fileRows.map(({ lot }) => lot.sku))) {
    const { lots = [], removedLots = [] } = account.findSku(name) ?? {};
    purchases.set(name, [...lots.filter((lot) => !isClaim(lot)), ...removedLots]);
  }

  const sameDay = takeMatches(
    fileRows,
    purchases,
    (row, recordedLot) => isSamePurchase(row, recordedLot) && row.lot.day === recordedLot.day,
  );
  const withoutDay = takeMatches(
    sameDay.otherRows,
    purchases,
    (row, recordedLot) =>
      isSamePurchase(row, recordedLot) && Boolean(row.lot.isDayGuessed || recordedLot.isDayGuessed),
  );
  const corrected = takeMatches(
    withoutDay.otherRows,
    purchases,
    ({ lot }, recordedLot) =>
      !isDeleted(recordedLot) && lot.day === recordedLot.day && lot.units === recordedLot.units,
  );
  const similar = takeMatches(corrected.otherRows, purchases, ({ lot }, recordedLot) => {
    const isSameDay = lot.day === recordedLot.day;
    const isWithinMonth = Math.abs(lot.day - recordedLot.day) < MONTH_DAYS;
    const isSimilar = isSameDay || (isWithinMonth && lot.units === recordedLot.units);
    return isSimilar && !isDeleted(recordedLot);
  });
  return {
    duplicates: [...sameDay.matches, ...withoutDay.matches],
    corrections: corrected.matches.map(({ row, recorded }) => ({
      listed: correctCost(row, recorded),
      recorded,
    })),
    added: corrected.otherRows.map(({ lot }) => lot),
    similar: similar.matches.map(({ row, recorded }) => ({ listed: row.lot, recorded })),
  };
}
