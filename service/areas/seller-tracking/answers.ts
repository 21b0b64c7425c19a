/*
 * Turns the stored records of tracked sellers into the answers that the API returns: one seller,
 * one storefront check, or the totals of the workspace. Nothing is changed here. The seller answer
 * and the overview share the helpers for weekly changes and daily token use, so their figures
 * agree. Both take a Moment, so that every time comparison within an answer uses the same now.
 */
import type { StorefrontCheck, TrackedSeller, TrackingOverview } from "#core/api/records/seller-tracking.ts";
import { isInSellerAlert } from "#service/areas/alerts/offer-watch/state.ts";
import { hasAmazon, keepaReason } from "#service/kernel/access.ts";
import { DAY, iso, isoOrNull, MINUTE } from "#service/kernel/clock.ts";
import { US } from "#service/kernel/samples.ts";
import { DAILY_LIMITS, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumOf } from "#shared/arithmetic.ts";
import {
  type Check,
  isComplete,
  isScheduled,
  keepaNameOf,
  observedAsins,
  prefsOf,
  type Tracked,
} from "./record.ts";
import { spentToday, trackedOf, trackingLimit, trackingOf } from "./tracked.ts";

export interface Moment {
  workspace: Workspace;
  now: number;
}

export const BUDGET_CAP = DAILY_LIMITS.scheduled;
/**
 * A check may be up to this late and still count as on schedule.
 */
const OVERDUE = 10 * MINUTE;

/**
 * An item that is exactly 7 days old is already left out.
 */
const ofTheWeek = <Item extends { at: number }>(items: readonly Item[], now: number) =>
  items.filter(({ at }) => at > now - 7 * DAY);

/**
 * Products that came back are part of the added ones but aren't new: 5 added with 2 returned gives
 * 3.
 */
const newCount = ({ added, returned = 0 }: Check) => added.length - returned;

const newInWeek = ({ checks }: Tracked, now: number) => sumOf(ofTheWeek(checks, now), newCount);

const removedInWeek = ({ checks }: Tracked, now: number) =>
  sumOf(ofTheWeek(checks, now), ({ removed }) => removed.length);

/** Estimates the tokens per day from the cost of the last checks. */
function tokensPerDay(seller: Tracked): number {
  if (!isScheduled(seller)) return 0;
  // Checks are stored oldest first, so this takes up to seven of the newest. Without any, the
  // standard storefront cost is used, which also avoids dividing by zero.
  const latest = seller.checks.slice(-7);
  const each =
    latest.length > 0 ? sumOf(latest, ({ tokens }) => tokens) / latest.length : TOKEN_COSTS.storefront;
  // The 240 is 24 hours times 10, and the final division leaves one decimal. At 5 tokens every 7
  // hours, 1200 / 7 rounds to 171, which gives 17.1.
  return Math.round((240 * each) / prefsOf(seller).interval_hours) / 10;
}

export function sellerAnswer({ workspace, now }: Moment, seller: Tracked): TrackedSeller {
  const complete = seller.checks.findLast(isComplete);
  // The rating and the product count stay null until a check has completed. In the status below,
  // missing Keepa access comes before the seller's own problem.
  const shop = complete && workspace.world.seller(seller.sellerId);
  return {
    id: seller.id,
    seller_id: seller.sellerId,
    marketplace_id: US.id,
    marketplace: US.name,
    display_name: seller.name,
    keepa_name: keepaNameOf(workspace, seller),
    tags: seller.tags,
    notes: seller.notes,
    status: seller.status,
    storefront_enabled: seller.isWatched,
    known_asin_enabled: isInSellerAlert(workspace, seller.sellerId),
    sf_status: !workspace.hasKeepa ? "blocked" : seller.problem ? "error" : "ok",
    sf_last_error: keepaReason(workspace) ?? seller.problem,
    sf_next_check_at: workspace.hasKeepa && isScheduled(seller) ? iso(seller.nextAt) : null,
    sf_last_check_at: isoOrNull(seller.checks.at(-1)?.at),
    sf_last_success_at: isoOrNull(complete?.at),
    sf_baseline_at: isoOrNull(seller.baselineAt),
    sf_asin_count: complete ? observedAsins(seller).length : null,
    sf_reported_total: seller.checks.findLast(({ reported }) => reported !== null)?.reported ?? null,
    sf_new_7d: newInWeek(seller, now),
    sf_removed_7d: removedInWeek(seller, now),
    tokens_per_day: workspace.hasKeepa ? tokensPerDay(seller) : null,
    rating_pct: shop?.rating ?? null,
    rating_count: shop?.ratingCount ?? null,
    prefs: prefsOf(seller),
  };
}

/**
 * The new and removed counts are null for an incomplete check, so that it doesn't look like a
 * check that found no changes.
 */
export const checkAnswer = (check: Check): StorefrontCheck => ({
  id: check.id,
  observed_at: iso(check.at),
  status: check.status,
  trigger: check.trigger,
  asin_count: check.count,
  reported_total: check.reported,
  new_count: isComplete(check) ? newCount(check) : null,
  removed_count: isComplete(check) ? check.removed.length : null,
  tokens: check.tokens,
  notes: check.notes,
});

export function overviewAnswer({ workspace, now }: Moment): TrackingOverview {
  const all = trackedOf(workspace);
  const { budget } = trackingOf(workspace);
  const scheduled = all.filter(isScheduled);
  // Every status other than active counts as paused in the answer.
  const active = all.filter(({ status }) => status === "active").length;
  // Without Keepa no check can be on schedule, whatever its next time says.
  const onSchedule = workspace.hasKeepa
    ? scheduled.filter(({ nextAt }) => nextAt >= now - OVERDUE).length
    : 0;
  const needed = sumOf(scheduled, tokensPerDay);
  const spent = spentToday(workspace, now);
  // The budget is short if the estimate exceeds it, or if today's tokens are used up while a
  // seller is overdue. With a budget of 100, an estimate of 80 and 100 spent, 4 of 5 sellers on
  // schedule means short, but 5 of 5 doesn't. The estimate is rounded again at the end because
  // adding decimals can leave tiny remainders.
  return {
    keepa_available: workspace.hasKeepa,
    keepa_reason: keepaReason(workspace),
    storefront_blocked_reason: keepaReason(workspace),
    amazon_connected: hasAmazon(workspace),
    tracked: all.length,
    active,
    paused: all.length - active,
    limit: trackingLimit(workspace),
    storefront: scheduled.length,
    storefront_on_schedule: onSchedule,
    budget_short:
      workspace.hasKeepa && (needed > budget || (spent >= budget && onSchedule < scheduled.length)),
    new_products_7d: sumOf(all, (seller) => newInWeek(seller, now)),
    new_listings_7d: sumOf(
      all,
      ({ events }) => ofTheWeek(events, now).filter(({ kind }) => kind === "sf_new_listing").length,
    ),
    removed_7d: sumOf(all, (seller) => removedInWeek(seller, now)),
    monitor_budget: budget,
    monitor_budget_cap: BUDGET_CAP,
    monitor_spent_today: spent,
    tokens_per_day_estimate: Math.round(10 * needed) / 10,
  };
}
