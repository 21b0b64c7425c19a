import { isRecord } from "#core/api/api-error.ts";
import type { RepricerAutomation } from "#core/api/records/repricer.ts";
import { membersFrom, notify } from "#service/areas/notifications/notify.ts";
import { missingRoles } from "#service/kernel/access.ts";
import { isoOrNull, MINUTE } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { sorted } from "#service/kernel/lists.ts";
import { Refusal, refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { countOf } from "#ui/format.ts";
import { findListing, fixedPriceOf, type Listing, listingsOf, strategyOf, usualPriceOf } from "./listings.ts";
import { adoptKeptPrice, demandMarketplace, submit, weigh } from "./pricing/decisions.ts";
import { amazonObstacle } from "./pricing/diagnostics.ts";
import { cautiousEconomicsOf, costsOf, limitsOf, lossAt } from "./pricing/limits.ts";
import { type Decision, latestDecision, log, wasApplied } from "./pricing/log.ts";
import { competitionOf, observedAt } from "./pricing/market.ts";
import { amazonSettings } from "./settings.ts";

/** How often due work is looked for. */
const TICK = 5 * MINUTE;

export const tickAfter = (at: number) => (Math.floor(at / TICK) + 1) * TICK;
const latestTick = (now: number) => tickAfter(now) - TICK;
const isLeftOut = (at: number, now: number) => at < latestTick(now);

const schedule = switchOf("repricer.schedule", ["running", "waiting"]);

interface Automation {
  enabledAt: number | null;
  /** The id of whoever turned it on. */
  enabledBy?: string;
  /** Whether they have left since. */
  isLeft?: boolean;
  /** Why it is off though nobody turned it off. */
  stoppedFor?: string;
  isTicking: boolean;
  lookedAt: number;
  /** Each listing's terms after that look, by its id. */
  terms?: Map<string, string>;
}

/** Off until somebody authorizes it: it changes the account's prices. */
const automation = stateOf(
  "repricer.automation",
  (_: Workspace): Automation => ({ enabledAt: null, isTicking: false, lookedAt: 0 }),
);

function obstacle(workspace: Workspace, isAtAmazon = true): string | null {
  if (workspace.mode === "demo") return "A Demo Workspace has sample data only, so no price can be sent.";
  return isAtAmazon ? amazonObstacle(workspace) : null;
}

const MOST_NAMED = 20;

const possibleLoss = (listing: Listing) =>
  lossAt(cautiousEconomicsOf(listing), fixedPriceOf(listing) ?? limitsOf(listing).min);

/** What whoever turns it on has to know: a cost that came or rose since changes no min but one that follows it. */
export function lossesNote(workspace: Workspace): string | null {
  const losing = listingsOf(workspace).filter(
    (it) => (it.settings.enabled || fixedPriceOf(it) !== null) && possibleLoss(it) > 0,
  );
  if (losing.length === 0) return null;
  const skus = sorted(losing, possibleLoss, "desc").map(({ settings }) => settings.sku);
  const others = skus.length > MOST_NAMED ? "…" : ".";
  return `Going by their costs, ${countOf(skus.length, "repriced listing")} can sell at a loss, as the min or a fixed price allows it: ${skus.slice(0, MOST_NAMED).join(", ")}${others}`;
}

/** Of the workspace, or of a listing that isn't at Amazon. */
export function automationOf(workspace: Workspace, isAtAmazon = true): RepricerAutomation {
  const { enabledAt, stoppedFor } = automation(workspace);
  const reason = obstacle(workspace, isAtAmazon);
  return {
    enabled: enabledAt !== null,
    enabled_at: isoOrNull(enabledAt),
    can_enable: reason === null,
    can_enable_reason: reason,
    note:
      stoppedFor ??
      "Listings get new prices with repricing on, a strategy, a min and a max. A fixed price needs none of these. New listings come with repricing off; what is offered again under its old SKU is repriced as before, with a profit target once its cost is known.",
    scheduled: schedule(workspace) === "running",
  };
}

/** Whether the price of an offer at Amazon changes by itself, also after a person has set one elsewhere. */
export function isAutomatic(workspace: Workspace, sku: string): boolean {
  const settings = amazonSettings(workspace, sku);
  return automation(workspace).enabledAt !== null && settings?.enabled === true && !settings.fixed;
}

/** Offers that are older than the strategy allows are read again, which is news for the next tick. */
function renewStaleOffers(listing: Listing, at: number): void {
  const minutes = listing.settings.enabled && strategyOf(listing)?.config.stale_after_minutes;
  if (minutes && at - (observedAt(listing, at) ?? at) > minutes * MINUTE) listing.settings.readAt = at;
}

/** What changes elsewhere too, such as under Listings or in Inventory. */
const termsOf = (listing: Listing) => {
  const { price, min, max, map } = listing.prices;
  return [costsOf(listing).unit, price, min, max, map].join(" ");
};

const isRepriced = (listing: Listing) =>
  listing.settings.enabled ||
  listing.settings.fixed !== null ||
  usualPriceOf(listing) !== listing.prices.price;

const isUnanswered = (decision?: Decision) =>
  decision?.status === "pending" || decision?.status === "unknown";

const hasTicks = (listing: Listing) =>
  automation(listing.workspace).enabledAt !== null && isRepriced(listing);

/** Whether the next tick sends the latest price again. */
export const awaitsRetry = (listing: Listing) => hasTicks(listing) && isUnanswered(latestDecision(listing));

/** Leaves a price that couldn't be sent to the next tick, if there is one. */
export function postpone(listing: Listing, decision: Decision, error: unknown): void {
  if (!(error instanceof Refusal)) throw error;
  if (!hasTicks(listing)) return;
  if (isRecord(error.detail) && error.detail.code === "permission_missing")
    missingRoles(listing.workspace).add("Pricing");
  const reason = listing.own && amazonObstacle(listing.workspace);
  log(listing, Object.assign(decision, { status: "pending", error: reason }));
}

/** After these the next tick needs no news: one of the strategy's intervals may be over, or a step is left to go. */
const PACED = ["holding_buy_box", "waiting", "cooldown", "pursue_buy_box", "change_capped", "held_by_fees"];

function reprice(listing: Listing, since: number, at: number): void {
  const { priority, updatedAt } = listing.settings;
  const last = latestDecision(listing);
  const isWaiting = isUnanswered(last);
  const hasNews = Math.max(observedAt(listing, at) ?? 0, updatedAt) >= since;
  const isPaced = last !== undefined && PACED.includes(last.reason);
  if (!isRepriced(listing) || !(hasNews || priority || isWaiting || isPaced)) return;
  let decision = weigh(listing, priority ? "hyperdrive" : "event", at);
  const isSame = decision.price === last?.price && decision.from === last?.from;
  // A refused price waits for news, or it would soon be all that the log holds.
  if (isSame && last?.status === "failed" && !hasNews) return;
  if (isWaiting && isSame) decision = Object.assign(last, { status: "computed", error: null });
  else if (hasNews || isWaiting || decision.price !== null) log(listing, decision);
  adoptKeptPrice(listing, decision);
  if (decision.price === null) return;
  try {
    demandMarketplace(listing);
    const risksBuyBox = decision.price > decision.from && competitionOf(listing)?.status === "winning";
    if (wasApplied(submit(listing, decision, at)) && risksBuyBox) listing.settings.readAt = at;
  } catch (error) {
    postpone(listing, decision, error);
  }
}

const tick: ReturnType<typeof task<void>> = task("repricer.tick", (workspace, _, at, now) => {
  const state = automation(workspace);
  state.isTicking = state.enabledAt !== null;
  if (state.enabledAt === null) return;
  // Ticks that were missed, but for the very first, are made up for by one, after all else that fell due before it.
  if (isLeftOut(at, now) && at > tickAfter(state.enabledAt)) {
    tick(workspace, latestTick(now));
    return;
  }
  if (schedule(workspace) === "running") {
    const terms = new Map<string, string>();
    const since = Math.max(state.lookedAt, state.enabledAt);
    const minutesMissed = Math.max(0, at - since - TICK) / MINUTE;
    for (const listing of listingsOf(workspace)) {
      const { id } = listing.settings;
      // Other terms are news, however old all else is.
      const isChanged = state.terms && state.terms.get(id) !== termsOf(listing);
      reprice({ ...listing, minutesMissed }, isChanged ? 0 : state.lookedAt, at);
      renewStaleOffers(listing, at);
      // The price that was just sent is no news.
      terms.set(id, termsOf(listing));
    }
    state.terms = terms;
    state.lookedAt = at;
  }
  tick(workspace, tickAfter(at));
});

const look = task("repricer.look", (workspace, id: string, at, now) => {
  const listing = isLeftOut(at, now) && findListing(workspace, id);
  if (listing && automation(workspace).enabledAt !== null && schedule(workspace) === "running")
    reprice(listing, at - TICK, at);
});

/** What a person or a workflow changes reaches the price with the next tick, also where that is one of those left out. */
export function lookSoon({ workspace, settings }: Listing, at: number): void {
  settings.updatedAt = at;
  look(workspace, tickAfter(at), settings.id);
}

export function setAutomation({ workspace, user, now }: Context, enabled: boolean): void {
  const reason = enabled && obstacle(workspace);
  if (reason) refuse(workspace.mode === "demo" ? 403 : 409, reason);
  const state = automation(workspace);
  state.enabledAt = enabled ? (state.enabledAt ?? now) : null;
  Object.assign(state, { enabledBy: user.id, isLeft: false, stoppedFor: undefined });
  if (!enabled || state.isTicking) return;
  state.isTicking = true;
  tick(workspace, tickAfter(now));
}

export function noteLeaver(workspace: Workspace, isTheirs: (by?: string) => boolean): void {
  const state = automation(workspace);
  if (isTheirs(state.enabledBy)) state.isLeft = true;
}

/** It goes on without whoever turned it on, but they gave no permission for the next Amazon account. */
export function stopForNewAccount(workspace: Workspace): void {
  const state = automation(workspace);
  if (state.enabledAt === null || !state.isLeft) return;
  state.enabledAt = null;
  state.stoppedFor =
    "It was turned off when Amazon was connected again: the member who turned it on has left the workspace. Turn it on again to go on repricing.";
  notify(workspace, {
    plane: "amazon",
    to: membersFrom(workspace, "admin"),
    category: "account",
    severity: "warning",
    title: "Automatic repricing is off",
    body: state.stoppedFor,
    link: "/settings/repricer",
  });
}
