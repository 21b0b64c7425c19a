/**
 * Simulates a shipment's journey to Amazon. The account is always up to date, but a plan only changes when its status
 * is read.
 */

import { amazonWord } from "#features/shipments/amazon-shipping-terms.ts";
import { unitsBySku } from "#features/shipments/box.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { hash } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { parseDay } from "#service/shop/days.ts";
import { centsOf } from "#service/shop/money.ts";
import type { Consignment } from "#service/shop/sku.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { costLotIdOf } from "../cost-lots.ts";
import { boxesOf, record, type Scene, type Shipment } from "../plan.ts";

/** The share of units that Amazon has received, by days since the shipment left. */
const COUNTS = [
  { days: 4, share: 0.35 },
  { days: 5, share: 0.7 },
  { days: 6, share: 0.9 },
  { days: 7, share: 1 },
];

const consignmentOf = (workspace: Workspace, id: string | null) =>
  accountOf(workspace).consignments.findLast((consignment) => consignment.id === id);

const count = task("shipments.count", (workspace, { id, share }: { id: string; share: number }) => {
  const consignment = consignmentOf(workspace, id);
  if (!consignment || consignment.closed) return;
  const isShort = hash(`${workspace.id} ${id}`) % 3 === 0;
  const counted = consignment.items.map(({ sku, units }, index) => ({
    sku: sku.sku,
    units: Math.ceil((units - (isShort && index === 0 ? Math.min(2, Math.floor(units / 10)) : 0)) * share),
  }));
  accountOf(workspace).receive(id, counted, share === 1);
});

/** Adds the shipment to the account, which then counts its units as inbound. */
export function consign({ workspace, plan }: Scene, shipment: Shipment): void {
  const units = [...unitsBySku(boxesOf(plan, shipment))].map(([sku, units]) => {
    const item = plan.items.find(({ seller_sku }) => seller_sku === sku);
    return { sku, units, claim: item && costLotIdOf(item) };
  });
  // The first shipment includes the fees for the plan's packing and placement.
  const optionFees = shipment === plan.shipments[0] ? (plan.option_fees ?? 0) : 0;
  shipment.consignment_id = accountOf(workspace).send(
    units,
    optionFees + centsOf(shipment.quote_amount ?? 0),
    plan.ready_to_ship ? parseDay(plan.ready_to_ship) : undefined,
  );
}

export function leave({ workspace }: Scene, shipment: Shipment, at: number): void {
  const id = shipment.consignment_id;
  if (id === null || shipment.leaves_at !== null) return;
  shipment.leaves_at = at;
  for (const { days, share } of COUNTS) count(workspace, at + days * DAY, { id, share });
}

/** Updates a shipment with its status in the account. */
export function observe(scene: Scene, shipment: Shipment, consignment?: Consignment): void {
  const { plan, now } = scene;
  shipment.observed_at = iso(now);
  if (!consignment || now < (shipment.leaves_at ?? Infinity)) return;

  const total = (field: "units" | "received") => sumOf(consignment.items, (item) => item[field]);
  const received = total("received");
  const isAtTheDock = consignment.due !== null && now >= (consignment.due - 1) * DAY;
  const status = consignment.closed ? "CLOSED" : received > 0 || isAtTheDock ? "RECEIVING" : "IN_TRANSIT";
  if (status !== shipment.status)
    record(scene, `${shipment.confirmation_id} is ${amazonWord(status)}`, {
      kind: "status",
      from_status: shipment.status,
      to_status: status,
      source: "amazon:getShipment",
    });
  Object.assign(shipment, {
    status,
    shipped_units: total("units"),
    received_units: received,
    items_observed_at: iso(now),
  });
  if (plan.stage === "confirmed" && plan.shipments.every(({ shipped_units }) => shipped_units !== null))
    plan.stage = "shipped";
}

export function observeAll(scene: Scene): void {
  for (const shipment of scene.plan.shipments)
    observe(scene, shipment, consignmentOf(scene.workspace, shipment.consignment_id));
}
