import { z } from "zod";
import type { AmazonStepAnswer } from "#core/api/records/shipments.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import { planAnswer } from "../answers.ts";
import { billOfLadingPdf, labelsPdf } from "../documents.ts";
import { importPlans, keptSceneOf, sceneOf } from "../plans.ts";
import { refreshPlan, resolveCreation, runStep, STEPS } from "./run-step.ts";

const stepJob = job(
  "shipments.step",
  SECOND,
  (by, { id, name, body }: { id: string; name: string; body: unknown }): AmazonStepAnswer => {
    const scene = keptSceneOf({ ...by, params: { id } });
    const outcome =
      name === "refresh"
        ? refreshPlan(scene)
        : name === "create/resolve"
          ? resolveCreation(scene, body)
          : runStep(scene, name, body);
    return { outcome, plan: planAnswer(scene) };
  },
);

const importJob = job("shipments.import", SECOND, ({ workspace }) => {
  sendToAmazon(workspace, "Amazon Fulfillment");
  return importPlans(workspace);
});

type OfPlan = Context & { params: { id: string } };

const answers = (name: string) => (context: OfPlan) => {
  context.note({ target: sceneOf(context).plan.name, details: { step: name } });
  return stepJob.orAtOnce(context, { id: context.params.id, name, body: context.body(z.unknown()) });
};

const paper =
  (flag: "labels_available" | "bol_available", draw: typeof labelsPdf) =>
  (context: OfPlan & { params: { shipment: string } }) => {
    const { plan } = sceneOf(context);
    const shipment = plan.shipments.find((it) => it.id === context.params.shipment && it[flag]);
    return draw(plan, found(shipment, "Get this document from Amazon first."));
  };

const SENDS = { right: "shipments.send", needs: ["real", "amazon"], audit: "shipment.send" } as const;

export const amazonStepRoutes = [
  post(
    "/shipments/amazon/import",
    { right: "shipments.read", needs: ["real", "checked"], audit: "shipment.import" },
    (context) => importJob(context, undefined),
  ),
  post(
    "/shipments/:id/amazon/refresh",
    { right: "shipments.read", needs: ["amazon"], audit: false },
    answers("refresh"),
  ),
  post("/shipments/:id/amazon/create/resolve", SENDS, answers("create/resolve")),
  ...[...STEPS].map(([name, { right = SENDS.right, needs = SENDS.needs }]) =>
    post(`/shipments/:id/amazon/${name}`, { ...SENDS, right, needs }, answers(name)),
  ),
  get("/shipments/:id/shipments/:shipment/labels.pdf", "shipments.see", paper("labels_available", labelsPdf)),
  get(
    "/shipments/:id/shipments/:shipment/bill-of-lading.pdf",
    "shipments.see",
    paper("bol_available", billOfLadingPdf),
  ),
];
