import type { CostLotState, CostLotsPreview } from "#core/api/records/shipments.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { calendarOf, dayText, parseDay } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import type { Lot } from "#service/shop/sku.ts";
import type { Item, Plan, Scene } from "./plan.ts";

export const lotOf = (account: Account, { seller_sku, cost_lot_id }: Item) =>
  account.sku(seller_sku)?.lots.find(({ id }) => id === cost_lot_id);

/** The lot that an item asks for. What the item doesn't say stays as `standing` has it. */
const wantedLot = (item: Item, standing: Pick<Lot, "day" | "extra">): NewLot => ({
  sku: item.seller_sku,
  day: item.purchase_date ? parseDay(item.purchase_date) : standing.day,
  units: item.quantity,
  landed: centsOf(item.unit_cost ?? 0) + standing.extra,
  extra: standing.extra,
  supplier: item.supplier_name,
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

function unfiledOf({ items }: Plan) {
  const unfiled = items.filter((item) => !item.cost_lot_id);
  return {
    costed: unfiled.filter((item) => item.unit_cost !== null),
    skipped: unfiled
      .filter((item) => item.unit_cost === null)
      .map((item) => `${item.seller_sku} has no buy cost`),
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

export function addCostLots({ workspace, plan }: Scene) {
  const { costed, skipped } = unfiledOf(plan);
  // The costs may come late: what was sold meanwhile came from this purchase.
  const day = calendarOf(workspace).dayAt(plan.created_at);
  const lots = costed.map((item) => wantedLot(item, { day, extra: 0 }));
  const ids = lots.length > 0 ? accountOf(workspace).addLots(lots) : [];
  for (const [i, item] of costed.entries()) item.cost_lot_id = ids[i]!;
  return { created: ids.length, skipped };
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
