/** Routes for a plan's products, boxes and cost lots. */
import { z } from "zod";
import { getSkuUnits } from "#features/shipments/box.ts";
import { createSupplierId, getSuppliers } from "#service/areas/inventory/suppliers.ts";
import { findLatestOffer } from "#service/areas/listings/submissions.ts";
import { amount, typedDate } from "#service/kernel/fields.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, put } from "#service/kernel/route.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatCount } from "#shared/format.ts";
import { createCasePackBoxes, MAX_BOXES } from "./case-pack.ts";
import { addCostLots, previewCostLots, removeCostLots, syncCostLots } from "./cost-lots.ts";
import { createItem, getLocks, type Plan, type PlanContext, recordEvent, setBoxes } from "./plan.ts";
import { requirePlan, requirePlanForUpdate } from "./plans.ts";
import { toPlanResponse } from "./responses.ts";
import { boxSizeFields, getShipmentDefaults, unitOwner } from "./settings.ts";
import { isShippable } from "./validation.ts";

export const PLAN_UPDATE_OPTIONS = { permission: "shipments.plan", audit: "shipment.update" } as const;
const COST_LOT_OPTIONS = { permission: "shipments.plan", audit: "shipment.cost_lots" } as const;
/**
 * Changes to boxes aren't in the audit log. The page saves them after every pause in typing, which would flood the log.
 */
const BOX_UPDATE_OPTIONS = { permission: "shipments.plan", audit: false } as const;

/** `details` are the plan's name and costs. They can always be edited, unless the plan was made in Seller Central. */
export function requireEditable(plan: Plan, part: "editable_items" | "editable_boxes" | "details"): void {
  // For `details` the stage doesn't matter, so a cancelled draft still passes. A caller that must
  // refuse cancelled plans has to check that itself, as `changeCostLots` does. The other two parts
  // follow `getLocks`, which also supplies the reason.
  const locks = getLocks(plan);
  const isEditable = part === "details" ? plan.origin === "draft" : locks[part];
  if (!isEditable) rejectRequest(409, { code: "locked", reason: locks.locked_reason });
}

function requireRevision(plan: Plan, expected: number): void {
  // The lock is checked first, so a locked plan answers `locked` even if the revision is out of
  // date as well.
  requireEditable(plan, "editable_boxes");
  // Two pages that both loaded revision 4 can't overwrite each other. The first save moves the
  // plan to 5, and the second, still sending 4, gets a 409 that carries 5.
  if (expected !== plan.boxes_revision)
    rejectRequest(409, {
      code: "conflict",
      revision: plan.boxes_revision,
      reason: "The boxes were changed elsewhere.",
    });
}

export function finishUpdate(planContext: PlanContext) {
  // Edits to a product and saved boxes record no event, so this line is what moves `updated_at`
  // for them. Call this after all changes, because the response is built from the plan as it
  // stands here.
  planContext.plan.updated_at = planContext.now;
  return toPlanResponse(planContext);
}

const positiveCount = z.int().min(1).max(500_000);
/**
 * A field that is left out keeps its value on the product. Removing a supplier or an expiration
 * date takes the separate `clear_` flags, which can only be true.
 */
const itemFields = z
  .object({
    quantity: positiveCount,
    units_per_box: positiveCount,
    boxes: positiveCount,
    prep_owner: unitOwner,
    label_owner: unitOwner,
    expiration: typedDate,
    clear_expiration: z.literal(true),
    unit_cost: amount,
    supplier_id: z.string(),
    clear_supplier: z.literal(true),
    purchase_date: typedDate,
  })
  .partial();
/** These fields can still be edited after the products have been sent to Amazon. */
const COST_FIELDS = ["unit_cost", "supplier_id", "clear_supplier", "purchase_date"];

const boxFields = z.object({
  boxes: z
    .array(boxSizeFields.extend({ contents: z.record(z.string(), z.number().nonnegative()) }))
    .max(MAX_BOXES),
  expected_revision: z.int(),
});
/**
 * Leaving out `replace` means true, so a caller that only wants to add boxes has to send false.
 */
