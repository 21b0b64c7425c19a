/*
 * Serves the routes that list, open, create, clone, edit and delete shipment plans, and combines
 * them with the routes for settings, contents and Amazon's steps. Most handlers look up a plan,
 * work on it, and return it through the response converters. New plans and clones both go through
 * one helper, which stores the draft in the workspace and records its first event. Edits check the
 * plan's locks before they change anything.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import { searchItems } from "#service/kernel/lists.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatDay, getCalendar } from "#service/shop/days.ts";
import { amazonStepRoutes } from "./amazon/routes.ts";
import { contentsRoutes, finishUpdate, PLAN_UPDATE_OPTIONS, requireEditable } from "./contents-routes.ts";
import { removeCostLots } from "./cost-lots.ts";
import { createPlan, type Plan, type PlanContext, recordEvent, setBoxes } from "./plan.ts";
import { getPlans, getStoredPlans, requirePlan, requirePlanForUpdate } from "./plans.ts";
import { toPlanResponse, toPlanSummary } from "./responses.ts";
import { searchProducts } from "./search.ts";
import { addressFields, boxContentSource, getShipmentDefaults, shipmentSettingsRoutes } from "./settings.ts";

const MAX_ROWS = 100;
const MAX_NAME_LENGTH = 40;
/**
 * Trimming comes before the length checks, so a name of spaces is rejected as empty.
 */
const planName = z.string().trim().min(1).max(MAX_NAME_LENGTH);
const PLAN_CREATION_OPTIONS = { permission: "shipments.plan", audit: "shipment.create" } as const;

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

type PlanFilters = z.output<typeof listQuery>;

/**
 * A plan must pass every filter that is given. Missing and empty filters let all plans through.
 */
function matchesFilters(workspace: Workspace, plan: Plan, filters: PlanFilters): boolean {
  const { stage, shipments, shipping_mode, created_at } = plan;
  const { status, mode, destination, since, until } = filters;
  // The status can be the stage of the plan or the status of any of its shipments, so one filter
  // covers both.
  if (status && stage !== status && !shipments.some((it) => it.status === status)) return false;
  // A plan without a chosen mode counts as "SPD", so it's found under that filter.
  if (mode && (shipping_mode ?? "SPD") !== mode) return false;
  // The destination is matched as a prefix, whatever its case: "abe" finds a shipment to "ABE8".
  const warehouse = destination?.trim().toUpperCase() ?? "";
  if (destination && !shipments.some((it) => it.destination_fc?.startsWith(warehouse))) return false;
  // The day is the one in the workspace's calendar. Both limits are inclusive and compared as
  // text, which relies on `formatDay` writing the year first, like the ISO dates in the query.
  const day = formatDay(getCalendar(workspace).getDayAt(created_at));
  if (since && day < since) return false;
  return !until || day <= until;
}

function listPlans(workspace: Workspace, filters: PlanFilters): ShipmentList {
  const matchingPlans = getPlans(workspace).filter((plan) => matchesFilters(workspace, plan, filters));
  const plans = searchItems(matchingPlans, filters.q, ({ name, shipments, items }) => [
    name,
    ...shipments.map((shipment) => shipment.confirmation_id),
    ...items.map((item) => item.seller_sku),
  ]).toSorted((a, b) => b.updated_at - a.updated_at);
  // The total is counted before the list is cut: 250 matches give 100 rows and a total of 250.
  // Sorting comes before the cut too, so the rows are the most recently updated plans.
  return { plans: plans.slice(0, MAX_ROWS).map(toPlanSummary), total: plans.length };
}

function createDraft(
  { workspace, user, now }: Omit<PlanContext, "plan">,
  name: string,
  message: string,
): PlanContext {
  const planContext = {
    workspace,
    user,
    now,
    plan: createPlan(workspace, getShipmentDefaults(workspace), { name, now }),
  };
  // The map holds the same object that is returned, not a copy. The clone route relies on this: it
  // fills in the plan afterwards without storing it again.
  getStoredPlans(workspace).set(planContext.plan.id, planContext.plan);
  recordEvent(planContext, message);
  return planContext;
}

/**
 * Numbering starts at 2, because the name without a number is the first. If "Shipment 2026-03-31"
 * and "Shipment 2026-03-31 (2)" are taken, the result ends in "(3)".
 */
