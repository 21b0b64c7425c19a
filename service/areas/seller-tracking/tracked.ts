import { randomUUID } from "node:crypto";
import { takeBack } from "#service/areas/notifications/notify.ts";
import { DAY, dayOf, MINUTE, SECOND } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { Refusal } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import { spendTokens, tokensLeft, tokenUses } from "#service/kernel/tokens.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { formatInteger } from "#shared/format.ts";
import { runCheck, TRACKING_PURPOSE } from "./check.ts";
import { tellChanges } from "./news.ts";
import { isScheduled, newTracked, type Tracked, type Tracking } from "./record.ts";
import { seedTracking, TURN } from "./seed.ts";

/** Scheduled checks leave this many Keepa tokens for users. */
const TOKEN_RESERVE = 600;
/** How far back checks are simulated after a long break. Simulating a whole year would delay the start. */
const MOST_MADE_UP = 10 * DAY;

export const trackingOf = stateOf("seller-tracking.sellers", (workspace: Workspace): Tracking => {
  takeTurn(workspace, (Math.floor(workspace.clock.now() / TURN) + 1) * TURN);
  return seedTracking(workspace);
});

/** Returns the tracked sellers, in the order in which they were added. */
export const trackedOf = (workspace: Workspace): Tracked[] => [...trackingOf(workspace).sellers.values()];

export const trackedSellerOf = (workspace: Workspace, sellerId: string): Tracked | undefined =>
  trackedOf(workspace).find((seller) => seller.sellerId === sellerId.toUpperCase());

export const trackingLimit = ({ mode }: Workspace) => (mode === "live" ? 1000 : 25);

export const noRoomText = (workspace: Workspace) =>
  `This workspace has reached its limit of ${formatInteger(trackingLimit(workspace))} tracked sellers.`;

export const roomOf = (workspace: Workspace) =>
  Math.max(0, trackingLimit(workspace) - trackingOf(workspace).sellers.size);

/**
 * Starts tracking a seller. The caller must check that the limit allows it, and that the seller isn't tracked yet. The
 * first checks of new sellers run one after another.
 */
export function startTracking(
  workspace: Workspace,
  given: Pick<Tracked, "sellerId"> & Partial<Tracked>,
): Tracked {
  const now = workspace.clock.now();
  const waiting = trackedOf(workspace).filter(({ checks }) => checks.length === 0).length;
  const seller = newTracked({
    id: randomUUID(),
    addedAt: now,
    nextAt: now + MINUTE + waiting * 20 * SECOND,
    ...given,
  });
  trackingOf(workspace).sellers.set(seller.id, seller);
  return seller;
}

/** Stops tracking sellers, and deletes the notifications about them. */
export function stopTracking(workspace: Workspace, ids: ReadonlySet<string>): void {
  for (const id of ids) trackingOf(workspace).sellers.delete(id);
  takeBack(workspace, ({ payload }) => ids.has(String(payload?.competitor_id)));
}

/** The tokens that scheduled checks have spent since 00:00 UTC. */
export const spentToday = (workspace: Workspace, now: number) =>
  tokenUses(workspace)
    .filter(({ day, user, purpose }) => day === dayOf(now) && user === null && purpose === TRACKING_PURPOSE)
    .reduce((sum, { tokens }) => sum + tokens, 0);

/**
 * Runs a check for a user, or on schedule if `user` is null. Returns false if the check couldn't read the list, and
 * `seller.problem` explains why.
 */
export function checkStorefront(
  by: { workspace: Workspace; user: User | null; now: number },
  seller: Tracked,
): boolean {
  const { workspace, user, now } = by;
  const tracking = trackingOf(workspace);
  try {
    const changes = runCheck({
      world: workspace.world,
      tracking,
      seller,
      at: now,
      trigger: user ? "manual" : seller.isImported && seller.checks.length === 0 ? "import" : "schedule",
      newId: randomUUID,
      pay: (...reads) => spendTokens(by, true, ...reads).tokens_consumed,
    });
    tellChanges(workspace, tracking, seller, changes, now);
  } catch (error) {
    if (!(error instanceof Refusal && error.status === 429)) throw error;
    seller.problem = "There weren't enough Keepa tokens for this check.";
  }
  return seller.problem === null;
}

/** Checks the sellers that are due, longest overdue first, until the daily budget is used up. */
const takeTurn = task<void>("seller-tracking.turn", (workspace, _, now, today): void => {
  takeTurn(workspace, Math.max(now + TURN, Math.floor((today - MOST_MADE_UP) / TURN) * TURN));
  if (!workspace.hasKeepa) return;
  const tracking = trackingOf(workspace);
  const scheduled = trackedOf(workspace).filter(isScheduled);
  for (const seller of scheduled)
    if (seller.untold.length > 0) tellChanges(workspace, tracking, seller, [], now);
  for (const seller of scheduled.filter(({ nextAt }) => nextAt <= now).sort((a, b) => a.nextAt - b.nextAt)) {
    if (spentToday(workspace, now) >= tracking.budget || tokensLeft({ workspace, now }) < TOKEN_RESERVE)
      return;
    checkStorefront({ workspace, user: null, now }, seller);
  }
});
