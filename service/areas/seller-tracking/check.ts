/*
 * Runs one check of a tracked seller's storefront: it reads the list, pays for it, compares it
 * with the products stored on the seller, and records events and the next due time. `runCheck`
 * drives this. It chooses which details to buy and pays before it changes anything, then takes
 * either the baseline path or the comparison path. Both paths edit `seller.products` in place and
 * fill in the same `Check`, and the findings they return become the seller's events. The
 * comparison depends on its order: storefront-wide changes, then arrivals, then departures.
 */
import { DAY, DAY_FORMAT, HOUR, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { type KeepaRead, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Product, Seller, World } from "#service/world/world.ts";
import { sumBy } from "#shared/arithmetic.ts";
import {
  type Check,
  getObservedAsins,
  getPrefs,
  isComplete,
  type SellerRecord,
  type Sighting,
  type StorefrontChange,
  type TrackingState,
} from "./record.ts";
import { type Finding, findStorefrontChanges } from "./storefront-findings.ts";

const WEEK = 7 * DAY;
const MAX_EVENT_AGE = 60 * DAY;
const MAX_CHECKS = 120;
/**
 * If at least this many products appear at once and more than double the list, assume that Keepa's coverage has
 * changed, not the storefront.
 */
const MIN_BULK_ARRIVALS = 25;
const UNKNOWN_SELLER_MESSAGE = "Keepa doesn't know a seller with this ID.";

export const TRACKING_PURPOSE = "seller_tracking";

/**
 * The feed builds its reads with this too, so both describe a details read with the same purpose
 * and cache time.
 */
export const createDetailsRead = (asins: readonly string[]): KeepaRead => ({
  kind: "product",
  keys: asins,
  purpose: TRACKING_PURPOSE,
  cacheMs: 6 * HOUR,
});

interface CheckOptions {
  world: World;
  tracking: TrackingState;
  seller: SellerRecord;
  /**
   * One timestamp serves the whole check. `recordDepartures` tests `lastAt` for equality with it,
   * so don't read the clock again midway.
   */
  at: number;
  trigger: Check["trigger"];
  createId(): string;
  /** Pays for the reads and returns their cost. This runs before anything changes, so it can throw. */
  pay(...reads: KeepaRead[]): number;
}

/**
 * Ignores `cacheMs`, so this is the price when nothing is cached. A read without keys adds
 * nothing.
 */
export const getFullCost = (...reads: KeepaRead[]) =>
  sumBy(reads, ({ kind, keys }) => TOKEN_COSTS[kind] * keys.length);

/** Reads a storefront, and stores the check and its findings. Returns the changes to notify about. */
export function runCheck(options: CheckOptions): StorefrontChange[] {
  const { world, tracking, seller, at, trigger } = options;
  const prefs = getPrefs(seller);
  const worldSeller = world.findSeller(seller.sellerId);
  const listedProducts = worldSeller ? world.getStorefront(worldSeller, at) : [];
  // Read this before `recordBaseline` sets `baselineAt`, because the return value at the end still
  // needs the earlier answer.
  const isFirstCheck = seller.baselineAt === null;
  // Keepa sometimes returns only part of a list, so simulate that.
  const isListIncomplete =
    !isFirstCheck && trigger === "schedule" && hash(`${seller.sellerId} ${toUtcDay(at)}`) % 45 === 0;

  // An incomplete list counts as empty here, so the check buys no details from it.
  // `listedProducts` keeps the full list for the reported count.
  const readableProducts = isListIncomplete ? [] : listedProducts;
  const asinsToLookUp = chooseAsinsToLookUp(options, readableProducts);
  const pricedProducts = prefs.alert_price ? readableProducts.slice(0, prefs.price_watch_limit) : [];
  // Everything above only reads state, so if `pay` throws, the seller and the tracking state stay
  // as they were. The set keeps a product that is both looked up and priced from being paid for
  // twice.
  const tokens = options.pay(
    { kind: "storefront", keys: [seller.sellerId], purpose: TRACKING_PURPOSE, cacheMs: 0 },
    createDetailsRead([...new Set([...asinsToLookUp, ...pricedProducts.map(({ asin }) => asin)])]),
  );
  // This must come before the products are recorded, because `recordNewProduct` reports a
  // listing's age only for products in this set. The set belongs to the tracking state, so a
  // lookup for one seller counts for the others too.
  for (const asin of asinsToLookUp) tracking.asinsWithDetails.add(asin);

  const check = createCheck(options, tokens);
  let findings: Finding[] = [];
  if (!worldSeller) {
    check.status = "error";
    check.notes.push(UNKNOWN_SELLER_MESSAGE);
  } else if (isListIncomplete) {
    // The stored products stay untouched, so no `missedChecks` goes up and `count` stays null.
    check.status = "inconclusive";
    check.reported = listedProducts.length;
    check.notes.push("Keepa's list was incomplete, so nothing counts as missing.");
  } else {
    check.status = isFirstCheck ? "baseline" : "ok";
    check.reported = listedProducts.length;
    findings = recordListedProducts(options, check, worldSeller, listedProducts, pricedProducts);
  }
  const changes = findings.map((finding) => ({ ...finding, id: options.createId(), at }));

  seller.problem = worldSeller ? null : UNKNOWN_SELLER_MESSAGE;
  // Counts from this check whatever its status, so a failed check also waits the full interval.
  seller.nextAt = at + prefs.interval_hours * HOUR;
  // `slice(-119)` keeps the latest 119 checks, and the new one makes 120.
  seller.checks = [...seller.checks.slice(1 - MAX_CHECKS), check];
  // `recordArrivals` may have replaced `seller.events` during this check, so read it from the
  // seller only now.
  seller.events = [...seller.events.filter((it) => it.at > at - MAX_EVENT_AGE), ...changes];
  // The findings of a first check are stored as events but not returned, so nobody is notified
  // about them.
  return isFirstCheck ? [] : changes;
}

/** Returns the products whose details to fetch: first new products, then others without details. */
function chooseAsinsToLookUp(
  { tracking, seller }: CheckOptions,
  listedProducts: readonly Product[],
): string[] {
  const { enrich_new_limit, enrich_backfill_limit } = getPrefs(seller);
  const asinsWithoutDetails = listedProducts
    .map(({ asin }) => asin)
    .filter((asin) => !tracking.asinsWithDetails.has(asin));
  // Before the baseline nothing counts as new, so a first check is bound by the backfill limit
  // alone.
  const isNew = (asin: string) => seller.baselineAt !== null && !seller.products.has(asin);
  const newAsins = new Set(asinsWithoutDetails.filter(isNew).slice(0, enrich_new_limit));
  // New products beyond their limit compete for the backfill in list order. With limits of 2 and
  // 3, new products A, B and C and an older D, the result is A and B, then C and D.
  const otherAsins = asinsWithoutDetails.filter((asin) => !newAsins.has(asin));
  return [...newAsins, ...otherAsins.slice(0, enrich_backfill_limit)];
}

const createCheck = ({ createId, at, trigger }: CheckOptions, tokens: number): Check => ({
  id: createId(),
  at,
  status: "ok",
  trigger,
  count: null,
  reported: null,
  added: [],
  removed: [],
  tokens,
  notes: [],
});

function recordListedProducts(
  options: CheckOptions,
  check: Check,
  worldSeller: Seller,
  listedProducts: Product[],
  pricedProducts: Product[],
): Finding[] {
  const { world, seller, at } = options;
  const previousCheck = seller.checks.findLast(isComplete);
  // The order matters: `getObservedAsins` must run before `recordArrivals` adds the new products,
  // or the list would be compared with itself.
  const findings = previousCheck
    ? [
        ...findStorefrontChanges({
          world,
          seller,
          at,
          previousCheckAt: previousCheck.at,
          listedProducts,
          pricedProducts,
          previousAsins: getObservedAsins(seller),
        }),
        ...recordArrivals(options, check, listedProducts),
        ...recordDepartures(options, check),
      ]
    : recordBaseline(options, check, worldSeller, listedProducts);

  // Includes products that are missing but not yet confirmed as removed. With 40 listed and 3
  // awaiting confirmation, the count is 43 and the note mentions 3.
  const storedCount = [...seller.products.values()].filter(({ removedAt }) => removedAt === null).length;
  if (storedCount > listedProducts.length)
    check.notes.push(`${storedCount - listedProducts.length} not in Keepa's list, kept until confirmed.`);
  check.count = storedCount;
  if (listedProducts.length > 0) seller.activeAt = at;
  return findings;
}

const createSighting = (at: number, { inBaseline }: { inBaseline: boolean }): Sighting => ({
  firstAt: at,
  lastAt: at,
  inBaseline,
  missedChecks: 0,
  removedAt: null,
});

const createListingFinding = ({ asin, listedAt }: Product, extraDetails?: Finding["details"]): Finding => ({
  kind: "sf_new_listing",
  asin,
  line: "A new listing in the storefront.",
  details: { listed_since: toIsoString(listedAt), ...extraDetails },
});

const createRemovalFinding = (
  asin: string,
  { lastAt }: Sighting,
  extraDetails: Finding["details"],
): Finding => ({
  kind: "sf_removed",
  asin,
  line: "No longer in the storefront.",
  details: { last_seen: toIsoString(lastAt), ...extraDetails },
});

/** Stores the first list, and what Keepa still knows about changes in the week before. */
function recordBaseline(
  { world, seller, at }: CheckOptions,
  check: Check,
  worldSeller: Seller,
  listedProducts: Product[],
): Finding[] {
  const catchUpDetails = { catch_up: true, tracking_started: toIsoString(seller.addedAt) };
  const findings: Finding[] = [];
  seller.baselineAt = at;
  for (const product of listedProducts) {
    seller.products.set(product.asin, createSighting(at, { inBaseline: true }));
    // A product listed exactly a week ago or earlier joins the baseline without a finding.
    if (product.listedAt <= at - WEEK) continue;
    check.added.push(product.asin);
    findings.push(createListingFinding(product, catchUpDetails));
  }
  // Goes back from one to six days ago. Starting with the latest day means that a missing product
  // is stored with the last day it was seen, and earlier days then skip it.
  for (let pastTime = at - DAY; pastTime > at - WEEK; pastTime -= DAY) {
    for (const product of world.getStorefront(worldSeller, pastTime)) {
      if (seller.products.has(product.asin)) continue;
      // This check counts as the first miss. If two confirmations are required, one more check
      // without the product confirms the removal.
      const sighting = { ...createSighting(pastTime, { inBaseline: true }), missedChecks: 1 };
      seller.products.set(product.asin, sighting);
      findings.push(
        createRemovalFinding(product.asin, sighting, { ...catchUpDetails, likely: true, confirmed_at: null }),
      );
    }
  }
  return findings;
}

/** Finds a removal that the first check suspected but couldn't confirm. */
const findSuspectedRemoval = ({ events }: SellerRecord, asin: string) =>
  events.find((it) => it.asin === asin && it.details?.likely && !it.details.confirmed_at);

function recordArrivals(options: CheckOptions, check: Check, listedProducts: Product[]): Finding[] {
  const { seller, at } = options;
  const findings: Finding[] = [];
  check.returned = 0;
  for (const product of listedProducts) {
    const { asin } = product;
    const sighting = seller.products.get(asin);
    if (!sighting) {
      check.added.push(asin);
      findings.push(recordNewProduct(options, product));
      continue;
    }
    // Build the line before `lastAt` is overwritten below, since it shows the previous sighting.
    if (sighting.removedAt !== null) {
      const line = `Back in the storefront, last seen ${DAY_FORMAT.format(sighting.lastAt)}.`;
      check.added.push(asin);
      check.returned++;
      findings.push({ kind: "sf_returned", asin, line, details: null });
    } else if (sighting.missedChecks > 0) {
      // The product was only suspected to be gone, so its event is deleted instead of reporting a
      // return. Without such an event, the filter keeps everything.
      const mistakenRemoval = findSuspectedRemoval(seller, asin);
      seller.events = seller.events.filter((it) => it !== mistakenRemoval);
    }
    sighting.lastAt = at;
    sighting.missedChecks = 0;
    sighting.removedAt = null;
  }

  const count = findings.length;
  // With 30 arrivals, a list of 50 gives one bulk finding (60 > 50), but a list of 80 gives 30
  // separate ones. The sightings and `check.added` are kept for each product either way.
  const hasCoverageChanged = count >= MIN_BULK_ARRIVALS && 2 * count > listedProducts.length;
  if (!hasCoverageChanged) return findings;
  return [
    { kind: "sf_bulk_new", asin: null, line: `${count} products appeared at once.`, details: { count } },
  ];
}

function recordNewProduct({ tracking, seller, at }: CheckOptions, product: Product): Finding {
  const { asin, listedAt } = product;
  seller.products.set(asin, createSighting(at, { inBaseline: false }));
  const finding = { kind: "sf_new", asin, line: "New in the storefront." };
  if (!tracking.asinsWithDetails.has(asin)) return { ...finding, details: null };
  // If `new_listing_days` is 30, a product listed 12 days ago is a new listing, and one listed
  // exactly 30 days ago is older.
  if (listedAt > at - getPrefs(seller).new_listing_days * DAY) return createListingFinding(product);
  return { ...finding, details: { listing_age: "older", listed_since: toIsoString(listedAt) } };
}

/**
 * Finds the products that have left the storefront. Call this after `recordArrivals`, which marks all products that the
 * check found.
 */
function recordDepartures({ seller, at }: CheckOptions, check: Check): Finding[] {
  const { removal_confirmations } = getPrefs(seller);
  const findings: Finding[] = [];
  for (const [asin, sighting] of seller.products) {
    // Skipping removed products keeps their original removal time and stops them from being
    // reported again.
    if (sighting.lastAt === at || sighting.removedAt !== null) continue;
    sighting.missedChecks++;
    // Only misses in a row count, because `recordArrivals` resets the counter. With three
    // confirmations, the first two misses just raise it.
    if (sighting.missedChecks < removal_confirmations) continue;
    sighting.removedAt = at;
    check.removed.push(asin);
    const suspectedDetails = findSuspectedRemoval(seller, asin)?.details;
    // The baseline already created an event for this removal, so confirm that one in place instead
    // of adding another. Once `confirmed_at` is set, `findSuspectedRemoval` no longer matches it.
    if (suspectedDetails) suspectedDetails.confirmed_at = toIsoString(at);
    else findings.push(createRemovalFinding(asin, sighting, { checks_missing: sighting.missedChecks }));
  }
  return findings;
}
