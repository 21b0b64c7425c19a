/**
 * Purchases from a file. The same list comes again when it has grown or been corrected, and none may count twice. Each
 * purchase on record stands for one row, found in this order:
 *
 * 1. Known: a row that is on record already is that purchase. If that was deleted, it stays so.
 * 2. Corrected: a list that says half of an earlier one again, be it at other costs throughout, is its newer version. A
 *    row that differs from the rest of that only in the SKU, only in the day, or only in units and cost, corrects it. So
 *    does one that tells the day of a purchase which was listed without any.
 * 3. New: every other row.
 */
import { randomUUID } from "node:crypto";
import type { Account } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { FIRST_DAY } from "#service/shop/days.ts";
import { isClaim, type Lot, listOf } from "#service/shop/sku.ts";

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
  rows: Purchase[];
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
const LEFT_BY_CORRECTIONS: readonly Facts[] = [["sku", "day"], ["day", "units", "cost"], ALL_BUT_DAY];

const mayShareSupplier: Likeness = (lot, held) =>
  !lot.supplier || !held.supplier || lot.supplier.toLowerCase() === held.supplier.toLowerCase();

/** Pairs the rows with lots of the same facts. */
function pair(open: Open, facts: Facts, isAlike: Likeness, lots = open.lots): Pair[] {
  const keyOf = (lot: NewLot) => facts.map((fact) => FACTS[fact](lot)).join("\n");
  const byFacts = Map.groupBy(lots, keyOf);
  const pairs: Pair[] = [];
  open.rows = open.rows.filter((row) => {
    const held = byFacts.get(keyOf(row.lot))?.find((it) => lots.has(it) && isAlike(row.lot, it));
    if (held) pairs.push({ ...row, held });
    return !held || !lots.delete(held);
  });
  return pairs;
}

const isOfItsDay: Likeness = (lot, held) => lot.day === held.day && mayShareSupplier(lot, held);

/** Be it from another supplier, whose name may have been corrected. */
const isEqual: Likeness = (lot, held) =>
  lot.day === held.day && lot.units === held.units && FACTS.cost(lot) === FACTS.cost(held);

/** A colleague may have typed it with the day of the order, or of the parcel. Many buy the same again each week. */
const isPerhapsTyped: Likeness = (lot, held) => !listOf(held) && Math.abs(lot.day - held.day) < 7;

const isWithoutDay: Likeness = (lot, held) => lot.isDayGuessed === true && mayShareSupplier(lot, held);

/** An earlier list named it without one. */
const tellsDay: Likeness = (lot, held) =>
  !lot.isDayGuessed && held.isDayGuessed === true && lot.day <= (held.toldOn ?? held.day);

/** Counted in packs the one time and in pieces the other, each cost is rounded to the cent. */
const isPaidAlike: Likeness = (lot, held) =>
  Math.abs(lot.units * FACTS.cost(lot) - held.units * FACTS.cost(held)) <= (lot.units + held.units) / 2;

/** So many rows hardly have as many units as on another receipt of their day, unless they are the same. */
const MANY_ROWS = 10;

/**
 * The lots that all other rows correct, or most of many. A second receipt of the day may have as many units of some SKU,
 * or cost as much, but hardly of each. One from another supplier may equal a single row, but hardly several.
 */
function correctedThroughout({ rows, lots }: Open): Held[] {
  const rest = { rows, lots: new Set(lots) };
  const pairs = pair(rest, ["sku", "day"], (lot, held) =>
    isOfItsDay(lot, held)
      ? lot.units === held.units || isPaidAlike(lot, held)
      : rows.length > 1 && isEqual(lot, held),
  );
  pairs.push(...pair(rest, ["sku", "units"], tellsDay));
  // With none, a long list counts twice once a count is changed; with half, another receipt may replace it.
  const others = rows.length < MANY_ROWS ? 0 : rows.length / 3;
  // What was bought later has only been added.
  const last = pairs.length > 1 ? Math.max(...pairs.map(({ held }) => held.day)) : Infinity;
  const unlike = rest.rows.filter(({ lot }) => lot.day <= last);
  return unlike.length > others ? [] : pairs.map(({ held }) => held);
}

/** The lots of each list that says half of what it says of these days again. */
function earlierVersions(said: ReadonlySet<Held>, open: Open, isCovered: (held: Held) => boolean): Set<Held> {
  const lists = Map.groupBy(new Set([...said, ...open.lots]), listOf);
  lists.delete(undefined);
  const earlier = [...lists.values()].filter((lots) => {
    const covered = lots.filter(isCovered);
    const again = covered.filter((held) => said.has(held));
    return again.length > 0 && again.length >= covered.length / 2;
  });
  return new Set(earlier.flat());
}

const STORED = ["sku", "day", "units", "landed", "extra", "supplier", "isDayGuessed"] as const;

