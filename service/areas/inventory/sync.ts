/** Syncs the stock from Amazon, and requests the listings report. */

import { HOUR, SECOND } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { post } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch, sendToAmazon } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";

const REPORT_DURATION = 80 * SECOND;

interface SyncState {
  at: number | null;
  listings: "none" | "pending" | "ready" | "failed";
  /** The outcome of the pending report, and when it will be ready. */
  report: { due: number; outcome: "ready" | "failed" } | null;
}

export const getSyncState = defineState(
  "inventory.synced",
  (workspace: Workspace): SyncState => ({
    at: getAccount(workspace).hasEverConnected ? workspace.clock.now() - 3 * HOUR : null,
    listings: "none",
    report: null,
  }),
);

/** Returns the time of the last stock sync. The stock is also synced automatically at the end of each day. */
export function getStockSyncTime(workspace: Workspace): number | null {
  const { at: requestedSyncTime } = getSyncState(workspace);
  const { calendar, lastReadAt } = getAccount(workspace);
  if (lastReadAt === null) return null;
  const automaticSyncTime = calendar.startOf(calendar.getDayAt(lastReadAt));
  return Math.max(requestedSyncTime ?? 0, automaticSyncTime);
}

/** "refused" means that Amazon rejects the request for the report. */
const getListingsOutcome = defineSwitch("inventory.listings", ["ready", "failed", "refused"]);

const startSync = defineJob("inventory.sync", 2 * SECOND, ({ workspace, now }) => {
  const syncState = getSyncState(workspace);
  const outcome = getListingsOutcome(workspace);
  syncState.at = now;
  if (outcome === "refused") return { listings: "failed" };
  syncState.listings = "pending";
  syncState.report = { due: now + REPORT_DURATION, outcome };
  return { listings: "pending" };
});

export const AMAZON_READ_OPTIONS = {
  permission: "inventory.sync",
  requirements: ["real", "checked"],
} as const;

export const syncRoutes = [
  post("/inventory/sync", { ...AMAZON_READ_OPTIONS, audit: "inventory.sync" }, (context) => {
    sendToAmazon(context.workspace, "Amazon Fulfillment");
    return startSync(context, undefined, { key: "stock" });
  }),

  // Only this check completes the report. If reading the overview did, the page would never say that the report is
  // ready.
  post("/inventory/listings/check", { ...AMAZON_READ_OPTIONS, audit: false }, ({ workspace, now }) => {
    const syncState = getSyncState(workspace);
    const { report } = syncState;
    if (!report) return { status: "none" };
    if (now < report.due) return { status: "pending" };
    syncState.listings = report.outcome;
    syncState.report = null;
    return { status: report.outcome };
  }),
];
