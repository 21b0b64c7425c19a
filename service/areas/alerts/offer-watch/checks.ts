import type { OfferWatchRun, OfferWatchStatus } from "#core/api/records/alerts.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { HOUR, iso, MINUTE, SECOND } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { job } from "#service/kernel/jobs.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { MOST_PRODUCTS, monitoredProducts } from "./monitored.ts";
import { checkedSellers } from "./records.ts";
import { checksOfLastDay, finishRun, skip, startRun } from "./run.ts";
import { offerWatchOf } from "./state.ts";

export const UNCONNECTED = "Checks can't run without an Amazon seller account.";
const UNCONFIRMED =
  "None of its products are being checked yet. Add them to the alert, or confirm them in its activity, under Watched products.";

/** Returns the products that can be checked on Amazon. The user has to confirm the others first. */
const confirmed = (workspace: Workspace) =>
  monitoredProducts(workspace).filter(({ amazon_authorized }) => amazon_authorized);

function obstacle(workspace: Workspace): string | null {
  if (!hasAmazon(workspace)) return UNCONNECTED;
  if (!offerWatchOf(workspace).settings.enabled) return "Checks don't run while this alert is paused.";
  return confirmed(workspace).length > 0 ? null : UNCONFIRMED;
}

const hasSellers = (workspace: Workspace) => checkedSellers(offerWatchOf(workspace)).length > 0;

/** Returns the check runs, newest first. Marks a run as failed if its job was interrupted. */
export function runsOf({ workspace, now }: Context): OfferWatchRun[] {
  const { runs } = offerWatchOf(workspace);
  for (const run of runs)
    if (run.status === "running" && run.started_at < iso(now - MINUTE))
      Object.assign(run, { status: "failed", notes: ["The check was interrupted."] });
  return runs;
}

export function statusOf(member: Context): OfferWatchStatus {
  const { workspace, now } = member;
  const watch = offerWatchOf(workspace);
  return {
    amazon_connected: hasAmazon(workspace),
    reason: obstacle(workspace),
    last_check: runsOf(member)[0] ?? null,
    interval_hours: watch.settings.interval_hours,
    monitored_asins: confirmed(workspace).length,
    max_asins: MOST_PRODUCTS,
    daily_budget: watch.settings.daily_asin_budget,
    checks_last_24h: checksOfLastDay(watch, now),
    data_source: workspace.mode === "demo" ? "Sample data" : "Amazon's public offer lists",
    missing_capability: null,
  };
}

const checkJob = job("alerts.check-offers", 3 * SECOND, ({ workspace, now }, id: string) => {
  const watch = offerWatchOf(workspace);
  const run = watch.runs.find((it) => it.id === id)!;
  const asins = confirmed(workspace).map(({ asin }) => asin);
  return finishRun(workspace, watch, run, asins, now);
});

/** Starts a check. Returns undefined if the alert has no sellers to check. */
export function checkNow(member: Context) {
  const { workspace, now } = member;
  if (!hasSellers(workspace)) return undefined;
  const running = runsOf(member).find(({ status }) => status === "running");
  const run = running ?? startRun(offerWatchOf(workspace), "manual", now);
  const reason = workspace.mode === "demo" ? "A Demo Workspace doesn't ask Amazon." : obstacle(workspace);
  if (reason) return skip(run, reason);
  return checkJob(member, run.id, { key: run.id });
}

routine("alerts.watch-offers", { every: 6 * HOUR, most: 8 }, (workspace, at) => {
  if (workspace.mode === "demo" || !hasSellers(workspace) || obstacle(workspace)) return;
  const watch = offerWatchOf(workspace);
  if (iso(at) <= (watch.runs[0]?.started_at ?? "")) return;
  const dueBy = iso(at - watch.settings.interval_hours * HOUR);
  const due = confirmed(workspace).flatMap(({ asin, last_checked_at }) =>
    (last_checked_at ?? "") <= dueBy ? asin : [],
  );
  if (due.length > 0) finishRun(workspace, watch, startRun(watch, "schedule", at), due, at);
});
