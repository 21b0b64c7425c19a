import { randomUUID } from "node:crypto";
import type {
  BoxData,
  InboundShipment,
  PlanBox,
  PlanEvent,
  PlanItem,
  ShipmentDefaults,
  ShipmentPlan,
} from "#core/api/records/shipments.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import type { Sku } from "#service/shop/sku.ts";
import { sumBy } from "#shared/arithmetic.ts";

export type Item = Omit<PlanItem, "packed" | "cost_lot" | "list_price" | "condition">;
export type Box = BoxData & Pick<PlanBox, "shipment_id" | "amazon_box_id" | "tracking_id">;

export interface Shipment extends InboundShipment {
  /** The shipment's ID in the account, once transportation is confirmed. */
  consignment_id: string | null;
  /** When the carrier picks up the shipment. This can be in the past. */
  leaves_at: number | null;
  /** The labels that were requested from Amazon. */
  box_paper: string | null;
  pallet_labels: number;
}

type DerivedField =
  "editable_items" | "editable_boxes" | "locked_reason" | "validation" | "cancellable" | "cancel_note";

/** A plan as it is stored. */
export interface Plan extends Omit<ShipmentPlan, DerivedField | "items" | "boxes" | "shipments" | "events"> {
  items: Item[];
  boxes: Box[];
  boxes_revision: number;
  shipments: Shipment[];
  /** `userId` is the person who caused the event, if known. */
  events: (PlanEvent & { userId?: string })[];
  /** The fees for the confirmed packing and placement, in cents. */
  option_fees?: number;
  created_at: number;
  updated_at: number;
  /** A step that Amazon is still processing, and the number of refreshes until it is done. */
  awaited: { step: string; body: unknown; refreshes: number } | null;
}

/** A plan, with the context in which it is read or changed. */
export interface PlanContext {
  workspace: Workspace;
  plan: Plan;
  now: number;
  /** The user who made the request. Missing if the change is automatic. */
  user?: User;
}

export function createPlan(
  { marketplace }: Workspace,
  defaults: ShipmentDefaults,
  { id = randomUUID(), name, now }: { id?: string; name: string; now: number },
): Plan {
  return {
    id,
    name,
    stage: "draft",
    origin: "draft",
    amazon_plan_id: null,
    amazon_observed_at: null,
    marketplace_id: defaults.marketplace_id ?? marketplace.id,
    ship_from: structuredClone(defaults.ship_from),
    contact: null,
    shipping_mode: null,
    ready_to_ship: null,
    freight: {},
    items: [],
    boxes: [],
    boxes_revision: 0,
    operation: { status: null, name: null, follow_up_pending: false, problems: [] },
    creation: null,
    prep_coverage: null,
    packing_options: [],
    placement_options: [],
    transport_options: [],
    shipments: [],
    box_content_source: defaults.box_content_source,
    events: [],
    last_error: null,
    created_at: now,
    updated_at: now,
    awaited: null,
  };
}

export const createItem = (
  { name, asin, fnsku, title }: Sku,
  quantity: number,
  { prep_owner, label_owner }: ShipmentDefaults,
  id: string = randomUUID(),
): Item => ({
  id,
  seller_sku: name,
  asin,
  fnsku,
  title,
  quantity,
  units_per_box: null,
  boxes: null,
  prep_owner,
  label_owner,
  prep: null,
  expiration: null,
  unit_cost: null,
  supplier_id: null,
  supplier_name: null,
  purchase_date: null,
  cost_lot_id: null,
});

/** Returns the number of pounds in one unit of weight. */
export const getPoundsPerUnit = (unit: string | null | undefined) => (unit === "KG" ? 2.2046 : 1);

export const getTotalPounds = (boxes: readonly Box[]) =>
  sumBy(boxes, ({ weight, weight_unit }) => Number(weight) * getPoundsPerUnit(weight_unit));

export function getLocks({ origin, stage, creation, awaited }: Plan) {
  const createLock = (locked_reason: string, { editable_boxes = false } = {}) => ({
    editable_items: false,
    editable_boxes,
    locked_reason,
  });
  if (origin === "amazon") return createLock("This plan was made in Seller Central. Change it there.");
  if (stage === "cancelled")
    return createLock("This plan was cancelled. Clone it to send these products again.");
  if (creation || (awaited && ["draft", "packing"].includes(stage)))
    return createLock("Products and boxes are locked until Amazon's answer is known.");
  if (stage === "draft") return { editable_items: true, editable_boxes: true, locked_reason: null };
  if (stage === "created" || stage === "packing")
    return createLock(
      "Amazon has the products of this plan. Its boxes can change until you confirm a packing option.",
      { editable_boxes: true },
    );
  return createLock("Amazon has the products and boxes of this plan, so they can't be changed anymore.");
}

export const isCancellable = ({ origin, stage, amazon_plan_id }: Plan) =>
  origin === "draft" && amazon_plan_id !== null && stage !== "shipped" && stage !== "cancelled";

export function setBoxes(plan: Plan, boxes: readonly BoxData[]): void {
  plan.boxes = boxes.map((box) => ({
    ...box,
    contents: { ...box.contents },
    shipment_id: null,
    amazon_box_id: null,
    tracking_id: null,
  }));
  plan.boxes_revision++;
}

export const getShipmentBoxes = (plan: Plan, { id }: Shipment) =>
  plan.boxes.filter((box) => box.shipment_id === id);

/** Adds an event to the plan's history, which is sorted newest first. */
export function recordEvent(
  { plan, now, user }: PlanContext,
  message: string,
  details: Partial<PlanEvent> = {},
): void {
  plan.updated_at = now;
  plan.events.unshift({
    id: `${plan.id}-${plan.events.length + 1}`,
    kind: "action",
    message,
    from_status: null,
    to_status: null,
    observed_at: toIsoString(now),
    source: "user",
    ...(user && { userId: user.id }),
    ...details,
  });
}
