/** Turns the simulated seller's past consignments into shipment plans. */
import type { WireBox } from "#core/api/records/shipments.ts";
import { supplierId } from "#service/areas/inventory/suppliers.ts";
import { DAY, DAY_NAME, HOUR, iso } from "#service/kernel/clock.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, dayText } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import type { Consignment } from "#service/shop/sku.ts";
import { observe } from "./amazon/journey.ts";
import { book, transportOptions } from "./amazon/offers.ts";
import { type Item, newItem, newPlan, type Plan, record, setBoxes } from "./plan.ts";
import { carton, sendSeeded, unitsACarton } from "./seed.ts";
import { seededDefaults } from "./settings.ts";

const DAYS_LISTED = { small: 21, large: 240 };
const FREIGHT_FROM_BOXES = 50;

const made = derivedOf((_: Workspace) => new Map<string, Plan>());

/**
 * Returns the plans, oldest first. They are cached, because finished plans never change and unfinished ones only change
 * once a day.
 */
export function restockPlans(workspace: Workspace): Plan[] {
  const account = accountOf(workspace);
  const first = account.today - DAYS_LISTED[workspace.world.size];
  return account.consignments
    .filter(({ due, sent }) => due !== null && sent >= first)
    .map((consignment) => {
      const key = `${consignment.id} ${consignment.closed || account.today}`;
      const plan =
        made(workspace).get(key) ??
        planOf(workspace, consignment, calendarOf(workspace).startOf(account.today));
      made(workspace).set(key, plan);
      return plan;
    });
}

function itemsOf(workspace: Workspace, { id, sent, items }: Consignment): Item[] {
  const defaults = seededDefaults(workspace);
  return items.map(({ sku, units }) => {
    const item = newItem(sku, units, defaults, `${id}-${sku.index}`);
    const lot = sku.lots.find((it) => it.id === `lot-${sku.index}-${sent}`);
    if (!lot) return item;
    return {
      ...item,
      unit_cost: money(lot.landed - lot.extra),
      supplier_id: lot.supplier && supplierId(lot.supplier),
      supplier_name: lot.supplier,
      purchase_date: dayText(lot.day),
      cost_lot_id: lot.id,
    };
  });
}

const cartonsOf = ({ items }: Consignment): WireBox[] =>
  items.flatMap(({ sku, units }) => {
    const most = unitsACarton(sku);
    return Array.from({ length: Math.ceil(units / most) }, (_, index) =>
      carton([{ sku, units: Math.min(most, units - index * most) }]),
    );
  });

function planOf(workspace: Workspace, consignment: Consignment, today: number): Plan {
  const { id, sent, due, closed } = consignment;
  const now = calendarOf(workspace).startOf(sent) + 10 * HOUR;
  const name = `Restock ${DAY_NAME.format(sent * DAY)}`;
  const plan = newPlan(workspace, seededDefaults(workspace), {
    id: uuidOf(`${workspace.id} ${id}`),
    name,
    now,
  });
  const scene = { workspace, plan, now };
  plan.items = itemsOf(workspace, consignment);
  setBoxes(plan, cartonsOf(consignment));
  plan.shipping_mode = plan.boxes.length >= FREIGHT_FROM_BOXES ? "LTL" : "SPD";
  plan.ready_to_ship = dayText(sent);
  record(scene, "Draft created");
  sendSeeded(scene, "transport", 1);

  const shipment = plan.shipments[0]!;
  book(scene, shipment, transportOptions(scene, shipment)[0]!);
  record(scene, "Transportation confirmed", {
    kind: "operation",
    source: "amazon:confirmTransportationOptions",
  });
  Object.assign(shipment, {
    consignment_id: id,
    leaves_at: now,
    voidable_until: null,
    box_paper: "PackageLabel_Thermal",
    labels_available: true,
    labels_fetched_at: iso(now),
  });
  // Some plans were created in Seller Central.
  Object.assign(
    plan,
    sent % 8 === 0 ? { origin: "amazon", stage: "amazon", events: [] } : { stage: "shipped" },
  );

  const readAt = Math.min(today, closed ? calendarOf(workspace).endOf(due ?? sent) : Infinity);
  observe({ ...scene, now: readAt }, shipment, consignment);
  plan.amazon_observed_at = iso(readAt);
  if (!closed) plan.updated_at = now;
  return plan;
}
