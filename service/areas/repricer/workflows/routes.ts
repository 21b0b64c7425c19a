/*
 * Serves the routes that list, preview, save, delete and run the workflows of a workspace. A
 * request body first has to fit the schemas, and `parseWorkflowBody` then checks the rules that
 * span several fields or depend on the stored workflow. Creating and updating both end in
 * `scheduleNextRun`, so that the schedule follows what was saved. A run by hand goes through a
 * job, which finds the workflow again by its id.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Workflow, WorkflowBody, WorkflowPreview } from "#core/api/records/repricer-workflows.ts";
import { runsAtTimeOfDay, utcToLocalInput } from "#features/repricer/time-zones.ts";
import { amount } from "#service/kernel/fields.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, post, put, respondCreated } from "#service/kernel/route.ts";
import { createTypedAmountSchema, parseTypedBody } from "#service/kernel/typed-values.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { priceSchema } from "../changes.ts";
import { getRepricedListings } from "../listings.ts";
import { findStrategy } from "../strategies.ts";
import { getAssignedStrategyIds, matchesFilters } from "./actions.ts";
import { getWorkflows, runWorkflow, type StoredWorkflow, scheduleNextRun } from "./workflows.ts";

const countField = z.int("Enter a whole number").min(0).max(1_000_000);
/**
 * A missing list becomes an empty one, which `matchesFilters` treats as no restriction.
 */
const textsField = z.array(z.string()).default([]);
/**
 * Accepts 00:00 to 23:59 with two-digit hours, so "7:30" and "24:00" fail. An empty text passes
 * here and counts as no time in `hasTime`.
 */
const timeField = z
  .string()
  .regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, "Enter a time")
  .nullish();
const strategyIdField = z.string("Choose a strategy").min(1, "Choose a strategy");

/**
 * Converts a fixed date as a trial. Both an error and an empty result mean that the zone can't be
 * used.
 */
function isTimeZone(zone: string): boolean {
  try {
    return utcToLocalInput("2026-01-01", zone) !== "";
  } catch {
    return false;
  }
}

/**
 * Shared by saved workflows and the preview, so that both accept the same filters.
 */
const filterFields = z.object({
  sku_pattern: z.string().nullish(),
  fulfillment: z.enum(["FBA", "FBM"]).nullish(),
  has_cost: z.boolean().nullish(),
  inventory_age_min: countField.nullish(),
  inventory_age_max: countField.nullish(),
  price_min: createTypedAmountSchema(amount).nullish(),
  price_max: createTypedAmountSchema(amount).nullish(),
  skus: textsField,
  asins: textsField,
  tags: textsField,
});

const limitField = createTypedAmountSchema(priceSchema).nullish();
/**
 * The type decides which other fields an action needs. A pause lasts at least one minute, and a
 * switch by age has at least one step.
 */
const actionFields = z.discriminatedUnion("type", [
  z.object({ type: z.literal("assign_strategy"), strategy_id: strategyIdField }),
  z.object({ type: z.literal("enable") }),
  z.object({ type: z.literal("disable") }),
  z.object({
    type: z.literal("pause"),
    price: createTypedAmountSchema(priceSchema),
    minutes: countField.min(1),
  }),
  z.object({
    type: z.literal("switch_by_age"),
    buckets: z
      .array(z.object({ min_days: countField, strategy_id: strategyIdField }), "Add an age step")
      .min(1, "Add an age step"),
  }),
  z.object({
    type: z.literal("set_limits"),
    min_price: limitField,
    max_price: limitField,
    map_price: limitField,
  }),
  z.object({ type: z.literal("set_hyperdrive"), value: z.boolean() }),
]);

/**
 * Checks each field by itself. Whether a schedule has what its kind needs is left to
 * `checkSchedule`, since most of its fields are optional here. Weekdays run from 0 for Monday to 6
 * for Sunday.
 */