function createUniqueName({ workspace, now }: Omit<PlanContext, "plan">): string {
  const baseName = `Shipment ${formatDay(getCalendar(workspace).getDayAt(now))}`;
  const takenNames = new Set([...getStoredPlans(workspace).values()].map(({ name }) => name));
  let name = baseName;
  for (let number = 2; takenNames.has(name); number++) name = `${baseName} (${number})`;
  return name;
}

export const shipmentRoutes = [
  ...shipmentSettingsRoutes,
  ...contentsRoutes,
  ...amazonStepRoutes,

  get("/shipments", "shipments.see", ({ workspace, parseQuery }) =>
    listPlans(workspace, parseQuery(listQuery)),
  ),
  get("/shipments/search", "shipments.see", (context) =>
    searchProducts(context, context.parseQuery(z.object({ q: z.string().trim().min(2) })).q),
  ),
  get("/shipments/:id", "shipments.see", (context) => toPlanResponse(requirePlan(context))),

  post("/shipments", PLAN_CREATION_OPTIONS, (context) => {
    // A missing or null name gets a generated one, while an empty name is rejected. Names that
    // users enter aren't checked for duplicates.
    const { name } = context.parseBody(z.object({ name: planName.nullish() }));
    return respondCreated(
      toPlanResponse(createDraft(context, name ?? createUniqueName(context), "Draft created")),
    );
  }),

  post("/shipments/:id/clone", PLAN_CREATION_OPTIONS, (context) => {
    // A deep copy keeps the new plan from sharing items, boxes or the address with the original,
    // where an edit to one would change both.
    const plan = structuredClone(requirePlan(context).plan);
    // Just these fields carry over. Shipments, Amazon's ids and the chosen mode are left behind,
    // so the copy starts again as a draft.
    const { name, items, boxes, ship_from, marketplace_id, box_content_source } = plan;
    // The prefix takes 8 of the 40 characters, so a name of 40 characters keeps its first 32.
    // Trimming removes a space left at the cut.
    const planContext = createDraft(
      context,
      `Copy of ${name}`.slice(0, MAX_NAME_LENGTH).trim(),
      `Cloned from “${name}”`,
    );
    Object.assign(planContext.plan, { ship_from, marketplace_id, box_content_source });
    // Items get new ids, and the link to the cost lot is cleared, because that lot belongs to the
    // original plan.
    planContext.plan.items = items.map((item) => ({
      ...item,
      id: randomUUID(),
      cost_lot_id: null,
      // Keep the dates only if the original plan was canceled. Otherwise, the copy is for new goods.
      ...(plan.stage !== "cancelled" && { purchase_date: null, expiration: null }),
    }));
    setBoxes(planContext.plan, boxes);
    return respondCreated(toPlanResponse(planContext));
  }),

  patch("/shipments/:id", PLAN_UPDATE_OPTIONS, (context) => {
    const planContext = requirePlanForUpdate(context);
    const changes = context.parseBody(
      z.object({ name: planName, ship_from: addressFields, box_content_source: boxContentSource }).partial(),
    );
    // Each kind of change has its own lock: the address depends on the items, the box content
    // source on the boxes, and the name on the details. The check must come before the assignment
    // below, so that a refused request leaves the plan as it was.
    if (changes.ship_from) requireEditable(planContext.plan, "editable_items");
    else if (changes.box_content_source) requireEditable(planContext.plan, "editable_boxes");
    else requireEditable(planContext.plan, "details");
    // Zod drops unknown keys, so the schema above is what limits which fields of the plan a
    // request can overwrite.
    Object.assign(planContext.plan, changes);
    if (changes.name) recordEvent(planContext, `Renamed to “${changes.name}”`);
    if (changes.ship_from) recordEvent(planContext, "Ship-from address changed");
    return finishUpdate(planContext);
  }),

  del("/shipments/:id", { permission: "shipments.plan", audit: "shipment.delete" }, (context) => {
    const { plan } = requirePlan(context);
    // `creation` counts as well as the id, since a plan may have reached Amazon before its id is
    // known here. The lines below depend on `rejectRequest` throwing.
    if (plan.amazon_plan_id || plan.creation)
      rejectRequest(409, "Amazon may have this plan, so it can't be deleted.");
    // The cost lots are found through the plan's items, so they're removed while the plan is still
    // at hand.
    removeCostLots(context.workspace, plan.items);
    getStoredPlans(context.workspace).delete(plan.id);
    context.addAuditDetails({ target: plan.name });
  }),
];
