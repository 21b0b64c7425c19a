import { DAY, DAY_NAME, dayOf, HOUR, iso } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { type KeepaRead, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Product, Seller, World } from "#service/world/world.ts";
import { sumOf } from "#shared/arithmetic.ts";
import {
  type Change,
  type Check,
  isComplete,
  observedAsins,
  prefsOf,
  type Sighting,
  type Tracked,
  type Tracking,
} from "./record.ts";
import { type Finding, storefrontFindings } from "./storefront-findings.ts";

const WEEK = 7 * DAY;
const EVENTS_KEPT = 60 * DAY;
const CHECKS_KEPT = 120;
/**
 * If at least this many products appear at once and more than double the list, assume that Keepa's coverage has
 * changed, not the storefront.
 */
const BULK = 25;
const UNKNOWN_SELLER = "Keepa doesn't know a seller with this ID.";

export const TRACKING_PURPOSE = "seller_tracking";

export const detailsRead = (asins: readonly string[]): KeepaRead => ({
  kind: "product",
  keys: asins,
  purpose: TRACKING_PURPOSE,
  cacheMs: 6 * HOUR,
});

interface CheckOrder {
  world: World;
  tracking: Tracking;
  seller: Tracked;
  at: number;
  trigger: Check["trigger"];
  newId(): string;
  /** Pays for the reads and returns their cost. This runs before anything changes, so it can throw. */
  pay(...reads: KeepaRead[]): number;
}

export const listPrice = (...reads: KeepaRead[]) =>
  sumOf(reads, ({ kind, keys }) => TOKEN_COSTS[kind] * keys.length);

/** Reads a storefront, and stores the check and its findings. Returns the changes to notify about. */
export function runCheck(order: CheckOrder): Change[] {
  const { world, tracking, seller, at, trigger } = order;
  const prefs = prefsOf(seller);
  const shop = world.seller(seller.sellerId);
  const listed = shop ? world.storefront(shop, at) : [];
  const isFirst = seller.baselineAt === null;
  const isCutShort = !isFirst && trigger === "schedule" && hash(`${seller.sellerId} ${dayOf(at)}`) % 45 === 0;

  const lacking = isCutShort ? [] : listed.map(({ asin }) => asin).filter((it) => !tracking.detailed.has(it));
  const unseen = new Set(
    lacking.filter((it) => !isFirst && !seller.products.has(it)).slice(0, prefs.enrich_new_limit),
  );
  const lookedUp = [
    ...unseen,
    ...lacking.filter((it) => !unseen.has(it)).slice(0, prefs.enrich_backfill_limit),
  ];
  const priced = isCutShort || !prefs.alert_price ? [] : listed.slice(0, prefs.price_watch_limit);
  const tokens = order.pay(
    { kind: "storefront", keys: [seller.sellerId], purpose: TRACKING_PURPOSE, cacheMs: 0 },
    detailsRead([...new Set([...lookedUp, ...priced.map(({ asin }) => asin)])]),
  );
  for (const asin of lookedUp) tracking.detailed.add(asin);

  const check: Check = {
    id: order.newId(),
    at,
    status: !shop ? "error" : isFirst ? "baseline" : isCutShort ? "inconclusive" : "ok",
    trigger,
    count: null,
    reported: shop ? listed.length : null,
    added: [],
    removed: [],
    tokens,
    notes: !shop
      ? [UNKNOWN_SELLER]
      : isCutShort
        ? ["Keepa's list was incomplete, so nothing counts as missing."]
        : [],
  };
  const findings = shop && !isCutShort ? readList(order, check, shop, listed, priced) : [];
  const changes = findings.map((finding) => ({ ...finding, id: order.newId(), at }));

  seller.problem = shop ? null : UNKNOWN_SELLER;
  seller.nextAt = at + prefs.interval_hours * HOUR;
  seller.checks = [...seller.checks.slice(1 - CHECKS_KEPT), check];
  seller.events = [...seller.events.filter((it) => it.at > at - EVENTS_KEPT), ...changes];
  return isFirst ? [] : changes;
}

function readList(
  order: CheckOrder,
  check: Check,
  shop: Seller,
  listed: Product[],
  priced: Product[],
): Finding[] {
  const { world, seller, at } = order;
  const before = seller.checks.findLast(isComplete);
  const findings = before
    ? [
        ...storefrontFindings({
          world,
          seller,
          at,
          since: before.at,
          listed,
          priced,
          before: observedAsins(seller),
        }),
        ...arrivals(order, check, listed),
        ...departures(order, check),
      ]
    : baseline(order, check, shop, listed);

  const kept = [...seller.products.values()].filter(({ removedAt }) => removedAt === null).length;
  if (kept > listed.length)
    check.notes.push(`${kept - listed.length} not in Keepa's list, kept until confirmed.`);
  check.count = kept;
  if (listed.length > 0) seller.activeAt = at;
  return findings;
}

