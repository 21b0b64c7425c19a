import type { RepricerAutomation } from "#core/api/records/repricer.ts";
import { iso, isoOrNull, MINUTE } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { sorted } from "#service/kernel/lists.ts";
import { Refusal, refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { countOf, formatDate } from "#shared/format.ts";
import { findListing, fixedPriceOf, type Listing, listingsOf, strategyOf, usualPriceOf } from "./listings.ts";
import { adoptKeptPrice, demandMarketplace, submit, weigh } from "./pricing/decisions.ts";
import { amazonObstacle } from "./pricing/diagnostics.ts";
import { cautiousEconomicsOf, limitsOf, lossAt } from "./pricing/limits.ts";
import { latestDecision, log, wasApplied } from "./pricing/log.ts";
import { observedAt } from "./pricing/market.ts";
import { amazonSettings, usesRepricer } from "./settings.ts";

/** How often automatic repricing runs. Scheduled workflows also start at these ticks. */
const TICK = 5 * MINUTE;

export const tickAfter = (at: number) => (Math.floor(at / TICK) + 1) * TICK;
const latestTick = (now: number) => tickAfter(now) - TICK;
const isLeftOut = (at: number, now: number) => at < latestTick(now);

const schedule = switchOf("repricer.schedule", ["running", "waiting"]);

interface Automation {
  enabledAt: number | null;
  disabledAt: number | null;
  isTicking: boolean;
  lookedAt: number;
}

/**
 * Automatic repricing is off at first, because it changes prices. In workspaces with a seeded price history, it looks
 * as if someone has just turned it off.
 */
const automation = stateOf(
  "repricer.automation",
  (workspace: Workspace): Automation => ({
    enabledAt: null,
    disabledAt: usesRepricer(workspace) ? workspace.clock.now() : null,
    isTicking: false,
    lookedAt: 0,
  }),
);

function obstacle(workspace: Workspace, isAtAmazon = true): string | null {
  if (workspace.mode === "demo") return "A Demo Workspace has sample data only, so no price can be sent.";
  return isAtAmazon ? amazonObstacle(workspace) : null;
}

/** If more listings than this could lose money, `lossesNote` only names the worst ones. */
const MOST_NAMED = 20;
const WORST = 3;

const possibleLoss = (listing: Listing) =>
  lossAt(cautiousEconomicsOf(listing), fixedPriceOf(listing) ?? limitsOf(listing).min);

/**
 * Warns about listings that could sell at a loss. This can happen when costs rise, because a manual min stays the same.
 */
export function lossesNote(workspace: Workspace): string | null {
  const losing = listingsOf(workspace).filter(
    (it) => (it.settings.enabled || fixedPriceOf(it) !== null) && possibleLoss(it) > 0,
  );
  if (losing.length === 0) return null;
  const skus = sorted(losing, possibleLoss, "desc").map(({ settings }) => settings.sku);
  const named = skus.length > MOST_NAMED ? skus.slice(0, WORST) : skus;
  const others = skus.length > named.length ? ` and ${skus.length - named.length} more` : "";
  return `At current costs, ${countOf(skus.length, "repriced listing")} could sell at a loss, because the min or fixed price is too low: ${named.join(", ")}${others}.`;
}

const WHAT_IS_REPRICED =
  "To be repriced, a listing needs repricing turned on, a strategy, a min and a max. A fixed price needs none of these. New listings start with repricing off. A relisted SKU is repriced once it has a min and a max again.";

/**
 * Returns the state of automatic repricing. Set `isAtAmazon` to false for a Walmart listing, which doesn't need a
 * connection to Amazon.
 */
export function automationOf(workspace: Workspace, isAtAmazon = true): RepricerAutomation {
  const { enabledAt, disabledAt } = automation(workspace);
  const turnedOff = enabledAt === null && disabledAt !== null && formatDate(iso(disabledAt));
  const reason = obstacle(workspace, isAtAmazon);
  return {
    enabled: enabledAt !== null,
    enabled_at: isoOrNull(enabledAt),
    can_enable: reason === null,
    can_enable_reason: reason,
    note: turnedOff ? `It was turned off on ${turnedOff}. ${WHAT_IS_REPRICED}` : WHAT_IS_REPRICED,
    scheduled: schedule(workspace) === "running",
  };
}

/** Whether automatic repricing can change an Amazon offer's price. If so, a price set on another page may not last. */
export function isAutomatic(workspace: Workspace, sku: string): boolean {
  const settings = amazonSettings(workspace, sku);
  return automation(workspace).enabledAt !== null && settings?.enabled === true && !settings.fixed;
}

/** Refetches a listing's competing offers if they are older than its strategy allows. */
function renewStaleOffers(listing: Listing, at: number): void {
  const minutes = listing.settings.enabled && strategyOf(listing)?.config.stale_after_minutes;
  if (minutes && at - (observedAt(listing, at) ?? at) > minutes * MINUTE) listing.settings.readAt = at;
}

const isRepriced = (listing: Listing) =>
  listing.settings.enabled ||
  listing.settings.fixed !== null ||
  usualPriceOf(listing) !== listing.prices.price;

/**
 * Decides on a listing's price, and sends the price if it changes. Doesn't log a decision that repeats the latest one.
 */
function reprice(listing: Listing, at: number): void {
  if (!isRepriced(listing)) return;
  const last = latestDecision(listing);
  let decision = weigh(listing, listing.settings.priority ? "hyperdrive" : "event", at);
  adoptKeptPrice(listing, decision);
  if (decision.price === null) {
    const stands = last?.price ?? last?.from;
    if (decision.from !== stands || decision.reason !== last?.reason) log(listing, decision);
    return;
  }
  if (last && !wasApplied(last) && decision.price === last.price && decision.from === last.from) {
    if (last.status === "failed") return;
    decision = Object.assign(last, { status: decision.status, error: null });
  } else log(listing, decision);
  try {
    demandMarketplace(listing);
    submit(listing, decision, at);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const reason = listing.own && amazonObstacle(listing.workspace);
    log(listing, Object.assign(decision, { status: "pending", error: reason }));
  }
}

const tick: ReturnType<typeof task<void>> = task("repricer.tick", (workspace, _, at, now) => {
  const state = automation(workspace);
  state.isTicking = state.enabledAt !== null;
  if (state.enabledAt === null) return;
  // Skip missed ticks, and schedule the latest one instead, so that other work that was due earlier runs first. Never
  // skip the first tick after automatic repricing was turned on.
  if (isLeftOut(at, now) && at > tickAfter(state.enabledAt)) {
    tick(workspace, latestTick(now));
    return;
  }
  if (schedule(workspace) === "running") {
    const since = Math.max(state.lookedAt, state.enabledAt);
    const minutesMissed = Math.max(0, at - since - TICK) / MINUTE;
    for (const listing of listingsOf(workspace)) {
      reprice({ ...listing, minutesMissed }, at);
      renewStaleOffers(listing, at);
    }
    state.lookedAt = at;
  }
  tick(workspace, tickAfter(at));
});

const look = task("repricer.look", (workspace, id: string, at, now) => {
  const listing = isLeftOut(at, now) && findListing(workspace, id);
  if (listing && automation(workspace).enabledAt !== null && schedule(workspace) === "running")
    reprice(listing, at);
});

/** Reprices a changed listing at the next tick, even if that tick is missed and `tick` skips it. */
export function lookSoon({ workspace, settings }: Listing, at: number): void {
  settings.updatedAt = at;
  look(workspace, tickAfter(at), settings.id);
}

export function setAutomation({ workspace, now }: Context, enabled: boolean): void {
  const reason = enabled && obstacle(workspace);
  if (reason) refuse(workspace.mode === "demo" ? 403 : 409, reason);
  const state = automation(workspace);
  if (enabled === (state.enabledAt !== null)) return;
  state.enabledAt = enabled ? now : null;
  if (!enabled) state.disabledAt = now;
  else if (!state.isTicking) {
    state.isTicking = true;
    tick(workspace, tickAfter(now));
  }
}
