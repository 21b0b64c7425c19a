/** Syncs the stock from Amazon, and requests the listings report. */

import { HOUR, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { sendToAmazon, switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";

const REPORT_TAKES = 80 * SECOND;

interface Synced {
  at: number | null;
  listings: "none" | "pending" | "ready" | "failed";
  /** The outcome of the pending report, and when it will be ready. */
  report: { due: number; outcome: "ready" | "failed" } | null;
}

export const syncedOf = stateOf(
  "inventory.synced",
  (workspace: Workspace): Synced => ({
    at: accountOf(workspace).hasBusiness ? workspace.clock.now() - 3 * HOUR : null,
    listings: "none",
    report: null,
  }),
);

/** Returns the time of the last stock sync. The stock is also synced automatically at the end of each day. */
export function stockSyncedAt(workspace: Workspace): number | null {
  const { at } = syncedOf(workspace);
  const { calendar, readAt } = accountOf(workspace);
  return readAt && Math.max(at ?? 0, calendar.startOf(calendar.dayAt(readAt)));
}

/** "refused" means that Amazon rejects the request for the report. */
const listingsOutcome = switchOf("inventory.listings", ["ready", "failed", "refused"]);

const sync = job("inventory.sync", 2 * SECOND, ({ workspace, now }) => {
  const synced = syncedOf(workspace);
  const outcome = listingsOutcome(workspace);
  synced.at = now;
  if (outcome === "refused") return { listings: "failed" };
  synced.listings = "pending";
  synced.report = { due: now + REPORT_TAKES, outcome };
  return { listings: "pending" };
});

export const READS_AMAZON = { right: "inventory.sync", needs: ["real", "checked"] } as const;

export const syncRoutes = [
  post("/inventory/sync", { ...READS_AMAZON, audit: "inventory.sync" }, (context) => {
    sendToAmazon(context.workspace, "Amazon Fulfillment");
    return sync(context, undefined, { key: "stock" });
  }),

  // Only this check completes the report. If reading the overview did, the page would never say that the report is
  // ready.
  post("/inventory/listings/check", { ...READS_AMAZON, audit: false }, ({ workspace, now }) => {
    const synced = syncedOf(workspace);
    const { report } = synced;
    if (!report) return { status: "none" };
    if (now < report.due) return { status: "pending" };
    synced.listings = report.outcome;
    synced.report = null;
    return { status: report.outcome };
  }),
];
