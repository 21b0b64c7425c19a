/**
 * Simulates a shipment's journey to Amazon. The account is always up to date, but a plan only changes when its status
 * is read.
 */

import { formatAmazonCode } from "#features/shipments/amazon-shipping-terms.ts";
import { unitsBySku } from "#features/shipments/box.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { defineTask } from "#service/kernel/due.ts";
import { hash } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { parseDay } from "#service/shop/days.ts";
import { toWholeCents } from "#service/shop/money.ts";
import type { Consignment } from "#service/shop/sku.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { getCostLotId } from "../cost-lots.ts";
import { getShipmentBoxes, type PlanContext, recordEvent, type Shipment } from "../plan.ts";

/** The share of units that Amazon has received, by days since the shipment left. */
const RECEIVING_PROGRESS = [
  { days: 4, share: 0.35 },
  { days: 5, share: 0.7 },
  { days: 6, share: 0.9 },
  { days: 7, share: 1 },
];

/**
 * Gives undefined when the account has no consignment with this ID, which callers treat as nothing
 * to update.
 */
const findConsignment = (workspace: Workspace, id: string | null) =>
  getAccount(workspace).consignments.findLast((consignment) => consignment.id === id);

/**
 * Runs once for each step of the receiving progress. Each run reports running totals, not the
 * units added since the last one.
 */
const receiveUnits = defineTask(
  "shipments.count",
  (workspace, { id, share }: { id: string; share: number }) => {
    const consignment = findConsignment(workspace, id);
    // The last step closes the consignment, and a closed one accepts no further counts.
    if (!consignment || consignment.closed) return;
    // The hash depends only on the workspace and the consignment, so all four steps agree on
    // whether units are missing.
    const hasMissingUnits = hash(`${workspace.id} ${id}`) % 3 === 0;
    const receivedItems = consignment.items.map(({ sku, units }, index) => {
      // Only the first product can fall short, by at most two units, and never with fewer than
      // ten. Of 25 units two go missing, so the steps report 9, 17, 21 and finally 23.
      const missingUnits = hasMissingUnits && index === 0 ? Math.min(2, Math.floor(units / 10)) : 0;
      return { sku: sku.name, units: Math.ceil((units - missingUnits) * share) };
    });
    getAccount(workspace).recordArrival(id, receivedItems, { isClosed: share === 1 });
  },
);

/** Adds the shipment to the account, which then counts its units as inbound. */
export function addConsignment({ workspace, plan }: PlanContext, shipment: Shipment): void {
  // The boxes decide what is shipped, not the planned quantities. The plan's item only supplies
  // the cost lot, and `claim` stays undefined if the plan has no such item.
  const shippedItems = [...unitsBySku(getShipmentBoxes(plan, shipment))].map(([sku, units]) => {
    const item = plan.items.find(({ seller_sku }) => seller_sku === sku);
    return { sku, units, claim: item && getCostLotId(item) };
  });
  // The first shipment includes the fees for the plan's packing and placement.
  const isFirstShipment = shipment === plan.shipments[0];
  // `option_fees` is already in whole cents, while the carrier's quote still has to be converted
  // below.
  const optionFees = isFirstShipment ? (plan.option_fees ?? 0) : 0;
  shipment.consignment_id = getAccount(workspace).sendShipment(
    shippedItems,
    optionFees + toWholeCents(shipment.quote_amount ?? 0),
    plan.ready_to_ship ? parseDay(plan.ready_to_ship) : undefined,
  );
}

export function startShipping({ workspace }: PlanContext, shipment: Shipment, departureTime: number): void {
  const id = shipment.consignment_id;
  // Shipping needs a consignment first, and can start only once. Without the second check, a
  // repeated call would schedule every count again.
  if (id === null || shipment.leaves_at !== null) return;
  shipment.leaves_at = departureTime;
  // A departure on day 10 schedules counts on days 14, 15, 16 and 17.
  for (const { days, share } of RECEIVING_PROGRESS)
    receiveUnits(workspace, departureTime + days * DAY, { id, share });
}

function getShipmentStatus({ closed, due, items }: Consignment, now: number): string {
  if (closed) return "CLOSED";
  // `due` is a day number, and a shipment counts as arrived one day early: with 20, from the start
  // of day 19. Units received before that also make it "RECEIVING".
  const hasArrived = due !== null && now >= (due - 1) * DAY;
  return hasArrived || items.some(({ received }) => received > 0) ? "RECEIVING" : "IN_TRANSIT";
}

/** Updates a shipment with its status in the account. */
export function updateShipmentStatus(
  context: PlanContext,
  shipment: Shipment,
  consignment?: Consignment,
): void {
  const { plan, now } = context;
  shipment.observed_at = toIsoString(now);
  // Before departure only the time of observation changes, so the status set by the booking
  // remains.
  const hasLeft = shipment.leaves_at !== null && shipment.leaves_at <= now;
  if (!consignment || !hasLeft) return;

  const status = getShipmentStatus(consignment, now);
  // The event is recorded before the shipment is overwritten, while it still holds the old status.
  if (status !== shipment.status)
    recordEvent(context, `${shipment.confirmation_id} is ${formatAmazonCode(status)}`, {
      kind: "status",
      from_status: shipment.status,
      to_status: status,
      source: "amazon:getShipment",
    });
  Object.assign(shipment, {
    status,
    shipped_units: sumBy(consignment.items, ({ units }) => units),
    received_units: sumBy(consignment.items, ({ received }) => received),
    items_observed_at: toIsoString(now),
  });
  // `shipped_units` is null until a shipment has been seen after its departure. The plan therefore
  // becomes "shipped" only when the last of its shipments has left, and this check has to follow
  // the update above.
  if (plan.stage === "confirmed" && plan.shipments.every(({ shipped_units }) => shipped_units !== null))
    plan.stage = "shipped";
}

export function observeShipments(context: PlanContext): void {
  for (const shipment of context.plan.shipments)
    updateShipmentStatus(context, shipment, findConsignment(context.workspace, shipment.consignment_id));
}
