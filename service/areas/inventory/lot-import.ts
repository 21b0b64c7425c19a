/** Purchases from a file. The same list comes again when it has grown or been corrected, and none may count twice. */
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { FIRST_DAY } from "#service/shop/days.ts";
import type { Lot } from "#service/shop/sku.ts";

interface Purchase {
  lot: NewLot;
  /** False where the extra costs are the SKU's defaults. */
  namesExtras: boolean;
}

type Likeness = (lot: NewLot, held: Lot) => boolean;

const isOfItsDay: Likeness = (lot, held) => lot.day === held.day;
const hasItsUnits: Likeness = (lot, held) => lot.units === held.units;
const hasItsCost: Likeness = (lot, held) => lot.landed - lot.extra === held.landed - held.extra;
const hasItsSupplier: Likeness = (lot, held) =>
  !lot.supplier || !held.supplier || lot.supplier === held.supplier;
const isFromFile: Likeness = (_, held) => held.isImported === true;
const isFromNoFile: Likeness = (_, held) => !held.isImported;

/** Of two days that nobody told, each is only the one on which the list came. */
const mayBeOfItsDay: Likeness = (lot, held) =>
  isOfItsDay(lot, held) || Boolean(lot.isDayGuessed && held.isDayGuessed);

const IS_THE_SAME = [mayBeOfItsDay, hasItsUnits, hasItsCost];
/** Its day was only guessed, when it was listed or sent: it can't have been bought later. */
const tellsItsDay: Likeness = (lot, held) =>
  !lot.isDayGuessed && held.isDayGuessed === true && lot.day <= held.day;

const FACTS = ["day", "units", "landed", "extra", "supplier", "isDayGuessed"] as const;

/** The lots to file, those that correct one on record under its id, and what is left out. */
export function sortedOut(account: Account, purchases: readonly Purchase[]) {
  const lotsOf = (which: "lots" | "removedLots") =>
    new Map(purchases.map(({ lot: { sku } }) => [sku, [...(account.sku(sku)?.[which] ?? [])]]));
  const onRecord = lotsOf("lots");

  let fresh = purchases;
  /** Each lot stands for one purchase: two equal ones of a day are two. */
  function pair(likenesses: readonly Likeness[], lots = onRecord) {
    const pairs: (Purchase & { held: Lot })[] = [];
    fresh = fresh.filter((purchase) => {
      const own = lots.get(purchase.lot.sku)!;
      const place = own.findIndex((held) => likenesses.every((isAlike) => isAlike(purchase.lot, held)));
      if (place >= 0) pairs.push({ ...purchase, held: own.splice(place, 1)[0]! });
      return place < 0;
    });
    return pairs;
  }

  const unchanged = [
    ...pair([...IS_THE_SAME, (lot, held) => lot.extra === held.extra && lot.supplier === held.supplier]),
    ...pair([...IS_THE_SAME, hasItsSupplier]),
  ];
  const removed = pair(IS_THE_SAME, lotsOf("removedLots"));
  const isSameList = [...unchanged, ...removed].some(({ held }) => held.isImported);
  // A receipt of the same day may have as many units of some SKU, but hardly of each.
  const isCorrected =
    isSameList ||
    purchases.every(({ lot }) =>
      account
        .sku(lot.sku)
        ?.lots.some((held) => held.isImported && isOfItsDay(lot, held) && hasItsUnits(lot, held)),
    );
  const days = purchases.map(({ lot }) => lot.day).sort((a, b) => a - b);
  /** What the same list no longer names, though it covers that day, has another day by now. */
  const isWithinList: Likeness = (_, held) => held.day >= days[0]! && held.day <= days.at(-1)!;
  const known = [
    ...unchanged,
    ...(isCorrected ? pair([isFromFile, isOfItsDay, hasItsUnits, hasItsSupplier]) : []),
    ...pair(isCorrected ? IS_THE_SAME : [isFromNoFile, ...IS_THE_SAME]),
    ...(isSameList ? pair([isFromFile, isOfItsDay, hasItsSupplier]) : []),
    ...(isSameList ? pair([isFromFile, isWithinList, hasItsUnits, hasItsCost, hasItsSupplier]) : []),
    ...pair([tellsItsDay, hasItsUnits, hasItsCost]),
  ];
  // The same invoice may name other prices than were expected, and units that never came.
  const invoices = new Set(known.flatMap(({ lot, held }) => (tellsItsDay(lot, held) ? lot.day : [])));
  const pairs = [...known, ...pair([tellsItsDay, ({ day }) => invoices.has(day)])];

  const corrections = pairs.flatMap(({ lot, namesExtras, held }) => {
    if (!held.isImported && !held.isDayGuessed) return [];
    const extra = namesExtras ? lot.extra : held.extra;
    const corrected: NewLot = {
      ...lot,
      id: held.id,
      day: lot.isDayGuessed ? held.day : lot.day,
      landed: lot.landed - lot.extra + extra,
      extra,
      supplier: lot.supplier ?? held.supplier,
      isDayGuessed: lot.isDayGuessed && held.isDayGuessed,
    };
    return FACTS.some((fact) => corrected[fact] !== held[fact]) ? [{ corrected, held }] : [];
  });
  return {
    lots: [...fresh.map(({ lot }) => lot), ...corrections.map(({ corrected }) => corrected)],
    replaced: corrections.map(({ corrected: { sku }, held }) => ({ sku, lot: held })),
    corrected: corrections.length,
    known: pairs.length - corrections.length,
    removed: removed.map(({ lot }) => lot.sku),
    undated: fresh.filter(({ lot }) => lot.isDayGuessed).length,
    early: fresh.filter(({ lot }) => lot.day < FIRST_DAY).length,
  };
}
