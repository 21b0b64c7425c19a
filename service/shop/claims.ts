/**
 * Decides which buy costs count. Typed and imported ones always do. A cost that was entered with a shipment or an offer
 * is only a claim, because an earlier purchase may already include the same units. A claim only counts for units that
 * weren't already at home.
 */
import { type Books, insertLot } from "./books.ts";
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
export function updateClaims({ skusToRecount, consignments }: Books): void {
  const movesBySku = new Map<Sku, Move[]>();
  for (const sku of skusToRecount) if (sku.claims.length > 0) movesBySku.set(sku, []);
  skusToRecount.clear();
  if (movesBySku.size === 0) return;
  for (const { sent, leaves = sent, items } of consignments)
    for (const { sku, units, claim: claimId } of items) {
      const claim = sku.claims.find(({ id }) => id === claimId);
      if (units > 0) movesBySku.get(sku)?.push({ day: leaves, units: -units, claim });
    }
  for (const [sku, moves] of movesBySku) {
    sku.lots = sku.lots.filter((lot) => !isClaim(lot));
    for (const [claim, units] of countClaimedUnits(sku, moves))
      if (units > 0) insertLot(sku, { ...claim, units });
  }
}

/** Returns all moves of a SKU's units, oldest first. */
function getMoves({ lots, homeMoves, claims }: Sku, shipmentMoves: readonly Move[]): Move[] {
  const moves: Move[] = [];
  for (const { day, units, isDayGuessed, isOfStock } of lots) {
    // Leave out units that were entered for the stock at Amazon, because they aren't at home.
    if (isOfStock) continue;
    // Start a day earlier. Forms suggest the date in UTC, which can be a day ahead of the marketplace.
    moves.push({ day: isDayGuessed ? 0 : day - 1, units });
  }
  moves.push(...homeMoves, ...shipmentMoves);
  const shippedClaims = new Set(shipmentMoves.map(({ claim }) => claim));
  for (const claim of claims) {
    if (shippedClaims.has(claim)) continue;
    // Units offered from home stay there until they're sold. The other claims belong to shipments that haven't left
    // yet.
    if (claim.enteredWith === "offer") moves.push({ day: claim.day, units: 0, claim });
    else moves.push({ day: Infinity, units: -claim.units, claim });
  }
  return moves.sort((a, b) => a.day - b.day);
}

function countClaimedUnits(sku: Sku, shipmentMoves: readonly Move[]): Map<Lot, number> {
  const unitsByClaim = new Map<Lot, number>();
  let unitsAtHome = 0;
  for (const { units, claim } of getMoves(sku, shipmentMoves)) {
    if (claim && !unitsByClaim.has(claim)) {
      const newUnits = Math.max(0, claim.units - unitsAtHome);
      unitsByClaim.set(claim, newUnits);
      unitsAtHome += newUnits;
    }
    unitsAtHome = Math.max(0, unitsAtHome + units);
  }
  return unitsByClaim;
}
