/**
 * Decides which buy costs count. Typed and imported ones always do. A cost that was entered with a shipment or an offer
 * is only a claim, because an earlier purchase may already include the same units. A claim only counts for units that
 * weren't already at home.
 */
import { type Books, fileLot } from "./books.ts";
import type { Day } from "./days.ts";
import { isClaim, type Lot, type Sku } from "./sku.ts";

/** The number of units that arrive at the seller's home. Negative if they leave it. */
interface Move {
  day: Day;
  units: number;
  /** The claim that was entered with these units. */
  claim?: Lot;
}

/** Updates how many units of each claim count, for all SKUs that have changed. */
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
      // Leave out units that were entered for the stock at Amazon, because they aren't at home.
      .filter(({ isOfStock }) => !isOfStock)
      // Start a day earlier. Forms suggest the date in UTC, which can be a day ahead of the marketplace.
      .map(({ day, units, isDayGuessed }) => ({ day: isDayGuessed ? 0 : day - 1, units })),
    ...homeMoves,
    ...sent,
    // Units offered from home stay there until they're sold. The other claims belong to shipments that haven't left
    // yet.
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
