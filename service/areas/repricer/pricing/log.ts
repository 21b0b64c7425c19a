import type { RepricerDecision } from "#core/api/records/repricer.ts";
import type { StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { defineCache, defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Day, getCalendar } from "#service/shop/days.ts";
import { type Cents, centsToAmount, getPercent } from "#service/shop/money.ts";
import type { Product } from "#service/world/world.ts";
import type { Listing } from "../listings.ts";
import { getPriceToBeat, hasKnownOffers } from "./market.ts";
import { formatPrice, type Verdict } from "./targets.ts";

export interface Decision extends Omit<Verdict, "explanation">, SplitExplanation {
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
interface SplitExplanation {
  words: string;
  figures: string;
}

const NUMBER_PATTERN = /\d+([.,]\d+)*/g;
const PLACEHOLDER = "\0";

export const splitExplanation = (explanation: string): SplitExplanation => ({
  words: explanation.replace(NUMBER_PATTERN, PLACEHOLDER),
  figures: (explanation.match(NUMBER_PATTERN) ?? []).join(" "),
});

export function joinExplanation({ words, figures }: SplitExplanation): string {
  const numbers = figures.split(" ");
  return words.replaceAll(PLACEHOLDER, () => numbers.shift()!);
}

/** The part that many decisions have in common. Storing it only once keeps the log small. */
type SharedFields = Pick<Decision, "trigger" | "kind" | "reason" | "status" | "error" | "words"> & {
  wasSent: boolean;
};

interface Row extends Pick<Decision, "at" | "from" | "price" | "figures"> {
  /** The part of the decision's id that follows the listing's id. */
  shortId: string;
  sharedFieldsIndex: number;
}

const formatRow = ({ shortId, at, from, price, sharedFieldsIndex, figures }: Row) =>
  [shortId, at.toString(36), from, price ?? "", sharedFieldsIndex, figures].join(" ");

function parseRow(line: string): Row {
  const [shortId = "", at = "", from, price, sharedFieldsIndex, ...figures] = line.split(" ");
  return {
    shortId,
    at: Number.parseInt(at, 36),
    from: Number(from),
    price: price ? Number(price) : null,
    sharedFieldsIndex: Number(sharedFieldsIndex),
    figures: figures.join(" "),
  };
}

export const MAX_LOGGED_DECISIONS = 100;

interface DecisionLog {
  forms: SharedFields[];
  /**
   * Each listing's decisions, newest first. They are the lines of a single string, because a string is fast to save.
   */
  rows: Map<string, string>;
  /** Each listing's daily totals of the decisions that the log has dropped, with a line for each day. */
  tallies?: Map<string, string>;
}

const getDecisionLog = defineState(
  "repricer.log",
  (_: Workspace): DecisionLog => ({ forms: [], rows: new Map() }),
);
const getSharedFieldsIndexes = defineCache(
  (workspace: Workspace) =>
    new Map(
      getDecisionLog(workspace).forms.map((sharedFields, index) => [JSON.stringify(sharedFields), index]),
    ),
);
const getSeededDecisionsByListing = defineCache((_: Workspace) => new Map<string, Decision[]>());

export const simulateLatency = (id: string) => 180 + (hash(id) % 1400);

function explainPastPrice(
  listing: Listing & { product: Product },
  price: Cents,
  { min, max }: { min: Cents | null; max: Cents | null },
  day: number,
) {
  const priceToBeat = formatPrice(listing, getPriceToBeat(listing, day));
  const previousPriceToBeat = formatPrice(
    listing,
    getPriceToBeat(listing, day - DAYS_BETWEEN_PAST_DECISIONS),
  );
  const marketText =
    previousPriceToBeat === priceToBeat
      ? `The price to beat stayed at ${priceToBeat}.`
      : `The price to beat went from ${previousPriceToBeat} to ${priceToBeat}.`;
  if (price === min)
    return {
      reason: "held_at_min",
      explanation: `${marketText} Your min is ${formatPrice(listing, price)}.`,
    };
  if (price === max)
    return {
      reason: "held_at_max",
      explanation: `${marketText} Your max is ${formatPrice(listing, price)}.`,
    };
  return { reason: "follow_the_market", explanation: marketText };
}

const DAYS_BETWEEN_PAST_DECISIONS = 7;

/** Generates past decisions, as if the price had followed the market once a week. */
function generatePastDecisions(listing: Listing): Decision[] {
  const { id, lastSeededPrices, addedAt } = listing.settings;
  if (!lastSeededPrices || !hasKnownOffers(listing)) return [];
  const markup = lastSeededPrices.price / getPriceToBeat(listing, lastSeededPrices.day);
  const getPriceOn = (day: number) => {
    // A price that ends in 9, such as $12.99.
    const targetPrice = Math.round((getPriceToBeat(listing, day) * markup) / 10) * 10 - 1;
    return day === lastSeededPrices.day
      ? lastSeededPrices.price
      : Math.max(lastSeededPrices.min ?? 0, Math.min(targetPrice, lastSeededPrices.max ?? targetPrice));
  };
  const decisions: Decision[] = [];
  for (let day = lastSeededPrices.day; day * DAY > addedAt; day -= DAYS_BETWEEN_PAST_DECISIONS) {
    const from = getPriceOn(day - DAYS_BETWEEN_PAST_DECISIONS);
    const price = getPriceOn(day);
    const decisionId = `${id}.day-${day}`;
    const { explanation, ...reasonFields } = explainPastPrice(listing, price, lastSeededPrices, day);
    decisions.push({
      id: decisionId,
      at: day * DAY + (hash(decisionId) % DAY),
      trigger: listing.settings.priority ? "hyperdrive" : "event",
      from,
      price: price === from ? null : price,
      ...reasonFields,
      ...splitExplanation(explanation),
      status: price === from ? "no_change" : "accepted",
      error: null,
      latency: simulateLatency(decisionId),
    });
  }
  return decisions;
}

function getSeededDecisions(listing: Listing): Decision[] {
  const decisionsByListing = getSeededDecisionsByListing(listing.workspace);
  const { id } = listing.settings;
  if (!decisionsByListing.has(id)) decisionsByListing.set(id, generatePastDecisions(listing));
  return decisionsByListing.get(id)!;
}

function parseDecision({ workspace, settings }: Listing, line: string): Decision {
  const { shortId, sharedFieldsIndex, ...rowFields } = parseRow(line);
  const { wasSent, ...sharedFields } = getDecisionLog(workspace).forms[sharedFieldsIndex]!;
  const id = `${settings.id}.${shortId}`;
  return { ...sharedFields, ...rowFields, id, latency: wasSent ? simulateLatency(id) : null };
}

const getLogLines = ({ workspace, settings }: Listing, limit?: number): string[] =>
  getDecisionLog(workspace).rows.get(settings.id)?.split("\n", limit) ?? [];

/** The totals of a day's dropped decisions, and the price before them. Stored as a line of numbers in this order. */
interface Tally {
  day: Day;
  from: Cents;
  decisions: number;
  updates: number;
  changePct: number;
  /** When the last price was sent, on this day or earlier. 0 if none was sent. */
  sentAt: number;
}

function parseTally(line: string): Tally {
  const [day = 0, from = 0, decisions = 0, updates = 0, changePct = 0, sentAt = 0] = line
    .split(" ")
    .map(Number);
  return { day, from, decisions, updates, changePct, sentAt };
}

const getTallyLines = ({ workspace, settings }: Listing): string[] =>
  getDecisionLog(workspace).tallies?.get(settings.id)?.split("\n") ?? [];

/** Returns the daily totals of dropped decisions, newest first. */
export const getDailyTotals = (listing: Listing) => getTallyLines(listing).map(parseTally);

export const getChangePercent = ({ price, from }: Pick<Row, "price" | "from">) =>
  getPercent(price! - from, from) ?? 0;

function addToTally(listing: Listing, droppedLine: string): void {
  const decisionLog = getDecisionLog(listing.workspace);
  const { at, from, price, sharedFieldsIndex } = parseRow(droppedLine);
  const day = getCalendar(listing.workspace).getDayAt(at);
  const lines = getTallyLines(listing);
  const latestTally = lines[0] ? parseTally(lines[0]) : null;
  const isSameDay = latestTally?.day === day;
  const tally = isSameDay
    ? latestTally
    : { day, from, decisions: 0, updates: 0, changePct: 0, sentAt: latestTally?.sentAt ?? 0 };
  // The updated line replaces the old one.
  if (isSameDay) lines.shift();
  tally.decisions++;
  if (wasApplied(decisionLog.forms[sharedFieldsIndex]!)) {
    tally.updates++;
    tally.changePct = Math.round(100 * (tally.changePct + getChangePercent({ price, from }))) / 100;
    tally.sentAt = at;
  }
  decisionLog.tallies ??= new Map();
  decisionLog.tallies.set(listing.settings.id, [Object.values(tally).join(" "), ...lines].join("\n"));
}

/** Returns the logged decisions and the seeded ones, newest first. */
export const getDecisions = (listing: Listing): Decision[] => [
  ...getLogLines(listing).map((line) => parseDecision(listing, line)),
  ...getSeededDecisions(listing),
];

export function getLatestDecision(listing: Listing): Decision | undefined {
  const [line] = getLogLines(listing, 1);
  return line ? parseDecision(listing, line) : getSeededDecisions(listing)[0];
}

/** Adds a decision to the log, or updates it if it's already the latest entry. */
export function logDecision(listing: Listing, decision: Decision): Decision {
  const { workspace, settings } = listing;
  const { id, at, from, price, figures, trigger, kind, reason, status, error, words, latency } = decision;
  const sharedFields: SharedFields = {
    trigger,
    kind,
    reason,
    status,
    error,
    words,
    wasSent: latency !== null,
  };
  const { forms, rows } = getDecisionLog(workspace);
  const key = JSON.stringify(sharedFields);
  const indexByKey = getSharedFieldsIndexes(workspace);
  const sharedFieldsIndex = indexByKey.get(key) ?? forms.length;
  if (!indexByKey.has(key)) {
    forms.push(sharedFields);
    indexByKey.set(key, sharedFieldsIndex);
  }

  const shortId = id.slice(settings.id.length + 1);
  const previousLines = getLogLines(listing);
  if (previousLines[0]?.startsWith(`${shortId} `)) previousLines.shift();
  const line = formatRow({ shortId, at, from, price, sharedFieldsIndex, figures });
  for (const dropped of previousLines.splice(MAX_LOGGED_DECISIONS - 1)) addToTally(listing, dropped);
  rows.set(settings.id, [line, ...previousLines].join("\n"));
  return decision;
}

export const wasApplied = ({ status }: Pick<Decision, "status">) =>
  status === "submitted" || status === "accepted";

/** When the repricer last changed the price. */
export function getLastChangeTime(listing: Listing): number | null {
  const { forms } = getDecisionLog(listing.workspace);
  for (const line of getLogLines(listing)) {
    const { at, sharedFieldsIndex } = parseRow(line);
    if (wasApplied(forms[sharedFieldsIndex]!)) return at;
  }
  const [latestTotals] = getDailyTotals(listing);
  if (latestTotals?.sentAt) return latestTotals.sentAt;
  return getSeededDecisions(listing).find(wasApplied)?.at ?? null;
}

/** When the repricer, or someone on the Listings page, last changed the price. */
export const getLastPricedTime = (listing: Listing): number | null =>
  Math.max(getLastChangeTime(listing) ?? 0, listing.settings.takenOverAt ?? 0) || null;

/**
 * Returns a function that looks up the price at any time. If the repricer changed the price later that day, the
 * function returns the price before that change. Otherwise, it returns the account's price at the end of the day.
 */
export function createPriceLookup(listing: Listing): (at: number) => Cents {
  const { workspace, amazonSku, settings, prices } = listing;
  const account = getAccount(workspace);
  const { getDayAt, startOf } = account.calendar;
  const priceChanges = [
    ...getLogLines(listing)
      .map((line) => parseDecision(listing, line))
      .filter(wasApplied),
    ...getDailyTotals(listing).map(({ day, from }) => ({ at: startOf(day), from })),
    ...getSeededDecisions(listing).filter(wasApplied),
  ];
  return (at) => {
    const day = getDayAt(at);
    const nextChange = priceChanges.findLast((change) => change.at > at);
    const priceBeforeNextChange = nextChange?.from ?? prices.price;
    const isInSeededHistory = day <= (settings.lastSeededPrices?.day ?? 0);
    if (!amazonSku || isInSeededHistory) return priceBeforeNextChange;
    const changesLaterThatDay = nextChange && getDayAt(nextChange.at) === day;
    if (changesLaterThatDay) return priceBeforeNextChange;
    return account.getShownPrice(amazonSku, day) || priceBeforeNextChange;
  };
}

export const toDecisionRecord = (decision: Decision): RepricerDecision => ({
  id: decision.id,
  created_at: toIsoString(decision.at),
  trigger: decision.trigger,
  old_price: centsToAmount(decision.from),
  new_price: centsToAmount(decision.price),
  reason_code: decision.reason,
  explanation: joinExplanation(decision),
  error: decision.error,
  status: decision.status,
  latency_ms: decision.latency,
});
