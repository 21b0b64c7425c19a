import { hasAmazon } from "#service/kernel/access.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { HttpError, requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { observeShipments } from "./amazon/journey.ts";
import { refreshPlan } from "./amazon/run-step.ts";
import type { Plan, PlanContext } from "./plan.ts";
import { getRestockPlans } from "./restocks.ts";
import { createSeedPlans } from "./seed.ts";

/** The stored plans: those that users created, changed or imported, and the seeded ones. */
export const getStoredPlans = defineState(
  "shipments.plans",
  (workspace: Workspace) => new Map(createSeedPlans(workspace).map((plan) => [plan.id, plan])),
);

/** Returns the simulated restocks from this origin that nobody has changed or imported. */
const getUnstoredPlans = (workspace: Workspace, origin: Plan["origin"]) =>
  getRestockPlans(workspace).filter(
    (plan) => plan.origin === origin && !getStoredPlans(workspace).has(plan.id),
  );

export const getPlans = (workspace: Workspace): Plan[] => [
  ...getStoredPlans(workspace).values(),
  ...getUnstoredPlans(workspace, "draft"),
];

const isInTransit = ({ shipments }: Plan, time: number) =>
  shipments.some(({ leaves_at, status }) => leaves_at !== null && leaves_at <= time && status !== "CLOSED");

/**
 * Asks Amazon for the outcome of a step that is still in progress or whose response was lost. If the step is no longer
 * possible, the user has to repeat it.
 */
function updateAwaitedStep(context: PlanContext): void {
  try {
    refreshPlan(context);
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
  }
}

/**
 * Follows shipments until Amazon has received them. If it's unknown whether Amazon created a plan, the user has to
 * decide.
 */
defineRoutine("shipments.read-check-ins", { every: HOUR, maxMissedRuns: 60 * 24 }, (workspace, time) => {
  if (!hasAmazon(workspace)) return;
  for (const plan of getStoredPlans(workspace).values()) {
    const context = { workspace, plan, now: time };
    if (plan.awaited) updateAwaitedStep(context);
    if (!isInTransit(plan, time)) continue;
    observeShipments(context);
    plan.amazon_observed_at = toIsoString(time);
  }
});

interface PlanRequest {
  workspace: Workspace;
  user: User;
  now: number;
  params: { id: string };
}

/** Returns the plan in the request's URL, for reading. */
export function requirePlan({ workspace, user, now, params: { id } }: PlanRequest): PlanContext {
  const plan =
    getStoredPlans(workspace).get(id) ?? getUnstoredPlans(workspace, "draft").find((it) => it.id === id);
  return { workspace, user, now, plan: requireFound(plan, "This shipment doesn't exist.") };
}

/** Returns the plan in the request's URL, for changing. Simulated restocks are stored from then on. */
export function requirePlanForUpdate(request: PlanRequest): PlanContext {
  const context = requirePlan(request);
  const storedPlans = getStoredPlans(context.workspace);
  const plan = storedPlans.get(context.plan.id) ?? structuredClone(context.plan);
  storedPlans.set(plan.id, plan);
  return { ...context, plan };
}

export function importPlans(workspace: Workspace) {
  const newPlans = getUnstoredPlans(workspace, "amazon");
  for (const plan of newPlans) getStoredPlans(workspace).set(plan.id, structuredClone(plan));
  return {
    seen: getRestockPlans(workspace).filter(({ origin }) => origin === "amazon").length,
    created: newPlans.length,
  };
}
