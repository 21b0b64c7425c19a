/*
 * Builds the API records that show repriced listings, strategies and plan limits, from stored
 * settings and from figures that the pricing modules calculate. Money is handled in cents and
 * becomes an amount when a record is put together; times become ISO strings at the same point. The
 * dashboard row and the settings record share one set of basic fields, and the detail record
 * contains the settings record along with market, log, stock and price history data. Nothing is
 * saved here, so a record shows the state at the time of the call.
 */
import type {
  CompetitorOffer,
  PlanLimitUsage,
  PriceHistoryPoint,
  RepricerListingDetail,
  RepricerListingRow,
  RepricerListingSettings,
} from "#core/api/records/repricer.ts";
import type { Strategy } from "#core/api/records/repricer-strategies.ts";
import { getListingsByAsin } from "#service/areas/listings/listings.ts";
import { DAY, toIsoString, toIsoStringOrNull, toUtcDay } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getCalendar } from "#service/shop/days.ts";
import { getGrade } from "#service/shop/levels.ts";
import { type Cents, centsToAmount } from "#service/shop/money.ts";
import { getSellerId } from "#service/shop/offers.ts";
import type { Product } from "#service/world/world.ts";
import { getAutomation } from "./automation.ts";
import {
  getAssignedStrategy,
  getRepricedListings,
  getStockAge,
  getStockStatus,
  type Listing,
  wasInStock,
} from "./listings.ts";
import { getOptimiserUsage, getPriorityUsage } from "./plan.ts";
import { getDiagnostics } from "./pricing/diagnostics.ts";
import { getCosts, getLimits } from "./pricing/limits.ts";
import {
  createPriceLookup,
  getDecisions,
  getLastPricedTime,
  getLatestDecision,
  joinExplanation,
  MAX_LOGGED_DECISIONS,
  toDecisionRecord,
} from "./pricing/log.ts";
import {
  type Competition,
  getCompetition,
  getLastEventTime,
  getObservedTime,
  getPriceToBeat,
  hasKnownOffers,
  type Rival,
} from "./pricing/market.ts";
import type { StoredStrategy } from "./strategies.ts";
import { getWorkflows } from "./workflows/workflows.ts";

/**
 * Groups the repriced listings once and then looks up each strategy's group, instead of scanning
 * the listings again for each strategy. A strategy that no listing uses has no group, so its count
 * falls back to 0.
 */
export function toStrategyRecords(workspace: Workspace, strategies: readonly StoredStrategy[]): Strategy[] {
  const listingsByStrategy = Map.groupBy(
    getRepricedListings(workspace),
    ({ settings }) => settings.strategyId,
  );
  return strategies.map((it) => ({
    ...it,
    kind: it.config.kind,
    listings: listingsByStrategy.get(it.id)?.length ?? 0,
  }));
}

/**
 * Workflows have no limit in the plan, so their entry has a null limit and just reports how many
 * there are.
 */
export const getPlanLimits = (workspace: Workspace): PlanLimitUsage[] => [
  getOptimiserUsage(workspace),
  getPriorityUsage(workspace),
  { key: "repricer.max_workflows", limit: null, used: getWorkflows(workspace).length, source: "default" },
];

/**
 * Holds the fields that the dashboard row and the settings record have in common, so a change here
 * affects both. The mode depends solely on whether a fixed price is set: "manual" with one and
 * "automatic" without, even if repricing is turned off for the listing.
 */
function getBasicFields(listing: Listing, now: number) {
  const { settings } = listing;
  return {
    channel: settings.channel,
    sku: settings.sku,
    asin: listing.itemId,
    marketplace_id: listing.marketplaceId,
    fulfillment: listing.fulfillment,
    currency: listing.currency,
    current_price: centsToAmount(listing.prices.price),
    enabled: settings.enabled,
    hyperdrive: settings.priority,
    mode: settings.fixed ? "manual" : "automatic",
    manual_price: centsToAmount(settings.fixed?.price ?? null),
    price_state: settings.outcomeUnknown ? "unknown" : "known",
    last_price_change_at: toIsoStringOrNull(getLastPricedTime(listing)),
    last_competitor_event_at: toIsoStringOrNull(getLastEventTime(listing, now)),
    notes: settings.notes,
  };
}

/**
 * A rank needs both an Amazon SKU and a known product. Without either, the result is null rather
 * than 0, which would read as a real rank.
 */
export const getSalesRank = ({ workspace, amazonSku, product }: Listing) =>
  amazonSku && product ? workspace.world.getMarket(product).rank : null;

/**
 * The category is only given together with a rank. The `|| null` also turns an undefined category
 * name into null.
 */
function getStockAndRank(listing: Listing) {
  const rank = getSalesRank(listing);
  return {
    inventory: {
      quantity: listing.quantity,
      inbound: listing.amazonSku?.inbound ?? null,
      status: getStockStatus(listing),
    },
    sales_rank: rank,
    sales_rank_category: (rank && listing.product?.category.name) || null,
  };
}