const replaceFields = z.object({ replace: z.boolean().default(true) });

const requireItem = ({ items }: Plan, id: string) =>
  requireFound(
    items.find((item) => item.id === id),
    "This product isn't in the shipment.",
  );

export const contentsRoutes = [
  post("/shipments/:id/items", PLAN_UPDATE_OPTIONS, (context) => {
    const planContext = requirePlanForUpdate(context);
    const { workspace, plan } = planContext;
    requireEditable(plan, "editable_items");
    // All lines are checked before the loop below touches the plan's products. One SKU that isn't
    // shippable rejects the request without adding the lines before it.
    const newLines = context
      .parseBody(z.array(z.object({ seller_sku: z.string(), quantity: positiveCount })).min(1))
      .map((line) => {
        const sku = getAccount(workspace).findSku(line.seller_sku);
        if (!sku || !isShippable(sku))
          rejectRequest(422, `${line.seller_sku} isn't one of your FBA listings.`);
        return { sku, quantity: line.quantity };
      });
    for (const { sku, quantity } of newLines) {
      // The lookup runs again for every line, so it also finds products added earlier in this
      // request. If a new SKU is listed with 10 and then 5 units, the first line creates the
      // product and the second raises it to 15.
      const item = plan.items.find(({ seller_sku }) => seller_sku === sku.name);
      if (item) item.quantity += quantity;
      else {
        // Use the cost that was entered with the offer until a purchase is on record.
        const offer = sku.lots.length === 0 ? findLatestOffer(workspace, sku.name) : undefined;
        const supplier = offer?.supplier;
        // The order of the spreads matters: `createItem` sets the cost and supplier to null, and
        // the offer's values then replace them. Without a supplier, the nulls stay.
        plan.items.push({
          ...createItem(sku, quantity, getShipmentDefaults(workspace)),
          unit_cost: offer?.cost ?? null,
          ...(supplier && { supplier_id: createSupplierId(supplier), supplier_name: supplier }),
        });
      }
      recordEvent(planContext, `Added ${formatCount(quantity, "unit")} of ${sku.name}`);
    }
    return finishUpdate(planContext);
  }),

  patch("/shipments/:id/items/:item", PLAN_UPDATE_OPTIONS, (context) => {
    const planContext = requirePlanForUpdate(context);
    const item = requireItem(planContext.plan, context.params.item);
    const changes = context.parseBody(itemFields);
    // The flags and `supplier_id` are taken out here so that `...fields` can't copy them onto the
    // stored product unchecked.
    const { clear_expiration, clear_supplier, supplier_id, ...fields } = changes;
    // One field outside the cost fields is enough to need `editable_items`: a cost alone can be
    // changed after the products are locked, but a cost sent with a quantity can't. An empty body
    // counts as `details`, because `every` is true for an empty list.
    requireEditable(
      planContext.plan,
      Object.keys(changes).every((field) => COST_FIELDS.includes(field)) ? "details" : "editable_items",
    );
    const supplier =
      supplier_id &&
      requireFound(
        getSuppliers(planContext.workspace).find(({ id }) => id === supplier_id),
        "This supplier doesn't exist.",
      );
    // Later spreads win. If a request both sets and clears the supplier, it ends up cleared; if it
    // both clears and sets the expiration date, the new date stays.
    Object.assign(item, {
      ...(supplier && { supplier_id, supplier_name: supplier.name }),
      ...(clear_supplier && { supplier_id: null, supplier_name: null }),
      ...(clear_expiration && { expiration: null }),
      ...fields,
    });
    context.addAuditDetails({ details: { sku: item.seller_sku } });
    return finishUpdate(planContext);
  }),

  del("/shipments/:id/items/:item", PLAN_UPDATE_OPTIONS, (context) => {
    const planContext = requirePlanForUpdate(context);
    const { plan } = planContext;
    const removedItem = requireItem(plan, context.params.item);
    const { seller_sku: sku } = removedItem;
    requireEditable(plan, "editable_items");
    // The product holds the ID of its cost lot, so the lot is removed together with it. Otherwise,
    // the lot would remain in the account with no product in the plan pointing to it.
    removeCostLots(planContext.workspace, [removedItem]);
    plan.items = plan.items.filter((item) => item !== removedItem);
    // `setBoxes` raises the revision, which makes box saves from open pages fail with a conflict.
    // It is skipped when no box holds the SKU. A box that held only this SKU stays in the plan,
    // empty.
    if (plan.boxes.some((box) => getSkuUnits(box, sku) > 0))
      setBoxes(
        plan,
        plan.boxes.map(({ contents: { [sku]: _, ...contents }, ...box }) => ({ ...box, contents })),
      );
    recordEvent(planContext, `Removed ${sku}`);
    context.addAuditDetails({ details: { sku } });
    return finishUpdate(planContext);
  }),

  put("/shipments/:id/boxes", BOX_UPDATE_OPTIONS, (context) => {
    const planContext = requirePlanForUpdate(context);
    const { boxes, expected_revision } = context.parseBody(boxFields);
    // This has to run before `setBoxes`, which raises the revision that is compared here.
    requireRevision(planContext.plan, expected_revision);
    // Drop products that have since been removed from the plan. They have no column on the page, so nobody could
    // remove them.
    const isPlanned = ([sku]: [string, number]) =>
      planContext.plan.items.some((item) => item.seller_sku === sku);
    // Besides replacing the list, this resets each box's shipment, Amazon box ID and tracking ID
    // to null.
    setBoxes(
      planContext.plan,
      boxes.map((box) => ({
        ...box,
        contents: Object.fromEntries(Object.entries(box.contents).filter(isPlanned)),
      })),
    );
    return finishUpdate(planContext);
  }),

  post(
    "/shipments/:id/boxes/case-pack/preview",
    BOX_UPDATE_OPTIONS,
    (context) => createCasePackBoxes(requirePlan(context), context.parseBody(replaceFields).replace).preview,
  ),

  post("/shipments/:id/boxes/case-pack", PLAN_UPDATE_OPTIONS, (context) => {
    // Unlike the saves while typing, this is a single deliberate action, so it uses the options
    // that write to the audit log.
    const planContext = requirePlanForUpdate(context);
    const { replace, expected_revision } = context.parseBody(
      replaceFields.extend({ expected_revision: z.int() }),
    );
    requireRevision(planContext.plan, expected_revision);
    setBoxes(planContext.plan, createCasePackBoxes(planContext, replace).boxes);
    recordEvent(planContext, "Boxes made from case packs");
    return finishUpdate(planContext);
  }),

  get("/shipments/:id/cost-lots", "member", (context) => previewCostLots(requirePlan(context))),
  post("/shipments/:id/cost-lots", COST_LOT_OPTIONS, (context) => changeCostLots(context, addCostLots)),
  post("/shipments/:id/cost-lots/sync", COST_LOT_OPTIONS, (context) => changeCostLots(context, syncCostLots)),
];

function changeCostLots(
  context: Context & { params: { id: string } },
  makeChanges: (target: PlanContext) => object,
) {
  const planContext = requirePlanForUpdate(context);
  const { plan } = planContext;
  requireEditable(plan, "details");
  // `details` lets cancelled plans through, so they are refused separately, with the same reason
  // that `getLocks` gives for their products.
  if (plan.stage === "cancelled")
    rejectRequest(409, { code: "locked", reason: getLocks(plan).locked_reason });
  // `makeChanges` edits the plan's products in place, for example by setting their `cost_lot_id`.
  // The response is therefore built afterwards, and its `plan` is added to the counts and messages
  // in the result.
  const result = makeChanges(planContext);
  context.addAuditDetails({ target: plan.name });
  return { ...result, plan: finishUpdate(planContext) };
}
