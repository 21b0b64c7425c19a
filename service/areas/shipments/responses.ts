/*
 * Builds what the API returns for shipment plans: a full response for one plan and a short summary
 * for lists. The full response starts from the plan's own fields, drops the internal ones, and
 * adds values worked out per request, such as locks, validation, barcode text and box mapping. The
 * code here builds new objects and assigns nothing to the plan itself. The price and sync-time
 * helpers need no plan, so product search uses them too.
 */
import type {
  PlanBox,
  PlanEvent,
  ShipmentPlan,
  ShipmentSummary,
  StoredOfferPrice,
} from "#core/api/records/shipments.ts";
import { boxesFromServer, getPackedEntries, groupAlikeBoxes, unitsBySku } from "#features/shipments/box.ts";
import { countPlannedUnits } from "#features/shipments/plan-stages.ts";
import { getStockSyncTime } from "#service/areas/inventory/sync.ts";
import { getBuyBoxPrice } from "#service/areas/listings/catalog.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import type { Product } from "#service/world/world.ts";
import { roundTo, sum } from "#shared/arithmetic.ts";
import { getCostLotState } from "./cost-lots.ts";
import { type Box, getLocks, isCancellable, type Plan, type PlanContext } from "./plan.ts";
import { validatePlan } from "./validation.ts";

type WorkspaceContext = Omit<PlanContext, "plan">;

/** Returns the time of the last inventory sync, which is when stock and prices were read. */
export const getLastSyncTime = ({ workspace, now }: WorkspaceContext) =>
  toIsoString(getStockSyncTime(workspace) ?? now);

/**
 * Gives null for a missing product and also for a price of 0, because the check below is for any
 * falsy amount. The price is dated with the last sync and not with the request.
 */
export function getStoredPrice(context: WorkspaceContext, product?: Product | null): StoredOfferPrice | null {
  const { workspace } = context;
  const amount = product && getBuyBoxPrice(workspace, product);
  if (!amount) return null;
  return {
    amount: roundTo(amount, 2),
    currency: workspace.marketplace.currency,
    observed_at: getLastSyncTime(context),
    source_label: "Amazon Buy Box",
  };
}

/**
 * Builds the text for a box's 2D barcode. Both fields are null if the plan doesn't use such
 * barcodes or the box has no matching shipment. Otherwise exactly one is set: the content, or the
 * problem that prevents it.
 */
function createBarcodeContent(plan: Plan, box: Box): Pick<PlanBox, "content_2d" | "content_2d_problem"> {
  const shipment = plan.shipments.find(({ id }) => id === box.shipment_id);
  if (plan.box_content_source !== "BARCODE_2D" || !shipment)
    return { content_2d: null, content_2d_problem: null };
  const packedItems = getPackedEntries(box).map(([sku, units]) => ({
    sku,
    units,
    item: plan.items.find(({ seller_sku }) => seller_sku === sku),
  }));
  // A SKU that is packed but absent from the plan's items counts as unlabeled too. One such SKU
  // withholds the content of the whole box, and the message names the first one found.
  const unlabeled = packedItems.find(({ item }) => !item?.fnsku);
  if (unlabeled) return { content_2d: null, content_2d_problem: `${unlabeled.sku} has no FNSKU.` };
  // Each SKU gets its own group of fields. For 12 units of X001 that expire on 2026-03-31, slicing
  // off the century and removing the hyphens gives "FNSKU:X001,QTY:12,EXP:260331".
  const fields = packedItems.map(({ units, item }) => {
    // The format of the date is YYMMDD.
    const expirationField = item?.expiration ? `,EXP:${item.expiration.slice(2).replaceAll("-", "")}` : "";
    return `FNSKU:${item?.fnsku},QTY:${units}${expirationField}`;
  });
  // `join()` without an argument separates the parts with commas, the same separator that the
  // fields use inside.
  return {
    content_2d: ["AMZN", `PO:${shipment.confirmation_id}`, ...fields].join(),
    content_2d_problem: null,
  };
}

/** Converts an event to the format of the API. If a colleague caused the event, `source` is their name. */
function toEventResponse(
  { workspace, user }: PlanContext,
  { userId, ...event }: Plan["events"][number],
): PlanEvent {
  // `userId` is taken out of the event in the parameter list, so the internal id stays out of the
  // response on every path. Events of the current user keep the source "user".
  if (event.source !== "user" || !userId || userId === user?.id) return event;
  const colleague = workspace.users.get(userId);
  // An empty name falls back to the email address, which is why this uses `||` and not `??`.
  return { ...event, source: colleague ? colleague.name || colleague.email : "A former member" };
}

