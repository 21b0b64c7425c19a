import type {
  CompetitorOffer,
  PlanLimitUsage,
  PriceHistoryPoint,
  RepricerListingDetail,
  RepricerListingRow,
  RepricerListingSettings,
} from "#core/api/records/repricer.ts";
import type { Strategy } from "#core/api/records/repricer-strategies.ts";
import { listingsOn } from "#service/areas/listings/listings.ts";
import { DAY, dayOf, iso, isoOrNull } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { calendarOf } from "#service/shop/days.ts";
import { gradeOf } from "#service/shop/levels.ts";
import { money } from "#service/shop/money.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import { automationOf } from "./automation.ts";
import { ageOf, type Listing, listingsOf, stockStatusOf, strategyOf, wasInStock } from "./listings.ts";
import { optimiserUsage, priorityUsage } from "./plan.ts";
import { diagnosticsOf } from "./pricing/diagnostics.ts";
import { costsOf, limitsOf } from "./pricing/limits.ts";
import {
  decisionRecord,
  decisionsOf,
  explanationOf,
  lastPricedAt,
  latestDecision,
  MOST_KEPT,
  priceHistoryOf,
} from "./pricing/log.ts";
import {
  type Competition,
  competitionOf,
  isObserved,
  lastEventAt,
  observedAt,
  type Rival,
  toBeatOn,
} from "./pricing/market.ts";
import type { StoredStrategy } from "./strategies.ts";
import { workflows } from "./workflows/workflows.ts";

export function strategyRecords(workspace: Workspace, stored: readonly StoredStrategy[]): Strategy[] {
  const users = Map.groupBy(listingsOf(workspace), ({ settings }) => settings.strategyId);
  return stored.map((it) => ({ ...it, kind: it.config.kind, listings: users.get(it.id)?.length ?? 0 }));
}

export const planLimitsOf = (workspace: Workspace): PlanLimitUsage[] => [
  optimiserUsage(workspace),
  priorityUsage(workspace),
  { key: "repricer.max_workflows", limit: null, used: workflows(workspace).length, source: "default" },
];

function basics(listing: Listing, now: number) {
  const { settings } = listing;
  return {
    channel: settings.channel,
    sku: settings.sku,
    asin: listing.itemId,
    marketplace_id: listing.marketplaceId,
    fulfillment: listing.fulfillment,
    currency: listing.currency,
    current_price: money(listing.prices.price),
    enabled: settings.enabled,
    hyperdrive: settings.priority,
    mode: settings.fixed ? "manual" : "automatic",
    manual_price: money(settings.fixed?.price ?? null),
    price_state: settings.outcomeUnknown ? "unknown" : "known",
    last_price_change_at: isoOrNull(lastPricedAt(listing)),
    last_competitor_event_at: isoOrNull(lastEventAt(listing, now)),
    notes: settings.notes,
  };
}

export const salesRankOf = ({ workspace, own, product }: Listing) =>
  own && product ? workspace.world.market(product).rank : null;

function standing(listing: Listing) {
  const rank = salesRankOf(listing);
  return {
    inventory: {
      quantity: listing.quantity,
      inbound: listing.own?.inbound ?? null,
      status: stockStatusOf(listing),
    },
    sales_rank: rank,
    sales_rank_category: (rank && listing.product?.category.name) || null,
  };
}

export function rowOf(listing: Listing, competition: Competition | null, now: number): RepricerListingRow {
  const { min, max, isRuled } = limitsOf(listing);
  const strategy = strategyOf(listing);
  const last = latestDecision(listing);
  return {
    ...basics(listing, now),
    ...standing(listing),
    settings_id: listing.settings.id,
    title: listing.title,
    image_url: listing.product?.image ?? null,
    min_price: money(min),
    max_price: money(max),
    limits_source: isRuled ? "profit target" : "manual",
    buy_box_status: competition?.status ?? "unknown",
    buy_box_observed_at: isoOrNull(observedAt(listing, now)),
    competitor_count: competition?.rivals.length ?? null,
    strategy_name: strategy?.name ?? null,
    strategy_kind: strategy?.config.kind ?? null,
    last_decision: last ? { status: last.status } : null,
    unit_cost: money(costsOf(listing).unit),
  };
}

export function settingsRecord(listing: Listing, now: number): RepricerListingSettings {
  const { settings, prices } = listing;
  const { min, max } = limitsOf(listing);
  const { buy, source } = costsOf(listing);
  return {
    ...basics(listing, now),
    id: settings.id,
    strategy_id: settings.strategyId,
    manual_until: isoOrNull(settings.fixed?.until),
    updated_at: iso(settings.updatedAt),
    min_price: money(prices.min),
    max_price: money(prices.max),
    map_price: money(prices.map),
    buy_cost_override: money(settings.buyCost),
    additional_costs_override: money(settings.additionalCosts),
    cost_overrides: settings.fees,
    effective_costs: { buy_cost: money(buy), buy_cost_source: source },
    limit_rule: settings.rule,
    computed_limits: min === null && max === null ? null : { min_price: money(min), max_price: money(max) },
  };
}

