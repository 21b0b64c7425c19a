/*
 * Keeps each workspace's workflows and runs them on a schedule, by hand or when listings are
 * added. A scheduled workflow keeps itself going: `scheduleNextRun` stores the due time and sets a
 * task for it, and the task runs the workflow and then schedules the next run. New listings are
 * collected until the next tick and handled together. All three ways end in `runWorkflow`, which
 * applies the actions and records the result in the workflow's history.
 */
import { randomUUID } from "node:crypto";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import type { Workflow, WorkflowBody, WorkflowRun } from "#core/api/records/repricer-workflows.ts";
import { DAY, toIsoString, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { defineTask } from "#service/kernel/due.ts";
import { createUuid } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getNextTick } from "../automation.ts";
import { getAssignedStrategy, getRepricedListings, type Listing } from "../listings.ts";
import { createSettings, getAllSettings, hasSeededListings } from "../settings.ts";
import { getTemplateId } from "../strategies.ts";
import { applyActions, matchesFilters } from "./actions.ts";
import { getNextRunTime } from "./schedule.ts";

export interface StoredWorkflow extends Workflow {
  /** Newest first. */
  runs: WorkflowRun[];
}

const MAX_RUNS = 30;
const MAX_LOG_ENTRIES = 50;
/**
 * The examples share these arrays when they spread this object. `getWorkflows` clones the
 * examples, so that each stored workflow has arrays of its own.
 */
const NO_FILTERS = { skus: [], asins: [], tags: [] };

const getExampleWorkflows = (workspace: Workspace): WorkflowBody[] => [
  {
    name: "Clear aged stock",
    enabled: true,
    trigger: {
      type: "schedule",
      schedule: {
        kind: "weekly",
        time_local: "07:30",
        timezone: "Europe/Berlin",
        time_utc: null,
        weekdays: [0],
      },
    },
    filters: { ...NO_FILTERS, fulfillment: "FBA", inventory_age_min: 180 },
    actions: [{ type: "assign_strategy", strategy_id: getTemplateId(workspace, "liquidation") }],
  },
  {
    name: "Reprice new listings",
    enabled: true,
    trigger: { type: "new_listing", schedule: null },
    filters: { ...NO_FILTERS, has_cost: true, price_min: "15" },
    actions: [
      { type: "assign_strategy", strategy_id: getTemplateId(workspace, "match") },
      { type: "enable" },
    ],
  },
  {
    name: "Stop repricing without a cost",
    enabled: false,
    trigger: { type: "schedule", schedule: { kind: "weekly", time_utc: "02:00", weekdays: [0, 4] } },
    filters: { ...NO_FILTERS, has_cost: false },
    actions: [{ type: "disable" }, { type: "set_hyperdrive", value: false }],
  },
];

/** Generates a past run that assigned the liquidation strategy to aged stock. */
function createPastRun(workspace: Workspace, { trigger, filters }: WorkflowBody): WorkflowRun {
  const matchingListings = getRepricedListings(workspace).filter((it) => matchesFilters(filters, it));
  // Only listings that already have the liquidation strategy are included, so that the log agrees
  // with their current settings.
  const changedListings = matchingListings.filter(
    (it) => getAssignedStrategy(it)?.config.kind === "liquidation",
  );
  // Searching from a week ago finds the latest time that a weekly trigger was due. If today is
  // Wednesday, the search starts last Wednesday and finds this Monday at 07:30.
  return {
    id: createUuid(`workflow run ${workspace.id}`),
    started_at: toIsoString(getNextRunTime(trigger, workspace.clock.now() - 7 * DAY)!),
    trigger: "schedule",
    status: "succeeded",
    matched: changedListings.length,
    changed: changedListings.length,
    log: changedListings
      .slice(0, MAX_LOG_ENTRIES)
      .map(({ settings }) => ({ sku: settings.sku, changes: ["strategy “Liquidation”"], log: [] })),
  };
}

export const getWorkflows = defineState("repricer.workflows", (workspace: Workspace): StoredWorkflow[] =>
  (hasSeededListings(workspace) ? structuredClone(getExampleWorkflows(workspace)) : []).map((body, i) => {
    // Only the first example gets a past run, as `createPastRun` describes just that workflow's
    // action.
    const runs = i === 0 ? [createPastRun(workspace, body)] : [];
    const workflow = {
      ...body,
      id: createUuid(`workflow ${workspace.id} ${i}`),
      last_run_at: runs[0]?.started_at ?? null,
      next_run_at: null,
      runs,
    };
    return scheduleNextRun(workspace, workflow, workspace.clock.now());
  }),
);

/**
 * Schedules the workflow's next run. If several runs were missed up to `now`, schedules only the last of them. A run
 * that was scheduled earlier does nothing, because `next_run_at` has changed.
 */
