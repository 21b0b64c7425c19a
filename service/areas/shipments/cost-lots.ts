import type { CostLotState, CostLotsPreview } from "#core/api/records/shipments.ts";
import { unitsBySku } from "#features/shipments/box.ts";
import { usualExtra } from "#service/areas/inventory/settings.ts";
import { supplierId } from "#service/areas/inventory/suppliers.ts";
import { uuidOf } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { calendarOf, dayText, FIRST_DAY, parseDay } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import { type Lot, listOf } from "#service/shop/sku.ts";
import { boxesOf, type Item, type Plan, type Scene } from "./plan.ts";
import { keptPlans } from "./plans.ts";

export const lotOf = (account: Account, { seller_sku, cost_lot_id }: Item) =>
  account.sku(seller_sku)?.lots.find(({ id }) => id === cost_lot_id);

type Standing = Pick<Lot, "day" | "extra" | "supplier" | "isDayGuessed">;

/** The lot that an item asks for. What the item doesn't say stays as `standing` has it. */
const wantedLot = (item: Item, standing: Standing): NewLot => ({
  sku: item.seller_sku,
  units: item.quantity,
  landed: centsOf(item.unit_cost ?? 0) + standing.extra,
  extra: standing.extra,
  supplier: item.supplier_name ?? standing.supplier,
  ...(item.purchase_date
    ? { day: parseDay(item.purchase_date) }
    : { day: standing.day, isDayGuessed: standing.isDayGuessed }),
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

/** The same when a product is taken out of its shipment and put in again: its purchase is corrected, not made twice. */
const lotIdOf = ({ id }: Plan, { seller_sku }: Item) => uuidOf(`cost lot of ${id} ${seller_sku}`);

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

/**
 * Units on record that are at home, or left with this very shipment: purchases bring them, other shipments take them.
 * One that took more than there was had goods whose purchase isn't on record.
 */
function unitsFor(
  { workspace, plan }: Scene,
  { seller_sku, quantity: wanted }: Item,
  shipped: ReturnType<typeof lotsShipped>,
): number {
  const account = accountOf(workspace);
  const sku = account.sku(seller_sku)!;
  // Of what was bought while the SKU was sent in another way, some has sold from home.
  const since = sku.formerly.at(-1)?.until ?? FIRST_DAY;
  const lots = [
    ...account.stock(sku).left.filter(({ day }) => day >= FIRST_DAY && day < since),
    ...sku.lots.filter(({ day }) => day >= since),
  ];
  // What was entered for the stock isn't this, unless it has as many units and is as new.
  const newSince = calendarOf(workspace).dayAt(plan.created_at) - 14;
  const isForItem = ({ units, day, isOfStock }: Lot) => !isOfStock || (units === wanted && day > newSince);
  const bought = lots.filter((lot) => !shipped.has(lot.id) && isForItem(lot));

  const hasOwnLot = ({ items }: Plan) =>
    items.some((it) => it.seller_sku === seller_sku && lotOf(account, it));
  const apart = new Set(
    [...keptPlans(workspace).values()]
      .filter((it) => it === plan || hasOwnLot(it))
      .flatMap(({ shipments }) => shipments.map((it) => it.consignment_id)),
  );
  const taken = account.consignments
    .filter(({ id }) => !apart.has(id))
    .flatMap(({ sent, items }) =>
      items.filter((it) => it.sku === sku).map(({ units }) => ({ day: sent, units: -units })),
    );
  return [...bought, ...taken]
    .sort((a, b) => a.day - b.day)
    .reduce((atHome, { units }) => Math.max(0, atHome + units), 0);
}

/** The items whose costs are to be filed, those whose purchase was filed elsewhere, and why any is left out. */
function unfiledOf(scene: Scene) {
  const account = accountOf(scene.workspace);
  const shipped = lotsShipped(scene.workspace);
  const costed: Item[] = [];
  const bought: { item: Item; lot: Lot }[] = [];
  const skipped: string[] = [];
  for (const item of scene.plan.items.filter((it) => !it.cost_lot_id)) {
    const { seller_sku, quantity, unit_cost } = item;
    const onRecord = unitsFor(scene, item, shipped);
    if (unit_cost === null) {
      const open = quantity - onRecord;
      if (onRecord <= 0) skipped.push(`${seller_sku} has no buy cost`);
      else if (open > 0)
        skipped.push(
          `${seller_sku}: ${open} of its ${quantity} units have no buy cost. Add them in Inventory`,
        );
      continue;
    }
    const filed = lotOf(account, { ...item, cost_lot_id: lotIdOf(scene.plan, item) });
    if ((filed && !listOf(filed)) || onRecord < quantity) {
      costed.push(item);
      continue;
    }
    // A larger one went into several shipments, and would shrink to this one's units.
    const sku = account.sku(seller_sku)!;
    const { left } = account.stock(sku);
    const unsold = new Set(left.map(({ id }) => id));
    const whole = sku.lots.filter(
      ({ id, units }) => units === quantity && unsold.has(id) && !shipped.has(id),
    );
    const cost = centsOf(unit_cost);
    const isAtCost = ({ landed, extra }: Lot) => landed - extra === cost;
    const lot = whole.findLast(isAtCost) ?? whole.at(-1);
    if (lot) bought.push({ item, lot });
    skipped.push(
      (lot ? [lot] : sku.lots).some(isAtCost)
        ? `${seller_sku}: its purchase is on record already`
        : `${seller_sku}: its purchase is on record at another cost, so ${money(cost)} isn't filed. If this is another purchase, add it in Inventory`,
    );
  }
  return { costed, bought, skipped };
}

export function previewCostLots(scene: Scene): CostLotsPreview {
  const { costed, skipped } = unfiledOf(scene);
  const lots = costed.map(({ seller_sku, quantity, unit_cost }) => ({
    seller_sku,
    quantity,
    unit_cost: money(centsOf(unit_cost ?? 0)),
  }));
  return { lots, skipped };
}

function follow(item: Item, { landed, extra, day, isDayGuessed, supplier }: Omit<Lot, "id">): void {
  item.unit_cost = money(landed - extra);
  if (!isDayGuessed) item.purchase_date = dayText(day);
  if (supplier) Object.assign(item, { supplier_id: supplierId(supplier), supplier_name: supplier });
}

/**
 * Items say what an invoice has corrected, or the next sync would bring the old cost back. One of other units isn't
 * theirs alone: it would shrink to what they sent.
 */
export function followInvoice(workspace: Workspace, lots: readonly NewLot[], gone: readonly string[]): void {
  const corrected = new Map<string | null | undefined, NewLot | null>(lots.map((lot) => [lot.id, lot]));
  for (const id of gone) corrected.set(id, null);
  for (const item of [...keptPlans(workspace).values()].flatMap(({ items }) => items)) {
    const lot = corrected.get(item.cost_lot_id);
    if (lot?.units === item.quantity) follow(item, lot);
    else if (lot !== undefined) item.cost_lot_id = null;
  }
}

export function addCostLots(scene: Scene) {
  const { workspace, plan } = scene;
  const account = accountOf(workspace);
  const { costed, bought, skipped } = unfiledOf(scene);
  for (const { item, lot } of bought) {
    item.cost_lot_id = lot.id;
    follow(item, lot);
  }
  // The costs may come late: what was sold meanwhile came from this purchase.
  const day = calendarOf(workspace).dayAt(plan.created_at);
  const lots = costed.map((item) => {
    item.cost_lot_id = lotIdOf(plan, item);
    const extra = usualExtra(workspace, item.seller_sku);
    const standing = lotOf(account, item) ?? { day, extra, supplier: null, isDayGuessed: true };
    return { ...wantedLot(item, standing), id: item.cost_lot_id };
  });
  if (lots.length > 0) account.addLots(lots);
  return { created: lots.length, skipped };
}

export function syncCostLots({ workspace, plan }: Scene) {
  const account = accountOf(workspace);
  const withStatus = (status: string) =>
    plan.items.filter((item) => costLotState(account, item)?.status === status);
  const diverged = withStatus("diverged");
  for (const item of diverged) {
    const lot = lotOf(account, item)!;
    account.replaceLot(lot.id, wantedLot(item, lot));
  }
  return {
    updated: diverged.length,
    skipped: withStatus("missing").map((item) => `${item.seller_sku}: its cost lot was deleted`),
  };
}
