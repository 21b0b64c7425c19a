/** The costs of a plan's products become cost lots when people add them, and go with their goods if these never leave. */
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

/** Known before the cost is added: the goods may leave first. */
export const costLotIdOf = ({ id }: Item) => uuidOf(`cost lot of ${id}`);

const lotOf = (account: Account, { seller_sku, cost_lot_id }: Item) => {
  const sku = account.sku(seller_sku);
  return sku && enteredLot(sku, cost_lot_id);
};

/** The lot that an item asks for. What the item doesn't say stays as `standing` has it. */
const wantedLot = <Standing extends Omit<Lot, "units" | "landed">>(item: Item, standing: Standing) => ({
  ...standing,
  sku: item.seller_sku,
  units: item.quantity,
  landed: centsOf(item.unit_cost ?? 0) + standing.extra,
  supplier: item.supplier_name ?? standing.supplier,
  day: item.purchase_date ? parseDay(item.purchase_date) : standing.day,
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
    // The costs may come late, when some of the units have been sold.
    day: calendarOf(workspace).dayAt(plan.created_at),
    extra: usualExtra(workspace, item.seller_sku),
    supplier: null,
    enteredWith: "shipment",
  });

/** The items without a cost lot, and what is said of those that have no cost either. */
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
        `${item.seller_sku}: ${item.quantity - units} of its ${item.quantity} units are on record already`,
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

/** For products that don't leave with their plan any more. */
export function removeCostLots(workspace: Workspace, items: readonly Item[]): void {
  for (const { cost_lot_id } of items) if (cost_lot_id) accountOf(workspace).removeLot(cost_lot_id);
}
