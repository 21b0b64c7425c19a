/** Purchases from a file. The same list comes again when it has grown or been corrected, and none may count twice. */
import type { Account } from "#service/account/account.ts";
import type { NewLot } from "#service/account/changes.ts";
import type { Lot } from "#service/account/sku.ts";

interface Purchase {
  lot: NewLot;
  /** False where the extra costs are the SKU's defaults. */
  namesExtras: boolean;
}

const unitCost = ({ landed, extra }: Omit<Lot, "id">) => landed - extra;

/** The lots to file, those that correct an earlier file's under its id. */
export function sortedOut(account: Account, purchases: readonly Purchase[]) {
  const unpaired = new Map<string, Lot[]>();
  /** Each lot stands for one purchase: two equal ones of a day are two. */
  function pairOf({ sku, day, units }: NewLot, fits: (lot: Lot) => boolean): Lot | undefined {
    const lots = unpaired.get(sku) ?? [...(account.sku(sku)?.lots ?? [])];
    unpaired.set(sku, lots);
    const place = lots.findIndex((it) => it.day === day && it.units === units && fits(it));
    return place < 0 ? undefined : lots.splice(place, 1)[0];
  }

  const lots: NewLot[] = [];
  const corrections: NewLot[] = [];
  const correct = (lot: NewLot, { id, supplier }: Lot) =>
    corrections.push({ ...lot, id, supplier: lot.supplier ?? supplier });

  const others = purchases.filter(({ lot, namesExtras }) => {
    const hasItsCost = (it: Lot) => unitCost(it) === unitCost(lot);
    const known = pairOf(lot, (it) => hasItsCost(it) && it.extra === lot.extra) ?? pairOf(lot, hasItsCost);
    if (known?.isImported && namesExtras && known.extra !== lot.extra) correct(lot, known);
    return !known;
  });
  const known = purchases.length - others.length - corrections.length;
  for (const { lot } of others) {
    const isOther = ({ supplier }: Lot) => supplier && lot.supplier && supplier !== lot.supplier;
    const wrong = pairOf(lot, (it) => Boolean(it.isImported) && !isOther(it));
    if (wrong) correct(lot, wrong);
    else lots.push(lot);
  }
  return { lots: [...lots, ...corrections], corrected: corrections.length, known };
}