/** What a row makes of its purchase on record. Nothing, if it says nothing new or that was typed. */
function correctionOf({ lot, namesExtras, held }: Pair, list: string): NewLot | undefined {
  if (!listOf(held) && !held.isDayGuessed) return undefined;
  const extra = namesExtras ? lot.extra : held.extra;
  const now: NewLot = {
    ...lot,
    id: held.id,
    day: lot.isDayGuessed ? held.day : lot.day,
    landed: lot.landed - lot.extra + extra,
    extra,
    supplier: lot.supplier ?? held.supplier,
    isDayGuessed: lot.isDayGuessed && held.isDayGuessed,
    // Without a day, it may have stood for a purchase of another list, which comes with its own later.
    list: tellsDay(lot, held) ? list : (listOf(held) ?? list),
  };
  return STORED.some((fact) => now[fact] !== held[fact]) ? now : undefined;
}

/** The lots to file, those that correct one on record under its id, those that move to another SKU, and what is left out. */
export function sortedOut(account: Account, purchases: readonly Purchase[]) {
  const lotsOf = (which: "lots" | "removedLots") =>
    new Set(
      account.skus.flatMap((it) =>
        it[which].flatMap((lot): Held[] => (isClaim(lot) ? [] : [{ ...lot, sku: it.sku }])),
      ),
    );
  const open: Open = {
    rows: purchases.toSorted((a, b) => b.lot.day - a.lot.day),
    lots: lotsOf("lots"),
  };
  const days = open.rows.map(({ lot }) => FACTS.day(lot));
  const isCovered = (held: Held) => held.isDayGuessed || (held.day <= days[0]! && held.day >= days.at(-1)!);

  const alike = (lots?: Set<Held>) => [
    ...pair(open, ALL, mayShareSupplier, lots),
    ...pair(open, ALL_BUT_DAY, isWithoutDay, lots),
    ...pair(open, ALL_BUT_DAY, tellsDay, lots),
  ];
  const known = alike();
  const deleted = lotsOf("removedLots");
  const removed = alike(deleted);
  const said = new Set([...known, ...removed].map(({ held }) => held).concat(correctedThroughout(open)));
  const earlier = earlierVersions(said, open, isCovered);
  const lastDay = [...earlier].reduce((last, { day }) => Math.max(last, day), 0);
  // What was bought later is no correction, even if the row of an equal purchase is gone, unless that was the last one
  // and less than a week before.
  const isCorrection: Likeness = (lot, held) =>
    earlier.has(held) && FACTS.day(lot) < lastDay + (held.day === lastDay ? 7 : 1);
  const tellsItsDay: Likeness = (lot, held) => earlier.has(held) && tellsDay(lot, held);
  const corrected = [
    ...LEFT_BY_CORRECTIONS.flatMap((facts) => pair(open, facts, isCorrection)),
    ...pair(open, ["sku", "units"], tellsItsDay),
    ...pair(open, ["sku", "cost"], tellsItsDay),
  ];
  const lists = new Set([...earlier].map(listOf));
  removed.push(...pair(open, ALL, (_, held) => lists.has(listOf(held)), deleted));
  const rest = { rows: open.rows, lots: new Set(open.lots) };
  const beside = [
    ...pair(rest, ["sku", "day"], (lot, held) => isOfItsDay(lot, held) || isEqual(lot, held)),
    ...pair(rest, ALL_BUT_DAY, isPerhapsTyped),
  ];

  const pairs = [...known, ...corrected];
  const dated = pairs.filter(({ lot, held }) => tellsDay(lot, held));
  const [version] = dated.length > 0 ? [] : earlier;
  const list = (version && listOf(version)) ?? randomUUID();
  const corrections = pairs.flatMap((it) => {
    const now = correctionOf(it, list);
    return now ? [{ now, held: it.held }] : [];
  });
  return {
    lots: [...open.rows.map(({ lot }) => ({ ...lot, list })), ...corrections.map(({ now }) => now)],
    // From now on its list may correct what was typed.
    adopted: known.flatMap(({ lot, held }) =>
      listOf(held) || lot.isDayGuessed ? [] : { ...held, supplier: held.supplier ?? lot.supplier, list },
    ),
    gone: corrections.flatMap(({ now, held }) => (now.sku === held.sku ? [] : held)),
    corrected: corrections.length,
    known: pairs.length - corrections.length,
    repeated: pairs.filter(({ lot, held }) => lot.isDayGuessed && listOf(held)).length,
    dated: dated.map(({ lot }) => lot.sku),
    removed: removed.map(({ lot }) => lot.sku),
    omitted: [...open.lots].filter((held) => earlier.has(held) && isCovered(held)).map(({ sku }) => sku),
    beside: beside.map(({ lot }) => lot.sku),
    undated: open.rows.filter(({ lot }) => lot.isDayGuessed).length,
    early: open.rows.filter(({ lot }) => lot.day < FIRST_DAY).length,
    // The buyer's today may be the marketplace's tomorrow.
    future: open.rows.filter(({ lot }) => lot.day > account.today + 1).length,
  };
}
