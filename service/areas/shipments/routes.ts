import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import { searched } from "#service/kernel/lists.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { created, del, get, patch, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { calendarOf, dayText } from "#service/shop/days.ts";
import { amazonStepRoutes } from "./amazon/routes.ts";
import { planAnswer, summaryOf } from "./answers.ts";
import { CHANGES_PLAN, changed, contentsRoutes, demandOpen } from "./contents-routes.ts";
import { removeCostLots } from "./cost-lots.ts";
import { newPlan, type Plan, record, type Scene, setBoxes } from "./plan.ts";
import { keptPlans, keptSceneOf, plansOf, sceneOf } from "./plans.ts";
import { searchProducts } from "./search.ts";
import { address, boxContentSource, defaultsOf, shipmentSettingsRoutes } from "./settings.ts";

const MOST_ROWS = 100;
const LONGEST_NAME = 40;
const planName = z.string().trim().min(1).max(LONGEST_NAME);
const CREATES = { right: "shipments.plan", audit: "shipment.create" } as const;

const listQuery = z
  .object({
    q: z.string(),
    status: z.string(),
    mode: z.string(),
    destination: z.string(),
    since: z.iso.date(),
    until: z.iso.date(),
  })
  .partial();

function listPlans(
  workspace: Workspace,
  { q, status, mode, destination, since, until }: z.output<typeof listQuery>,
): ShipmentList {
  const matches = ({ stage, shipments, shipping_mode, created_at }: Plan) => {
    const day = dayText(calendarOf(workspace).dayAt(created_at));
    return (
      (!status || stage === status || shipments.some((it) => it.status === status)) &&
      (!mode || (shipping_mode ?? "SPD") === mode) &&
      (!destination ||
        shipments.some((it) => it.destination_fc?.startsWith(destination.trim().toUpperCase()))) &&
      day >= (since ?? day) &&
      day <= (until ?? day)
    );
  };
  const plans = searched(plansOf(workspace).filter(matches), q, ({ name, shipments, items }) => [
    name,
    ...shipments.map((shipment) => shipment.confirmation_id),
    ...items.map((item) => item.seller_sku),
  ]).toSorted((a, b) => b.updated_at - a.updated_at);
  return { plans: plans.slice(0, MOST_ROWS).map(summaryOf), total: plans.length };
}

function newDraft({ workspace, user, now }: Omit<Scene, "plan">, name: string, message: string): Scene {
  const scene = { workspace, user, now, plan: newPlan(workspace, defaultsOf(workspace), { name, now }) };
  keptPlans(workspace).set(scene.plan.id, scene.plan);
  record(scene, message);
  return scene;
}

function freeName({ workspace, now }: Omit<Scene, "plan">): string {
  const stem = `Shipment ${dayText(calendarOf(workspace).dayAt(now))}`;
  const taken = new Set([...keptPlans(workspace).values()].map(({ name }) => name));
  let name = stem;
  for (let number = 2; taken.has(name); number++) name = `${stem} (${number})`;
  return name;
}

export const shipmentRoutes = [
  ...shipmentSettingsRoutes,
  ...contentsRoutes,
  ...amazonStepRoutes,

  get("/shipments", "shipments.see", ({ workspace, query }) => listPlans(workspace, query(listQuery))),
  get("/shipments/search", "shipments.see", (context) =>
    searchProducts(context, context.query(z.object({ q: z.string().trim().min(2) })).q),
  ),
  get("/shipments/:id", "shipments.see", (context) => planAnswer(sceneOf(context))),

  post("/shipments", CREATES, (context) => {
    const { name } = context.body(z.object({ name: planName.nullish() }));
    return created(planAnswer(newDraft(context, name ?? freeName(context), "Draft created")));
  }),

  post("/shipments/:id/clone", CREATES, (context) => {
    const plan = structuredClone(sceneOf(context).plan);
    const { name, items, boxes, ship_from, marketplace_id, box_content_source } = plan;
    const scene = newDraft(context, `Copy of ${name}`.slice(0, LONGEST_NAME).trim(), `Cloned from “${name}”`);
    Object.assign(scene.plan, { ship_from, marketplace_id, box_content_source });
    scene.plan.items = items.map((item) => ({
      ...item,
      id: randomUUID(),
      cost_lot_id: null,
      // Keep the dates only if the original plan was canceled. Otherwise, the copy is for new goods.
      ...(plan.stage !== "cancelled" && { purchase_date: null, expiration: null }),
    }));
    setBoxes(scene.plan, boxes);
    return created(planAnswer(scene));
  }),

  patch("/shipments/:id", CHANGES_PLAN, (context) => {
    const scene = keptSceneOf(context);
    const changes = context.body(
      z.object({ name: planName, ship_from: address, box_content_source: boxContentSource }).partial(),
    );
    demandOpen(
      scene.plan,
      changes.ship_from ? "editable_items" : changes.box_content_source ? "editable_boxes" : "own",
    );
    Object.assign(scene.plan, changes);
    if (changes.name) record(scene, `Renamed to “${changes.name}”`);
    if (changes.ship_from) record(scene, "Ship-from address changed");
    return changed(scene);
  }),

  del("/shipments/:id", { right: "shipments.plan", audit: "shipment.delete" }, (context) => {
    const { plan } = sceneOf(context);
    if (plan.amazon_plan_id || plan.creation)
      refuse(409, "Amazon may have this plan, so it can't be deleted.");
    removeCostLots(context.workspace, plan.items);
    keptPlans(context.workspace).delete(plan.id);
    context.note({ target: plan.name });
  }),
];
