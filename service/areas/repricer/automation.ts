import type { RepricerAutomation } from "#core/api/records/repricer.ts";
import { MINUTE, toIsoString, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { defineTask } from "#service/kernel/due.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { HttpError, rejectRequest } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatCount, formatDate } from "#shared/format.ts";
import {
  findListing,
  getAssignedStrategy,
  getFixedPrice,
  getRepricedListings,
  getUsualPrice,
  type Listing,
} from "./listings.ts";
import {
  adoptCurrentPrice,
  createDecision,
  requireMarketplaceConnection,
  submit,
} from "./pricing/decisions.ts";
import { findAmazonObstacle } from "./pricing/diagnostics.ts";
import { getCautiousEconomics, getLimits, getLoss } from "./pricing/limits.ts";
import { type Decision, getLatestDecision, logDecision, wasApplied } from "./pricing/log.ts";
import { getObservedTime } from "./pricing/market.ts";
import { findAmazonSettings, hasSeededListings } from "./settings.ts";

/** How often automatic repricing runs. Scheduled workflows also start at these ticks. */
const TICK_INTERVAL = 5 * MINUTE;

export const getNextTick = (at: number) => (Math.floor(at / TICK_INTERVAL) + 1) * TICK_INTERVAL;
const getLatestTick = (now: number) => getNextTick(now) - TICK_INTERVAL;
const isMissedTick = (at: number, now: number) => at < getLatestTick(now);

const getScheduleMode = defineSwitch("repricer.schedule", ["running", "waiting"]);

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
const getAutomationState = defineState(
  "repricer.automation",
  (workspace: Workspace): Automation => ({
    enabledAt: null,
    disabledAt: hasSeededListings(workspace) ? workspace.clock.now() : null,
    isTicking: false,
    lookedAt: 0,
  }),
);

function findObstacle(workspace: Workspace, isAmazon = true): string | null {
  if (workspace.mode === "demo") return "A Demo Workspace has sample data only, so no price can be sent.";
  return isAmazon ? findAmazonObstacle(workspace) : null;
}

/** If more listings than this could lose money, `describeLosses` only names the worst ones. */
const MAX_NAMED_LISTINGS = 20;
const WORST_COUNT = 3;

const getPossibleLoss = (listing: Listing) =>
  getLoss(getCautiousEconomics(listing), getFixedPrice(listing) ?? getLimits(listing).min);

/**
 * Warns about listings that could sell at a loss. This can happen when costs rise, because a manual min stays the same.
 */
export function describeLosses(workspace: Workspace): string | null {
  const losingListings = getRepricedListings(workspace).filter(
    (it) => (it.settings.enabled || getFixedPrice(it) !== null) && getPossibleLoss(it) > 0,
  );
  if (losingListings.length === 0) return null;
  const skus = sortBy(losingListings, getPossibleLoss, "desc").map(({ settings }) => settings.sku);
  const namedSkus = skus.length > MAX_NAMED_LISTINGS ? skus.slice(0, WORST_COUNT) : skus;
  const remainderText = skus.length > namedSkus.length ? ` and ${skus.length - namedSkus.length} more` : "";
  return `At current costs, ${formatCount(skus.length, "repriced listing")} could sell at a loss, because the min or fixed price is too low: ${namedSkus.join(", ")}${remainderText}.`;
}

const REPRICING_HELP =
  "To be repriced, a listing needs repricing turned on, a strategy, a min and a max. A fixed price needs none of these. New listings start with repricing off, unless a workflow turns it on. A relisted SKU is repriced once it has a min and a max again.";

/**
 * Returns the state of automatic repricing. Set `isAmazon` to false for a Walmart listing, which doesn't need a
 * connection to Amazon.
 */
export function getAutomation(workspace: Workspace, isAmazon = true): RepricerAutomation {
  const { enabledAt, disabledAt } = getAutomationState(workspace);
  const turnedOffDate = enabledAt === null && disabledAt !== null && formatDate(toIsoString(disabledAt));
  const reason = findObstacle(workspace, isAmazon);
  return {
    enabled: enabledAt !== null,
    enabled_at: toIsoStringOrNull(enabledAt),
    can_enable: reason === null,
    can_enable_reason: reason,
    note: turnedOffDate ? `It was turned off on ${turnedOffDate}. ${REPRICING_HELP}` : REPRICING_HELP,
    scheduled: getScheduleMode(workspace) === "running",
  };
}

/** Whether automatic repricing can change an Amazon offer's price. If so, a price set on another page may not last. */
export function isRepricedAutomatically(workspace: Workspace, sku: string): boolean {
  const settings = findAmazonSettings(workspace, sku);
  return getAutomationState(workspace).enabledAt !== null && settings?.enabled === true && !settings.fixed;
}

/** Refetches a listing's competing offers if they are older than its strategy allows. */
function refetchStaleOffers(listing: Listing, at: number): void {
  const maxAgeMinutes = listing.settings.enabled && getAssignedStrategy(listing)?.config.stale_after_minutes;
  const observedTime = getObservedTime(listing, at);
  if (!maxAgeMinutes || observedTime === null) return;
  if (at - observedTime > maxAgeMinutes * MINUTE) listing.settings.readAt = at;
}

const isRepriced = (listing: Listing) =>
  listing.settings.enabled ||
  listing.settings.fixed !== null ||
  getUsualPrice(listing) !== listing.prices.price;

/** Sends a decision's price. If that isn't possible now, the decision stays pending. */
function trySubmit(listing: Listing, decision: Decision, at: number): void {
  try {
    requireMarketplaceConnection(listing);
    submit(listing, decision, at);
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    const reason = listing.amazonSku && findAmazonObstacle(listing.workspace);
    logDecision(listing, Object.assign(decision, { status: "pending", error: reason }));
  }
}

/**
 * Decides on a listing's price, and sends the price if it changes. Doesn't log a decision that repeats the latest one.
 */
function reprice(listing: Listing, at: number): void {
  if (!isRepriced(listing)) return;
  const latestDecision = getLatestDecision(listing);
  const decision = createDecision(listing, listing.settings.priority ? "hyperdrive" : "event", at);
  adoptCurrentPrice(listing, decision);
  if (decision.price === null) {
    const latestPrice = latestDecision?.price ?? latestDecision?.from;
    const repeatsLatest = decision.from === latestPrice && decision.reason === latestDecision?.reason;
    if (!repeatsLatest) logDecision(listing, decision);
    return;
  }
  const isRetry =
    latestDecision &&
    !wasApplied(latestDecision) &&
    decision.price === latestDecision.price &&
    decision.from === latestDecision.from;
  if (!isRetry) {
    trySubmit(listing, logDecision(listing, decision), at);
    return;
  }
  // Don't send a price again that Amazon has refused.
  if (latestDecision.status === "failed") return;
  trySubmit(listing, Object.assign(latestDecision, { status: decision.status, error: null }), at);
}

const scheduleTick: ReturnType<typeof defineTask<void>> = defineTask(
  "repricer.tick",
  (workspace, _, at, now) => {
    const state = getAutomationState(workspace);
    state.isTicking = state.enabledAt !== null;
    if (state.enabledAt === null) return;
    // Skip missed ticks, and schedule the latest one instead, so that other work that was due earlier runs first. Never
    // skip the first tick after automatic repricing was turned on.
    if (isMissedTick(at, now) && at > getNextTick(state.enabledAt)) {
      scheduleTick(workspace, getLatestTick(now));
      return;
    }
    if (getScheduleMode(workspace) === "running") {
      const lastRunAt = Math.max(state.lookedAt, state.enabledAt);
      const minutesMissed = Math.max(0, at - lastRunAt - TICK_INTERVAL) / MINUTE;
      for (const listing of getRepricedListings(workspace)) {
        reprice({ ...listing, minutesMissed }, at);
        refetchStaleOffers(listing, at);
      }
      state.lookedAt = at;
    }
    scheduleTick(workspace, getNextTick(at));
  },
);

const scheduleRepricing = defineTask("repricer.look", (workspace, id: string, at, now) => {
  const listing = isMissedTick(at, now) && findListing(workspace, id);
  if (listing && getAutomationState(workspace).enabledAt !== null && getScheduleMode(workspace) === "running")
    reprice(listing, at);
});

/** Reprices a changed listing at the next tick, even if that tick is missed and `scheduleTick` skips it. */
export function repriceSoon({ workspace, settings }: Listing, at: number): void {
  settings.updatedAt = at;
  scheduleRepricing(workspace, getNextTick(at), settings.id);
}

export function setAutomation({ workspace, now }: Context, enabled: boolean): void {
  const reason = enabled && findObstacle(workspace);
  if (reason) rejectRequest(workspace.mode === "demo" ? 403 : 409, reason);
  const state = getAutomationState(workspace);
  if (enabled === (state.enabledAt !== null)) return;
  state.enabledAt = enabled ? now : null;
  if (!enabled) state.disabledAt = now;
  else if (!state.isTicking) {
    state.isTicking = true;
    scheduleTick(workspace, getNextTick(now));
  }
}