/**
 * Null for `competition` means that the offers aren't known. The row then has the status "unknown"
 * and a null competitor count, whereas 0 means that the offers are known and there are no rivals.
 */
export function toListingRow(
  listing: Listing,
  competition: Competition | null,
  now: number,
): RepricerListingRow {
  // These are the limits in effect, which a profit target may have calculated. The settings record
  // reports the entered limits separately, from the listing's prices.
  const { min, max, isFromRule } = getLimits(listing);
  const strategy = getAssignedStrategy(listing);
  const lastDecision = getLatestDecision(listing);
  return {
    ...getBasicFields(listing, now),
    ...getStockAndRank(listing),
    settings_id: listing.settings.id,
    title: listing.title,
    image_url: listing.product?.image ?? null,
    min_price: centsToAmount(min),
    max_price: centsToAmount(max),
    limits_source: isFromRule ? "profit target" : "manual",
    buy_box_status: competition?.status ?? "unknown",
    buy_box_observed_at: toIsoStringOrNull(getObservedTime(listing, now)),
    competitor_count: competition?.rivals.length ?? null,
    strategy_name: strategy?.name ?? null,
    strategy_kind: strategy?.config.kind ?? null,
    last_decision: lastDecision ? { status: lastDecision.status } : null,
    unit_cost: centsToAmount(getCosts(listing).unitCost),
  };
}

/**
 * Returns the entered limits in `min_price` and `max_price`, and the ones in effect in
 * `computed_limits`. The latter is null only if both are missing; with just a min, it is an object
 * whose max is null.
 */
export function toSettingsRecord(listing: Listing, now: number): RepricerListingSettings {
  const { settings, prices } = listing;
  const { min, max } = getLimits(listing);
  const { buy, source } = getCosts(listing);
  return {
    ...getBasicFields(listing, now),
    id: settings.id,
    strategy_id: settings.strategyId,
    manual_until: toIsoStringOrNull(settings.fixed?.until),
    updated_at: toIsoString(settings.updatedAt),
    min_price: centsToAmount(prices.min),
    max_price: centsToAmount(prices.max),
    map_price: centsToAmount(prices.map),
    buy_cost_override: centsToAmount(settings.buyCost),
    additional_costs_override: centsToAmount(settings.additionalCosts),
    cost_overrides: settings.fees,
    effective_costs: { buy_cost: centsToAmount(buy), buy_cost_source: source },
    limit_rule: settings.rule,
    computed_limits:
      min === null && max === null ? null : { min_price: centsToAmount(min), max_price: centsToAmount(max) },
  };
}

/**
 * Puts the account's own offer among its rivals and sorts them by price, so the first entry is the
 * cheapest. That entry is marked as the Buy Box winner unless the Buy Box is suppressed, in which
 * case no entry is.
 */
function getCompetitorOffers(listing: Listing, { rivals, status }: Competition): CompetitorOffer[] {
  const id = getSellerId(listing.workspace);
  // Undefined outside Amazon.com, because the simulated market only has this account's seller profile there.
  const sellerProfile = listing.workspace.world.findSeller(id);
  const ownOffer: Rival = {
    id,
    type: "you",
    price: listing.prices.price,
    feedback: sellerProfile ? { pct: sellerProfile.rating, count: sellerProfile.ratingCount } : null,
    handlingDays: 0,
    grade: listing.amazonSku ? getGrade(listing.amazonSku) : undefined,
  };
  // Spreading the rivals into a new array matters, because `sort` works in place and would
  // otherwise reorder the array in `competition`. The own offer is left out only at a quantity of
  // exactly 0, so a null quantity keeps it in.
  return [...rivals, ...(listing.quantity === 0 ? [] : [ownOffer])]
    .sort((a, b) => a.price - b.price)
    .map((offer, index) => ({
      seller_id: offer.id,
      seller_type: offer.type,
      condition: offer.grade ? "used" : "new",
      sub_condition: offer.grade ?? null,
      price: centsToAmount(offer.price),
      shipping: centsToAmount(0),
      landed: centsToAmount(offer.price),
      feedback_pct: offer.feedback?.pct ?? null,
      feedback_count: offer.feedback?.count ?? null,
      is_prime: offer.type === "you" ? listing.fulfillment === "FBA" : offer.type !== "fbm",
      is_buy_box_winner: index === 0 && status !== "suppressed",
    }));
}

