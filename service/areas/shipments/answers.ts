/*
 * Turns stored plans into the records that the API returns: planAnswer gives a plan in full and
 * summaryOf a short version with counts and totals. Both build new objects and leave the plan's
 * own fields as they are. planAnswer drops internal fields and adds what isn't stored with the
 * plan, such as packed units, prices, box numbers, barcode text and validation. Part of that comes
 * from the workspace and account at the time of the call, so the answer for an unchanged plan can
 * differ later.
 */
import type {
  PlanBox,
  PlanEvent,
  ShipmentPlan,
  ShipmentSummary,
  StoredOfferPrice,
} from "#core/api/records/shipments.ts";
import { boxesFromServer, groupAlikeBoxes, packedEntries, unitsBySku } from "#features/shipments/box.ts";
import { plannedUnits } from "#features/shipments/plan-stages.ts";
import { stockSyncedAt } from "#service/areas/inventory/sync.ts";
import { localBuyBoxPrice } from "#service/areas/listings/catalog.ts";
import { iso } from "#service/kernel/clock.ts";
import { accountOf } from "#service/shop/account.ts";
import type { Product } from "#service/world/world.ts";
import { rounded } from "#shared/arithmetic.ts";
import { costLotState } from "./cost-lots.ts";
import { type Box, isCancellable, locksOf, type Plan, type Scene } from "./plan.ts";
import { validate } from "./validation.ts";

/**
 * Leaves out the plan, so that prices and the sync time can be asked for where no plan is at hand.
 */
type Moment = Omit<Scene, "plan">;

/** Returns the time of the last inventory sync, which is when stock and prices were read. */
export const lastSync = ({ workspace, now }: Moment) => iso(stockSyncedAt(workspace) ?? now);

export function storedPrice(moment: Moment, product?: Product | null): StoredOfferPrice | null {
  const { workspace } = moment;
  const amount = product && localBuyBoxPrice(workspace, product);
  // Covers a missing product, a missing price and a price of zero alike, so zero isn't reported as
  // a price.
  if (!amount) return null;
  return {
    amount: rounded(amount, 2),
    currency: workspace.marketplace.currency,
    observed_at: lastSync(moment),
    source_label: "Amazon Buy Box",
  };
}

/**
 * Builds the text of a box's 2D barcode. Both fields are null if the plan doesn't use such
 * barcodes or the box isn't in a shipment yet, so a problem is reported just where a barcode is
 * expected.
 */
function content2d(plan: Plan, box: Box): Pick<PlanBox, "content_2d" | "content_2d_problem"> {
  const shipment = plan.shipments.find(({ id }) => id === box.shipment_id);
  if (plan.box_content_source !== "BARCODE_2D" || !shipment)
    return { content_2d: null, content_2d_problem: null };
  const held = packedEntries(box).map(([sku, units]) => ({
    sku,
    units,
    item: plan.items.find(({ seller_sku }) => seller_sku === sku),
  }));
  // One SKU without an FNSKU, or one that isn't among the plan's items, leaves the whole box
  // without a barcode, because the text would otherwise list its contents incompletely. The first
  // such SKU is named.
  const unlabeled = held.find(({ item }) => !item?.fnsku);
  if (unlabeled) return { content_2d: null, content_2d_problem: `${unlabeled.sku} has no FNSKU.` };
  const fields = held.map(({ units, item }) => {
    // Drops the century and the hyphens: 2027-03-31 becomes `,EXP:270331`. The comma is part of
    // the text, so an item without a date leaves no empty field.
    const expires = item?.expiration ? `,EXP:${item.expiration.slice(2).replaceAll("-", "")}` : "";
    return `FNSKU:${item?.fnsku},QTY:${units}${expires}`;
  });
  // `join` puts commas between the parts, as in `AMZN,PO:<confirmation
  // ID>,FNSKU:<code>,QTY:5,EXP:270331`. A box with several SKUs repeats the part from FNSKU on.
  return {
    content_2d: ["AMZN", `PO:${shipment.confirmation_id}`, ...fields].join(),
    content_2d_problem: null,
  };
}

