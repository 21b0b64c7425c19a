import type { ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { hash, uuidOf } from "#service/kernel/random.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import type { Order } from "#service/shop/orders.ts";
import { rulesOf, SKIP_TEXTS } from "./campaign-rules.ts";
import { storedOrders, WINDOW } from "./orders.ts";
import { endAs, hasGoneOut, isTooEarly, type Request, usualOutcome } from "./requests.ts";

/** How often campaigns run. */
const TURN = 15 * MINUTE;
const CHECK_AGAIN = 2 * DAY;
const NOT_YET =
  "Amazon doesn't offer the request yet, because the order was delivered late. Zanquill checks again every 2 days.";

const HAS_LEFT = "The member who turned it on has left the workspace. Turn it on again to continue sending.";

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

export interface Reviews {
  campaigns: Campaign[];
  /** Requests and blocks are both stored by order id. */
  requests: Map<string, Request>;
  blocks: Map<string, { id: string; note: string | null; at: number }>;
  /** Amazon's error message, if it refused the last request because the connection lacks a role. */
  roleRefusal: string | null;
}

const kept = stateOf("reviews.all", seed);

/** Returns a workspace's campaigns and requests, after running everything that is due. */
export function reviewsOf(workspace: Workspace): Reviews {
  const reviews = kept(workspace);
  const now = workspace.clock.now();
  const turn = Math.floor(now / TURN) * TURN;
  for (const campaign of reviews.campaigns) {
    if (!isSending(campaign) || turn <= Math.max(campaign.onSince, campaign.ranAt ?? 0)) continue;
    schedule(workspace, reviews, campaign);
    for (const request of scheduledBy(reviews, campaign))
      if (request.at <= turn && hasAmazon(workspace))
        endAs(request, "sending", Math.ceil(request.at / TURN) * TURN);
    campaign.ranAt = turn;
  }
  const answered = new Set<string>();
  for (const { id, state, at } of reviews.requests.values())
    if (state === "sending" && at + MINUTE <= now) answered.add(id);
  if (answered.size > 0) {
    const orders = new Map<string, Order>();
    for (const order of storedOrders(workspace)) if (answered.has(order.id)) orders.set(order.id, order);
    for (const id of answered) {
      const request = reviews.requests.get(id)!;
      endAs(request, usualOutcome(orders.get(id), request.at), request.at);
    }
  }
  return reviews;
}

/**
 * Requests are sent at their due time, even if nobody opens the page. This daily run catches up on everything that was
 * due that day.
 */
routine("reviews.send", { every: DAY, most: 400 }, reviewsOf);

export const isSending = (campaign: Campaign): campaign is Campaign & { onSince: number } =>
  campaign.onSince !== null && campaign.stoppedFor === undefined;

const scheduledBy = ({ requests }: Reviews, { id }: Campaign) =>
  [...requests.values()].filter(({ campaign, state }) => campaign === id && state === "scheduled");

/**
 * Whether a campaign can request a review for an order. Once a request has been tried, no other campaign takes over the
 * order.
 */
export const isFree = (request: Request | undefined) =>
  !request || request.state === "skipped" || request.state === "blocked";

/**
 * Schedules requests for the orders that a campaign covers and that don't have one yet. It also reschedules the
 * campaign's own waiting requests.
 */
export function schedule(workspace: Workspace, reviews: Reviews, campaign: Campaign): void {
  if (!isSending(campaign)) return;
  const { id, onSince: since, ranAt, settings } = campaign;
  const rules = rulesOf(settings);
  const now = workspace.clock.now();
  // Requests that are already due are sent by the campaign's next run.
  const earliest = Math.max(since, ranAt === null ? 0 : ranAt + TURN);
  const planned = new Set(scheduledBy(reviews, campaign).map((request) => request.id));
  for (const id of planned) reviews.requests.delete(id);
  for (const order of storedOrders(workspace)) {
    if (!rules.covers(order)) continue;
    const known = reviews.requests.get(order.id);
    if (!isFree(known)) continue;
    let skip = rules.skips(order, since);
    // If the send day was moved to an earlier day, requests that are now overdue are sent immediately.
    if (skip === "send_day_passed" && planned.has(order.id)) skip = null;
    if (skip === "window_closed" || (skip && known)) continue;
    const request = { id: order.id, campaign: id, code: null };
    const first = Math.max(rules.dueAt(order), since);
    let due = first;
    while (!skip && due <= now && isTooEarly(order, due)) due += CHECK_AGAIN;
    if (skip)
      reviews.requests.set(order.id, {
        ...request,
        state: "skipped",
        at: Math.min(due, now),
        reason: SKIP_TEXTS[skip],
      });
    else
      reviews.requests.set(order.id, {
        ...request,
        state: "scheduled",
        at: Math.max(due, earliest),
        reason: due > first ? NOT_YET : null,
      });
    holdIfBlocked(reviews, order.id);
  }
}

export function holdIfBlocked({ requests, blocks }: Reviews, orderId: string): void {
  const [request, block] = [requests.get(orderId), blocks.get(orderId)];
  if (request && block && !hasGoneOut(request))
    Object.assign(request, {
      state: "blocked",
      at: block.at,
      reason: "The order is on your blocklist.",
      code: null,
    });
}

function dropPlans(reviews: Reviews, campaign: Campaign, now: number, reason: string): void {
  for (const request of scheduledBy(reviews, campaign))
    Object.assign(request, { state: "skipped", at: now, reason });
}

/** Turns a campaign off and skips its scheduled requests. */
export function turnOff(reviews: Reviews, campaign: Campaign, now: number, reason: string): void {
  dropPlans(reviews, campaign, now, reason);
  if (campaign.onSince !== null)
    Object.assign(campaign, { onSince: null, pausedAt: now, stoppedFor: undefined });
}

function stop(reviews: Reviews, campaign: Campaign, now: number, why: string): void {
  dropPlans(reviews, campaign, now, "Its campaign wasn't authorized to send.");
  campaign.stoppedFor = why;
}

/** Stops all campaigns, because none of them can send anything without the role. */
export function stopForRole(reviews: Reviews, now: number): void {
  for (const campaign of reviews.campaigns.filter(isSending))
    stop(
      reviews,
      campaign,
      now,
      "Your Amazon connection lacks the role for this. Authorize it again, then turn the campaign back on.",
    );
}

function seed(workspace: Workspace): Reviews {
  const reviews: Reviews = { campaigns: [], requests: new Map(), blocks: new Map(), roleRefusal: null };
  const orders = storedOrders(workspace);
  // A workspace that is still being set up has no campaigns yet.
  if (!workspace.sample || WORKSPACES[workspace.sample].mode === "setup" || orders.length === 0)
    return reviews;

  const now = workspace.clock.now();
  const asins = [...new Set(accountOf(workspace).skus.flatMap(({ product }) => product?.asin ?? []))];
  const share = workspace.world.size === "large" ? 8 : 2;
  const settings: ReviewCampaignSettings = {
    name: "Replenishable products",
    scope: "selected",
    include_skus: [],
    include_asins: asins.filter((asin) => hash(asin) % share === 0),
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
  const campaign = (
    name: string,
    changes: Partial<ReviewCampaignSettings>,
    state: Partial<Campaign>,
  ): Campaign => ({
    id: uuidOf(`campaign ${workspace.id} ${name}`),
    settings: { ...settings, name, ...changes },
    ...{ onSince: null, pausedAt: null, ranAt: null, ...state },
  });
  reviews.campaigns = [
    campaign(settings.name, {}, { onSince: now - WINDOW.stored * DAY }),
    campaign(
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
    const include_asins = asins.filter((asin) => hash(asin) % share === 1).slice(0, 24);
    reviews.campaigns.push(
      campaign("Gift ideas", { include_asins, delay_days: 7 }, { onSince, ranAt, stoppedFor: HAS_LEFT }),
    );
  }
  ["Buyer asked not to be contacted", "Arrived damaged, replacement on its way", null].forEach((note, i) => {
    const order = orders[Math.floor((orders.length * (i + 1)) / 20)]!;
    reviews.blocks.set(order.id, {
      id: uuidOf(`block ${order.id}`),
      note,
      at: Math.min(now, order.at + 2 * DAY),
    });
  });
  return reviews;
}
