import type { RepricerDecision } from "#core/api/records/repricer.ts";
import type { StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { derivedOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, type Day } from "#service/shop/days.ts";
import { type Cents, money, percent } from "#service/shop/money.ts";
import type { Listing } from "../listings.ts";
import { isObserved, toBeatOn } from "./market.ts";
import { type Verdict, written } from "./targets.ts";

export interface Decision extends Omit<Verdict, "explanation">, Sentence {
  /** Starts with the listing's id and a dot. */
  id: string;
  at: number;
  trigger: string;
  /** The kind of strategy that made the decision. */
  kind?: StrategyKind;
  from: Cents;
  status: string;
  error: string | null;
  latency: number | null;
}

/** An explanation, split into its text and its numbers. */
interface Sentence {
  words: string;
  figures: string;
}

const FIGURE = /\d+([.,]\d+)*/g;
const GAP = "\0";

export const taken = (explanation: string): Sentence => ({
  words: explanation.replace(FIGURE, GAP),
  figures: (explanation.match(FIGURE) ?? []).join(" "),
});

export function explanationOf({ words, figures }: Sentence): string {
  const rest = figures.split(" ");
  return words.replaceAll(GAP, () => rest.shift()!);
}

/** The part that many decisions have in common. Storing it only once keeps the log small. */
type Form = Pick<Decision, "trigger" | "kind" | "reason" | "status" | "error" | "words"> & {
  wasSent: boolean;
};

interface Row extends Pick<Decision, "at" | "from" | "price" | "figures"> {
  ownId: string;
  form: number;
}

const lineOf = ({ ownId, at, from, price, form, figures }: Row) =>
  [ownId, at.toString(36), from, price ?? "", form, figures].join(" ");

function readRow(line: string): Row {
  const [ownId = "", at = "", from, price, form, ...figures] = line.split(" ");
  return {
    ownId,
    at: Number.parseInt(at, 36),
    from: Number(from),
    price: price ? Number(price) : null,
    form: Number(form),
    figures: figures.join(" "),
  };
}

export const MOST_KEPT = 100;

interface Kept {
  forms: Form[];
  /**
   * Each listing's decisions, newest first. They are the lines of a single string, because a string is fast to save.
   */
  rows: Map<string, string>;
  /** Each listing's daily totals of the decisions that the log has dropped, with a line for each day. */
  tallies?: Map<string, string>;
}

const kept = stateOf("repricer.log", (_: Workspace): Kept => ({ forms: [], rows: new Map() }));
const places = derivedOf(
  (workspace: Workspace) =>
    new Map(kept(workspace).forms.map((form, place) => [JSON.stringify(form), place])),
);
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

/** Generates past decisions, as if the price had followed the market once a week. */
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
    const { explanation, ...why } = pastReason(
      listing,
      price,
      past,
      [day - 7, day].map((it) => toBeatOn(listing, it)),
    );
    decisions.push({
      id: own,
      at: day * DAY + (hash(own) % DAY),
      trigger: listing.settings.priority ? "hyperdrive" : "event",
      from,
      price: price === from ? null : price,
      ...why,
      ...taken(explanation),
      status: price === from ? "no_change" : "accepted",
      error: null,
      latency: latencyOf(own),
    });
  }
  return decisions;
}

function seededOf(listing: Listing): Decision[] {
  const known = pasts(listing.workspace);
  const { id } = listing.settings;
  if (!known.has(id)) known.set(id, pastOf(listing));
  return known.get(id)!;
}

function decisionIn({ workspace, settings }: Listing, line: string): Decision {
  const { ownId, form, ...own } = readRow(line);
  const { wasSent, ...rest } = kept(workspace).forms[form]!;
  const id = `${settings.id}.${ownId}`;
  return { ...rest, ...own, id, latency: wasSent ? latencyOf(id) : null };
}

const linesOf = ({ workspace, settings }: Listing, most?: number): string[] =>
  kept(workspace).rows.get(settings.id)?.split("\n", most) ?? [];

/** The totals of a day's dropped decisions, and the price before them. */
interface Tally {
  day: Day;
  from: Cents;
  decisions: number;
  updates: number;
  changePct: number;
  /** When the last price was sent, on this day or earlier. 0 if none was sent. */
  sentAt: number;
}

function readTally(line: string): Tally {
  const [day = 0, from = 0, decisions = 0, updates = 0, changePct = 0, sentAt = 0] = line
    .split(" ")
    .map(Number);
  return { day, from, decisions, updates, changePct, sentAt };
}

const tallyLines = ({ workspace, settings }: Listing): string[] =>
  kept(workspace).tallies?.get(settings.id)?.split("\n") ?? [];

