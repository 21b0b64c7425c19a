/*
 * Builds the API responses for tracked sellers, their checks and the overview from the stored
 * records. The figures are computed on each request from the check history, the preferences and
 * the current time. The overview adds up the same weekly counts and token estimates as the seller
 * responses, so its totals follow the same rules. Without Keepa access, stored counts are still
 * returned, but the next check time and the seller's token estimate are null.
 */
import type { StorefrontCheck, TrackedSeller, TrackingOverview } from "#core/api/records/seller-tracking.ts";
import { isInSellerAlert } from "#service/areas/alerts/offer-watch/state.ts";
import { getMissingKeepaReason, hasAmazon } from "#service/kernel/access.ts";
import { DAY, MINUTE, toIsoString, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import { DAILY_LIMITS, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { roundTo, sumBy } from "#shared/arithmetic.ts";
import {
  type Check,
  getKeepaName,
  getObservedAsins,
  getPrefs,
  isComplete,
  isScheduled,
  type SellerRecord,
} from "./record.ts";
import { RUN_INTERVAL } from "./seed.ts";
import { getTokensSpentToday, getTrackedSellers, getTracking, getTrackingLimit } from "./tracked.ts";

export interface TrackingContext {
  workspace: Workspace;
  now: number;
}

export const MAX_BUDGET = DAILY_LIMITS.scheduled;
/**
 * Twice `RUN_INTERVAL`, so a check can be up to two runs late before it counts as overdue.
 */
const OVERDUE_AFTER = 10 * MINUTE;

/**
 * An item that is exactly seven days old is left out.
 */
const filterLastWeek = <Item extends { at: number }>(items: readonly Item[], now: number) =>
  items.filter(({ at }) => at > now - 7 * DAY);

/**
 * `added` includes returned products, so 5 added with 2 returned gives 3 new ones.
 */
const countNewProducts = ({ added, returned = 0 }: Check) => added.length - returned;

const countNewInWeek = ({ checks }: SellerRecord, now: number) =>
  sumBy(filterLastWeek(checks, now), countNewProducts);

const countRemovedInWeek = ({ checks }: SellerRecord, now: number) =>
  sumBy(filterLastWeek(checks, now), ({ removed }) => removed.length);

/** Returns when the next check runs. A check that is due waits for the next run. */
const getNextCheckTime = ({ nextAt }: SellerRecord) => Math.ceil(nextAt / RUN_INTERVAL) * RUN_INTERVAL;

/** Estimates the tokens per day from the cost of the last checks. */
function estimateTokensPerDay(seller: SellerRecord): number {
  // Paused and unwatched sellers have no scheduled checks, so they cost nothing.
  if (!isScheduled(seller)) return 0;
  // Failed and inconclusive checks count towards the average too. Before the first check, the
  // standard storefront cost is used.
  const latestChecks = seller.checks.slice(-7);
  const tokensPerCheck =
    latestChecks.length > 0
      ? sumBy(latestChecks, ({ tokens }) => tokens) / latestChecks.length
      : TOKEN_COSTS.storefront;
  // An average of 10 tokens every 48 hours gives 24 * 10 / 48 = 5 tokens per day.
  return roundTo((24 * tokensPerCheck) / getPrefs(seller).interval_hours, 1);
}

export function toSellerResponse({ workspace, now }: TrackingContext, seller: SellerRecord): TrackedSeller {
  // Stays undefined until a check succeeds, which keeps the product count and the rating null
  // instead of zero.
  const lastCompleteCheck = seller.checks.findLast(isComplete);
  const worldSeller = lastCompleteCheck && workspace.world.findSeller(seller.sellerId);
  const lastStatus = seller.problem ? "error" : "ok";
  // The reported total comes from the latest check that has one, which can be a different check
  // from the last complete one. The product count covers only products that the latest list
  // contained, while a check's own `count` also includes missing ones.
  return {
    id: seller.id,
    seller_id: seller.sellerId,
    marketplace_id: US_MARKETPLACE.id,
    marketplace: US_MARKETPLACE.name,
    display_name: seller.name,
    keepa_name: getKeepaName(workspace, seller),
    tags: seller.tags,
    notes: seller.notes,
    status: seller.status,
    storefront_enabled: seller.isWatched,
    known_asin_enabled: isInSellerAlert(workspace, seller.sellerId),
    sf_status: workspace.hasKeepa ? lastStatus : "blocked",
    sf_last_error: getMissingKeepaReason(workspace) ?? seller.problem,
    sf_next_check_at:
      workspace.hasKeepa && isScheduled(seller) ? toIsoString(getNextCheckTime(seller)) : null,
    sf_last_check_at: toIsoStringOrNull(seller.checks.at(-1)?.at),
    sf_last_success_at: toIsoStringOrNull(lastCompleteCheck?.at),
    sf_baseline_at: toIsoStringOrNull(seller.baselineAt),
    sf_asin_count: lastCompleteCheck ? getObservedAsins(seller).length : null,
    sf_reported_total: seller.checks.findLast(({ reported }) => reported !== null)?.reported ?? null,
    sf_new_7d: countNewInWeek(seller, now),
    sf_removed_7d: countRemovedInWeek(seller, now),
    tokens_per_day: workspace.hasKeepa ? estimateTokensPerDay(seller) : null,
    rating_pct: worldSeller?.rating ?? null,
    rating_count: worldSeller?.ratingCount ?? null,
    prefs: getPrefs(seller),
  };
}

/**
 * An incomplete check gives null for new and removed products, because zero would claim that
 * nothing changed.
 */
export const toCheckResponse = (check: Check): StorefrontCheck => ({
  id: check.id,
  observed_at: toIsoString(check.at),
  status: check.status,
  trigger: check.trigger,
  asin_count: check.count,
  reported_total: check.reported,
  new_count: isComplete(check) ? countNewProducts(check) : null,
  removed_count: isComplete(check) ? check.removed.length : null,
  tokens: check.tokens,
  notes: check.notes,
});

export function createOverviewResponse({ workspace, now }: TrackingContext): TrackingOverview {
  const sellers = getTrackedSellers(workspace);
  const { budget } = getTracking(workspace);
  const scheduledSellers = sellers.filter(isScheduled);
  // Active sellers include those that aren't watched, so this can be higher than the number of
  // scheduled sellers.
  const activeCount = sellers.filter(({ status }) => status === "active").length;
  // If `nextAt` is 12:02, the check belongs to the 12:05 run, and the seller counts as on schedule
  // until 12:15.
  const onScheduleCount = workspace.hasKeepa
    ? scheduledSellers.filter((seller) => getNextCheckTime(seller) >= now - OVERDUE_AFTER).length
    : 0;
  const neededTokens = sumBy(scheduledSellers, estimateTokensPerDay);
  const spentTokens = getTokensSpentToday(workspace, now);
  // The budget is short if the estimate exceeds it, or if it is used up while some seller is
  // overdue. With a budget of 1000, an estimate of 900 and 1000 tokens spent, it is short only if
  // a check is late.
  return {
    keepa_available: workspace.hasKeepa,
    keepa_reason: getMissingKeepaReason(workspace),
    storefront_blocked_reason: getMissingKeepaReason(workspace),
    amazon_connected: hasAmazon(workspace),
    tracked: sellers.length,
    active: activeCount,
    paused: sellers.length - activeCount,
    limit: getTrackingLimit(workspace),
    storefront: scheduledSellers.length,
    storefront_on_schedule: onScheduleCount,
    budget_short:
      workspace.hasKeepa &&
      (neededTokens > budget || (spentTokens >= budget && onScheduleCount < scheduledSellers.length)),
    new_products_7d: sumBy(sellers, (seller) => countNewInWeek(seller, now)),
    new_listings_7d: sumBy(
      sellers,
      ({ events }) => filterLastWeek(events, now).filter(({ kind }) => kind === "sf_new_listing").length,
    ),
    removed_7d: sumBy(sellers, (seller) => countRemovedInWeek(seller, now)),
    monitor_budget: budget,
    monitor_budget_cap: MAX_BUDGET,
    monitor_spent_today: spentTokens,
    tokens_per_day_estimate: roundTo(neededTokens, 1),
  };
}