const sight = (at: number, inBaseline: boolean): Sighting => ({
  firstAt: at,
  lastAt: at,
  inBaseline,
  missed: 0,
  removedAt: null,
});

const newListing = ({ asin, listedAt }: Product, more?: Finding["details"]): Finding => ({
  kind: "sf_new_listing",
  asin,
  line: "A new listing in the storefront.",
  details: { listed_since: iso(listedAt), ...more },
});

const removal = (asin: string, { lastAt }: Sighting, more: Finding["details"]): Finding => ({
  kind: "sf_removed",
  asin,
  line: "No longer in the storefront.",
  details: { last_seen: iso(lastAt), ...more },
});

/** Stores the first list, and what Keepa still knows about changes in the week before. */
function baseline(
  { world, seller, at }: CheckOrder,
  check: Check,
  shop: Seller,
  listed: Product[],
): Finding[] {
  const catchUp = { catch_up: true, tracking_started: iso(seller.addedAt) };
  const findings: Finding[] = [];
  seller.baselineAt = at;
  for (const product of listed) {
    seller.products.set(product.asin, sight(at, true));
    if (product.listedAt <= at - WEEK) continue;
    check.added.push(product.asin);
    findings.push(newListing(product, catchUp));
  }
  for (let then = at - DAY; then > at - WEEK; then -= DAY) {
    for (const product of world.storefront(shop, then)) {
      if (seller.products.has(product.asin)) continue;
      const sighting = { ...sight(then, true), missed: 1 };
      seller.products.set(product.asin, sighting);
      findings.push(removal(product.asin, sighting, { ...catchUp, likely: true, confirmed_at: null }));
    }
  }
  return findings;
}

/** Finds a removal that the first check suspected but couldn't confirm. */
const suspicionOf = ({ events }: Tracked, asin: string) =>
  events.find((it) => it.asin === asin && it.details?.likely && !it.details.confirmed_at);

function arrivals({ tracking, seller, at }: CheckOrder, check: Check, listed: Product[]): Finding[] {
  const recent = at - prefsOf(seller).new_listing_days * DAY;
  const findings: Finding[] = [];
  for (const product of listed) {
    const { asin } = product;
    const known = seller.products.get(asin);
    if (!known) {
      const isDated = tracking.detailed.has(asin);
      const details = isDated ? { listing_age: "older", listed_since: iso(product.listedAt) } : null;
      seller.products.set(asin, sight(at, false));
      findings.push(
        isDated && product.listedAt > recent
          ? newListing(product)
          : { kind: "sf_new", asin, line: "New in the storefront.", details },
      );
      continue;
    }
    if (known.removedAt !== null) {
      const line = `Back in the storefront, last seen ${DAY_NAME.format(known.lastAt)}.`;
      findings.push({ kind: "sf_returned", asin, line, details: null });
    } else if (known.missed > 0) {
      const mistaken = suspicionOf(seller, asin);
      seller.events = seller.events.filter((it) => it !== mistaken);
    }
    known.lastAt = at;
    known.missed = 0;
    known.removedAt = null;
  }
  check.added = findings.flatMap(({ asin }) => asin ?? []);
  check.returned = findings.filter(({ kind }) => kind === "sf_returned").length;
  const count = findings.length;
  return count >= BULK && 2 * count > listed.length
    ? [{ kind: "sf_bulk_new", asin: null, line: `${count} products appeared at once.`, details: { count } }]
    : findings;
}

/**
 * Finds the products that have left the storefront. Call this after `arrivals`, which marks all products that the check
 * found.
 */
function departures({ seller, at }: CheckOrder, check: Check): Finding[] {
  const { removal_confirmations } = prefsOf(seller);
  const findings: Finding[] = [];
  for (const [asin, sighting] of seller.products) {
    if (sighting.lastAt === at || sighting.removedAt !== null || ++sighting.missed < removal_confirmations)
      continue;
    sighting.removedAt = at;
    check.removed.push(asin);
    const suspected = suspicionOf(seller, asin)?.details;
    if (suspected) suspected.confirmed_at = iso(at);
    else findings.push(removal(asin, sighting, { checks_missing: sighting.missed }));
  }
  return findings;
}
