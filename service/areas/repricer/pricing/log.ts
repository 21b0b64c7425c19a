import type { RepricerDecision } from "#core/api/records/repricer.ts";
import type { StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { accountOf } from "#service/account/account.ts";
import { type Cents, money } from "#service/account/money.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { derivedOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Listing } from "../listings.ts";
import { isObserved, toBeatOn } from "./market.ts";
import { type Verdict, written } from "./targets.ts";

export interface Decision extends Verdict {
  /** Begins with its listing's id and a dot. */
  id: string;
  at: number;
  trigger: string;
  /** Of the strategy that made it. */
  kind?: StrategyKind;
  from: Cents;
  status: string;
  error: string | null;
  latency: number | null;
}

const MOST_KEPT = 100;

/** By listing, newest first. */
const kept = stateOf("repricer.decisions", (_: Workspace) => new Map<string, Decision[]>());
const pasts = derivedOf((_: Workspace) => new Map<string, Decision[]>());

export const latencyOf = (id: string) => 180 + (hash(id) % 1400);

function pastReason(
  listing: Listing,
  price: Cents,
  { min, max }: { min: Cents | null; max: Cents | null },
  lowest: Cents[],
) {
  const [before, after] = lowest.map((it) => written(listing, it));
  const market = `The price to beat ${before === after ? "stayed at" : `went from ${before} to`} ${after}.`;
  const limit = price === min ? "min" : price === max && "max";
  return limit
    ? { reason: `held_at_${limit}`, explanation: `${market} Your ${limit} is ${written(listing, price)}.` }
    : { reason: "follow_the_market", explanation: market };
}

/** Before the repricer was first opened, a price followed the market once a week. */
function pastOf(listing: Listing): Decision[] {
  const { id, past, addedAt } = listing.settings;
  if (!past || !isObserved(listing)) return [];
  const markup = past.price / toBeatOn(listing, past.day);
  const priceOn = (day: number) => {
    const wanted = Math.round((toBeatOn(listing, day) * markup) / 10) * 10 - 1;
    return day === past.day ? past.price : Math.max(past.min ?? 0, Math.min(wanted, past.max ?? wanted));
  };
  const decisions: Decision[] = [];
  for (let day = past.day; day * DAY > addedAt; day -= 7) {
    const [from, price] = [priceOn(day - 7), priceOn(day)];
    const own = `${id}.day-${day}`;
    decisions.push({
      id: own,
      at: day * DAY + (hash(own) % DAY),
      trigger: listing.settings.priority ? "hyperdrive" : "event",
      from,
      price: price === from ? null : price,
      ...pastReason(
        listing,
        price,
        past,
        [day - 7, day].map((it) => toBeatOn(listing, it)),
      ),
      status: price === from ? "no_change" : "accepted",
      error: null,
      latency: latencyOf(own),
    });
  }
  return decisions;
}

/** Newest first. */
export function decisionsOf(listing: Listing): Decision[] {
  const {
    workspace,
    settings: { id },
  } = listing;
  const known = pasts(workspace);
  if (!known.has(id)) known.set(id, pastOf(listing));
  return [...(kept(workspace).get(id) ?? []), ...known.get(id)!];
}

export function log({ workspace, settings: { id } }: Listing, decision: Decision): Decision {
  const all = kept(workspace);
  all.set(id, [decision, ...(all.get(id) ?? [])].slice(0, MOST_KEPT));
  return decision;
}

export const wasApplied = ({ status }: Decision) => status === "submitted" || status === "accepted";

export const lastChangeAt = (listing: Listing) => decisionsOf(listing).find(wasApplied)?.at ?? null;

/** Tells the listing's price at any moment: by undoing the changes since, or as the account had it that day. */
export function priceHistoryOf(listing: Listing): (at: number) => Cents {
  const { workspace, own, settings, prices } = listing;
  const changes = decisionsOf(listing).filter(wasApplied);
  const account = accountOf(workspace);
  function stood(at: number): Cents {
    const day = account.calendar.dayAt(at);
    return (own && day > (settings.past?.day ?? 0) && account.shownPrice(own, day)) || prices.price;
  }
  return (at) => changes.findLast((change) => change.at > at)?.from ?? stood(at);
}

export const decisionRecord = (decision: Decision): RepricerDecision => ({
  id: decision.id,
  created_at: iso(decision.at),
  trigger: decision.trigger,
  old_price: money(decision.from),
  new_price: money(decision.price),
  reason_code: decision.reason,
  explanation: decision.explanation,
  error: decision.error,
  status: decision.status,
  latency_ms: decision.latency,
});
