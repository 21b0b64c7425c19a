/*
 * Exposes a shipment plan's dealings with Amazon over HTTP: importing plans, sending steps,
 * refreshing, and downloading documents. A step request adds its audit details, then runs through
 * one job that loads the plan for update, dispatches on the step's name and answers with the
 * outcome and the plan as it stands afterwards. Routes for the entries of STEPS are generated, so
 * a step added to that map gets its endpoint without a change here. The PDF routes just read the
 * plan and need a document that an earlier step marked as available.
 */
import { z } from "zod";
import type { AmazonStepOutcome, AmazonStepResponse } from "#core/api/records/shipments.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import { createBillOfLadingPdf, createLabelsPdf } from "../documents.ts";
import type { PlanContext } from "../plan.ts";
import { importPlans, requirePlan, requirePlanForUpdate } from "../plans.ts";
import { toPlanResponse } from "../responses.ts";
import { refreshPlan, resolveCreation, runStep, STEPS } from "./run-step.ts";

/**
 * `refresh` and `create/resolve` are caught before the lookup in STEPS because they have to work
 * while a creation or an awaited step is still open, a state in which runStep rejects with 409.
 */
function runPlanAction(context: PlanContext, name: string, body: unknown): AmazonStepOutcome {
  if (name === "refresh") return refreshPlan(context);
  if (name === "create/resolve") return resolveCreation(context, body);
  return runStep(context, name, body);
}

const stepJob = defineJob(
  "shipments.step",
  SECOND,
  (jobContext, { id, name, body }: { id: string; name: string; body: unknown }): AmazonStepResponse => {
    // The job's input holds the plan's ID, not the plan, so the plan is loaded inside the job and
    // the changes are made to that copy.
    const planContext = requirePlanForUpdate({ ...jobContext, params: { id } });
    const outcome = runPlanAction(planContext, name, body);
    // Built after the action, so the caller sees the changed plan even when the outcome is a
    // failed or unanswered step.
    return { outcome, plan: toPlanResponse(planContext) };
  },
);

const importJob = defineJob("shipments.import", SECOND, ({ workspace }) => {
  sendToAmazon(workspace, "Amazon Fulfillment");
  return importPlans(workspace);
});

type PlanRouteContext = Context & { params: { id: string } };

const handleStep = (name: string) => (context: PlanRouteContext) => {
  // The routes that share SEND_OPTIONS have the same audit name, so the step's name in the details
  // is what tells their entries apart.
  context.addAuditDetails({ target: requirePlan(context).plan.name, details: { step: name } });
  // The body passes unchecked here, because its shape depends on the step. The step's own schema
  // checks it in `prepare`.
  return stepJob.runImmediately(context, {
    id: context.params.id,
    name,
    body: context.parseBody(z.unknown()),
  });
};

const handleDocument =
  (availabilityField: "labels_available" | "bol_available", createPdf: typeof createLabelsPdf) =>
  (context: PlanRouteContext & { params: { shipment: string } }) => {
    const { plan } = requirePlan(context);
    // The availability flag is part of the search, so an unknown shipment and a document that
    // wasn't fetched yet get the same refusal.
    const shipment = plan.shipments.find((it) => it.id === context.params.shipment && it[availabilityField]);
    return createPdf(plan, requireFound(shipment, "Get this document from Amazon first."));
  };

const SEND_OPTIONS = {
  permission: "shipments.send",
  requirements: ["real", "amazon"],
  audit: "shipment.send",
} as const;

/**
 * A step's own permission and requirements replace the defaults, while the audit name stays. For
 * example, `labels` needs `shipments.read` and `amazon`, but `transport` sets neither and so needs
 * `shipments.send`, `real` and `amazon`.
 */
export const amazonStepRoutes = [
  post(
    "/shipments/amazon/import",
    { permission: "shipments.read", requirements: ["real", "checked"], audit: "shipment.import" },
    (context) => importJob(context, undefined),
  ),
  post(
    "/shipments/:id/amazon/refresh",
    { permission: "shipments.read", requirements: ["amazon"], audit: false },
    handleStep("refresh"),
  ),
  post("/shipments/:id/amazon/create/resolve", SEND_OPTIONS, handleStep("create/resolve")),
  ...[...STEPS].map(
    ([name, { permission = SEND_OPTIONS.permission, requirements = SEND_OPTIONS.requirements }]) =>
      post(`/shipments/:id/amazon/${name}`, { ...SEND_OPTIONS, permission, requirements }, handleStep(name)),
  ),
  get(
    "/shipments/:id/shipments/:shipment/labels.pdf",
    "shipments.see",
    handleDocument("labels_available", createLabelsPdf),
  ),
  get(
    "/shipments/:id/shipments/:shipment/bill-of-lading.pdf",
    "shipments.see",
    handleDocument("bol_available", createBillOfLadingPdf),
  ),
];
