/**
 * What was typed or imported always counts. A cost that was entered with a shipment or an offer is a claim: it counts for
 * the units that weren't at home already when they left, or were offered from there.
 */
import { type Books, fileLot } from "./books.ts";
import type { Day } from "./days.ts";
import { isClaim, type Lot, type Sku } from "./sku.ts";

/** Units that come home or, if negative, leave. */
interface Move {
  day: Day;
  units: number;
  /** Entered with these units. */
  claim?: Lot;
}

/** Brings what counts of the claims up to the last change. */
export function countClaims({ uncounted, consignments }: Books): void {
  const sent = new Map<Sku, Move[]>();
  for (const sku of uncounted) if (sku.claims.length > 0) sent.set(sku, []);
  uncounted.clear();
  if (sent.size === 0) return;
  for (const { sent: booked, leaves: day = booked, items } of consignments)
    for (const { sku, units, claim: id } of items) {
      const claim = sku.claims.find((it) => it.id === id);
      if (units > 0) sent.get(sku)?.push({ day, units: -units, claim });
    }
  for (const [sku, moves] of sent) {
    sku.lots = sku.lots.filter((lot) => !isClaim(lot));
    for (const [claim, units] of countedUnits(sku, moves)) if (units > 0) fileLot(sku, { ...claim, units });
  }
}

function countedUnits({ lots, homeMoves, claims }: Sku, sent: readonly Move[]): Map<Lot, number> {
  const left = new Set(sent.map(({ claim }) => claim));
  const moves: Move[] = [
    ...lots
      // What was entered for the stock at Amazon isn't at home.
      .filter(({ isOfStock }) => !isOfStock)
      // Forms propose the day in UTC, which may be the marketplace's tomorrow.
      .map(({ day, units, isDayGuessed }) => ({ day: isDayGuessed ? 0 : day - 1, units })),
    ...homeMoves,
    ...sent,
    // What is offered from home stays there until it is sold. Other goods will leave.
    ...claims
      .filter((claim) => !left.has(claim))
      .map((claim) =>
        claim.enteredWith === "offer"
          ? { day: claim.day, units: 0, claim }
          : { day: Infinity, units: -claim.units, claim },
      ),
  ];
  const counted = new Map<Lot, number>();
  let home = 0;
  for (const { units, claim } of moves.sort((a, b) => a.day - b.day)) {
    if (claim && !counted.has(claim)) {
      const missing = Math.max(0, claim.units - home);
      counted.set(claim, missing);
      home += missing;
    }
    home = Math.max(0, home + units);
  }
  return counted;
}
