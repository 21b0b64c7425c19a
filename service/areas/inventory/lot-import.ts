/**
 * Purchases from a file. The same list comes again when it has grown or been corrected, and none may count twice:
 *
 * 1. A row that is on record already is left out, also if its purchase was deleted.
 * 2. A list that repeats three purchases of an earlier one, be it at other costs, is its newer version: its other rows
 *    correct what that said of the same SKU and day or, if neither has days, of the same SKU and units.
 * 3. Every other row is a purchase of its own. What it may be meant to replace stays, and is named.
 */
import { randomUUID } from "node:crypto";
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { FIRST_DAY } from "#service/shop/days.ts";
import { isClaim, type Lot, listOf, NEXT_PURCHASE } from "#service/shop/sku.ts";

interface Purchase {
  lot: NewLot;
  /** False where the extra costs are the SKU's defaults. */
  namesExtras: boolean;
}

type Held = Lot & { sku: string };
type Pair = Purchase & { held: Held };
type Likeness = (lot: NewLot, held: Held) => boolean;

/** What isn't paired yet. */
interface Open {
  rows: readonly Purchase[];
  lots: Set<Held>;
}

const FACTS = {
  sku: ({ sku }: NewLot) => sku,
  /** None if nobody told it: then it is only the one on which the list came. */
  day: ({ day, isDayGuessed }: NewLot) => (isDayGuessed ? 0 : day),
  units: ({ units }: NewLot) => units,
  cost: ({ landed, extra }: NewLot) => landed - extra,
};
type Facts = readonly (keyof typeof FACTS)[];

const ALL: Facts = ["sku", "day", "units", "cost"];
const ALL_BUT_DAY: Facts = ["sku", "units", "cost"];
const ALL_BUT_COST: Facts = ["sku", "day", "units"];

/** Pairs the rows with lots of the same facts. */
function pair(open: Open, facts: Facts, isAlike: Likeness): Pair[] {
  const keyOf = (lot: NewLot) => facts.map((fact) => FACTS[fact](lot)).join("\n");
  const byFacts = Map.groupBy(open.lots, keyOf);
  const pairs: Pair[] = [];
  open.rows = open.rows.filter((row) => {
    const held = byFacts.get(keyOf(row.lot))?.find((it) => open.lots.has(it) && isAlike(row.lot, it));
    if (held) pairs.push({ ...row, held });
    return !held || !open.lots.delete(held);
  });
  return pairs;
}

const copyOf = ({ rows, lots }: Open): Open => ({ rows, lots: new Set(lots) });

const mayShareSupplier: Likeness = (lot, held) =>
  !lot.supplier || !held.supplier || lot.supplier.toLowerCase() === held.supplier.toLowerCase();

/** An earlier list named it without one. */
const tellsDay: Likeness = (lot, held) =>
  !lot.isDayGuessed && held.isDayGuessed === true && lot.day <= (held.toldOn ?? held.day);

/** Another supplier's name may be the corrected one, unless the cost differs too: then a partner bought the same. */
const isRepeated: Likeness = (lot, held) =>
  mayShareSupplier(lot, held) || FACTS.cost(lot) === FACTS.cost(held);

/** With two, receipts of a day replace each other's purchases; with four, more short lists count twice when corrected. */
const REPEATED = 3;

/** The lists of which the file is the newer version, the one that it repeats most first. */
function earlierVersions(known: readonly Pair[], open: Open): string[] {
  const rest = copyOf(open);
  const repeated = Map.groupBy([...known, ...pair(rest, ALL_BUT_COST, isRepeated)], ({ held }) =>
    listOf(held),
  );
  const others = Map.groupBy(rest.lots, listOf);
  // Many order equal cases each month: without days, three of them say little, and half a list has to come again.
  const isDated = !open.rows[0]?.lot.isDayGuessed;
  return [...repeated]
    .filter(
      ([list, { length }]) => length >= REPEATED && (isDated || length >= (others.get(list)?.length ?? 0)),
    )
    .sort(([, a], [, b]) => b.length - a.length)
    .flatMap(([list]) => list ?? []);
}

const corrections = (open: Open, mayCorrect: Likeness) => [
  ...pair(open, ALL_BUT_COST, mayCorrect),
  ...pair(open, ["sku", "day"], (lot, held) => lot.day === held.day && mayCorrect(lot, held)),
];

/** A purchase on record as its row leaves it. What was typed stays, but from now on its list may correct it. */
function updated({ lot, namesExtras, held }: Pair, list: string): NewLot {
  if (!listOf(held)) return { ...held, supplier: held.supplier ?? lot.supplier, list };
  const extra = namesExtras ? lot.extra : held.extra;
  return {
    ...lot,
    id: held.id,
    day: lot.isDayGuessed ? held.day : lot.day,
    landed: lot.landed - lot.extra + extra,
    extra,
    supplier: lot.supplier ?? held.supplier,
    isDayGuessed: lot.isDayGuessed && held.isDayGuessed,
    list,
  };
}

