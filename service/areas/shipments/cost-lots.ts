/**
 * Turns the costs of a plan's products into cost lots when the user adds them. They are deleted if the products never
 * ship.
 */
import type { CostLotState, CostLotsPreview } from "#core/api/records/shipments.ts";
import { getUsualExtraCost } from "#service/areas/inventory/settings.ts";
import { createUuid } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, getAccount } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { formatDay, getCalendar, parseDay } from "#service/shop/days.ts";
import { centsToAmount, toWholeCents } from "#service/shop/money.ts";
import { findEnteredLot, type Lot } from "#service/shop/sku.ts";
import type { Item, PlanContext } from "./plan.ts";

/** The ID is known before the cost is added, because the goods may ship first. */
export const getCostLotId = ({ id }: Item) => createUuid(`cost lot of ${id}`);

const findCostLot = (account: Account, { seller_sku, cost_lot_id }: Item) => {
  const sku = account.findSku(seller_sku);
  return sku && findEnteredLot(sku, cost_lot_id);
};

/** Builds the cost lot for an item. Details that the item doesn't have are taken from `base`. */
const buildCostLot = <Base extends Omit<Lot, "units" | "landed">>(item: Item, base: Base) => ({
  ...base,
  sku: item.seller_sku,
  units: item.quantity,
  landed: toWholeCents(item.unit_cost ?? 0) + base.extra,
  supplier: item.supplier_name ?? base.supplier,
  day: item.purchase_date ? parseDay(item.purchase_date) : base.day,
});

export function getCostLotState(account: Account, item: Item): CostLotState | null {
  if (!item.cost_lot_id) return null;
  const lot = findCostLot(account, item);
  if (!lot) return { status: "missing", differences: [] };
  const describeLot = ({ landed, extra, units, day, supplier }: Omit<Lot, "id">) => [
    `cost ${centsToAmount(landed - extra)}`,
    `${units} units`,
    `bought ${formatDay(day)}`,
    supplier ?? "no supplier",
  ];
  const expectedFacts = describeLot(buildCostLot(item, lot));
  const differences = describeLot(lot).flatMap((fact, i) =>
    fact === expectedFacts[i] ? [] : `${fact} in the lot, ${expectedFacts[i]} here`,
  );
  return { status: differences.length > 0 ? "diverged" : "in_sync", differences };
}

const createCostLot = ({ workspace, plan }: PlanContext, item: Item): NewLot & { id: string } =>
  buildCostLot(item, {
    id: getCostLotId(item),
    // Use the day the plan was created, because some units may have been sold before the cost is added.
    day: getCalendar(workspace).getDayAt(plan.created_at),
    extra: getUsualExtraCost(workspace, item.seller_sku),
    supplier: null,
    enteredWith: "shipment",
  });

/** Returns the items without a cost lot. Those that have no cost either are `skipped`, with a message. */
function findItemsWithoutLot({ items }: PlanContext["plan"]) {
  const itemsWithoutLot = items.filter(({ cost_lot_id }) => !cost_lot_id);
  return {
    itemsWithCost: itemsWithoutLot.filter(({ unit_cost }) => unit_cost !== null),
    skipped: itemsWithoutLot.flatMap(({ seller_sku, unit_cost }) =>
      unit_cost === null ? `${seller_sku} has no buy cost here` : [],
    ),
  };
}

export function previewCostLots({ plan }: PlanContext): CostLotsPreview {
  const { itemsWithCost, skipped } = findItemsWithoutLot(plan);
  const lots = itemsWithCost.map(({ seller_sku, quantity, unit_cost }) => ({
    seller_sku,
    quantity,
    unit_cost: centsToAmount(toWholeCents(unit_cost ?? 0)),
  }));
  return { lots, skipped };
}

export function addCostLots(context: PlanContext) {
  const account = getAccount(context.workspace);
  const { itemsWithCost, skipped } = findItemsWithoutLot(context.plan);
  const lots = itemsWithCost.map((item) => createCostLot(context, item));
  if (lots.length > 0) account.addLots(lots);
  let created = 0;
  for (const [i, item] of itemsWithCost.entries()) {
    item.cost_lot_id = lots[i]!.id;
    const units = account.findLot(item.cost_lot_id)?.lot.units ?? 0;
    if (units > 0) created++;
    if (units < item.quantity)
      skipped.push(
        `${item.seller_sku}: ${item.quantity - units} of its ${item.quantity} units are already on record`,
      );
  }
  return { created, skipped };
}

export function syncCostLots({ workspace, plan }: PlanContext) {
  const account = getAccount(workspace);
  const findItemsByStatus = (status: string) =>
    plan.items.filter((item) => getCostLotState(account, item)?.status === status);
  const changedItems = findItemsByStatus("diverged");
  if (changedItems.length > 0)
    account.addLots(changedItems.map((item) => buildCostLot(item, findCostLot(account, item)!)));
  return {
    updated: changedItems.length,
    skipped: findItemsByStatus("missing").map((item) => `${item.seller_sku}: its cost lot was deleted`),
  };
}

/** Removes the cost lots of products that won't ship with their plan. */
export function removeCostLots(workspace: Workspace, items: readonly Item[]): void {
  for (const { cost_lot_id } of items) if (cost_lot_id) getAccount(workspace).removeLot(cost_lot_id);
}
