import type { CostLotState, CostLotsPreview } from "#core/api/records/shipments.ts";
import { unitsBySku } from "#features/shipments/box.ts";
import { usualExtra } from "#service/areas/inventory/settings.ts";
import { uuidOf } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { calendarOf, dayText, parseDay } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import { type Lot, type Sku, toldLot } from "#service/shop/sku.ts";
import { leftOf } from "#service/shop/stock.ts";
import { sumOf } from "#ui/arithmetic.ts";
import { boxesOf, type Item, type Plan, type Scene } from "./plan.ts";
import { keptPlans } from "./plans.ts";

export const lotOf = (account: Account, { seller_sku, cost_lot_id }: Item) => {
  const sku = account.sku(seller_sku);
  return sku && toldLot(sku, cost_lot_id);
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

export function costLotState(account: Account, plan: Plan, item: Item): CostLotState | null {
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
  // One that adds nothing beside other purchases needs no update.
  const isOpen = account.lot(lot.id) && !isCalledOff(plan, item);
  return { status: differences.length > 0 && isOpen ? "diverged" : "in_sync", differences };
}

/** Whether nothing of an item went, or will go, with its plan. */
export function isCalledOff(plan: Plan, { seller_sku }: Item): boolean {
  const carriers = plan.shipments.filter((it) => unitsBySku(boxesOf(plan, it)).has(seller_sku));
  return (
    plan.stage === "cancelled" ||
    (carriers.length > 0 && carriers.every(({ status }) => status === "CANCELLED"))
  );
}

/** The lots that shipments name as their own. */
export const lotsShipped = (workspace: Workspace) =>
  new Set(
    [...keptPlans(workspace).values()].flatMap((plan) =>
      plan.items.filter((item) => !isCalledOff(plan, item)).map((item) => item.cost_lot_id),
    ),
  );

type Shipped = ReturnType<typeof lotsShipped>;

/** The purchases whose shipments were deleted or called off, the smallest first. */
const leftBehind = ({ claims }: Sku, shipped: Shipped): Lot[] =>
  claims
    .filter(({ id, left, removedOn }) => left && removedOn === undefined && !shipped.has(id))
    .sort((a, b) => a.units - b.units);

/** The next shipment of no more units takes one along. */
export const lotLeftBehind = (sku: Sku, quantity: number, shipped: Shipped): Lot | undefined =>
  leftBehind(sku, shipped).find(({ units }) => units >= quantity);

/** One of more units has several, which are told anew with it. */
function fileLots(workspace: Workspace, lots: readonly (NewLot & { id: string })[]): void {
  if (lots.length === 0) return;
  const account = accountOf(workspace);
  const shipped = lotsShipped(workspace);
  for (const { id, sku: name, units, left = [] } of lots) {
    const sku = account.sku(name)!;
    let added = left.length > 0 ? 0 : units - (toldLot(sku, id)?.units ?? 0);
    for (const it of leftBehind(sku, shipped)) {
      if (it.id === id || it.units > added) continue;
      added -= it.units;
      account.removeLot(it.id);
    }
  }
  account.addLots(lots);
}

/** What an item tells of its purchase. */
function claimOf({ workspace, plan }: Scene, item: Item, shipped: Shipped) {
  const left = plan.shipments.flatMap(({ consignment_id }) => consignment_id ?? []);
  const sku = accountOf(workspace).sku(item.seller_sku)!;
  // What has left had a purchase of its own.
  const known = left.length > 0 ? undefined : lotLeftBehind(sku, item.quantity, shipped);
  const wanted = wantedLot(item, {
    id: uuidOf(`cost lot of ${item.id}`),
    // The costs may come late: what was sold meanwhile came from this purchase.
    day: calendarOf(workspace).dayAt(plan.created_at),
    extra: usualExtra(workspace, item.seller_sku),
    supplier: null,
    ...known,
    enteredWith: "shipment" as const,
    left,
  });
  // The rest of it may go with another shipment.
  return {
    claim: { ...wanted, units: known?.units ?? wanted.units },
    isKnown: known?.landed === wanted.landed,
  };
}

/** The newest purchases, as far as they cover all that is at home, or at least so many units. */
function atHome(account: Account, sku: Sku, least: number): Lot[] {
  const units = Math.max(least, account.unitsAtHome(sku));
  return leftOf(sku.lots, sumOf(sku.lots, (lot) => lot.units) - units);
}

/** What the items without a lot tell of their purchases, how many units of each are new, and what is left out. */
function unfiledOf(scene: Scene) {
  const account = accountOf(scene.workspace);
  const shipped = lotsShipped(scene.workspace);
  const told = scene.plan.items
    .filter((item) => !item.cost_lot_id && !isCalledOff(scene.plan, item))
    .map((item) => ({ item, ...claimOf(scene, item, shipped) }));
  const open = account.openUnits(told.map(({ claim }) => claim));
  const unfiled = told.map(({ isKnown, ...it }, i) => ({ ...it, open: isKnown ? 0 : open[i]! }));

  const skipped = unfiled.flatMap(({ item: { seller_sku, quantity, unit_cost }, claim, open }) => {
    const recorded = Math.max(0, quantity - open);
    if (unit_cost === null) {
      if (recorded === 0) return `${seller_sku} has no buy cost`;
      const lacking = `${open} of its ${quantity} units have no buy cost. Add them in Inventory`;
      return open === 0 ? [] : `${seller_sku}: ${lacking}`;
    }
    if (recorded === 0) return [];
    if (open > 0) return `${seller_sku}: ${recorded} of its ${quantity} units are on record already`;
    const isAtCost = ({ landed, extra }: Omit<Lot, "id">) => landed - extra === claim.landed - claim.extra;
    return atHome(account, account.sku(seller_sku)!, quantity).some(isAtCost)
      ? `${seller_sku}: its purchase is on record already`
      : `${seller_sku}: its purchase is on record at another cost, so ${money(centsOf(unit_cost))} isn't filed. If this is another purchase, add it in Inventory`;
  });
  const calledOff = scene.plan.items.filter((item) => !item.cost_lot_id && isCalledOff(scene.plan, item));
  skipped.push(...calledOff.map(({ seller_sku }) => `${seller_sku} never left with this shipment`));
  return { costed: unfiled.filter(({ item }) => item.unit_cost !== null), skipped };
}

export function previewCostLots(scene: Scene): CostLotsPreview {
  const { costed, skipped } = unfiledOf(scene);
  const lots = costed
    .filter(({ open }) => open > 0)
    .map(({ item: { seller_sku, unit_cost }, open }) => ({
      seller_sku,
      quantity: open,
      unit_cost: money(centsOf(unit_cost ?? 0)),
    }));
  return { lots, skipped };
}

export function addCostLots(scene: Scene) {
  const { costed, skipped } = unfiledOf(scene);
  for (const { item, claim } of costed) item.cost_lot_id = claim.id;
  fileLots(
    scene.workspace,
    costed.map(({ claim }) => claim),
  );
  return { created: costed.filter(({ open }) => open > 0).length, skipped };
}

export function syncCostLots({ workspace, plan }: Scene) {
  const account = accountOf(workspace);
  const withStatus = (status: string) =>
    plan.items.filter((item) => costLotState(account, plan, item)?.status === status);
  const diverged = withStatus("diverged");
  fileLots(
    workspace,
    diverged.map((item) => wantedLot(item, lotOf(account, item)!)),
  );
  return {
    updated: diverged.length,
    skipped: withStatus("missing").map((item) => `${item.seller_sku}: its cost lot was deleted`),
  };
}
