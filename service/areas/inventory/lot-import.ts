/** Purchases from a file. The same list comes again when it has grown or been corrected, and none may count twice. */
import { randomUUID } from "node:crypto";
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { FIRST_DAY } from "#service/shop/days.ts";
import { isEstimate, type Lot, listOf } from "#service/shop/sku.ts";

interface Purchase {
  lot: NewLot;
  /** False where the extra costs are the SKU's defaults. */
  namesExtras: boolean;
}

type Held = Lot & { sku: string };
type Likeness = (lot: NewLot, held: Held) => boolean;

const FACTS = {
  sku: ({ sku }: NewLot) => sku,
  /** Of two days that nobody told, each is only the one on which the list came. */
  day: ({ day, isDayGuessed }: NewLot) => !isDayGuessed && day,
  units: ({ units }: NewLot) => units,
  cost: ({ landed, extra }: NewLot) => landed - extra,
};
type Facts = readonly (keyof typeof FACTS)[];

const keyOf = (facts: Facts, lot: NewLot) => facts.map((fact) => FACTS[fact](lot)).join("\n");

const ALL: Facts = ["sku", "day", "units", "cost"];
const mayShareSupplier: Likeness = (lot, held) =>
  !lot.supplier || !held.supplier || lot.supplier === held.supplier;

/** Counted in packs the one time and in pieces the other, each cost is rounded to the cent. */
const isPaidAlike: Likeness = (lot, held) =>
  Math.abs(lot.units * FACTS.cost(lot) - held.units * FACTS.cost(held)) <= (lot.units + held.units) / 2;

const STORED = ["sku", "day", "units", "landed", "extra", "supplier", "isDayGuessed"] as const;

/** The lots to file, those that correct one on record under its id, and what is left out. */
export function sortedOut(account: Account, purchases: readonly Purchase[]) {
  const lotsOf = (which: "lots" | "removedLots") =>
    new Set(account.skus.flatMap((it) => it[which].map((lot): Held => ({ ...lot, sku: it.sku }))));
  const onRecord = lotsOf("lots");

  let fresh = purchases.toSorted((a, b) => b.lot.day - a.lot.day);
  const lastDay = fresh[0]?.lot.day ?? 0;
  const firstDay = fresh.at(-1)?.lot.day ?? 0;
  const isUndated = fresh[0]?.lot.isDayGuessed;

  /** Each lot stands for one purchase: two equal ones of a day are two. */
  function pair(facts: Facts, isAlike: Likeness, lots = onRecord) {
    const byFacts = Map.groupBy(lots, (held) => keyOf(facts, held));
    const pairs: (Purchase & { held: Held })[] = [];
    fresh = fresh.filter((purchase) => {
      const held = byFacts
        .get(keyOf(facts, purchase.lot))
        ?.find((it) => lots.has(it) && isAlike(purchase.lot, it));
      if (held) pairs.push({ ...purchase, held });
      return !held || !lots.delete(held);
    });
    return pairs;
  }

  const unchanged = [
    ...pair(ALL, (lot, held) => lot.extra === held.extra && lot.supplier === held.supplier),
    ...pair(ALL, mayShareSupplier),
  ];
  const removed = pair(
    ALL,
    (lot, held) => !isEstimate(held) && mayShareSupplier(lot, held),
    lotsOf("removedLots"),
  );

  const isCovered = (held: Held) =>
    isUndated ? held.isDayGuessed === true : held.day >= firstDay && held.day <= lastDay;
  const said = new Set([...unchanged, ...removed].map(({ held }) => held));
  // A receipt of the same day may have as many units of some SKU, or cost as much, but hardly of each.
  const ofDay = Map.groupBy(onRecord, (held) => keyOf(["sku", "day"], held));
  const alike = fresh.map(({ lot }) =>
    (ofDay.get(keyOf(["sku", "day"], lot)) ?? []).filter(
      (held) => held.units === lot.units || isPaidAlike(lot, held),
    ),
  );
  if (alike.every(({ length }) => length > 0)) for (const held of alike.flat()) said.add(held);
  /** The last days of the lists of which this is a newer version: it says again half of what they said of its days. */
  const earlier = new Map<string | undefined, number>();
  for (const [list, lots] of Map.groupBy(new Set([...said, ...onRecord]), listOf)) {
    const covered = lots.filter(isCovered);
    const again = covered.filter((held) => said.has(held)).length;
    if (list && again > 0 && again >= covered.length / 2)
      earlier.set(
        list,
        lots.reduce((last, { day }) => Math.max(last, day), 0),
      );
  }
  const isOfEarlier = (held: Held) => earlier.has(listOf(held)) && isCovered(held);
  const isCorrection: Likeness = (lot, held) => isOfEarlier(held) && mayShareSupplier(lot, held);
  const corrected = [
    ...pair(["sku", "day"], isCorrection),
    ...pair(["day", "units", "cost"], isCorrection),
    ...pair(ALL, (_, held) => isOfEarlier(held)),
    // With another first day the list no longer covers the old one, but that had covered the new one.
    ...pair(
      ["sku", "units", "cost"],
      (lot, held) =>
        isCorrection(lot, held) ||
        (lot.day <= (earlier.get(listOf(held)) ?? 0) && mayShareSupplier(lot, held)),
    ),
  ];

  /** What was sent or offered had been bought by then, and no fewer. */
  const isInvoice: Likeness = (lot, held) =>
    (isUndated ? isEstimate(held) : held.isDayGuessed === true && lot.day <= held.day) &&
    lot.units >= held.units;
  const invoiced = [...pair(["sku", "units"], isInvoice), ...pair(["sku"], isInvoice)];
  // It may have been sent in parts.
  const bySku = Map.groupBy(onRecord, ({ sku }) => sku);
  const parts = invoiced.flatMap(({ lot, held }) => {
    let open = lot.units - held.units;
    return (bySku.get(lot.sku) ?? []).filter((part) => {
      if (part.units > open || !isInvoice(lot, part) || !onRecord.delete(part)) return false;
      open -= part.units;
      return true;
    });
  });

  const list = [...earlier.keys()][0] ?? randomUUID();
  const pairs = [...unchanged, ...corrected, ...invoiced];
  const corrections = pairs.flatMap(({ lot, namesExtras, held }) => {
    if (!listOf(held) && !held.isDayGuessed) return [];
    const extra = namesExtras ? lot.extra : held.extra;
    const now: NewLot = {
      ...lot,
      id: held.id,
      day: lot.isDayGuessed ? held.day : lot.day,
      landed: lot.landed - lot.extra + extra,
      extra,
      supplier: lot.supplier ?? held.supplier,
      isDayGuessed: lot.isDayGuessed && held.isDayGuessed,
      list: listOf(held) ?? list,
    };
    return isEstimate(held) || STORED.some((fact) => now[fact] !== held[fact]) ? [{ now, held }] : [];
  });
  const moved = corrections.flatMap(({ now, held }) => (now.sku === held.sku ? [] : held));
  return {
    lots: [...fresh.map(({ lot }) => ({ ...lot, list })), ...corrections.map(({ now }) => now)],
    replaced: [...corrections.map(({ held }) => held), ...parts],
    gone: [...moved, ...parts].map(({ id }) => id),
    corrected: corrections.length,
    known: pairs.length - corrections.length,
    removed: removed.map(({ lot }) => lot.sku),
    omitted: [...onRecord].filter(isOfEarlier).map(({ sku }) => sku),
    undated: fresh.filter(({ lot }) => lot.isDayGuessed).length,
    early: fresh.filter(({ lot }) => lot.day < FIRST_DAY).length,
  };
}
