import { z } from "zod";
import type { AmazonStepOutcome } from "#core/api/records/shipments.ts";
import { operationLabel } from "#features/listings/amazon-names.ts";
import { stageOf } from "#features/shipments/plan-stages.ts";
import { HOUR, iso, MINUTE } from "#service/kernel/clock.ts";
import { found, parse, refuse } from "#service/kernel/refusal.ts";
import { sendToAmazon, switchOf } from "#service/kernel/switches.ts";
import { record, type Scene } from "../plan.ts";
import { observeAll } from "./journey.ts";
import { diceOf, isOver, renewTransport } from "./offers.ts";
import { attach, offerNext, PLANNING_STEPS } from "./planning-steps.ts";
import { SHIPPING_STEPS } from "./shipping-steps.ts";
import type { Step } from "./step.ts";

export const STEPS = new Map<string, Step>(Object.entries({ ...PLANNING_STEPS, ...SHIPPING_STEPS }));

const candidateCount = switchOf("shipments.candidates", ["2", "0", "1", "3"]);

const outcome = (status: string, message: string): AmazonStepOutcome => ({ status, message, problems: [] });

function setOperation({ plan }: Scene, name: string, status: string): void {
  plan.operation = { status, name, follow_up_pending: false, problems: [] };
  plan.last_error = null;
}

function succeed(scene: Scene, operation: string, carryOut: () => string): AmazonStepOutcome {
  setOperation(scene, operation, "SUCCESS");
  const message = carryOut();
  if (scene.plan.amazon_plan_id) scene.plan.amazon_observed_at = iso(scene.now);
  record(scene, message, { kind: "operation", source: `amazon:${operation}` });
  return outcome("done", message);
}

function fail(scene: Scene, operation: string): AmazonStepOutcome {
  const message = `Amazon couldn't complete the ${operationLabel(operation)}.`;
  const problems = [
    {
      code: "FBA_INB_0182",
      message: "Amazon couldn't verify the details of this plan. Check them and try again.",
    },
  ];
  scene.plan.operation = { status: "FAILED", name: operation, follow_up_pending: false, problems };
  scene.plan.last_error = message;
  record(scene, message, { kind: "operation", to_status: "FAILED", source: `amazon:${operation}` });
  return { status: "failed", message, problems };
}

/** Sends a step to Amazon if the plan's stage allows it, so that no step is sent twice. */
export function runStep(scene: Scene, name: string, body: unknown): AmazonStepOutcome {
  const { workspace, plan } = scene;
  const { operation, stages, prepare } = found(STEPS.get(name));
  const label = operationLabel(operation);
  if (plan.origin === "amazon") refuse(409, "This plan was made in Seller Central. Change it there.");
  if (plan.creation || plan.awaited)
    refuse(409, "Amazon hasn't confirmed the last step yet. Use Refresh status first.");
  if (!stages.includes(plan.stage))
    refuse(409, {
      code: "wrong_stage",
      reason: `This step isn't available at the plan's current stage: ${stageOf(plan.stage).label}.`,
    });
  const carryOut = prepare(scene, body);

  const answer = sendToAmazon(workspace, "Amazon Fulfillment");
  if (answer === "accepted") return succeed(scene, operation, carryOut);
  if (answer === "refused") return fail(scene, operation);

  const message =
    answer === "unknown"
      ? `Amazon's answer to the ${label} never arrived.`
      : `Amazon is working on the ${label}.`;
  record(scene, message, { kind: "note", source: "zanquill" });
  if (name === "create") {
    if (answer === "unknown") return loseCreation(scene, message);
    // Amazon returns the plan's ID right away, so that its status can be checked.
    plan.amazon_plan_id = `wf${diceOf(scene, "plan").uuid()}`;
  }
  setOperation(scene, operation, "IN_PROGRESS");
  plan.awaited = { step: name, body, refreshes: answer === "unknown" ? 1 : 2 };
  return outcome(answer, message);
}

function loseCreation(scene: Scene, message: string): AmazonStepOutcome {
  const { workspace, plan, now } = scene;
  const dice = diceOf(scene, "candidates");
  setOperation(scene, "createInboundPlan", "UNKNOWN");
  plan.creation = {
    message: `${message} It may have created the plan anyway.`,
    candidates_checked_at: iso(now),
    candidates: [plan.name, null, plan.name]
      .slice(0, Number(candidateCount(workspace)))
      .map((name, index) => ({
        inboundPlanId: `wf${dice.uuid()}`,
        name,
        createdAt: name && iso(now - 20 * index * MINUTE),
        status: "ACTIVE",
      })),
  };
  return outcome("unknown", message);
}

function settleCreation(scene: Scene, amazonPlanId: string | undefined): AmazonStepOutcome {
  return succeed(scene, "createInboundPlan", () => {
    scene.plan.creation = null;
    if (!amazonPlanId) return "No plan was created, so the draft can be sent again";
    attach(scene, amazonPlanId);
    return "The draft continues with Amazon's plan";
  });
}

const resolution = z.discriminatedUnion("resolution", [
  z.object({ resolution: z.literal("attach"), amazon_plan_id: z.string() }),
  z.object({ resolution: z.literal("not_created") }),
]);

export function resolveCreation(scene: Scene, body: unknown): AmazonStepOutcome {
  const said = parse(resolution, body, "body");
  const { candidates } =
    scene.plan.creation ?? refuse(409, "It's already known whether this plan was created.");
  if (said.resolution === "not_created") return settleCreation(scene, undefined);
  const candidate = candidates.find(({ inboundPlanId }) => inboundPlanId === said.amazon_plan_id);
  return settleCreation(scene, found(candidate, "Amazon doesn't list this plan.").inboundPlanId);
}

/** Reads the plan's status from Amazon, without sending anything. */
export function refreshPlan(scene: Scene): AmazonStepOutcome {
  const { plan, now } = scene;
  const { creation, awaited } = plan;
  if (creation) {
    creation.candidates_checked_at = iso(now);
    const isCertain =
      creation.candidates.length === 1 || now >= Date.parse(plan.events[0]!.observed_at) + HOUR;
    if (isCertain) return settleCreation(scene, creation.candidates[0]?.inboundPlanId);
    return outcome("unknown", "Amazon's list doesn't show yet whether this plan was created.");
  }
  if (awaited) {
    const { operation, prepare } = found(STEPS.get(awaited.step));
    if (--awaited.refreshes > 0)
      return outcome("in_progress", `Amazon is still working on the ${operationLabel(operation)}.`);
    setOperation(scene, operation, "FAILED");
    try {
      return succeed(scene, operation, prepare(scene, awaited.body));
    } finally {
      // Stop waiting for the step even if applying it has failed, so that the user can repeat it.
      plan.awaited = null;
    }
  }
  if (!plan.amazon_plan_id) refuse(409, "This draft hasn't been sent to Amazon yet.");

  const options = [...plan.packing_options, ...plan.placement_options];
  if (plan.operation.follow_up_pending || options.some(({ expiration }) => isOver(expiration, now))) {
    offerNext(scene);
    plan.operation.follow_up_pending = false;
    record(scene, "Amazon's options were loaded", { kind: "note", source: "zanquill" });
  }
  if (plan.stage === "transport") renewTransport(scene);
  observeAll(scene);
  plan.amazon_observed_at = iso(now);
  return outcome("done", "Status read from Amazon");
}