/** Returns the daily totals of dropped decisions, newest first. */
export const talliesOf = (listing: Listing) => tallyLines(listing).map(readTally);

export const changePctOf = ({ price, from }: Pick<Row, "price" | "from">) =>
  percent(price! - from, from) ?? 0;

function addToTally(listing: Listing, dropped: string): void {
  const log = kept(listing.workspace);
  const { at, from, price, form } = readRow(dropped);
  const day = calendarOf(listing.workspace).dayAt(at);
  const lines = tallyLines(listing);
  const latest = lines[0] ? readTally(lines[0]) : null;
  const sum =
    latest?.day === day
      ? latest
      : { day, from, decisions: 0, updates: 0, changePct: 0, sentAt: latest?.sentAt ?? 0 };
  if (sum === latest) lines.shift();
  sum.decisions++;
  if (wasApplied(log.forms[form]!)) {
    sum.updates++;
    sum.changePct = Math.round(100 * (sum.changePct + changePctOf({ price, from }))) / 100;
    sum.sentAt = at;
  }
  log.tallies ??= new Map();
  log.tallies.set(listing.settings.id, [Object.values(sum).join(" "), ...lines].join("\n"));
}

/** Returns the logged decisions and the seeded ones, newest first. */
export const decisionsOf = (listing: Listing): Decision[] => [
  ...linesOf(listing).map((line) => decisionIn(listing, line)),
  ...seededOf(listing),
];

export function latestDecision(listing: Listing): Decision | undefined {
  const [line] = linesOf(listing, 1);
  return line ? decisionIn(listing, line) : seededOf(listing)[0];
}

/** Adds a decision to the log, or updates it if it's already the latest entry. */
export function log(listing: Listing, decision: Decision): Decision {
  const { workspace, settings } = listing;
  const { id, at, from, price, figures, trigger, kind, reason, status, error, words, latency } = decision;
  const form: Form = { trigger, kind, reason, status, error, words, wasSent: latency !== null };
  const { forms, rows } = kept(workspace);
  const key = JSON.stringify(form);
  const place = places(workspace).get(key) ?? forms.push(form) - 1;
  places(workspace).set(key, place);

  const ownId = id.slice(settings.id.length + 1);
  const earlier = linesOf(listing);
  if (earlier[0]?.startsWith(`${ownId} `)) earlier.shift();
  const line = lineOf({ ownId, at, from, price, form: place, figures });
  for (const dropped of earlier.splice(MOST_KEPT - 1)) addToTally(listing, dropped);
  rows.set(settings.id, [line, ...earlier].join("\n"));
  return decision;
}

export const wasApplied = ({ status }: Pick<Decision, "status">) =>
  status === "submitted" || status === "accepted";

/** When the repricer last changed the price. */
export function lastChangeAt(listing: Listing): number | null {
  const { forms } = kept(listing.workspace);
  for (const line of linesOf(listing)) {
    const { at, form } = readRow(line);
    if (wasApplied(forms[form]!)) return at;
  }
  return talliesOf(listing)[0]?.sentAt || (seededOf(listing).find(wasApplied)?.at ?? null);
}

/** When the repricer, or someone on the Listings page, last changed the price. */
export const lastPricedAt = (listing: Listing): number | null =>
  Math.max(lastChangeAt(listing) ?? 0, listing.settings.takenOverAt ?? 0) || null;

/**
 * Returns a function that looks up the price at any time. If the repricer changed the price later that day, the
 * function returns the price before that change. Otherwise, it returns the account's price at the end of the day.
 */
export function priceHistoryOf(listing: Listing): (at: number) => Cents {
  const { workspace, own, settings, prices } = listing;
  const account = accountOf(workspace);
  const { dayAt, startOf } = account.calendar;
  const changes = [
    ...linesOf(listing)
      .map((line) => decisionIn(listing, line))
      .filter(wasApplied),
    ...talliesOf(listing).map(({ day, from }) => ({ at: startOf(day), from })),
    ...seededOf(listing).filter(wasApplied),
  ];
  return (at) => {
    const day = dayAt(at);
    const next = changes.findLast((change) => change.at > at);
    const isTold = own && day > (settings.past?.day ?? 0) && !(next && dayAt(next.at) === day);
    return (isTold && account.shownPrice(own, day)) || (next?.from ?? prices.price);
  };
}

export const decisionRecord = (decision: Decision): RepricerDecision => ({
  id: decision.id,
  created_at: iso(decision.at),
  trigger: decision.trigger,
  old_price: money(decision.from),
  new_price: money(decision.price),
  reason_code: decision.reason,
  explanation: explanationOf(decision),
  error: decision.error,
  status: decision.status,
  latency_ms: decision.latency,
});