function offersOf(listing: Listing, { rivals, status }: Competition): CompetitorOffer[] {
  const id = sellerIdOf(listing.workspace);
  // Undefined outside Amazon.com, because the simulated market only has this account's seller profile there.
  const self = listing.workspace.world.seller(id);
  const own: Rival = {
    id,
    type: "you",
    price: listing.prices.price,
    feedback: self ? { pct: self.rating, count: self.ratingCount } : null,
    handlingDays: 0,
    grade: listing.own ? gradeOf(listing.own) : undefined,
  };
  return [...rivals, ...(listing.quantity === 0 ? [] : [own])]
    .sort((a, b) => a.price - b.price)
    .map((offer, place) => ({
      seller_id: offer.id,
      seller_type: offer.type,
      condition: offer.grade ? "used" : "new",
      sub_condition: offer.grade ?? null,
      price: money(offer.price),
      shipping: money(0),
      landed: money(offer.price),
      feedback_pct: offer.feedback?.pct ?? null,
      feedback_count: offer.feedback?.count ?? null,
      is_prime: offer.type === "you" ? listing.fulfillment === "FBA" : offer.type !== "fbm",
      is_buy_box_winner: place === 0 && status !== "suppressed",
    }));
}

/** Returns one data point for each day, at midnight, and one for the current time. */
function historyOf(listing: Listing, now: number): PriceHistoryPoint[] {
  if (!isObserved(listing)) return [];
  const priceAt = priceHistoryOf(listing);
  const { dayAt } = calendarOf(listing.workspace);
  const midnights = Array.from({ length: 30 }, (_, i) => now - (now % DAY) - (29 - i) * DAY);
  return [...midnights.filter((at) => at >= listing.settings.addedAt && at < now), now].map((at) => {
    const lowest = competitionOf(listing, at)?.rivals.find(({ type }) => type !== "you")?.price ?? null;
    const own = priceAt(at);
    const toBeat = lowest && (listing.own ? toBeatOn(listing, dayOf(at)) : lowest);
    return {
      at: iso(at),
      our_price: money(own),
      buy_box_price: money(wasInStock(listing, dayAt(at)) ? Math.min(own, toBeat ?? own) : toBeat),
      lowest_price: money(lowest),
    };
  });
}

/** Amazon reports inventory age in ranges. Each range starts at one of these ages, in days. */
const AGE_BUCKETS = [0, 31, 61, 91, 181, 271, 366];

export function detailOf(listing: Listing, now: number): RepricerListingDetail {
  const { workspace, settings, own, title, product } = listing;
  const competition = competitionOf(listing);
  const observed = observedAt(listing, now);
  const strategy = strategyOf(listing);
  // Leave out the seeded history once the log is full. The log drops its oldest decisions, so there would be a gap
  // after the seeded history.
  const decisions = decisionsOf(listing).slice(0, MOST_KEPT);
  const optimised = decisions.find(({ kind }) => kind === "maven");
  const { inventory, ...rank } = standing(listing);
  const age = listing.fulfillment === "FBA" ? ageOf(listing) : null;
  const stored = own?.asin ? listingsOn(workspace, own.asin) : [];
  const issues = stored.find(({ sku }) => sku === own)?.issues ?? [];
  const source = observed === settings.readAt ? "amazon_spapi_pricing" : "any_offer_changed";
  return {
    ...rank,
    settings: settingsRecord(listing, now),
    listing: { title, image_url: product?.image ?? null, issues },
    strategy: strategy ? strategyRecords(workspace, [strategy])[0]! : null,
    automation: automationOf(workspace, Boolean(listing.own)),
    buy_box_status: competition?.status ?? "unknown",
    diagnostics: diagnosticsOf(listing),
    activity: decisions.map(decisionRecord),
    market: observed
      ? { source: own ? source : "walmart_pricing_insights", observed_at: iso(observed) }
      : null,
    competitors: competition ? offersOf(listing, competition) : [],
    price_history: historyOf(listing, now),
    limits: planLimitsOf(workspace),
    inventory: {
      ...inventory,
      age_days_min: age === null ? null : (AGE_BUCKETS.findLast((from) => from <= age) ?? 0),
    },
    maven: optimised
      ? {
          at: iso(optimised.at),
          new_price: money(optimised.price ?? optimised.from),
          explanation: explanationOf(optimised),
        }
      : null,
  };
}
