import type { ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { createUuid, hash } from "#service/kernel/random.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import type { Order } from "#service/shop/orders.ts";
import { createCampaignRules, SKIP_REASONS } from "./campaign-rules.ts";
import { getStoredOrders, WINDOW_DAYS } from "./orders.ts";
import { isTooEarly, type StoredRequest, setOutcome, simulateOutcome, wasSubmitted } from "./requests.ts";

/** How often campaigns run. */
const RUN_INTERVAL = 15 * MINUTE;
const RECHECK_INTERVAL = 2 * DAY;
const NOT_YET_OFFERED_REASON =
  "Amazon doesn't offer the request yet, because the order was delivered late. Zanquill checks again every 2 days.";

const MEMBER_LEFT_REASON =
  "The member who turned it on has left the workspace. Turn it on again to continue sending.";

export interface Campaign {
  id: string;
  settings: ReviewCampaignSettings;
  /** Null while the campaign is off. */
  onSince: number | null;
  pausedAt: number | null;
  ranAt: number | null;
  /** Why the campaign can't send anything until someone turns it on again. */
  stoppedFor?: string;
}

type SendingCampaign = Campaign & { onSince: number };

export interface Reviews {
  campaigns: Campaign[];
  /** Requests and blocks are both stored by order id. */
  requests: Map<string, StoredRequest>;
  blocks: Map<string, { id: string; note: string | null; at: number }>;
  /** Amazon's error message, if it refused the last request because the connection lacks a role. */
  roleRefusal: string | null;
}

const getStoredReviews = defineState("reviews.all", createSampleReviews);

/** Sends all requests that are due. Then returns the workspace's campaigns and requests. */
export function catchUpReviews(workspace: Workspace): Reviews {
  const reviews = getStoredReviews(workspace);
  sendDueRequests(workspace, reviews);
  finishSentRequests(workspace, reviews);
  return reviews;
}

/** Runs the campaigns that are due. */
function sendDueRequests(workspace: Workspace, reviews: Reviews): void {
  const now = workspace.clock.now();
  const latestRunTime = Math.floor(now / RUN_INTERVAL) * RUN_INTERVAL;
  for (const campaign of reviews.campaigns) {
    if (!isSending(campaign) || latestRunTime <= Math.max(campaign.onSince, campaign.ranAt ?? 0)) continue;
    scheduleRequests(workspace, reviews, campaign);
    for (const request of getScheduledRequests(reviews, campaign))
      if (request.at <= latestRunTime && hasAmazon(workspace))
        setOutcome(request, "sending", Math.ceil(request.at / RUN_INTERVAL) * RUN_INTERVAL);
    campaign.ranAt = latestRunTime;
  }
}

/** Amazon answers each request after a minute. */
function finishSentRequests(workspace: Workspace, { requests }: Reviews): void {
  const now = workspace.clock.now();
  const answeredRequests = [...requests.values()].filter(
    ({ state, at }) => state === "sending" && at + MINUTE <= now,
  );
  if (answeredRequests.length === 0) return;
  const answeredIds = new Set(answeredRequests.map(({ id }) => id));
  const orders = getStoredOrders(workspace).filter(({ id }) => answeredIds.has(id));
  const ordersById = new Map(orders.map((order) => [order.id, order]));
  for (const request of answeredRequests)
    setOutcome(request, simulateOutcome(ordersById.get(request.id), request.at), request.at);
}

/**
 * Requests are sent at their due time, even if nobody opens the page. This daily run catches up on everything that was
 * due that day.
 */
defineRoutine("reviews.send", { every: DAY, maxMissedRuns: 400 }, catchUpReviews);

export const isSending = (campaign: Campaign): campaign is SendingCampaign =>
  campaign.onSince !== null && campaign.stoppedFor === undefined;

const getScheduledRequests = ({ requests }: Reviews, { id }: Campaign) =>
  [...requests.values()].filter(({ campaign, state }) => campaign === id && state === "scheduled");

/**
 * Whether a campaign can request a review for an order. Once a request has been tried, no other campaign takes over the
 * order.
 */
export const canSchedule = (request: StoredRequest | undefined) =>
  !request || request.state === "skipped" || request.state === "blocked";

/**
 * Schedules requests for the orders that a campaign covers and that don't have one yet. It also reschedules the
 * campaign's own waiting requests.
 */
export function scheduleRequests(workspace: Workspace, reviews: Reviews, campaign: Campaign): void {
  if (!isSending(campaign)) return;
  const rules = createCampaignRules(campaign.settings);
  const now = workspace.clock.now();
  const plannedIds = new Set(getScheduledRequests(reviews, campaign).map((request) => request.id));
  for (const id of plannedIds) reviews.requests.delete(id);
  for (const order of getStoredOrders(workspace)) {
    if (!rules.covers(order)) continue;
    const existingRequest = reviews.requests.get(order.id);
    if (!canSchedule(existingRequest)) continue;
    let skipReason = rules.getSkipReason(order, campaign.onSince);
    // If the send day was moved to an earlier day, requests that are now overdue are sent immediately.
    if (skipReason === "send_day_passed" && plannedIds.has(order.id)) skipReason = null;
    // If the order was already skipped, keep that request as it is.
    if (skipReason === "window_closed" || (skipReason && existingRequest)) continue;
    const dueTime = Math.max(rules.getDueTime(order), campaign.onSince);
    reviews.requests.set(order.id, createRequest(order, campaign, dueTime, skipReason, now));
    applyBlock(reviews, order.id);
  }
}

function createRequest(
  order: Order,
  { id, onSince, ranAt }: SendingCampaign,
  firstDueTime: number,
  skipReason: keyof typeof SKIP_REASONS | null,
  now: number,
): StoredRequest {
  const request = { id: order.id, campaign: id, code: null };
  if (skipReason)
    return {
      ...request,
      state: "skipped",
      at: Math.min(firstDueTime, now),
      reason: SKIP_REASONS[skipReason],
    };

  let dueTime = firstDueTime;
  while (dueTime <= now && isTooEarly(order, dueTime)) dueTime += RECHECK_INTERVAL;
  // Requests that are already due are sent by the campaign's next run.
  const earliestTime = Math.max(onSince, ranAt === null ? 0 : ranAt + RUN_INTERVAL);
  return {
    ...request,
    state: "scheduled",
    at: Math.max(dueTime, earliestTime),
    reason: dueTime > firstDueTime ? NOT_YET_OFFERED_REASON : null,
  };
}

export function applyBlock({ requests, blocks }: Reviews, orderId: string): void {
  const [request, block] = [requests.get(orderId), blocks.get(orderId)];
  if (request && block && !wasSubmitted(request))
    Object.assign(request, {
      state: "blocked",
      at: block.at,
      reason: "The order is on your blocklist.",
      code: null,
    });
}

function skipScheduledRequests(reviews: Reviews, campaign: Campaign, now: number, reason: string): void {
  for (const request of getScheduledRequests(reviews, campaign))
    Object.assign(request, { state: "skipped", at: now, reason });
}

/** Turns a campaign off and skips its scheduled requests. */
export function turnOff(reviews: Reviews, campaign: Campaign, now: number, reason: string): void {
  skipScheduledRequests(reviews, campaign, now, reason);
  if (campaign.onSince !== null)
    Object.assign(campaign, { onSince: null, pausedAt: now, stoppedFor: undefined });
}

function stopCampaign(reviews: Reviews, campaign: Campaign, now: number, reason: string): void {
  skipScheduledRequests(reviews, campaign, now, "Its campaign wasn't authorized to send.");
  campaign.stoppedFor = reason;
}

/** Stops all campaigns, because none of them can send anything without the role. */
export function stopForMissingRole(reviews: Reviews, now: number): void {
  for (const campaign of reviews.campaigns.filter(isSending))
    stopCampaign(
      reviews,
      campaign,
      now,
      "Your Amazon connection lacks the role for this. Authorize it again, then turn the campaign back on.",
    );
}

function createSampleReviews(workspace: Workspace): Reviews {
  const reviews: Reviews = { campaigns: [], requests: new Map(), blocks: new Map(), roleRefusal: null };
  const orders = getStoredOrders(workspace);
  // A workspace that is still being set up has no campaigns yet.
  if (!workspace.sample || WORKSPACES[workspace.sample].mode === "setup" || orders.length === 0)
    return reviews;

  const now = workspace.clock.now();
  const asins = [...new Set(getAccount(workspace).skus.flatMap(({ product }) => product?.asin ?? []))];
  const groupCount = workspace.world.size === "large" ? 8 : 2;
  const settings: ReviewCampaignSettings = {
    name: "Replenishable products",
    scope: "selected",
    include_skus: [],
    include_asins: asins.filter((asin) => hash(asin) % groupCount === 0),
    exclude_skus: [],
    exclude_asins: [],
    timing_basis: "order_date",
    delay_days: 10,
    send_now_if_in_window: false,
    exclude_refunded: true,
    exclude_promotions: false,
    exclude_fbm: false,
    exclude_cancelled: true,
  };
  const createCampaign = (
    name: string,
    changes: Partial<ReviewCampaignSettings>,
    state: Partial<Campaign>,
  ): Campaign => ({
    id: createUuid(`campaign ${workspace.id} ${name}`),
    settings: { ...settings, name, ...changes },
    onSince: null,
    pausedAt: null,
    ranAt: null,
    ...state,
  });
  reviews.campaigns = [
    createCampaign(settings.name, {}, { onSince: now - WINDOW_DAYS.stored * DAY }),
    createCampaign(
      "All FBA orders",
      {
        scope: "all",
        include_asins: [],
        delay_days: 14,
        send_now_if_in_window: true,
        exclude_promotions: true,
        exclude_fbm: true,
      },
      {},
    ),
  ];
  if (workspace.world.size === "large") {
    const [onSince, ranAt] = [now - 200 * DAY, now - 70 * DAY];
    const include_asins = asins.filter((asin) => hash(asin) % groupCount === 1).slice(0, 24);
    reviews.campaigns.push(
      createCampaign(
        "Gift ideas",
        { include_asins, delay_days: 7 },
        { onSince, ranAt, stoppedFor: MEMBER_LEFT_REASON },
      ),
    );
  }
  ["Buyer asked not to be contacted", "Arrived damaged, replacement on its way", null].forEach((note, i) => {
    const order = orders[Math.floor((orders.length * (i + 1)) / 20)]!;
    reviews.blocks.set(order.id, {
      id: createUuid(`block ${order.id}`),
      note,
      at: Math.min(now, order.at + 2 * DAY),
    });
  });
  return reviews;
}
