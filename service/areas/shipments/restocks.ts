/** Turns the simulated seller's past consignments into shipment plans. */
import type { BoxData } from "#core/api/records/shipments.ts";
import { createSupplierId } from "#service/areas/inventory/suppliers.ts";
import { DAY, DAY_FORMAT, HOUR, toIsoString } from "#service/kernel/clock.ts";
import { createUuid } from "#service/kernel/random.ts";
import { defineCache } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatDay, getCalendar } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import type { Consignment } from "#service/shop/sku.ts";
import { updateShipmentStatus } from "./amazon/journey.ts";
import { bookCarrier, createTransportOptions } from "./amazon/offers.ts";
import { createItem, createPlan, type Item, type Plan, recordEvent, setBoxes } from "./plan.ts";
import { advanceSeededPlan, createCarton, getUnitsPerCarton } from "./seed.ts";
import { createDefaults } from "./settings.ts";

/**
 * The limits are in days and keyed by the size of the world. The first day is included: if today
 * is day 1000, a large world goes back to day 760.
 */
const MAX_PLAN_AGE_DAYS = { small: 21, large: 240 };
const MIN_FREIGHT_BOXES = 50;

const getPlanCache = defineCache((_: Workspace) => new Map<string, Plan>());

/**
 * Returns the plans, oldest first. They are cached, because finished plans never change and unfinished ones only change
 * once a day.
 */
export function getRestockPlans(workspace: Workspace): Plan[] {
  const account = getAccount(workspace);
  const firstDay = account.today - MAX_PLAN_AGE_DAYS[workspace.world.size];
  return account.consignments
    .filter(({ due, sent }) => due !== null && sent >= firstDay)
    .map((consignment) => {
      // A closed consignment has a fixed key, so its plan is built once and reused. The key of an
      // open one contains the day, so the first call on a new day builds it again. Closing changes
      // the key as well, which leads to one last build with the final state.
      const version = consignment.closed ? "finished" : account.today;
      const key = `${consignment.id} ${version}`;
      const plan =
        getPlanCache(workspace).get(key) ??
        createRestockPlan(workspace, consignment, getCalendar(workspace).startOf(account.today));
      getPlanCache(workspace).set(key, plan);
      return plan;
    });
}

/**
 * The item id combines the consignment and the SKU's index, so a rebuilt plan has the same item
 * ids as before.
 */
function createItems(workspace: Workspace, { id, sent, items }: Consignment): Item[] {
  const defaults = createDefaults(workspace);
  return items.map(({ sku, units }) => {
    const item = createItem(sku, units, defaults, `${id}-${sku.index}`);
    // Lots are found by an id made of the SKU's index and the day of sending. Without such a lot,
    // the item keeps the values from `createItem` and has no cost details from here.
    const lot = sku.lots.find((it) => it.id === `lot-${sku.index}-${sent}`);
    if (!lot) return item;
    // The extra costs are taken off the landed cost while both are in cents, before the conversion
    // to an amount.
    return {
      ...item,
      unit_cost: centsToAmount(lot.landed - lot.extra),
      supplier_id: lot.supplier && createSupplierId(lot.supplier),
      supplier_name: lot.supplier,
      purchase_date: formatDay(lot.day),
      cost_lot_id: lot.id,
    };
  });
}

/**
 * Packs each SKU separately, so no carton is mixed. With 50 units and room for 22, there are three
 * cartons: 22, 22, and the remaining 6.
 */
const createCartons = ({ items }: Consignment): BoxData[] =>
  items.flatMap(({ sku, units }) => {
    const maxUnits = getUnitsPerCarton(sku);
    return Array.from({ length: Math.ceil(units / maxUnits) }, (_, index) =>
      createCarton([{ sku, units: Math.min(maxUnits, units - index * maxUnits) }]),
    );
  });

/**
 * Replays the plan's life in order: draft, boxes, Amazon's steps, carrier, and finally the
 * shipment's status. Later steps read what earlier ones put on the plan, so the order must stay.
 * `today` is a timestamp, unlike `sent` and `due`, which are day numbers.
 */
function createRestockPlan(workspace: Workspace, consignment: Consignment, today: number): Plan {
  const { id, sent, due, closed } = consignment;
  // The whole plan is dated ten hours into the day of sending, and every event recorded here uses
  // that time.
  const now = getCalendar(workspace).startOf(sent) + 10 * HOUR;
  const name = `Restock ${DAY_FORMAT.format(sent * DAY)}`;
  // The id is made from the workspace and the consignment, and not from the current day, so each
  // rebuild passes in the same text.
  const plan = createPlan(workspace, createDefaults(workspace), {
    id: createUuid(`${workspace.id} ${id}`),
    name,
    now,
  });
  const context = { workspace, plan, now };
  plan.items = createItems(workspace, consignment);
  setBoxes(plan, createCartons(consignment));
  plan.shipping_mode = plan.boxes.length >= MIN_FREIGHT_BOXES ? "LTL" : "SPD";
  plan.ready_to_ship = formatDay(sent);
  recordEvent(context, "Draft created");
  advanceSeededPlan(context, "transport", { shipmentCount: 1 });

  // The shipment exists because the call above advanced the plan to "transport" with a shipment
  // count of 1.
  const shipment = plan.shipments[0]!;
  bookCarrier(context, shipment, createTransportOptions(context, shipment)[0]!);
  recordEvent(context, "Transportation confirmed", {
    kind: "operation",
    source: "amazon:confirmTransportationOptions",
  });
  // These values come after the booking, so they win over any that it has set. `consignment_id`
  // ties the shipment to its source.
  Object.assign(shipment, {
    consignment_id: id,
    leaves_at: now,
    voidable_until: null,
    box_paper: "PackageLabel_Thermal",
    labels_available: true,
    labels_fetched_at: toIsoString(now),
  });
  // Some plans were created in Seller Central.
  Object.assign(
    plan,
    sent % 8 === 0 ? { origin: "amazon", stage: "amazon", events: [] } : { stage: "shipped" },
  );

  // A closed consignment is read at the end of its due day, or today if that is earlier. For an
  // open one, Infinity removes that limit, so it's read as of today.
  const readAt = Math.min(today, closed ? getCalendar(workspace).endOf(due ?? sent) : Infinity);
  updateShipmentStatus({ ...context, now: readAt }, shipment, consignment);
  plan.amazon_observed_at = toIsoString(readAt);
  // Set last, so that the daily rebuild of an open plan doesn't make it look newly edited in lists
  // sorted by this time.
  if (!closed) plan.updated_at = now;
  return plan;
}