/** Converts an event to the format of the API. If a colleague caused the event, `source` is their name. */
function eventAnswer({ workspace, user }: Scene, { userId, ...event }: Plan["events"][number]): PlanEvent {
  // The user's ID is taken out of the event in every case. The reader's own events keep `user` as
  // their source, as do those without a known user.
  if (event.source !== "user" || !userId || userId === user?.id) return event;
  const colleague = workspace.users.get(userId);
  // A colleague without a name is shown by email. A user who is no longer in the workspace can't
  // be looked up and gets the general wording.
  return { ...event, source: colleague ? colleague.name || colleague.email : "A former member" };
}

export function planAnswer(scene: Scene): ShipmentPlan {
  const { plan } = scene;
  // Takes out the fields that the API doesn't return, so a new internal field of the plan has to
  // be added here or it will be sent along.
  const { created_at: _, updated_at: __, awaited: ___, option_fees: ____, ...kept } = plan;
  const account = accountOf(scene.workspace);
  const packed = unitsBySku(plan.boxes);
  // Gives one flag per box: groups of two and one become true, true, false. The flags are read by
  // box index below, which relies on the groups listing the boxes in the plan's order.
  const isAlike = groupAlikeBoxes(boxesFromServer(plan.boxes)).flatMap(({ keys }) =>
    keys.map(() => keys.length > 1),
  );
  // The stored fields come first, so the lists built below replace them. Box IDs and numbers come
  // from the position in the list, so the second box of a plan ends in `-box-2`, and removing the
  // first would turn it into `-box-1`.
  return {
    ...kept,
    ...locksOf(plan),
    events: plan.events.map((event) => eventAnswer(scene, event)),
    items: plan.items.map((item) => {
      // The account may not know the SKU. The price and condition are then null, and the item is
      // still returned.
      const sku = account.sku(item.seller_sku);
      return {
        ...item,
        packed: packed.get(item.seller_sku) ?? 0,
        cost_lot: costLotState(account, item),
        list_price: storedPrice(scene, sku?.product),
        condition: sku?.offer ? sku.condition : null,
      };
    }),
    boxes: plan.boxes.map((box, index) => ({
      ...box,
      ...content2d(plan, box),
      id: `${plan.id}-box-${index + 1}`,
      number: index + 1,
      mapping: box.amazon_box_id && isAlike[index] ? "interchangeable" : null,
    })),
    shipments: plan.shipments.map(
      ({ consignment_id, leaves_at, box_paper, pallet_labels, ...shipment }) => shipment,
    ),
    validation: validate(scene),
    box_mapping_issues: plan.boxes.flatMap(({ shipment_id, amazon_box_id }, index) =>
      !amazon_box_id && plan.shipments.some(({ id, carrier }) => id === shipment_id && carrier)
        ? `No box at Amazon matches box ${index + 1}.`
        : [],
    ),
    cancellable: isCancellable(plan),
    cancel_note: `${
      plan.stage === "confirmed"
        ? "Amazon cancels the shipments and voids partnered carriers. Once a void window has closed, the plan can't be cancelled."
        : "No carrier is booked yet, so cancelling costs nothing. You can't reopen the plan, but you can clone it."
    } Buy costs added from this plan will be deleted. Add them again with the next shipment.`,
  };
}

export function summaryOf({
  id,
  name,
  stage,
  origin,
  shipping_mode,
  items,
  boxes,
  shipments,
  updated_at,
}: Plan): ShipmentSummary {
  // Null values become empty lists, which flatMap drops. The Set keeps the first of equal values,
  // so two shipments to the same place give one destination.
  const distinct = (field: "status" | "confirmation_id" | "destination_fc") => [
    ...new Set(shipments.flatMap((shipment) => shipment[field] ?? [])),
  ];
  const sum = (field: "shipped_units" | "received_units") => {
    const known = shipments.flatMap((shipment) => shipment[field] ?? []);
    // Tells unknown from zero: 5, null and 0 add up to 5, but if no shipment has a number, the
    // result is null. The length check is also needed because `reduce` without a start value
    // throws on an empty list.
    return known.length > 0 ? known.reduce((total, units) => total + units) : null;
  };
  return {
    id,
    name,
    stage,
    origin,
    shipping_mode,
    sku_count: items.length,
    box_count: boxes.length,
    unit_count: plannedUnits(items),
    shipment_statuses: distinct("status"),
    shipment_ids: distinct("confirmation_id"),
    destinations: distinct("destination_fc"),
    shipped_units: sum("shipped_units"),
    received_units: sum("received_units"),
    updated_at: iso(updated_at),
  };
}
