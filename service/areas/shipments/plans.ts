import { hasAmazon } from "#service/kernel/access.ts";
import { HOUR, iso } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { found, Refusal } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { observeAll } from "./amazon/journey.ts";
import { refreshPlan } from "./amazon/run-step.ts";
import type { Plan, Scene } from "./plan.ts";
import { restockPlans } from "./restocks.ts";
import { seedPlans } from "./seed.ts";

/** The stored plans: those that users created, changed or imported, and the seeded ones. */
export const keptPlans = stateOf(
  "shipments.plans",
  (workspace: Workspace) => new Map(seedPlans(workspace).map((plan) => [plan.id, plan])),
);

/** Returns the simulated restocks from this origin that nobody has changed or imported. */
const unkept = (workspace: Workspace, origin: Plan["origin"]) =>
  restockPlans(workspace).filter((plan) => plan.origin === origin && !keptPlans(workspace).has(plan.id));

export const plansOf = (workspace: Workspace): Plan[] => [
  ...keptPlans(workspace).values(),
  ...unkept(workspace, "draft"),
];

const isOnItsWay = ({ shipments }: Plan, at: number) =>
  shipments.some(({ leaves_at, status }) => leaves_at !== null && leaves_at <= at && status !== "CLOSED");

/**
 * Asks Amazon for the outcome of a step that is still in progress or whose response was lost. If the step is no longer
 * possible, the user has to repeat it.
 */
function readOutcome(scene: Scene): void {
  try {
    refreshPlan(scene);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
  }
}

/**
 * Follows shipments until Amazon has received them. If it's unknown whether Amazon created a plan, the user has to
 * decide.
 */
routine("shipments.read-check-ins", { every: HOUR, most: 60 * 24 }, (workspace, at) => {
  if (!hasAmazon(workspace)) return;
  for (const plan of keptPlans(workspace).values()) {
    const scene = { workspace, plan, now: at };
    if (plan.awaited) readOutcome(scene);
    if (!isOnItsWay(plan, at)) continue;
    observeAll(scene);
    plan.amazon_observed_at = iso(at);
  }
});

interface Asking {
  workspace: Workspace;
  user: User;
  now: number;
  params: { id: string };
}

/** Returns the plan in the request's URL, for reading. */
export function sceneOf({ workspace, user, now, params: { id } }: Asking): Scene {
  const plan = keptPlans(workspace).get(id) ?? unkept(workspace, "draft").find((it) => it.id === id);
  return { workspace, user, now, plan: found(plan, "This shipment doesn't exist.") };
}

/** Returns the plan in the request's URL, for changing. Simulated restocks are stored from then on. */
export function keptSceneOf(asking: Asking): Scene {
  const scene = sceneOf(asking);
  const kept = keptPlans(scene.workspace);
  const plan = kept.get(scene.plan.id) ?? structuredClone(scene.plan);
  kept.set(plan.id, plan);
  return { ...scene, plan };
}

export function importPlans(workspace: Workspace) {
  const fresh = unkept(workspace, "amazon");
  for (const plan of fresh) keptPlans(workspace).set(plan.id, structuredClone(plan));
  return {
    seen: restockPlans(workspace).filter(({ origin }) => origin === "amazon").length,
    created: fresh.length,
  };
}