const workflowFields = z.object({
  name: z.string().max(120).regex(/\S/, "Enter a name"),
  enabled: z.boolean(),
  trigger: z.object({
    type: z.enum(["schedule", "new_listing"]),
    schedule: z
      .object({
        kind: z.enum(["once", "interval", "daily", "weekly"]),
        at: z.iso.datetime().nullish(),
        every_minutes: countField.nullish(),
        time_local: timeField,
        time_utc: timeField,
        timezone: z.string().refine(isTimeZone, "Unknown time zone").nullish(),
        weekdays: z.array(countField.max(6)).default([]),
      })
      .nullable(),
  }),
  filters: filterFields,
  actions: z.array(actionFields).min(1).max(20),
});

type Schedule = NonNullable<z.output<typeof workflowFields>["trigger"]["schedule"]>;

/**
 * A local time counts only together with its time zone. "07:30" without a zone needs a UTC time
 * beside it.
 */
const hasTime = ({ time_local, timezone, time_utc }: Schedule) =>
  Boolean((time_local && timezone) || time_utc);

function checkSchedule(schedule: Schedule): void {
  // A missing interval counts as 0 and is refused as well.
  if (schedule.kind === "interval" && (schedule.every_minutes ?? 0) < 15)
    rejectRequest(422, "A workflow runs at most every 15 minutes.");
  if (schedule.kind === "weekly" && schedule.weekdays.length === 0)
    rejectRequest(422, "Choose at least one weekday.");
  if (runsAtTimeOfDay(schedule) && !hasTime(schedule)) rejectRequest(422, "Choose a time of day.");
}

/**
 * Checks the time of a workflow that runs only once. Accepts the past time of one that has already run, so that it can
 * still be renamed or turned off.
 */
function checkSingleRun(workflow: WorkflowBody, existing: StoredWorkflow | undefined, now: number): void {
  const at = Date.parse(workflow.trigger.schedule?.at ?? rejectRequest(422, "Choose when it runs."));
  // A new workflow has no stored time, so the second parse gives NaN. As NaN equals nothing, the
  // time counts as new.
  const hasNewTime = at !== Date.parse(existing?.trigger.schedule?.at ?? "");
  const isTurnedOn = workflow.enabled && !existing?.enabled;
  // If a workflow ran at 08:00 and it's now 09:00, renaming it passes, but turning it on again or
  // moving it to 08:30 is refused.
  if (at <= now && (hasNewTime || isTurnedOn))
    rejectRequest(422, "That time has passed. Choose one in the future.");
}

function checkActions(workspace: Workspace, { actions, enabled }: WorkflowBody): void {
  for (const action of actions) {
    // Allow missing strategies if the workflow is turned off, so that users can turn it off after deleting a strategy.
    if (enabled && getAssignedStrategyIds(action).some((id) => !findStrategy(workspace, id)))
      rejectRequest(422, "One of its strategies no longer exists.");
    if (action.type === "set_limits" && !(action.min_price ?? action.max_price ?? action.map_price))
      rejectRequest(422, "Enter a min, a max or a MAP.");
  }
}

/**
 * Returns a workflow only if all checks pass, as each of them refuses the request otherwise. On an
 * update, `existing` has to be the workflow as stored before the change, because `checkSingleRun`
 * compares the two.
 */
function parseWorkflowBody({ workspace, parseBody, now }: Context, existing?: StoredWorkflow): WorkflowBody {
  const workflow = parseTypedBody({ parseBody }, workflowFields);
  const { type, schedule } = workflow.trigger;
  // Refuses both a scheduled workflow without a schedule and a new-listing workflow that has one.
  // The checks below can therefore go by the schedule alone.
  if ((type === "schedule") !== (schedule !== null))
    rejectRequest(422, "Only a scheduled workflow has a schedule, and it needs one.");
  if (schedule?.kind === "once") checkSingleRun(workflow, existing, now);
  if (schedule) checkSchedule(schedule);
  checkActions(workspace, workflow);
  return workflow;
}

const requireWorkflow = (workspace: Workspace, id: string) =>
  requireFound(
    getWorkflows(workspace).find((it) => it.id === id),
    "That workflow doesn't exist.",
  );

