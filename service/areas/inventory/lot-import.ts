/** Purchases from a file. The same list comes again when it has grown or been corrected, and none may count twice. */
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import type { Lot } from "#service/shop/sku.ts";

interface Purchase {
  lot: NewLot;
  /** False where the extra costs are the SKU's defaults. */
  namesExtras: boolean;
}

const hasItsCost = (lot: NewLot, held: Lot) => lot.landed - lot.extra === held.landed - held.extra;
const hasItsSupplier = (lot: NewLot, held: Lot) =>
  !lot.supplier || !held.supplier || lot.supplier === held.supplier;

/** What makes a lot of the same SKU, day and units the purchase that a file names, the surest first. */
const LIKENESSES: ((lot: NewLot, held: Lot) => boolean)[] = [
  (lot, held) => hasItsCost(lot, held) && lot.extra === held.extra && lot.supplier === held.supplier,
  (lot, held) => hasItsCost(lot, held) && hasItsSupplier(lot, held),
  // Its cost has been corrected.
  (lot, held) => held.isImported === true && hasItsSupplier(lot, held),
  hasItsCost,
];

/** The lots to file, those that correct an earlier file's under its id. */
export function sortedOut(account: Account, purchases: readonly Purchase[]) {
  const unpaired = new Map<string, Lot[]>();
  for (const { lot } of purchases) unpaired.set(lot.sku, [...(account.sku(lot.sku)?.lots ?? [])]);

  const corrections: NewLot[] = [];
  let fresh = purchases;
  for (const isAlike of LIKENESSES)
    fresh = fresh.filter(({ lot, namesExtras }) => {
      // Each lot stands for one purchase: two equal ones of a day are two.
      const lots = unpaired.get(lot.sku)!;
      const place = lots.findIndex((it) => it.day === lot.day && it.units === lot.units && isAlike(lot, it));
      const [held] = place < 0 ? [] : lots.splice(place, 1);
      if (held?.isImported && (!hasItsCost(lot, held) || (namesExtras && lot.extra !== held.extra)))
        corrections.push({ ...lot, id: held.id, supplier: lot.supplier ?? held.supplier });
      return !held;
    });
  return {
    lots: [...fresh.map(({ lot }) => lot), ...corrections],
    corrected: corrections.length,
    known: purchases.length - fresh.length - corrections.length,
  };
}
