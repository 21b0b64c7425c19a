import { randomUUID } from "node:crypto";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import type { Workflow, WorkflowBody, WorkflowRun } from "#core/api/records/repricer-workflows.ts";
import { DAY, iso, isoOrNull } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { tickAfter } from "../automation.ts";
import { type Listing, listingsOf, strategyOf } from "../listings.ts";
import { allSettings, newSettings, usesRepricer } from "../settings.ts";
import { templateId } from "../strategies.ts";
import { act, selects } from "./actions.ts";
import { nextRunAfter } from "./schedule.ts";

export interface StoredWorkflow extends Workflow {
  /** Newest first. */
  runs: WorkflowRun[];
}

const MOST_RUNS = 30;
const MOST_LOG_ENTRIES = 50;
const ALL = { skus: [], asins: [], tags: [] };

const examples = (workspace: Workspace): WorkflowBody[] => [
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
    filters: { ...ALL, fulfillment: "FBA", inventory_age_min: 180 },
    actions: [{ type: "assign_strategy", strategy_id: templateId(workspace, "liquidation") }],
  },
  {
    name: "Reprice new listings",
    enabled: true,
    trigger: { type: "new_listing", schedule: null },
    filters: { ...ALL, has_cost: true, price_min: "15" },
    actions: [{ type: "assign_strategy", strategy_id: templateId(workspace, "match") }, { type: "enable" }],
  },
  {
    name: "Stop repricing without a cost",
    enabled: false,
    trigger: { type: "schedule", schedule: { kind: "weekly", time_utc: "02:00", weekdays: [0, 4] } },
    filters: { ...ALL, has_cost: false },
    actions: [{ type: "disable" }, { type: "set_hyperdrive", value: false }],
  },
];

/** Generates a past run that assigned the liquidation strategy to aged stock. */
function lastRunOf(workspace: Workspace, { trigger, filters }: WorkflowBody): WorkflowRun {
  const matched = listingsOf(workspace).filter((it) => selects(filters, it));
  const changed = matched.filter((it) => strategyOf(it)?.config.kind === "liquidation");
  return {
    id: uuidOf(`workflow run ${workspace.id}`),
    started_at: iso(nextRunAfter(trigger, workspace.clock.now() - 7 * DAY)!),
    trigger: "schedule",
    status: "succeeded",
    matched: changed.length,
    changed: changed.length,
    log: changed
      .slice(0, MOST_LOG_ENTRIES)
      .map(({ settings }) => ({ sku: settings.sku, changes: ["strategy “Liquidation”"], log: [] })),
  };
}

export const workflows = stateOf("repricer.workflows", (workspace: Workspace): StoredWorkflow[] =>
  (usesRepricer(workspace) ? structuredClone(examples(workspace)) : []).map((body, i) => {
    const runs = i === 0 ? [lastRunOf(workspace, body)] : [];
    const workflow = {
      ...body,
      id: uuidOf(`workflow ${workspace.id} ${i}`),
      last_run_at: runs[0]?.started_at ?? null,
      next_run_at: null,
      runs,
    };
    return planned(workspace, workflow, workspace.clock.now());
  }),
);

/**
 * Schedules the workflow's next run. If several runs were missed up to `now`, schedules only the last of them. A run
 * that was scheduled earlier does nothing, because `next_run_at` has changed.
 */
export function planned(workspace: Workspace, workflow: StoredWorkflow, after: number, now: number = after) {
  const { enabled, trigger } = workflow;
  let due = enabled ? nextRunAfter(trigger, after) : null;
  for (let later = due; later !== null && later <= now; later = nextRunAfter(trigger, later)) due = later;
  workflow.next_run_at = isoOrNull(due);
  if (due !== null) runWhenDue(workspace, tickAfter(due - 1), { id: workflow.id, due });
  return workflow;
}

const runWhenDue: ReturnType<typeof task<{ id: string; due: number }>> = task(
  "repricer.workflow-due",
  (workspace, { id, due }, at, now) => {
    const workflow = workflows(workspace).find((it) => it.id === id);
    if (workflow?.next_run_at !== iso(due)) return;
    run(workflow, listingsOf(workspace), "schedule", at);
    planned(workspace, workflow, due, now);
  },
);

export function run(workflow: StoredWorkflow, among: readonly Listing[], trigger: string, at: number) {
  const entries = among
    .filter((it) => selects(workflow.filters, it))
    .map((it) => act(it, workflow.actions, at));
  const result = {
    matched: entries.length,
    changed: entries.filter(({ changes }) => changes.length > 0).length,
  };
  const hindered = entries.filter(({ log }) => log.length > 0);
  const others = entries.filter(({ changes, log }) => changes.length > 0 && log.length === 0);
  const log = [...hindered, ...others].slice(0, MOST_LOG_ENTRIES);
  const status = hindered.length > 0 ? (result.changed > 0 ? "partial" : "failed") : "succeeded";
  workflow.last_run_at = iso(at);
  workflow.runs = [
    { ...result, id: randomUUID(), started_at: iso(at), trigger, status, log },
    ...workflow.runs,
  ].slice(0, MOST_RUNS);
  return result;
}

/** Runs the workflows that are triggered by new listings. */
export function welcome(workspace: Workspace, fresh: readonly Listing[], at: number): void {
  if (fresh.length === 0) return;
  for (const workflow of workflows(workspace))
    if (workflow.enabled && workflow.trigger.type === "new_listing") run(workflow, fresh, "new_listing", at);
}

/** The settings ids of the listings that were added since the last tick. */
const newcomers = stateOf("repricer.newcomers", (_: Workspace): string[] => []);

/** Runs each workflow once for all listings that were added since the last tick. */
const welcomeNewcomers = task("repricer.welcome", (workspace, _, at) => {
  const ids = newcomers(workspace).splice(0);
  welcome(
    workspace,
    listingsOf(workspace).filter(({ settings }) => ids.includes(settings.id)),
    at,
  );
});

/** Adds a new listing to the repricer, unless the workspace has no listings there yet. */
export function join(workspace: Workspace, channel: RepricerChannel, sku: string): void {
  const now = workspace.clock.now();
  const settings = newSettings(workspace, channel, sku, now);
  const all = allSettings(workspace);
  if (all.size === 0 || all.has(settings.id)) return;
  all.set(settings.id, settings);
  if (newcomers(workspace).push(settings.id) === 1) welcomeNewcomers(workspace, tickAfter(now));
}
