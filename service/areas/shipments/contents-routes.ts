/** Routes for a plan's products, boxes and cost lots. */
import { z } from "zod";
import { unitsIn } from "#features/shipments/box.ts";
import { supplierId, suppliersOf } from "#service/areas/inventory/suppliers.ts";
import { latestOffer } from "#service/areas/listings/submissions.ts";
import { amount, typedDate } from "#service/kernel/fields.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, put } from "#service/kernel/route.ts";
import { accountOf } from "#service/shop/account.ts";
import { countOf } from "#shared/format.ts";
import { planAnswer } from "./answers.ts";
import { casePack, MOST_BOXES } from "./case-pack.ts";
import { addCostLots, previewCostLots, removeCostLots, syncCostLots } from "./cost-lots.ts";
import { locksOf, newItem, type Plan, record, type Scene, setBoxes } from "./plan.ts";
import { keptSceneOf, sceneOf } from "./plans.ts";
import { boxSize, defaultsOf, unitOwner } from "./settings.ts";
import { isShippable } from "./validation.ts";

export const CHANGES_PLAN = { right: "shipments.plan", audit: "shipment.update" } as const;
const FILES_COSTS = { right: "shipments.plan", audit: "shipment.cost_lots" } as const;
/**
 * Changes to boxes aren't in the audit log. The page saves them after every pause in typing, which would flood the log.
 */
const PACKS = { right: "shipments.plan", audit: false } as const;

export function demandOpen(plan: Plan, what: "editable_items" | "editable_boxes" | "own"): void {
  const locks = locksOf(plan);
  if (what === "own" ? plan.origin !== "draft" : !locks[what])
    refuse(409, { code: "locked", reason: locks.locked_reason });
}

function demandRevision(plan: Plan, expected: number): void {
  demandOpen(plan, "editable_boxes");
  if (expected !== plan.boxes_revision)
    refuse(409, {
      code: "conflict",
      revision: plan.boxes_revision,
      reason: "The boxes were changed elsewhere.",
    });
}

export function changed(scene: Scene) {
  scene.plan.updated_at = scene.now;
  return planAnswer(scene);
}

const count = z.int().min(1).max(500_000);
const itemFields = z
  .object({
    quantity: count,
    units_per_box: count,
    boxes: count,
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
    .array(boxSize.extend({ contents: z.record(z.string(), z.number().nonnegative()) }))
    .max(MOST_BOXES),
  expected_revision: z.int(),
});
const replacing = z.object({ replace: z.boolean().default(true) });

const itemOf = ({ items }: Plan, id: string) =>
  found(
    items.find((item) => item.id === id),
    "This product isn't in the shipment.",
  );

export const contentsRoutes = [
  post("/shipments/:id/items", CHANGES_PLAN, (context) => {
    const scene = keptSceneOf(context);
    const { workspace, plan } = scene;
    demandOpen(plan, "editable_items");
    const wanted = context
      .body(z.array(z.object({ seller_sku: z.string(), quantity: count })).min(1))
      .map((line) => {
        const sku = accountOf(workspace).sku(line.seller_sku);
        if (!sku || !isShippable(sku)) refuse(422, `${line.seller_sku} isn't one of your FBA listings.`);
        return { sku, quantity: line.quantity };
      });
    for (const { sku, quantity } of wanted) {
      const item = plan.items.find(({ seller_sku }) => seller_sku === sku.sku);
      if (item) item.quantity += quantity;
      else {
        // Use the cost that was entered with the offer until a purchase is on record.
        const { cost = null, supplier } = (sku.lots.length === 0 && latestOffer(workspace, sku.sku)) || {};
        plan.items.push({
          ...newItem(sku, quantity, defaultsOf(workspace)),
          unit_cost: cost,
          ...(supplier && { supplier_id: supplierId(supplier), supplier_name: supplier }),
        });
      }
      record(scene, `Added ${countOf(quantity, "unit")} of ${sku.sku}`);
    }
    return changed(scene);
  }),

  patch("/shipments/:id/items/:item", CHANGES_PLAN, (context) => {
    const scene = keptSceneOf(context);
    const item = itemOf(scene.plan, context.params.item);
    const all = context.body(itemFields);
    const { clear_expiration, clear_supplier, supplier_id, ...fields } = all;
    demandOpen(
      scene.plan,
      Object.keys(all).every((field) => COST_FIELDS.includes(field)) ? "own" : "editable_items",
    );
    const supplier =
      supplier_id &&
      found(
        suppliersOf(scene.workspace).find(({ id }) => id === supplier_id),
        "This supplier doesn't exist.",
      );
    Object.assign(item, {
      ...(supplier && { supplier_id, supplier_name: supplier.name }),
      ...(clear_supplier && { supplier_id: null, supplier_name: null }),
      ...(clear_expiration && { expiration: null }),
      ...fields,
    });
    context.note({ details: { sku: item.seller_sku } });
    return changed(scene);
  }),

  del("/shipments/:id/items/:item", CHANGES_PLAN, (context) => {
    const scene = keptSceneOf(context);
    const { plan } = scene;
    const removed = itemOf(plan, context.params.item);
    const { seller_sku: sku } = removed;
    demandOpen(plan, "editable_items");
    removeCostLots(scene.workspace, [removed]);
    plan.items = plan.items.filter((item) => item !== removed);
    if (plan.boxes.some((box) => unitsIn(box, sku) > 0))
      setBoxes(
        plan,
        plan.boxes.map(({ contents: { [sku]: _, ...contents }, ...box }) => ({ ...box, contents })),
      );
    record(scene, `Removed ${sku}`);
    context.note({ details: { sku } });
    return changed(scene);
  }),

  put("/shipments/:id/boxes", PACKS, (context) => {
    const scene = keptSceneOf(context);
    const { boxes, expected_revision } = context.body(boxFields);
    demandRevision(scene.plan, expected_revision);
    // Drop products that have since been removed from the plan. They have no column on the page, so nobody could
    // remove them.
    const isPlanned = ([sku]: [string, number]) => scene.plan.items.some((item) => item.seller_sku === sku);
    setBoxes(
      scene.plan,
      boxes.map((box) => ({
        ...box,
        contents: Object.fromEntries(Object.entries(box.contents).filter(isPlanned)),
      })),
    );
    return changed(scene);
  }),

  post(
    "/shipments/:id/boxes/case-pack/preview",
    PACKS,
    (context) => casePack(sceneOf(context), context.body(replacing).replace).preview,
  ),

  post("/shipments/:id/boxes/case-pack", CHANGES_PLAN, (context) => {
    const scene = keptSceneOf(context);
    const { replace, expected_revision } = context.body(replacing.extend({ expected_revision: z.int() }));
    demandRevision(scene.plan, expected_revision);
    setBoxes(scene.plan, casePack(scene, replace).boxes);
    record(scene, "Boxes made from case packs");
    return changed(scene);
  }),

  get("/shipments/:id/cost-lots", "member", (context) => previewCostLots(sceneOf(context))),
  post("/shipments/:id/cost-lots", FILES_COSTS, (context) => fileCosts(context, addCostLots)),
  post("/shipments/:id/cost-lots/sync", FILES_COSTS, (context) => fileCosts(context, syncCostLots)),
];

function fileCosts(context: Context & { params: { id: string } }, work: (scene: Scene) => object) {
  const scene = keptSceneOf(context);
  const { plan } = scene;
  demandOpen(plan, "own");
  if (plan.stage === "cancelled") refuse(409, { code: "locked", reason: locksOf(plan).locked_reason });
  const outcome = work(scene);
  context.note({ target: plan.name });
  return { ...outcome, plan: changed(scene) };
}