/** Returns the lower of the listing's price and the price to beat. Only the latter counts if it was out of stock. */
function getBuyBoxPrice(
  listing: Listing & { product: Product },
  at: number,
  ownPrice: Cents,
  lowestPrice: Cents | null,
): Cents | null {
  // The price to beat is looked up by UTC day, but the stock below by a day of the workspace's
  // calendar, so don't pass one in place of the other.
  const priceToBeat = lowestPrice && listing.amazonSku ? getPriceToBeat(listing, toUtcDay(at)) : lowestPrice;
  if (!wasInStock(listing, getCalendar(listing.workspace).getDayAt(at))) return priceToBeat;
  // With an own price of 2000 and 1900 to beat, the result is 1900. With no price to beat, it is
  // 2000.
  return Math.min(ownPrice, priceToBeat ?? ownPrice);
}

/** Returns one data point for each day, at midnight, and one for the current time. */
function getPriceHistory(listing: Listing, now: number): PriceHistoryPoint[] {
  if (!hasKnownOffers(listing)) return [];
  const getPriceAt = createPriceLookup(listing);
  // Timestamps count from midnight UTC, so removing the remainder of a day gives the last UTC
  // midnight: 15:00 on March 2 becomes 00:00 on March 2.
  const lastMidnight = now - (now % DAY);
  const midnights = Array.from({ length: 30 }, (_, daysAgo) => lastMidnight - daysAgo * DAY).reverse();
  // Days before the listing was added are dropped. The `at < now` check prevents a duplicate point
  // when the current time is exactly midnight. There are at most 31 points, oldest first.
  const times = [...midnights.filter((at) => at >= listing.settings.addedAt && at < now), now];
  return times.map((at) => {
    // Takes the first offer that isn't the account's own as the lowest, so this depends on the
    // rivals being ordered from cheapest to most expensive.
    const lowestPrice = getCompetition(listing, at)?.rivals.find(({ type }) => type !== "you")?.price ?? null;
    const ownPrice = getPriceAt(at);
    return {
      at: toIsoString(at),
      our_price: centsToAmount(ownPrice),
      buy_box_price: centsToAmount(getBuyBoxPrice(listing, at, ownPrice, lowestPrice)),
      lowest_price: centsToAmount(lowestPrice),
    };
  });
}

/** Amazon reports inventory age in ranges. Each range starts at one of these ages, in days. */
const AGE_BUCKETS = [0, 31, 61, 91, 181, 271, 366];

export function toListingDetail(listing: Listing, now: number): RepricerListingDetail {
  const { workspace, settings, amazonSku, title, product } = listing;
  const competition = getCompetition(listing);
  const observationTime = getObservedTime(listing, now);
  const strategy = getAssignedStrategy(listing);
  // Leave out the seeded history once the log is full. The log drops its oldest decisions, so there would be a gap
  // after the seeded history.
  const decisions = getDecisions(listing).slice(0, MAX_LOGGED_DECISIONS);
  // Decisions are ordered from newest to oldest, so this finds the latest one of this kind. If it
  // set no new price, the record below shows the price it started from.
  const optimiserDecision = decisions.find(({ kind }) => kind === "maven");
  const { inventory, ...rankFields } = getStockAndRank(listing);
  // Stock age is only looked up for FBA. The record below reports the start of the age range: 75
  // days gives 61, and 400 gives 366.
  const ageDays = listing.fulfillment === "FBA" ? getStockAge(listing) : null;
  const storedListings = amazonSku?.asin ? getListingsByAsin(workspace, amazonSku.asin) : [];
  // One ASIN can have several SKUs, so the issues are those of the entry that holds this very SKU
  // object.
  const issues = storedListings.find(({ listedSku }) => listedSku === amazonSku)?.issues ?? [];
  // If the latest observation has the time at which the offers were read, the source is that read.
  // Otherwise it is a change event. Walmart listings get their own source below.
  const source = observationTime === settings.readAt ? "amazon_spapi_pricing" : "any_offer_changed";
  return {
    ...rankFields,
    settings: toSettingsRecord(listing, now),
    listing: { title, image_url: product?.image ?? null, issues },
    strategy: strategy ? toStrategyRecords(workspace, [strategy])[0]! : null,
    automation: getAutomation(workspace, Boolean(listing.amazonSku)),
    buy_box_status: competition?.status ?? "unknown",
    diagnostics: getDiagnostics(listing),
    activity: decisions.map(toDecisionRecord),
    market: observationTime
      ? { source: amazonSku ? source : "walmart_pricing_insights", observed_at: toIsoString(observationTime) }
      : null,
    competitors: competition ? getCompetitorOffers(listing, competition) : [],
    price_history: getPriceHistory(listing, now),
    limits: getPlanLimits(workspace),
    inventory: {
      ...inventory,
      age_days_min: ageDays === null ? null : (AGE_BUCKETS.findLast((from) => from <= ageDays) ?? 0),
    },
    maven: optimiserDecision
      ? {
          at: toIsoString(optimiserDecision.at),
          new_price: centsToAmount(optimiserDecision.price ?? optimiserDecision.from),
          explanation: joinExplanation(optimiserDecision),
        }
      : null,
  };
}
