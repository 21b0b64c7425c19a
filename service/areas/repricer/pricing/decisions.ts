/*
 * Decides what a listing's price should be and sends that price to the marketplace. getVerdict
 * picks the rule that applies, createDecision turns its verdict into a decision, recalculatePrice
 * logs it, and `submit` sends it after checking that it still holds. A verdict with a null price
 * means "keep the current price". The `usual` setting links these steps: `submit` stores the
 * earlier price there when it sets a temporary one, getVerdict uses it to go back, and
 * adoptCurrentPrice clears it.
 */
import { randomUUID } from "node:crypto";
import type { StrategyConfig, StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { assertRequirements, hasAmazon } from "#service/kernel/access.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { defineSwitch, sendToAmazon } from "#service/kernel/switches.ts";
import { getGrade } from "#service/shop/levels.ts";
import type { Cents } from "#service/shop/money.ts";
import {
  getAssignedStrategy,
  getFixedPrice,
  getStockAge,
  getUsualPrice,
  type Listing,
  setPrices,
} from "../listings.ts";
import type { FixedPrice } from "../settings.ts";
import { getBlockers } from "./diagnostics.ts";
import { decidePrice } from "./engine.ts";
import { getBreakEvenPrice, getEconomics, getLimits } from "./limits.ts";
import {
  type Decision,
  getLastChangeTime,
  getLatestDecision,
  logDecision,
  simulateLatency,
  splitExplanation,
} from "./log.ts";
import { getCheapestNewItemPrice, getCompetition } from "./market.ts";
import { createVerdict, formatPrice, type Situation, type Verdict } from "./targets.ts";

const getPriceWriter = defineSwitch("repricer.writer", ["configured", "missing"]);

/**
 * `fixedPrice` is the fixed price after raising it to MAP. If the price is fixed at 1500 and MAP
 * is 1600, the verdict asks for 1600 and the explanation mentions both.
 */
function decideByFixedPrice(listing: Listing, fixed: FixedPrice, fixedPrice: Cents): Verdict {
  const mapNote = fixedPrice > fixed.price ? ` MAP is ${formatPrice(listing, fixedPrice)}.` : "";
  return createVerdict(
    fixedPrice === listing.prices.price ? null : fixedPrice,
    "fixed_price",
    `The price is fixed at ${formatPrice(listing, fixed.price)}.${mapNote}`,
  );
}

/** Returns to the usual price, within the limits. */
function endTemporaryPrice(listing: Listing, usualPrice: Cents): Verdict {
  const { min, max, map } = getLimits(listing);
  // The maximum is applied first, so the minimum and MAP win if they conflict with it. A usual
  // price of 2000 with a maximum of 1800 and MAP of 1900 gives 1900.
  const price = Math.max(Math.min(usualPrice, max ?? usualPrice), min ?? 0, map ?? 0);
  return createVerdict(
    price === listing.prices.price ? null : price,
    "temporary_price_ended",
    `The temporary price has ended, so the price goes back to ${formatPrice(listing, price)}.`,
  );
}

/** Returns what the strategy needs to decide. The listing must have limits, competing offers and a strategy. */
function getSituation(listing: Listing, config: StrategyConfig, at: number): Situation {
  // The assertions on the limits and the competition below rely on getVerdict, which calls this
  // only when there are no blockers.
  const { min, max, map, isFromRule } = getLimits(listing);
  const economics = getEconomics(listing);
  return {
    ...getCompetition(listing)!,
    config,
    currency: listing.currency,
    price: listing.prices.price,
    min: min!,
    max: max!,
    map,
    breakEvenPrice: isFromRule && economics ? getBreakEvenPrice(economics) : null,
    isFba: listing.fulfillment === "FBA",
    grade: listing.amazonSku ? getGrade(listing.amazonSku) : undefined,
    newItemPrice: getCheapestNewItemPrice(listing),
    ageDays: getStockAge(listing),
    minutesSinceChange: Math.max(0, at - (getLastChangeTime(listing) ?? 0)) / MINUTE,
    minutesMissed: listing.minutesMissed ?? 0,
    getProfit: economics?.getProfit ?? null,
  };
}

/**
 * Decides on the price. A fixed price takes precedence over the strategy. When a temporary price ends, the earlier
 * price returns before the strategy applies again.
 */
function getVerdict(listing: Listing, at: number): Verdict & { kind?: StrategyKind; blocked?: true } {
  const { fixed } = listing.settings;
  const fixedPrice = getFixedPrice(listing);
  // This comes before the blockers, so a fixed price applies even to a listing that the strategy
  // couldn't price.
  if (fixed && fixedPrice) return decideByFixedPrice(listing, fixed, fixedPrice);
  const usualPrice = getUsualPrice(listing);
  // The two differ only while the current price is still the temporary one. With a usual price of
  // 2000 and a temporary price of 1500, a current price of 1500 leads back to 2000. If the price
  // has since become 1700, the usual price is ignored and the strategy decides.
  const hasTemporaryPriceEnded = usualPrice !== listing.prices.price;
  if (hasTemporaryPriceEnded) return endTemporaryPrice(listing, usualPrice);
  // Only the first blocker is reported, so the order in which getBlockers returns them matters.
  const [blocker] = getBlockers(listing);
  if (blocker) return { ...createVerdict(null, blocker.code, blocker.message), blocked: true };
  // A listing without blockers has a strategy.
  const { config } = getAssignedStrategy(listing)!;
  return { ...decidePrice(getSituation(listing, config, at)), kind: config.kind };
}

/** Decides on the price without logging or sending anything. */
export function createDecision(listing: Listing, trigger: string, at: number): Decision {
  const { blocked, explanation, ...outcome } = getVerdict(listing, at);
  const unblockedStatus = outcome.price === null ? "no_change" : "computed";
  // The route that submits a decision finds the listing from the part before the dot, so the id
  // must keep this form.
  const id = `${listing.settings.id}.${randomUUID().slice(0, 8)}`;
  return {
    ...outcome,
    ...splitExplanation(explanation),
    id,
    at,
    trigger,
    from: listing.prices.price,
    status: blocked ? "blocked" : unblockedStatus,
    error: null,
    latency: null,
  };
}

/** Whether the price is only temporary. If repricing is off, a fixed price without an end is simply the new price. */
const isTemporary = ({ settings: { fixed, enabled } }: Listing) => Boolean(fixed && (fixed.until || enabled));

/** If a decision keeps the current price, and that price isn't temporary, it becomes the usual price. */
export function adoptCurrentPrice(listing: Listing, { price }: Decision): void {
  // Without this, a listing whose price can't move back, for example because the minimum equals
  // the temporary price, would get the "temporary price has ended" verdict each time and never
  // reach its strategy.
  if (price === null && !isTemporary(listing)) listing.settings.usual = null;
}

export function recalculatePrice(listing: Listing, trigger: string, at: number): Decision {
  const decision = logDecision(listing, createDecision(listing, trigger, at));
  adoptCurrentPrice(listing, decision);
  return decision;
}

/**
 * `submit` doesn't check this itself, so callers must do it first. Walmart listings skip the
 * Amazon check but still need the price writer.
 */
export function requireMarketplaceConnection({ workspace, amazonSku }: Listing): void {
  assertRequirements(workspace, "real");
  if (amazonSku && !hasAmazon(workspace)) rejectRequest(409, { code: "not_connected" });
  if (getPriceWriter(workspace) === "missing") rejectRequest(409, { code: "price_writer_not_configured" });
}

/**
 * The keys are the answers sendToAmazon can give. `submit` compares the entries by identity, so it
 * must use these objects and not copies.
 */
const OUTCOMES = {
  accepted: { status: "submitted", error: null },
  refused: { status: "failed", error: "Amazon refused the price because it's outside the allowed range." },
  unknown: { status: "unknown", error: "Amazon's answer never arrived." },
  in_progress: { status: "pending", error: null },
};

/** Sends a decision's price. Each decision can only be sent once. */
export function submit(listing: Listing, decision: Decision, at: number): Decision {
  const { workspace, settings, prices, amazonSku } = listing;
  if (decision.price === null)
    rejectRequest(409, "This decision keeps the price, so there is nothing to send.");
  if (decision.status !== "computed") rejectRequest(409, { code: "command_already_run" });
  // Decides again with current data to see whether the result would still be the same.
  // createDecision doesn't log, so the decision being sent can still be the latest one in the
  // check below.
  const currentDecision = createDecision(listing, decision.trigger, at);
  if (
    decision.id !== getLatestDecision(listing)?.id ||
    decision.from !== prices.price ||
    currentDecision.price !== decision.price
  )
    rejectRequest(
      409,
      "The listing or its market has changed since this decision. Replay it to get a new one.",
    );

  const outcome = amazonSku
    ? OUTCOMES[sendToAmazon(workspace, "Pricing")]
    : { status: "accepted", error: null };
  Object.assign(decision, outcome, { at, latency: simulateLatency(decision.id) });
  // Any other outcome clears the flag left by an earlier submission.
  settings.outcomeUnknown = outcome === OUTCOMES.unknown;
  // A failed, unknown or pending submission leaves the listing's price and usual price alone.
  if (!amazonSku || outcome === OUTCOMES.accepted) {
    // Must run before setPrices, because getUsualPrice reads the current price. Going from 2000 to
    // a temporary 1500 stores 2000 as the usual price. A second temporary price of 1400 still
    // stores 2000, since 1500 is recognised as temporary.
    settings.usual = isTemporary(listing)
      ? { price: getUsualPrice(listing), temporary: decision.price }
      : null;
    setPrices(listing, { price: decision.price });
  }
  return logDecision(listing, decision);
}