export function scheduleNextRun(
  workspace: Workspace,
  workflow: StoredWorkflow,
  after: number,
  now: number = after,
) {
  const { enabled, trigger } = workflow;
  // A workflow that is turned off gets no due time, which also makes a run that was scheduled
  // before stale.
  let due = enabled ? getNextRunTime(trigger, after) : null;
  // With an interval of an hour, `after` at 08:00 and `now` at 11:30, this moves from 09:00 past
  // 10:00 to 11:00 and stops, because 12:00 is still ahead. If `now` is the same as `after`, the
  // first due time is already in the future and stays.
  for (let nextDue = due; nextDue !== null && nextDue <= now; nextDue = getNextRunTime(trigger, nextDue))
    due = nextDue;
  workflow.next_run_at = toIsoStringOrNull(due);
  // Start at the first tick that isn't before the due time.
  if (due !== null) scheduleRun(workspace, getNextTick(due - 1), { id: workflow.id, due });
  return workflow;
}

const scheduleRun: ReturnType<typeof defineTask<{ id: string; due: number }>> = defineTask(
  "repricer.workflow-due",
  (workspace, { id, due }, at, now) => {
    const workflow = getWorkflows(workspace).find((it) => it.id === id);
    // This also stops a workflow from running twice if it was saved again without a change of its
    // due time: the first task moves `next_run_at` on, and the second no longer matches. A deleted
    // workflow ends here too.
    if (workflow?.next_run_at !== toIsoString(due)) return;
    runWorkflow(workflow, getRepricedListings(workspace), "schedule", at);
    // Counts on from the due time and not from the tick, so that intervals don't drift. Passing
    // `now` skips the runs missed during a long jump of the clock.
    scheduleNextRun(workspace, workflow, due, now);
  },
);

export function runWorkflow(
  workflow: StoredWorkflow,
  listings: readonly Listing[],
  trigger: string,
  at: number,
) {
  // All listings are matched before the first action is applied, so a change to one listing can't
  // affect which others take part.
  const entries = listings
    .filter((it) => matchesFilters(workflow.filters, it))
    .map((it) => applyActions(it, workflow.actions, at));
  const result = {
    matched: entries.length,
    changed: entries.filter(({ changes }) => changes.length > 0).length,
  };
  const entriesWithProblems = entries.filter(({ log }) => log.length > 0);
  // Entries with neither a change nor a problem count as matched but don't appear in the log.
  const successfulEntries = entries.filter(({ changes, log }) => changes.length > 0 && log.length === 0);
  // Problems come first, so that the cut at the maximum drops successful entries before them.
  const log = [...entriesWithProblems, ...successfulEntries].slice(0, MAX_LOG_ENTRIES);
  // One listing changed and another refused gives "partial", and refusals without any change give
  // "failed". A run without problems counts as "succeeded", even if it matched nothing.
  const problemStatus = result.changed > 0 ? "partial" : "failed";
  const status = entriesWithProblems.length > 0 ? problemStatus : "succeeded";
  workflow.last_run_at = toIsoString(at);
  workflow.runs = [
    { ...result, id: randomUUID(), started_at: toIsoString(at), trigger, status, log },
    ...workflow.runs,
  ].slice(0, MAX_RUNS);
  return result;
}

/** Runs the workflows that are triggered by new listings. */
export function runNewListingWorkflows(
  workspace: Workspace,
  newListings: readonly Listing[],
  at: number,
): void {
  // Without this, each workflow for new listings would record an empty run.
  if (newListings.length === 0) return;
  for (const workflow of getWorkflows(workspace))
    if (workflow.enabled && workflow.trigger.type === "new_listing")
      runWorkflow(workflow, newListings, "new_listing", at);
}

/** The settings ids of the listings that were added since the last tick. */
const getNewListingIds = defineState("repricer.newcomers", (_: Workspace): string[] => []);

/** Runs each workflow once for all listings that were added since the last tick. */
const scheduleNewListingRuns = defineTask("repricer.welcome", (workspace, _, at) => {
  // Empties the list as it takes the ids, so that the next listing added schedules a new task.
  const ids = getNewListingIds(workspace).splice(0);
  runNewListingWorkflows(
    workspace,
    getRepricedListings(workspace).filter(({ settings }) => ids.includes(settings.id)),
    at,
  );
});

/** Adds a new listing to the repricer, unless the workspace has no listings there yet. */
export function addToRepricer(workspace: Workspace, channel: RepricerChannel, sku: string): void {
  const now = workspace.clock.now();
  const settings = createSettings(workspace, channel, sku, now);
  const settingsById = getAllSettings(workspace);
  // A listing that is already there keeps its settings, as the new ones are dropped without being
  // stored.
  if (settingsById.size === 0 || settingsById.has(settings.id)) return;
  settingsById.set(settings.id, settings);
  const newListingIds = getNewListingIds(workspace);
  // Has to be read before the push, after which the list is never empty. If three listings are
  // added between two ticks, only the first schedules the task, and one run covers all three.
  const isAlreadyScheduled = newListingIds.length > 0;
  newListingIds.push(settings.id);
  if (!isAlreadyScheduled) scheduleNewListingRuns(workspace, getNextTick(now));
}
