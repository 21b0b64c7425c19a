/*
 * Carries a plan through its exchanges with Amazon: sending a step, learning what became of it,
 * and settling a creation whose answer was lost. runStep checks the plan, lets the step prepare
 * itself, and then applies, fails or parks it, depending on what sendToAmazon returns. A parked
 * step waits in `plan.awaited` and a lost creation in `plan.creation`. While either is set,
 * runStep rejects further steps until refreshPlan or resolveCreation has cleared it. The functions
 * change the plan in place and leave their trace in its operation, last error and events.
 */
import { z } from "zod";
import type { AmazonStepOutcome } from "#core/api/records/shipments.ts";
import { operationLabel } from "#features/listings/amazon-names.ts";
import { getPlanStage } from "#features/shipments/plan-stages.ts";
import { HOUR, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { parseOrReject, rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { defineSwitch, sendToAmazon } from "#service/kernel/switches.ts";
import { type PlanContext, recordEvent } from "../plan.ts";
import { observeShipments } from "./journey.ts";
import { createPlanRandom, isPast, renewTransportOptions } from "./offers.ts";
import { attachAmazonPlan, offerNextOptions, PLANNING_STEPS } from "./planning-steps.ts";
import { SHIPPING_STEPS } from "./shipping-steps.ts";
import type { Step } from "./step.ts";

/**
 * If both groups had a step of the same name, the shipping step would win. A Map has no inherited
 * keys, so a name such as `toString` finds no step.
 */
export const STEPS = new Map<string, Step>(Object.entries({ ...PLANNING_STEPS, ...SHIPPING_STEPS }));

/**
 * The value is text and becomes the end of a slice in reportLostCreation, so "2" keeps the first
 * two candidates and "0" leaves none.
 */
const getCandidateCount = defineSwitch("shipments.candidates", ["2", "0", "1", "3"]);

const createOutcome = (status: string, message: string): AmazonStepOutcome => ({
  status,
  message,
  problems: [],
});

/**
 * Replaces the whole operation, so problems and a pending follow-up from the previous one don't
 * linger.
 */
function setOperation({ plan }: PlanContext, name: string, status: string): void {
  plan.operation = { status, name, follow_up_pending: false, problems: [] };
  plan.last_error = null;
}

function completeStep(context: PlanContext, operation: string, applyStep: () => string): AmazonStepOutcome {
  // Has to come before applyStep, so that anything applyStep changes in `plan.operation` isn't
  // overwritten.
  setOperation(context, operation, "SUCCESS");
  const message = applyStep();
  // Tested after applyStep, because applying the step can be what links the draft to Amazon's
  // plan. A draft without an ID has nothing at Amazon to observe and gets no time.
  if (context.plan.amazon_plan_id) context.plan.amazon_observed_at = toIsoString(context.now);
  recordEvent(context, message, { kind: "operation", source: `amazon:${operation}` });
  return createOutcome("done", message);
}

/**
 * Leaves the stage as it is and sets neither `awaited` nor `creation`, so the user can send the
 * step again. The function that `prepare` returned isn't called, so the step's changes don't reach
 * the plan. setOperation isn't used because it would clear the problems and the last error.
 */
function failStep(context: PlanContext, operation: string): AmazonStepOutcome {
  const message = `Amazon couldn't complete the ${operationLabel(operation)}.`;
  const problems = [
    {
      code: "FBA_INB_0182",
      message: "Amazon couldn't verify the details of this plan. Check them and try again.",
    },
  ];
  context.plan.operation = { status: "FAILED", name: operation, follow_up_pending: false, problems };
  context.plan.last_error = message;
  recordEvent(context, message, { kind: "operation", to_status: "FAILED", source: `amazon:${operation}` });
  return { status: "failed", message, problems };
}

/** Sends a step to Amazon if the plan's stage allows it, so that no step is sent twice. */
export function runStep(context: PlanContext, name: string, body: unknown): AmazonStepOutcome {
  const { workspace, plan } = context;
  const { operation, stages, prepare } = requireFound(STEPS.get(name));
  const label = operationLabel(operation);
  if (plan.origin === "amazon") rejectRequest(409, "This plan was made in Seller Central. Change it there.");
  // A step with an open result could still take effect, and a second one would then be based on an
  // outdated plan.
  if (plan.creation || plan.awaited)
    rejectRequest(409, "Amazon hasn't confirmed the last step yet. Use Refresh status first.");
  if (!stages.includes(plan.stage))
    rejectRequest(409, {
      code: "wrong_stage",
      reason: `This step isn't available at the plan's current stage: ${getPlanStage(plan.stage).label}.`,
    });
  // Checks the body before anything is sent. The plan is changed later by the returned function,
  // so a rejected body costs no request to Amazon.
  const applyStep = prepare(context, body);

  const response = sendToAmazon(workspace, "Amazon Fulfillment");
  if (response === "accepted") return completeStep(context, operation, applyStep);
  if (response === "refused") return failStep(context, operation);

  // Here the response is neither an acceptance nor a refusal: the answer got lost, or Amazon is
  // still working.
  const message =
    response === "unknown"
      ? `Amazon's answer to the ${label} never arrived.`
      : `Amazon is working on the ${label}.`;
  recordEvent(context, message, { kind: "note", source: "zanquill" });
  if (name === "create") {
    // A lost answer to a creation can't wait in `awaited` like other steps, because the draft has
    // no ID to ask Amazon about. It becomes a search among candidates instead.
    if (response === "unknown") return reportLostCreation(context, message);
    // Amazon returns the plan's ID right away, so that its status can be checked.
    plan.amazon_plan_id = `wf${createPlanRandom(context, "plan").uuid()}`;
  }
  setOperation(context, operation, "IN_PROGRESS");
  // Stores the name and body rather than the prepared function, so refreshPlan has to prepare the
  // step again. The count is lowered before it is tested: with 2, the first refresh still reports
  // progress and the second applies the step, while with 1 the first refresh applies it.
  plan.awaited = { step: name, body, refreshes: response === "unknown" ? 1 : 2 };
  return createOutcome(response, message);
}

function reportLostCreation(context: PlanContext, message: string): AmazonStepOutcome {
  const { workspace, plan, now } = context;
  const rng = createPlanRandom(context, "candidates");
  setOperation(context, "createInboundPlan", "UNKNOWN");
  // With a count of 3, the candidates are one with the plan's name created now, one with neither
  // name nor time, and one with the plan's name created 40 minutes ago. The draft gets no
  // `amazon_plan_id` until one of them is attached.
  plan.creation = {
    message: `${message} It may have created the plan anyway.`,
    candidates_checked_at: toIsoString(now),
    // The second candidate has neither a name nor a time.
    candidates: [plan.name, null, plan.name]
      .slice(0, Number(getCandidateCount(workspace)))
      .map((name, index) => ({
        inboundPlanId: `wf${rng.uuid()}`,
        name,
        createdAt: name && toIsoString(now - 20 * index * MINUTE),
        status: "ACTIVE",
      })),
  };
  return createOutcome("unknown", message);
}

/** Ends the search for a lost plan, because Amazon did create it. */
const attachCreatedPlan = (context: PlanContext, amazonPlanId: string) =>
  completeStep(context, "createInboundPlan", () => {
    // Lifts the block that runStep puts on further steps while a creation is unresolved.
    context.plan.creation = null;
    attachAmazonPlan(context, amazonPlanId);
    return "The draft continues with Amazon's plan";
  });

/** Ends the search for a lost plan, because Amazon never created it. */
const reopenDraft = (context: PlanContext) =>
  completeStep(context, "createInboundPlan", () => {
    // The stage isn't touched here, so the draft is back where it was before the creation was
    // sent, and runStep no longer turns it away as unconfirmed.
    context.plan.creation = null;
    return "No plan was created, so the draft can be sent again";
  });

/**
 * Just the choice to attach carries a plan ID, so a body that says `attach` without one is
 * rejected before the candidates are searched.
 */
const resolutionFields = z.discriminatedUnion("resolution", [
  z.object({ resolution: z.literal("attach"), amazon_plan_id: z.string() }),
  z.object({ resolution: z.literal("not_created") }),
]);

export function resolveCreation(context: PlanContext, body: unknown): AmazonStepOutcome {
  const choice = parseOrReject(resolutionFields, body, "body");
  // Without an open creation the request is rejected, so repeating a resolution that went through
  // can't attach a second plan.
  const { candidates } =
    context.plan.creation ?? rejectRequest(409, "It's already known whether this plan was created.");
  if (choice.resolution === "not_created") return reopenDraft(context);
  // The ID has to be one of the stored candidates, so a request can't tie the draft to some other
  // plan.
  const candidate = candidates.find(({ inboundPlanId }) => inboundPlanId === choice.amazon_plan_id);
  const { inboundPlanId } = requireFound(candidate, "Amazon doesn't list this plan.");
  return attachCreatedPlan(context, inboundPlanId);
}

/** Reads the plan's status from Amazon, without sending anything. */
export function refreshPlan(context: PlanContext): AmazonStepOutcome {
  // Handles a lost creation first, then an awaited step, and reads options and shipments when
  // neither is open. The first two cases return early, so a refresh that settles a step doesn't
  // load anything else.
  const { plan, now } = context;
  const { creation, awaited } = plan;
  if (creation) {
    creation.candidates_checked_at = toIsoString(now);
    const [candidate] = creation.candidates;
    // By then, Amazon's list shows the plan if it was created.
    const listCompleteAt = Date.parse(plan.events[0]!.observed_at) + HOUR;
    // A single candidate settles the search at once. With none or several, the result stays open
    // for an hour after the plan's first event: if that was at 10:00, a refresh at 10:59 answers
    // `unknown`, and one at 11:00 attaches the first candidate or, without any, reopens the draft.
    // This needs the plan to have at least one event.
    const isCertain = creation.candidates.length === 1 || now >= listCompleteAt;
    if (!isCertain)
      return createOutcome("unknown", "Amazon's list doesn't show yet whether this plan was created.");
    return candidate ? attachCreatedPlan(context, candidate.inboundPlanId) : reopenDraft(context);
  }
  if (awaited) {
    const { operation, prepare } = requireFound(STEPS.get(awaited.step));
    if (--awaited.refreshes > 0)
      return createOutcome("in_progress", `Amazon is still working on the ${operationLabel(operation)}.`);
    // The operation stays failed if applying the step throws.
    setOperation(context, operation, "FAILED");
    try {
      // `prepare` repeats its checks against the plan and time of this refresh, so a date or quote
      // that was valid when the step was sent may be rejected now. It runs before completeStep is
      // entered, so the failed status set above stands in that case.
      return completeStep(context, operation, prepare(context, awaited.body));
    } finally {
      // Stop waiting for the step even if applying it has failed, so that the user can repeat it.
      plan.awaited = null;
    }
  }
  if (!plan.amazon_plan_id) rejectRequest(409, "This draft hasn't been sent to Amazon yet.");

  const options = [...plan.packing_options, ...plan.placement_options];
  // One expired option is enough to load the options anew, even if no follow-up is pending.
  if (plan.operation.follow_up_pending || options.some(({ expiration }) => isPast(expiration, now))) {
    offerNextOptions(context);
    // Without this reset, later refreshes would load the options again and add another event each
    // time.
    plan.operation.follow_up_pending = false;
    recordEvent(context, "Amazon's options were loaded", { kind: "note", source: "zanquill" });
  }
  if (plan.stage === "transport") renewTransportOptions(context);
  observeShipments(context);
  plan.amazon_observed_at = toIsoString(now);
  return createOutcome("done", "Status read from Amazon");
}
