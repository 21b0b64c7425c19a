/*
 * Runs the offer checks, either on request or on a schedule, and reports on them. A manual check
 * joins the run in progress or creates one, then either skips it with a reason or passes its id to
 * a job. The scheduled routine calls `runChecks` directly, and only for products that are due.
 * Both paths share the same blocking reasons and check only confirmed products. The runs are kept
 * in the workspace's offer watch, newest first, and `getRuns` corrects stale ones as it reads
 * them.
 */
import type { OfferWatchRun, OfferWatchStatus } from "#core/api/records/alerts.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { HOUR, MINUTE, SECOND, toIsoString } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getMonitoredProducts, MAX_PRODUCTS } from "./monitored.ts";
import { getActiveSellers } from "./records.ts";
import { countRecentChecks, runChecks, skipRun, startRun } from "./run.ts";
import { getOfferWatch } from "./state.ts";

export const NOT_CONNECTED_REASON = "Checks can't run without an Amazon seller account.";
const NOT_CONFIRMED_REASON =
  "None of its products are being checked yet. Add them to the alert, or confirm them in its activity, under Watched products.";

/** Returns the products that can be checked on Amazon. The user has to confirm the others first. */
const getConfirmedProducts = (workspace: Workspace) =>
  getMonitoredProducts(workspace).filter(({ amazon_authorized }) => amazon_authorized);

/**
 * Returns the first reason that applies, or null if checks can run. A paused alert without an
 * Amazon account therefore reports the missing account.
 */
function getBlockingReason(workspace: Workspace): string | null {
  if (!hasAmazon(workspace)) return NOT_CONNECTED_REASON;
  if (!getOfferWatch(workspace).settings.enabled) return "Checks don't run while this alert is paused.";
  return getConfirmedProducts(workspace).length > 0 ? null : NOT_CONFIRMED_REASON;
}

const hasSellers = (workspace: Workspace) => getActiveSellers(getOfferWatch(workspace)).length > 0;

/** Returns the check runs, newest first. Marks a run as failed if its job was interrupted. */
export function getRuns({ workspace, now }: Context): OfferWatchRun[] {
  const { runs } = getOfferWatch(workspace);
  // This changes the stored runs, so code that relies on "running" should read them through
  // `getRuns`. The text comparison needs both times in the same ISO format.
  for (const run of runs)
    if (run.status === "running" && run.started_at < toIsoString(now - MINUTE))
      Object.assign(run, { status: "failed", notes: ["The check was interrupted."] });
  return runs;
}

/**
 * Gets the last check through `getRuns`, so an interrupted run shows as failed here too.
 * `monitored_asins` leaves out products that still need to be confirmed.
 */
export function getStatus(context: Context): OfferWatchStatus {
  const { workspace, now } = context;
  const watch = getOfferWatch(workspace);
  return {
    amazon_connected: hasAmazon(workspace),
    reason: getBlockingReason(workspace),
    last_check: getRuns(context)[0] ?? null,
    interval_hours: watch.settings.interval_hours,
    monitored_asins: getConfirmedProducts(workspace).length,
    max_asins: MAX_PRODUCTS,
    daily_budget: watch.settings.daily_asin_budget,
    checks_last_24h: countRecentChecks(watch, now),
    data_source: workspace.mode === "demo" ? "Sample data" : "Amazon's public offer lists",
    missing_capability: null,
  };
}

/**
 * Receives only the run's id and reads the run and the products when it executes, so a product
 * confirmed in the meantime is included. The run must still be in `watch.runs`.
 */
const startCheckJob = defineJob("alerts.check-offers", 3 * SECOND, ({ workspace, now }, id: string) => {
  const watch = getOfferWatch(workspace);
  const run = watch.runs.find((it) => it.id === id)!;
  const asins = getConfirmedProducts(workspace).map(({ asin }) => asin);
  return runChecks(workspace, watch, run, asins, now);
});

/** Starts a check. Returns undefined if the alert has no sellers to check. */
export function checkNow(context: Context) {
  const { workspace, now } = context;
  if (!hasSellers(workspace)) return undefined;
  // A second request after 20 seconds joins the current run. After two minutes, `getRuns` has
  // marked a stuck run as failed, so a new one starts.
  const currentRun = getRuns(context).find(({ status }) => status === "running");
  const run = currentRun ?? startRun(getOfferWatch(workspace), "manual", now);
  const reason =
    workspace.mode === "demo" ? "A Demo Workspace doesn't ask Amazon." : getBlockingReason(workspace);
  if (reason) return skipRun(run, reason);
  return startCheckJob(context, run.id, { key: run.id });
}

defineRoutine("alerts.watch-offers", { every: 6 * HOUR, maxMissedRuns: 8 }, (workspace, now) => {
  if (workspace.mode === "demo" || !hasSellers(workspace) || getBlockingReason(workspace)) return;
  const watch = getOfferWatch(workspace);
  // When the service makes up for missed runs, a later check may already exist.
  const latestRunStart = watch.runs[0]?.started_at;
  // Without this, an older check time could be recorded after a newer one, and the histories and
  // misses would be out of order.
  if (latestRunStart && toIsoString(now) <= latestRunStart) return;
  // The routine wakes every 6 hours, so intervals round up to its rhythm: with 8 hours, a product
  // checked at 00:00 isn't due at 06:00 and is checked at 12:00. Products never checked are due at
  // once.
  const dueBy = toIsoString(now - watch.settings.interval_hours * HOUR);
  const dueAsins = getConfirmedProducts(workspace)
    .filter(({ last_checked_at }) => !last_checked_at || last_checked_at <= dueBy)
    .map(({ asin }) => asin);
  // The run is created only if something is due, so idle wake-ups don't fill the list of runs.
  if (dueAsins.length > 0) runChecks(workspace, watch, startRun(watch, "schedule", now), dueAsins, now);
});
