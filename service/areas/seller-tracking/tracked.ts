import { randomUUID } from "node:crypto";
import { deleteNotifications } from "#service/areas/notifications/notify.ts";
import { DAY, MINUTE, SECOND, toUtcDay } from "#service/kernel/clock.ts";
import { defineTask } from "#service/kernel/due.ts";
import { HttpError } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import { getTokensLeft, getTokenUses, spendTokens } from "#service/kernel/tokens.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { formatInteger } from "#shared/format.ts";
import { runCheck, TRACKING_PURPOSE } from "./check.ts";
import { notifyAboutChanges } from "./notifications.ts";
import { createSellerRecord, isScheduled, type SellerRecord, type TrackingState } from "./record.ts";
import { createSampleTracking, RUN_INTERVAL } from "./seed.ts";

/** Scheduled checks leave this many Keepa tokens for users. */
const TOKEN_RESERVE = 600;
/** How far back checks are simulated after a long break. Simulating a whole year would delay the start. */
const MAX_SIMULATED_TIME = 10 * DAY;

export const getTracking = defineState("seller-tracking.sellers", (workspace: Workspace): TrackingState => {
  scheduleChecks(workspace, (Math.floor(workspace.clock.now() / RUN_INTERVAL) + 1) * RUN_INTERVAL);
  return createSampleTracking(workspace);
});

/** Returns the tracked sellers, in the order in which they were added. */
export const getTrackedSellers = (workspace: Workspace): SellerRecord[] => [
  ...getTracking(workspace).sellers.values(),
];

export const findTrackedSeller = (workspace: Workspace, sellerId: string): SellerRecord | undefined =>
  getTrackedSellers(workspace).find((seller) => seller.sellerId === sellerId.toUpperCase());

export const getTrackingLimit = ({ mode }: Workspace) => (mode === "live" ? 1000 : 25);

export const formatLimitMessage = (workspace: Workspace) =>
  `This workspace has reached its limit of ${formatInteger(getTrackingLimit(workspace))} tracked sellers.`;

export const getRemainingCapacity = (workspace: Workspace) =>
  Math.max(0, getTrackingLimit(workspace) - getTracking(workspace).sellers.size);

/**
 * Starts tracking a seller. The caller must check that the limit allows it, and that the seller isn't tracked yet. The
 * first checks of new sellers run one after another.
 */
export function startTracking(
  workspace: Workspace,
  fields: Pick<SellerRecord, "sellerId"> & Partial<SellerRecord>,
): SellerRecord {
  const now = workspace.clock.now();
  const waitingCount = getTrackedSellers(workspace).filter(({ checks }) => checks.length === 0).length;
  const seller = createSellerRecord({
    id: randomUUID(),
    addedAt: now,
    nextAt: now + MINUTE + waitingCount * 20 * SECOND,
    ...fields,
  });
  getTracking(workspace).sellers.set(seller.id, seller);
  return seller;
}

/** Stops tracking sellers, and deletes the notifications about them. */
export function stopTracking(workspace: Workspace, ids: ReadonlySet<string>): void {
  for (const id of ids) getTracking(workspace).sellers.delete(id);
  deleteNotifications(workspace, ({ payload }) => ids.has(String(payload?.competitor_id)));
}

/** The tokens that scheduled checks have spent since 00:00 UTC. */
export const getTokensSpentToday = (workspace: Workspace, now: number) =>
  getTokenUses(workspace)
    .filter(
      ({ day, user, purpose }) => day === toUtcDay(now) && user === null && purpose === TRACKING_PURPOSE,
    )
    .reduce((sum, { tokens }) => sum + tokens, 0);

/**
 * Runs a check for a user, or on schedule if `user` is null. Returns false if the check couldn't read the list, and
 * `seller.problem` explains why.
 */
export function checkStorefront(
  context: { workspace: Workspace; user: User | null; now: number },
  seller: SellerRecord,
): boolean {
  const { workspace, user, now } = context;
  const tracking = getTracking(workspace);
  const isFirstImportCheck = seller.isImported && seller.checks.length === 0;
  const automaticTrigger = isFirstImportCheck ? "import" : "schedule";
  try {
    const changes = runCheck({
      world: workspace.world,
      tracking,
      seller,
      at: now,
      trigger: user ? "manual" : automaticTrigger,
      createId: randomUUID,
      pay: (...reads) => spendTokens(context, { isConfirmed: true, reads }).tokens_consumed,
    });
    notifyAboutChanges(workspace, tracking, seller, changes, now);
  } catch (error) {
    if (!(error instanceof HttpError && error.status === 429)) throw error;
    seller.problem = "There weren't enough Keepa tokens for this check.";
  }
  return seller.problem === null;
}

/** Checks the sellers that are due, longest overdue first, until the daily budget is used up. */
const scheduleChecks = defineTask<void>("seller-tracking.turn", (workspace, _, now, actualTime): void => {
  const firstSimulatedRun = Math.floor((actualTime - MAX_SIMULATED_TIME) / RUN_INTERVAL) * RUN_INTERVAL;
  scheduleChecks(workspace, Math.max(now + RUN_INTERVAL, firstSimulatedRun));
  if (!workspace.hasKeepa) return;
  const tracking = getTracking(workspace);
  const scheduledSellers = getTrackedSellers(workspace).filter(isScheduled);
  for (const seller of scheduledSellers)
    if (seller.unreportedChanges.length > 0) notifyAboutChanges(workspace, tracking, seller, [], now);
  const dueSellers = scheduledSellers
    .filter(({ nextAt }) => nextAt <= now)
    .sort((a, b) => a.nextAt - b.nextAt);
  for (const seller of dueSellers) {
    const isBudgetSpent = getTokensSpentToday(workspace, now) >= tracking.budget;
    if (isBudgetSpent || getTokensLeft({ workspace, now }) < TOKEN_RESERVE) return;
    checkStorefront({ workspace, user: null, now }, seller);
  }
});
