/**
 * Turns the costs of a plan's products into cost lots when the user adds them. They are deleted if the products never
 * ship.
 */
import type { CostLotState, CostLotsPreview } from "#core/api/records/shipments.ts";
import { usualExtra } from "#service/areas/inventory/settings.ts";
import { uuidOf } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { calendarOf, dayText, parseDay } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import { enteredLot, type Lot } from "#service/shop/sku.ts";
import type { Item, Scene } from "./plan.ts";

/** The ID is known before the cost is added, because the goods may ship first. */
export const costLotIdOf = ({ id }: Item) => uuidOf(`cost lot of ${id}`);

const lotOf = (account: Account, { seller_sku, cost_lot_id }: Item) => {
  const sku = account.sku(seller_sku);
  return sku && enteredLot(sku, cost_lot_id);
};

/** Builds the cost lot for an item. Details that the item doesn't have are taken from `base`. */
const wantedLot = <Base extends Omit<Lot, "units" | "landed">>(item: Item, base: Base) => ({
  ...base,
  sku: item.seller_sku,
  units: item.quantity,
  landed: centsOf(item.unit_cost ?? 0) + base.extra,
  supplier: item.supplier_name ?? base.supplier,
  day: item.purchase_date ? parseDay(item.purchase_date) : base.day,
});

export function costLotState(account: Account, item: Item): CostLotState | null {
  if (!item.cost_lot_id) return null;
  const lot = lotOf(account, item);
  if (!lot) return { status: "missing", differences: [] };
  const facts = ({ landed, extra, units, day, supplier }: Omit<Lot, "id">) => [
    `cost ${money(landed - extra)}`,
    `${units} units`,
    `bought ${dayText(day)}`,
    supplier ?? "no supplier",
  ];
  const wanted = facts(wantedLot(item, lot));
  const differences = facts(lot).flatMap((fact, i) =>
    fact === wanted[i] ? [] : `${fact} in the lot, ${wanted[i]} here`,
  );
  return { status: differences.length > 0 ? "diverged" : "in_sync", differences };
}

const newLot = ({ workspace, plan }: Scene, item: Item): NewLot & { id: string } =>
  wantedLot(item, {
    id: costLotIdOf(item),
    // Use the day the plan was created, because some units may have been sold before the cost is added.
    day: calendarOf(workspace).dayAt(plan.created_at),
    extra: usualExtra(workspace, item.seller_sku),
    supplier: null,
    enteredWith: "shipment",
  });

/** Returns the items without a cost lot. Those that have no cost either are `skipped`, with a message. */
function unfiledOf({ items }: Scene["plan"]) {
  const unfiled = items.filter(({ cost_lot_id }) => !cost_lot_id);
  return {
    costed: unfiled.filter(({ unit_cost }) => unit_cost !== null),
    skipped: unfiled.flatMap(({ seller_sku, unit_cost }) =>
      unit_cost === null ? `${seller_sku} has no buy cost here` : [],
    ),
  };
}

export function previewCostLots({ plan }: Scene): CostLotsPreview {
  const { costed, skipped } = unfiledOf(plan);
  const lots = costed.map(({ seller_sku, quantity, unit_cost }) => ({
    seller_sku,
    quantity,
    unit_cost: money(centsOf(unit_cost ?? 0)),
  }));
  return { lots, skipped };
}

export function addCostLots(scene: Scene) {
  const account = accountOf(scene.workspace);
  const { costed, skipped } = unfiledOf(scene.plan);
  const lots = costed.map((item) => newLot(scene, item));
  if (lots.length > 0) account.addLots(lots);
  let created = 0;
  for (const [i, item] of costed.entries()) {
    item.cost_lot_id = lots[i]!.id;
    const units = account.lot(item.cost_lot_id)?.lot.units ?? 0;
    if (units > 0) created++;
    if (units < item.quantity)
      skipped.push(
        `${item.seller_sku}: ${item.quantity - units} of its ${item.quantity} units are already on record`,
      );
  }
  return { created, skipped };
}

export function syncCostLots({ workspace, plan }: Scene) {
  const account = accountOf(workspace);
  const withStatus = (status: string) =>
    plan.items.filter((item) => costLotState(account, item)?.status === status);
  const diverged = withStatus("diverged");
  if (diverged.length > 0) account.addLots(diverged.map((item) => wantedLot(item, lotOf(account, item)!)));
  return {
    updated: diverged.length,
    skipped: withStatus("missing").map((item) => `${item.seller_sku}: its cost lot was deleted`),
  };
}

/** Removes the cost lots of products that won't ship with their plan. */
export function removeCostLots(workspace: Workspace, items: readonly Item[]): void {
  for (const { cost_lot_id } of items) if (cost_lot_id) accountOf(workspace).removeLot(cost_lot_id);
}