function toBoxResponses(plan: Plan): PlanBox[] {
  // Groups with three boxes and one box give the sizes [3, 3, 3, 1]. The lookup by index below
  // depends on the groups listing the boxes in the plan's order.
  const groups = groupAlikeBoxes(boxesFromServer(plan.boxes));
  /** How many identical boxes are next to each other, for each box. */
  const groupSizes = groups.flatMap(({ keys }) => keys.map(() => keys.length));
  // The id and number come from the position, so removing a box renumbers the ones after it. They
  // follow the spread so that they replace fields of the same name.
  return plan.boxes.map((box, index) => ({
    ...box,
    ...createBarcodeContent(plan, box),
    id: `${plan.id}-box-${index + 1}`,
    number: index + 1,
    mapping: box.amazon_box_id && groupSizes[index]! > 1 ? "interchangeable" : null,
  }));
}

/** Returns a message for each box that has a carrier, but no match at Amazon. */
function findUnmappedBoxes({ boxes, shipments }: Plan): string[] {
  const messages: string[] = [];
  for (const [index, { shipment_id, amazon_box_id }] of boxes.entries()) {
    const hasCarrier = shipments.some(({ id, carrier }) => id === shipment_id && carrier);
    // The number is counted from 1, like `number` in the box responses, so the message points to
    // the right box.
    if (hasCarrier && !amazon_box_id) messages.push(`No box at Amazon matches box ${index + 1}.`);
  }
  return messages;
}

function describeCancellation({ stage }: Plan): string {
  const consequence =
    stage === "confirmed"
      ? "Amazon cancels the shipments and voids partnered carriers. Once a void window has closed, the plan can't be cancelled."
      : "No carrier is booked yet, so cancelling costs nothing. You can't reopen the plan, but you can clone it.";
  return `${consequence} Buy costs added from this plan will be deleted. Add them again with the next shipment.`;
}

export function toPlanResponse(context: PlanContext): ShipmentPlan {
  const { plan } = context;
  // The four fields named here are left out of `publicFields` and so out of the response. A new
  // internal field on the plan must be added here, or it will be sent to clients.
  const { created_at, updated_at, awaited, option_fees, ...publicFields } = plan;
  const account = getAccount(context.workspace);
  // Counted once for the whole plan, so that each item needs just a lookup. An item that is in no
  // box gets 0 below.
  const packedBySku = unitsBySku(plan.boxes);
  // The order matters: the keys after the spreads replace the plan's raw events, items, boxes and
  // shipments with their converted forms.
  return {
    ...publicFields,
    ...getLocks(plan),
    events: plan.events.map((event) => toEventResponse(context, event)),
    items: plan.items.map((item) => {
      // The SKU may not be found in the account. The price and condition are then null, while the
      // item itself stays in the response.
      const sku = account.findSku(item.seller_sku);
      return {
        ...item,
        packed: packedBySku.get(item.seller_sku) ?? 0,
        cost_lot: getCostLotState(account, item),
        list_price: getStoredPrice(context, sku?.product),
        condition: sku?.offer ? sku.condition : null,
      };
    }),
    boxes: toBoxResponses(plan),
    shipments: plan.shipments.map(
      ({ consignment_id, leaves_at, box_paper, pallet_labels, ...shipment }) => shipment,
    ),
    validation: validatePlan(context),
    box_mapping_issues: findUnmappedBoxes(plan),
    cancellable: isCancellable(plan),
    cancel_note: describeCancellation(plan),
  };
}

export function toPlanSummary({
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
  // Nulls are dropped before duplicates are. Three shipments with the destinations "ABE8", "ABE8"
  // and null give ["ABE8"].
  const getDistinct = (field: "status" | "confirmation_id" | "destination_fc") => [
    ...new Set(shipments.map((shipment) => shipment[field]).filter((value) => value !== null)),
  ];
  // Null means that no shipment has a count yet, which differs from a known count of 0. Counts of
  // 40, null and 15 add up to 55.
  const sumUnits = (field: "shipped_units" | "received_units") => {
    const knownUnits = shipments.map((shipment) => shipment[field]).filter((units) => units !== null);
    return knownUnits.length > 0 ? sum(knownUnits) : null;
  };
  return {
    id,
    name,
    stage,
    origin,
    shipping_mode,
    sku_count: items.length,
    box_count: boxes.length,
    unit_count: countPlannedUnits(items),
    shipment_statuses: getDistinct("status"),
    shipment_ids: getDistinct("confirmation_id"),
    destinations: getDistinct("destination_fc"),
    shipped_units: sumUnits("shipped_units"),
    received_units: sumUnits("received_units"),
    updated_at: toIsoString(updated_at),
  };
}