const STORED = ["sku", "day", "units", "landed", "extra", "supplier", "isDayGuessed"] as const;

/** The lots to file, those that correct one on record under its id, and what is to be told of the others. */
export function sortedOut(account: Account, purchases: readonly Purchase[]) {
  const lotsOf = (which: "lots" | "removedLots") =>
    account.skus.flatMap((it) =>
      it[which].flatMap((lot): Held[] => (isClaim(lot) ? [] : [{ ...lot, sku: it.sku }])),
    );
  const deleted = new Set(lotsOf("removedLots"));
  const open: Open = {
    rows: purchases.toSorted((a, b) => b.lot.day - a.lot.day),
    lots: new Set([...lotsOf("lots"), ...deleted]),
  };
  const days = open.rows.map(({ lot }) => FACTS.day(lot));
  const isCovered = ({ isDayGuessed, day }: Held) =>
    isDayGuessed || day > account.today || (day <= days[0]! && day >= days.at(-1)!);

  // 1.
  const onRecord = [
    ...pair(open, ALL, mayShareSupplier),
    ...pair(
      open,
      ALL_BUT_DAY,
      (lot, held) => (lot.isDayGuessed || tellsDay(lot, held)) && mayShareSupplier(lot, held),
    ),
  ];

  // 2.
  const earlier = earlierVersions(onRecord, open);
  const isEarlier = (held: Held) => earlier.includes(listOf(held) ?? "");
  const suppliers = new Set(purchases.map(({ lot }) => lot.supplier?.toLowerCase()));
  /** A supplier that the file still names is another one, not a corrected name. */
  const isOfEarlier: Likeness = (lot, held) =>
    isEarlier(held) && (mayShareSupplier(lot, held) || !suppliers.has(held.supplier?.toLowerCase()));
  onRecord.push(...pair(open, ALL, isOfEarlier));
  for (const held of deleted) open.lots.delete(held);
  const pairs = [...onRecord, ...corrections(open, isOfEarlier)];

  // 3.
  const rest = copyOf(open);
  const mayHaveOtherDay: Likeness = (lot, held) => {
    // Many type a purchase with the day on which they do, and list it with that of its order.
    const isOwn = !listOf(held) || isOfEarlier(lot, held);
    if (lot.isDayGuessed) return !listOf(held);
    return lot.day < held.day + NEXT_PURCHASE && lot.day > held.day - (isOwn ? 31 : NEXT_PURCHASE);
  };
  const beside = [
    ...pair(rest, ALL_BUT_COST, () => true),
    ...pair(rest, ["sku", "units"], tellsDay),
    ...pair(rest, ALL_BUT_DAY, mayHaveOtherDay),
    ...pair(rest, ["sku", "units"], mayHaveOtherDay),
    ...corrections(rest, () => true),
  ];

  const [list = randomUUID()] = earlier;
  const {
    corrected = [],
    known = [],
    doubted = [],
  } = Object.groupBy(
    pairs.map((it) => ({ ...it, now: updated(it, list) })),
    ({ lot, held, now }) => {
      if (deleted.has(held)) return "doubted";
      if (listOf(held) && STORED.some((fact) => now[fact] !== held[fact])) return "corrected";
      const isTyped = !listOf(held) && !lot.isDayGuessed;
      return isTyped || isOfEarlier(lot, held) ? "known" : "doubted";
    },
  );
  return {
    lots: [...open.rows.map(({ lot }) => ({ ...lot, list })), ...corrected.map(({ now }) => now)],
    adopted: [
      ...[...known, ...doubted].flatMap(({ held, now }) =>
        deleted.has(held) || listOf(held) === list ? [] : now,
      ),
      // What isn't in it any more is the list's too, or only this import would say so.
      ...[...open.lots].flatMap((held) =>
        isEarlier(held) && listOf(held) !== list ? { ...held, list } : [],
      ),
    ],
    corrected,
    known: known.length,
    repeated: [...known, ...corrected].filter(({ lot, held }) => lot.isDayGuessed && listOf(held)).length,
    doubted,
    omitted: [...rest.lots].filter((held) => isEarlier(held) && isCovered(held)),
    beside,
    undated: open.rows.filter(({ lot }) => lot.isDayGuessed).length,
    early: open.rows.filter(({ lot }) => lot.day < FIRST_DAY).length,
    // The buyer's today may be the marketplace's tomorrow.
    future: open.rows.filter(({ lot }) => lot.day > account.today + 1).length,
  };
}
