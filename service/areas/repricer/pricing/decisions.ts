import { randomUUID } from "node:crypto";
import type { StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { hasAmazon, need } from "#service/kernel/access.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { sendToAmazon, switchOf } from "#service/kernel/switches.ts";
import { gradeOf } from "#service/shop/levels.ts";
import { ageOf, fixedPriceOf, type Listing, setPrices, strategyOf, usualPriceOf } from "../listings.ts";
import { blockersOf } from "./diagnostics.ts";
import { decide } from "./engine.ts";
import { breakEven, economicsOf, limitsOf } from "./limits.ts";
import { type Decision, lastChangeAt, latencyOf, latestDecision, log, taken } from "./log.ts";
import { competitionOf, newPriceOf } from "./market.ts";
import { type Verdict, verdict, written } from "./targets.ts";

const priceWriter = switchOf("repricer.writer", ["configured", "missing"]);

/**
 * Decides on the price. A fixed price takes precedence over the strategy. When a temporary price ends, the earlier
 * price returns before the strategy applies again.
 */
function verdictOn(listing: Listing, at: number): Verdict & { kind?: StrategyKind; blocked?: true } {
  const { settings, prices } = listing;
  const { fixed } = settings;
  const held = fixedPriceOf(listing);
  if (fixed && held) {
    const raised = held > fixed.price ? ` MAP is ${written(listing, held)}.` : "";
    return verdict(
      held === prices.price ? null : held,
      "fixed_price",
      `The price is fixed at ${written(listing, fixed.price)}.${raised}`,
    );
  }
  const usual = usualPriceOf(listing);
  const { min, max, map, isRuled } = limitsOf(listing);
  if (usual !== prices.price) {
    const price = Math.max(Math.min(usual, max ?? usual), min ?? 0, map ?? 0);
    const sentence = `The temporary price has ended, so the price goes back to ${written(listing, price)}.`;
    return verdict(price === prices.price ? null : price, "temporary_price_ended", sentence);
  }
  const [problem] = blockersOf(listing);
  if (problem) return { ...verdict(null, problem.code, problem.message), blocked: true };

  // The `!` assertions below are safe, because a listing without blockers has limits, competing offers and a strategy.
  const economics = economicsOf(listing);
  const { config } = strategyOf(listing)!;
  const decided = decide({
    ...competitionOf(listing)!,
    config,
    currency: listing.currency,
    price: prices.price,
    min: min!,
    max: max!,
    map,
    floor: isRuled && economics ? breakEven(economics) : null,
    isFba: listing.fulfillment === "FBA",
    grade: listing.own ? gradeOf(listing.own) : undefined,
    newPrice: newPriceOf(listing),
    ageDays: ageOf(listing),
    minutesSinceChange: Math.max(0, at - (lastChangeAt(listing) ?? 0)) / MINUTE,
    minutesMissed: listing.minutesMissed ?? 0,
    profit: economics?.profit ?? null,
  });
  return { ...decided, kind: config.kind };
}

/** Decides on the price without logging or sending anything. */
export function weigh(listing: Listing, trigger: string, at: number): Decision {
  const { blocked, explanation, ...outcome } = verdictOn(listing, at);
  const status = blocked ? "blocked" : outcome.price === null ? "no_change" : "computed";
  const id = `${listing.settings.id}.${randomUUID().slice(0, 8)}`;
  return {
    ...outcome,
    ...taken(explanation),
    id,
    at,
    trigger,
    from: listing.prices.price,
    status,
    error: null,
    latency: null,
  };
}

/** Whether the price is only temporary. If repricing is off, a fixed price without an end is simply the new price. */
const isTemporary = ({ settings: { fixed, enabled } }: Listing) => Boolean(fixed && (fixed.until || enabled));

/** If a decision keeps the current price, and that price isn't temporary, it becomes the usual price. */
export function adoptKeptPrice(listing: Listing, { price }: Decision): void {
  if (price === null && !isTemporary(listing)) listing.settings.usual = null;
}

export function recalculate(listing: Listing, trigger: string, at: number): Decision {
  const decision = log(listing, weigh(listing, trigger, at));
  adoptKeptPrice(listing, decision);
  return decision;
}

export function demandMarketplace({ workspace, own }: Listing): void {
  need(workspace, "real");
  if (own && !hasAmazon(workspace)) refuse(409, { code: "not_connected" });
  if (priceWriter(workspace) === "missing") refuse(409, { code: "price_writer_not_configured" });
}

const OUTCOMES = {
  accepted: { status: "submitted", error: null },
  refused: { status: "failed", error: "Amazon refused the price because it's outside the allowed range." },
  unknown: { status: "unknown", error: "Amazon's answer never arrived." },
  in_progress: { status: "pending", error: null },
};

/** Sends a decision's price. Each decision can only be sent once. */
export function submit(listing: Listing, decision: Decision, at: number): Decision {
  const { workspace, settings, prices, own } = listing;
  if (decision.price === null) refuse(409, "This decision keeps the price, so there is nothing to send.");
  if (decision.status !== "computed") refuse(409, { code: "command_already_run" });
  const today = weigh(listing, decision.trigger, at);
  if (
    decision.id !== latestDecision(listing)?.id ||
    decision.from !== prices.price ||
    today.price !== decision.price
  )
    refuse(409, "The listing or its market has changed since this decision. Replay it to get a new one.");

  const outcome = own ? OUTCOMES[sendToAmazon(workspace, "Pricing")] : { status: "accepted", error: null };
  Object.assign(decision, outcome, { at, latency: latencyOf(decision.id) });
  settings.outcomeUnknown = outcome === OUTCOMES.unknown;
  if (!own || outcome === OUTCOMES.accepted) {
    settings.usual = isTemporary(listing)
      ? { price: usualPriceOf(listing), temporary: decision.price }
      : null;
    setPrices(listing, { price: decision.price });
  }
  return log(listing, decision);
}
