import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Workflow, WorkflowBody, WorkflowPreview } from "#core/api/records/repricer-workflows.ts";
import { runsAtTimeOfDay, utcToLocalInput } from "#features/repricer/time-zones.ts";
import { amount } from "#service/kernel/fields.ts";
import { job } from "#service/kernel/jobs.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post, put } from "#service/kernel/route.ts";
import { typedBody, typedMoney } from "#service/kernel/typed-values.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { money } from "#service/shop/money.ts";
import { price } from "../changes.ts";
import { listingsOf } from "../listings.ts";
import { findStrategy } from "../strategies.ts";
import { assignedBy, selects } from "./actions.ts";
import { planned, run, type StoredWorkflow, workflows } from "./workflows.ts";

const count = z.int("Enter a whole number").min(0).max(1_000_000);
const texts = z.array(z.string()).default([]);
const time = z
  .string()
  .regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, "Enter a time")
  .nullish();
const strategyId = z.string("Choose a strategy").min(1, "Choose a strategy");

function isZone(zone: string): boolean {
  try {
    return utcToLocalInput("2026-01-01", zone) !== "";
  } catch {
    return false;
  }
}

const filterFields = z.object({
  sku_pattern: z.string().nullish(),
  fulfillment: z.enum(["FBA", "FBM"]).nullish(),
  has_cost: z.boolean().nullish(),
  inventory_age_min: count.nullish(),
  inventory_age_max: count.nullish(),
  price_min: typedMoney(amount).nullish(),
  price_max: typedMoney(amount).nullish(),
  skus: texts,
  asins: texts,
  tags: texts,
});

const limit = typedMoney(price).nullish();
const action = z.discriminatedUnion("type", [
  z.object({ type: z.literal("assign_strategy"), strategy_id: strategyId }),
  z.object({ type: z.literal("enable") }),
  z.object({ type: z.literal("disable") }),
  z.object({ type: z.literal("pause"), price: typedMoney(price), minutes: count.min(1) }),
  z.object({
    type: z.literal("switch_by_age"),
    buckets: z
      .array(z.object({ min_days: count, strategy_id: strategyId }), "Add an age step")
      .min(1, "Add an age step"),
  }),
  z.object({ type: z.literal("set_limits"), min_price: limit, max_price: limit, map_price: limit }),
  z.object({ type: z.literal("set_hyperdrive"), value: z.boolean() }),
]);

const workflowFields = z.object({
  name: z.string().max(120).regex(/\S/, "Enter a name"),
  enabled: z.boolean(),
  trigger: z.object({
    type: z.enum(["schedule", "new_listing"]),
    schedule: z
      .object({
        kind: z.enum(["once", "interval", "daily", "weekly"]),
        at: z.iso.datetime().nullish(),
        every_minutes: count.nullish(),
        time_local: time,
        time_utc: time,
        timezone: z.string().refine(isZone, "Unknown time zone").nullish(),
        weekdays: z.array(count.max(6)).default([]),
      })
      .nullable(),
  }),
  filters: filterFields,
  actions: z.array(action).min(1).max(20),
});

function checkedBody({ workspace, body, now }: Context, standing?: StoredWorkflow): WorkflowBody {
  const sent = typedBody({ body }, workflowFields);
  const { type, schedule } = sent.trigger;
  if ((type === "schedule") !== (schedule !== null))
    refuse(422, "Only a scheduled workflow has a schedule, and it needs one.");
  if (schedule?.kind === "once") {
    const at = Date.parse(schedule.at ?? refuse(422, "Choose when it runs."));
    const isNew = at !== Date.parse(standing?.trigger.schedule?.at ?? "");
    // Accept the past time of a workflow that has already run, so that the workflow can still be renamed or turned off.
    if (at <= now && (isNew || (sent.enabled && !standing?.enabled)))
      refuse(422, "That time has passed. Choose one in the future.");
  }
  if (schedule?.kind === "interval" && (schedule.every_minutes ?? 0) < 15)
    refuse(422, "A workflow runs at most every 15 minutes.");
  if (schedule?.kind === "weekly" && schedule.weekdays.length === 0)
    refuse(422, "Choose at least one weekday.");
  if (
    schedule &&
    runsAtTimeOfDay(schedule) &&
    !(schedule.time_local && schedule.timezone) &&
    !schedule.time_utc
  )
    refuse(422, "Choose a time of day.");
  for (const it of sent.actions) {
    // Allow missing strategies if the workflow is turned off, so that users can turn it off after deleting a strategy.
    if (sent.enabled && assignedBy(it).some((id) => !findStrategy(workspace, id)))
      refuse(422, "One of its strategies no longer exists.");
    if (it.type === "set_limits" && !(it.min_price ?? it.max_price ?? it.map_price))
      refuse(422, "Enter a min, a max or a MAP.");
  }
  return sent;
}

const workflowOf = (workspace: Workspace, id: string) =>
  found(
    workflows(workspace).find((it) => it.id === id),
    "That workflow doesn't exist.",
  );

const recordOf = ({ runs: _, ...workflow }: StoredWorkflow): Workflow => workflow;
const configuring = (verb: string) =>
  ({ right: "repricer.configure", audit: `repricer_workflow.${verb}` }) as const;

const runNow = job("repricer.workflow-run", 2000, ({ workspace, now }, id: string) =>
  run(workflowOf(workspace, id), listingsOf(workspace), "manual", now),
);

export const workflowRoutes = [
  get("/repricer/workflows", "repricer.see", ({ workspace }) => workflows(workspace).map(recordOf)),
  get(
    "/repricer/workflows/:id/runs",
    "repricer.see",
    ({ workspace, params }) => workflowOf(workspace, params.id).runs,
  ),
  post(
    "/repricer/workflows/preview",
    { right: "repricer.preview", audit: false },
    ({ workspace, body }): WorkflowPreview => {
      const asked = typedBody({ body }, filterFields);
      const matching = listingsOf(workspace).filter((it) => selects(asked, it));
      return {
        matched: matching.length,
        sample: matching.slice(0, 20).map(({ settings }) => settings.sku),
        highest_price: money(Math.max(0, ...matching.map(({ prices }) => prices.price))),
      };
    },
  ),
  post("/repricer/workflows", configuring("create"), (context) => {
    const { workspace, now } = context;
    const workflow = {
      ...checkedBody(context),
      id: randomUUID(),
      last_run_at: null,
      next_run_at: null,
      runs: [],
    };
    workflows(workspace).push(workflow);
    return created(recordOf(planned(workspace, workflow, now)));
  }),
  put("/repricer/workflows/:id", configuring("update"), (context) => {
    const { workspace, params, now } = context;
    const workflow = workflowOf(workspace, params.id);
    return recordOf(planned(workspace, Object.assign(workflow, checkedBody(context, workflow)), now));
  }),
  del("/repricer/workflows/:id", configuring("delete"), ({ workspace, params, note }) => {
    const all = workflows(workspace);
    const [workflow] = all.splice(all.indexOf(workflowOf(workspace, params.id)), 1);
    note({ target: workflow!.name });
  }),
  post(
    "/repricer/workflows/:id/run",
    { right: "repricer.change_prices", audit: "repricer_workflow.run" },
    (context) => {
      const workflow = workflowOf(context.workspace, context.params.id);
      context.note({ target: workflow.name });
      return runNow.orAtOnce(context, workflow.id);
    },
  ),
];