/**
 * Leaves out the runs, which have a route of their own.
 */
const toWorkflowRecord = ({ runs: _, ...workflow }: StoredWorkflow): Workflow => workflow;
const getRouteOptions = (verb: string) =>
  ({ permission: "repricer.configure", audit: `repricer_workflow.${verb}` }) as const;

/**
 * Takes an id and not the workflow, so one that has been deleted by the time the job runs is
 * refused. A run by hand leaves `next_run_at` alone, so the schedule goes on as planned.
 */
const runWorkflowJob = defineJob("repricer.workflow-run", 2000, ({ workspace, now }, id: string) =>
  runWorkflow(requireWorkflow(workspace, id), getRepricedListings(workspace), "manual", now),
);

export const workflowRoutes = [
  get("/repricer/workflows", "repricer.see", ({ workspace }) =>
    getWorkflows(workspace).map(toWorkflowRecord),
  ),
  get(
    "/repricer/workflows/:id/runs",
    "repricer.see",
    ({ workspace, params }) => requireWorkflow(workspace, params.id).runs,
  ),
  post(
    "/repricer/workflows/preview",
    { permission: "repricer.preview", audit: false },
    ({ workspace, parseBody }): WorkflowPreview => {
      const filters = parseTypedBody({ parseBody }, filterFields);
      // Uses the same match as a real run but applies no actions. The sample shows at most 20
      // SKUs, while `matched` counts all of them.
      const matchingListings = getRepricedListings(workspace).filter((it) => matchesFilters(filters, it));
      // The 0 in the maximum gives a price of zero if nothing matches, where an empty maximum
      // would be -Infinity.
      return {
        matched: matchingListings.length,
        sample: matchingListings.slice(0, 20).map(({ settings }) => settings.sku),
        highest_price: centsToAmount(Math.max(0, ...matchingListings.map(({ prices }) => prices.price))),
      };
    },
  ),
  post("/repricer/workflows", getRouteOptions("create"), (context) => {
    const { workspace, now } = context;
    // The id and the run fields come after the body, so the request can't set them.
    const workflow = {
      ...parseWorkflowBody(context),
      id: randomUUID(),
      last_run_at: null,
      next_run_at: null,
      runs: [],
    };
    // The workflow has to be in the list for its scheduled run to find it by id.
    getWorkflows(workspace).push(workflow);
    return respondCreated(toWorkflowRecord(scheduleNextRun(workspace, workflow, now)));
  }),
  put("/repricer/workflows/:id", getRouteOptions("update"), (context) => {
    const { workspace, params, now } = context;
    const workflow = requireWorkflow(workspace, params.id);
    // The body is parsed before `Object.assign` changes anything, so a refused request leaves the
    // stored workflow as it was. The id and the runs aren't part of the body and are kept.
    // Scheduling again also covers turning the workflow on or off.
    return toWorkflowRecord(
      scheduleNextRun(workspace, Object.assign(workflow, parseWorkflowBody(context, workflow)), now),
    );
  }),
  del("/repricer/workflows/:id", getRouteOptions("delete"), ({ workspace, params, addAuditDetails }) => {
    const all = getWorkflows(workspace);
    // An unknown id is refused before the splice, which would otherwise get -1 and remove the last
    // workflow. A run that is still scheduled finds no workflow and does nothing.
    const [workflow] = all.splice(all.indexOf(requireWorkflow(workspace, params.id)), 1);
    addAuditDetails({ target: workflow!.name });
  }),
  post(
    "/repricer/workflows/:id/run",
    { permission: "repricer.change_prices", audit: "repricer_workflow.run" },
    (context) => {
      // Doesn't check `enabled`, so a workflow that is turned off can still be run by hand.
      const workflow = requireWorkflow(context.workspace, context.params.id);
      context.addAuditDetails({ target: workflow.name });
      return runWorkflowJob.runImmediately(context, workflow.id);
    },
  ),
];
