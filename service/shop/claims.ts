/**
 * What was typed or imported always counts. What was told with a shipment or an offer is a claim: it counts for the units
 * that weren't at home without it when they left, or were offered from there. Purchases bring units home, shipments and
 * buyers take them.
 */
import { type Books, fileLot } from "./books.ts";
import { type Day, FIRST_DAY } from "./days.ts";
import { type Claim, isClaim, type Lot, NEXT_PURCHASE, type Sku } from "./sku.ts";

interface Arrival {
  day: Day;
  units: number;
}

/** Of one SKU with all shipments of a plan. */
interface Departure extends Arrival {
  claim: Claim | undefined;
}

/**
 * What a shipment leaves at home comes along with the next one, unless it is no more than this share of either. With none,
 * what a short delivery lacked is taken off the next purchase; with half, goods that do come along count twice.
 */
const REST = 1 / 5;

/** What claims add: those that were told, or would be. */
export function openUnits(
  { consignments }: Books,
  claimsOf: ReadonlyMap<Sku, readonly Claim[]>,
): Map<Claim, number> {
  const sent = new Map([...claimsOf.keys()].map((sku): [Sku, Departure[]] => [sku, []]));
  for (const { id, sent: booked, leaves: day = booked, items } of consignments)
    for (const { sku, units, claim: named } of items) {
      const departures = sent.get(sku);
      if (!departures || units === 0) continue;
      const claim = claimsOf.get(sku)!.find((it) => it.id === named || it.left?.includes(id));
      departures.push({ day, units, claim });
    }
  return new Map([...sent].flatMap(([sku, departures]) => openOf(sku, claimsOf.get(sku)!, departures)));
}

/** Made by the account, as those of offers and lists are. */
const isOwnId = (id: string) => id.startsWith("added-");

const isOfShipment = ({ enteredWith }: Lot) => enteredWith === "shipment";

/** A shipment's, from before it was kept what it had left with. */
const isOld = (claim: Claim) => !claim.left && isOfShipment(claim);

/** Each claim with all that it left with. Old ones went with the next shipments that have none. */
function joined(claims: readonly Claim[], sent: readonly Departure[]): Departure[] {
  for (const claim of claims.filter(isOld).sort((a, b) => a.day - b.day)) {
    let open = sent.some((it) => it.claim === claim) ? 0 : claim.units;
    for (const departure of sent) {
      if (open <= 0 || departure.claim || departure.day < claim.day) continue;
      departure.claim = claim;
      open -= departure.units;
    }
  }
  return sent.filter((departure) => {
    const first = sent.find(({ claim }) => claim && claim === departure.claim);
    if (!first || first === departure) return true;
    first.units += departure.units;
    return false;
  });
}

function openOf(sku: Sku, claims: readonly Claim[], consigned: readonly Departure[]): [Claim, number][] {
  const sent = joined(claims, consigned);
  const left = new Set(sent.map(({ claim }) => claim));
  const isWaiting = (claim: Claim) => claim.removedOn === undefined && !left.has(claim);
  const departures = [
    // What hasn't left yet will, with all that is at home by then. What was offered from home stays there.
    ...claims.filter(isWaiting).map((claim) => {
      const { day, units } = claim;
      return isOfShipment(claim) ? { day: Infinity, units, claim } : { day, units: 0, claim };
    }),
    ...sent,
  ];
  const steps = [
    ...[...sku.homeMoves, ...arrivalsOf(sku, departures)].map(({ day, units }) => ({ day, brings: units })),
    ...departures.map((departure) => ({ day: departure.day, departure })),
  ].sort((a, b) => a.day - b.day);

  const open: [Claim, number][] = [];
  let home = 0;
  let rest = 0;
  /** The rests that no shipment takes along. */
  let spare = 0;
  for (const step of steps) {
    if ("brings" in step) {
      home = Math.max(0, home + step.brings);
      rest = Math.min(rest, home);
      spare = Math.min(spare, home);
      continue;
    }
    const { units, claim } = step.departure;
    const wanted = wantedOf(step.departure);
    // What is offered from home may be any of it.
    if (units === 0) spare = Math.min(spare, Math.max(0, home - wanted));
    else if (rest <= REST * wanted) spare = Math.min(home, spare + rest);
    if (claim && claim.removedOn === undefined) {
      const added = Math.min(claim.units, Math.max(0, wanted - (home - spare)));
      open.push([claim, added]);
      home += added;
    }
    home = Math.max(spare, home - units);
    if (home - spare <= REST * wanted) spare = home;
    rest = home - spare;
  }
  return open;
}

const wantedOf = ({ units, claim }: Departure) => Math.max(units, claim?.units ?? 0);

/** When a SKU's purchases came home. */
function arrivalsOf(sku: Sku, departures: readonly Departure[]): Arrival[] {
  const lots = new Set(sku.lots.filter((lot) => !isClaim(lot) && lot.day >= FIRST_DAY));
  const corrections = departures.flatMap(({ day, claim }) => {
    if (claim?.removedOn === undefined) return [];
    // Who corrects a shipment's cost deletes it and types another, maybe dated weeks before. Earlier ones don't take that.
    let open = claim.units;
    return [...lots].reverse().flatMap((lot) => {
      const { toldOn = 0 } = lot;
      const late = dayAtHome(lot) - day;
      const isCorrection =
        toldOn === claim.removedOn ||
        (toldOn > claim.removedOn! && late <= 0) ||
        // The claim was its double then, maybe for days.
        (claim.mayBeLate && lot.units === claim.units && late > 0 && late < NEXT_PURCHASE);
      if (open <= 0 || !isCorrection) return [];
      lots.delete(lot);
      const units = Math.min(open, lot.units);
      open -= units;
      // An invoice may hold more than the part whose cost was wrong.
      return [
        { day, units },
        { day: Math.min(day, dayAtHome(lot)), units: lot.units - units },
      ];
    });
  });
  const others = [...lots].flatMap((lot) =>
    lot.isOfStock ? stockOf(lot, departures) : { day: dayAtHome(lot), units: lot.units },
  );
  return [...corrections, ...others];
}

/** What was entered for the stock had left with the last shipments before. */
function stockOf({ units, toldOn }: Lot, departures: readonly Departure[]): Arrival[] {
  let open = units;
  return departures
    .filter(({ day }) => day <= toldOn!)
    .sort((a, b) => b.day - a.day)
    .map((departure) => {
      const part = Math.min(open, wantedOf(departure));
      open -= part;
      return { day: departure.day, units: part };
    });
}

/**
 * One without a day is old, unless it has taken the place of an old claim, and its day. Forms propose the day in UTC, which
 * may be the marketplace's tomorrow.
 */
function dayAtHome({ id, isDayGuessed, day, toldOn }: Lot): Day {
  if (isDayGuessed && isOwnId(id)) return FIRST_DAY;
  return day - 1 === toldOn ? toldOn : day;
}

/** Brings what counts up to what was told. */
export function countClaims(books: Books): void {
  const claimed = [...books.uncounted].filter(({ claims }) => claims.length > 0);
  books.uncounted.clear();
  if (claimed.length === 0) return;
  for (const sku of claimed) sku.lots = sku.lots.filter((lot) => !isClaim(lot));
  const open = openUnits(books, new Map(claimed.map((sku) => [sku, sku.claims])));
  for (const sku of claimed)
    for (const claim of sku.claims) {
      const units = open.get(claim) ?? 0;
      if (units > 0) fileLot(sku, { ...claim, units });
    }
}
