/*
 * Lists orders and their review requests, sends a request for a single order, and settles requests
 * whose outcome is unknown. Requests are stored by order id, so an order has at most one, and
 * sending again replaces it. `findObstacle` decides both what the lists offer and what
 * `sendRequest` refuses, which keeps the two in agreement. A retry is a normal send with an extra
 * check, while a re-check updates the stored request in place.
 */
import { z } from "zod";
import type {
  ReviewActionResult,
  ReviewOrderList,
  ReviewRequest,
  ReviewRequestList,
} from "#core/api/records/reviews.ts";
import { getOrdersSyncedAt } from "#service/areas/business/syncs.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { flag, timestamp } from "#service/kernel/fields.ts";
import { getOffsetPage, offsetQuery, searchItems } from "#service/kernel/lists.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { getAmazonOutcome } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import type { Order } from "#service/shop/orders.ts";
import { getOrderProducts, getReviewWindow, getStoredOrders } from "./orders.ts";
import {
  countByState,
  isOffered,
  isTooEarly,
  type StoredRequest,
  setOutcome,
  wasReceived,
  wasSubmitted,
} from "./requests.ts";
import { applyBlock, catchUpReviews, type Reviews, stopForMissingRole } from "./reviews.ts";

const listQuerySchema = offsetQuery.extend({
  q: z.string().default(""),
  date_from: timestamp.optional(),
  date_to: timestamp.optional(),
});

function filterOrders(
  allOrders: readonly Order[],
  { q, date_from = 0, date_to = Number.POSITIVE_INFINITY }: z.output<typeof listQuerySchema>,
) {
  // Both ends of the date range are included, and a missing end leaves that side open.
  const orders = allOrders.filter(({ at }) => at >= date_from && at <= date_to);
  return searchItems(orders, q, (order) => [order.id, ...Object.values(getOrderProducts(order)).flat()]);
}

/** Returns the reason that a review can't be requested for an order right now, or null if it can. */
function findObstacle({ campaigns, requests, blocks }: Reviews, order: Order, now: number): string | null {
  const { status } = getReviewWindow(order.at, now);
  const request = requests.get(order.id);
  // Comes first because Amazon may already have this request. It has to be re-checked before
  // another one can be sent.
  if (request?.state === "unknown") return "Amazon may have it: re-check it under Requests";
  if (wasSubmitted(request)) return "Already requested";
  if (blocks.has(order.id)) return "On your blocklist";
  if (order.cancelled) return "The order was cancelled";
  // Finds a campaign only for a failed request, so the refund rule applies to retries of a
  // campaign's request. A refunded order without such a request can still be requested by hand.
  const failedCampaign = campaigns.find(({ id }) => request?.state === "failed" && id === request.campaign);
  if (failedCampaign?.settings.exclude_refunded && order.refunded) return "The order was refunded";
  if (status === "too_early") return "Amazon's window isn't open yet";
  // "maybe_open" is no obstacle, so an order can be tried up to an age of 45 days.
  return status === "closed" ? "Amazon's window has closed" : null;
}

function toRequestResponse(
  reviews: Reviews,
  request: StoredRequest,
  order: Order,
  now: number,
): ReviewRequest {
  const { id, state, at, campaign } = request;
  // Only a failed request can be retried, so only that state needs the check. An obstacle found
  // now replaces the stored reason and turns off `retry_allowed`.
  const blockingReason = state === "failed" ? findObstacle(reviews, order, now) : null;
  // The single time `at` depends on the state: it is the due time of a scheduled request and the
  // time of the last attempt or check for the others. A sent request therefore shows it as both
  // `sent_at` and `last_checked_at`. The campaign name is null for manual requests, and also when
  // the campaign is no longer in the list.
  return {
    id,
    amazon_order_id: id,
    purchase_date: toIsoString(order.at),
    ...getOrderProducts(order),
    campaign_name: reviews.campaigns.find((it) => it.id === campaign)?.settings.name ?? null,
    origin: campaign ? "campaign" : "manual",
    state,
    reason: blockingReason ? `${blockingReason}.` : request.reason,
    due_at: state === "scheduled" ? toIsoString(at) : null,
    sent_at: state === "sent" ? toIsoString(at) : null,
    last_checked_at: state === "scheduled" ? null : toIsoString(at),
    amazon_error_code: request.code,
    retry_allowed: state === "failed" && !blockingReason,
    can_recheck: state === "unknown",
  };
}

type OrderContext = Context & { params: { id: string } };

const requireOrder = ({ workspace, params }: OrderContext) =>
  requireFound(getAccount(workspace).findOrder(params.id), "This order isn't stored.");

/**
 * Has no entry for "throttled" or "permission_missing", because `sendRequest` rejects both before
 * it looks up the state.
 */
const STATE_BY_OUTCOME = {
  accepted: "sent",
  refused: "failed",
  unknown: "unknown",
  in_progress: "sending",
} as const;

function sendRequest(context: OrderContext): ReviewActionResult {
  const { workspace, now } = context;
  const reviews = catchUpReviews(workspace);
  const order = requireOrder(context);
  const blockingReason = findObstacle(reviews, order, now);
  if (blockingReason) rejectRequest(409, `${blockingReason}.`);

  const outcome = getAmazonOutcome(workspace);
  // Rejects before anything is stored, so an existing request keeps its state and the user can
  // simply try again.
  if (outcome === "throttled") rejectRequest(429, "Amazon is busy. Try again in a moment.");
  // Any outcome other than a missing permission clears an earlier refusal.
  reviews.roleRefusal = outcome === "permission_missing" ? "403: access to Solicitations denied" : null;
  if (outcome === "permission_missing") {
    // Must run before the rejection, which ends the handler.
    stopForMissingRole(reviews, now);
    rejectRequest(403, { code: "role_missing" });
  }

  const existingRequest = reviews.requests.get(order.id);
  // Requesting a review too early must not remove the order from its campaign.
  if (existingRequest?.state === "scheduled" && isTooEarly(order, now))
    return {
      request: toRequestResponse(reviews, existingRequest, order, now),
      message: "Amazon doesn't offer the request yet. It stays scheduled.",
    };
  // A retry stays with its campaign and keeps counting there. Sending a scheduled request by hand
  // makes it a manual one, which leaves the campaign's counts.
  const campaign = existingRequest?.state === "failed" ? existingRequest.campaign : null;
  const request: StoredRequest = {
    id: order.id,
    campaign,
    state: "scheduled",
    at: now,
    reason: null,
    code: null,
  };
  // If the order isn't offered for a request, the result is "ineligible" whatever the outcome was.
  // Otherwise "accepted" becomes "sent" and "refused" becomes "failed".
  setOutcome(request, isOffered(order, now) ? STATE_BY_OUTCOME[outcome] : "ineligible", now);
  reviews.requests.set(order.id, request);
  return {
    request: toRequestResponse(reviews, request, order, now),
    message: request.reason ?? "Amazon accepted the request.",
  };
}

/** Finds out whether Amazon received a request that got no response. */
function recheckOutcome(workspace: Workspace, request: StoredRequest) {
  // Outcomes such as "throttled" say nothing about the earlier request, so they leave it unknown.
  const hasAmazonAnswered = getAmazonOutcome(workspace) === "accepted";
  if (!hasAmazonAnswered) return { state: "unknown", reason: "Amazon didn't answer. Re-check it later." };
  if (wasReceived(request))
    return { state: "sent", reason: "Amazon no longer offers this request, so it did receive it." };
  return {
    state: "failed",
    reason: "Amazon still offers this request, so it never received it. You can try again.",
  };
}

function recheckRequest(context: OrderContext): ReviewActionResult {
  const { workspace, now, params } = context;
  const reviews = catchUpReviews(workspace);
  const request = requireFound(reviews.requests.get(params.id), "This order has no request.");
  if (request.state !== "unknown") rejectRequest(409, "The outcome of this request is already known.");

  // Updated even if the outcome stays unknown, so that `last_checked_at` shows this attempt.
  request.at = now;
  const { state, reason } = recheckOutcome(workspace, request);
  // An unanswered check leaves the stored state and reason alone, so the request can be checked
  // again. The block is applied after the new state is stored.
  if (state !== "unknown") {
    Object.assign(request, { state, reason });
    applyBlock(reviews, request.id);
  }
  const outcome = state === "unknown" ? "its outcome is still unknown" : state;
  // Name the order, because its row may no longer be in the filtered list.
  const message = `Order ${request.id}: ${outcome}. ${reason}`;
  return { request: toRequestResponse(reviews, request, requireOrder(context), now), message };
}

function listOrders({ workspace, parseQuery, now }: Context): ReviewOrderList {
  const filters = parseQuery(listQuerySchema.extend({ eligible_only: flag }));
  const reviews = catchUpReviews(workspace);
  const syncedAt = getOrdersSyncedAt(workspace);
  // Without a sync time, the list holds just the stored orders.
  const pendingOrders = syncedAt ? getAccount(workspace).getPendingOrders(Date.parse(syncedAt)) : [];
  // Matches both "likely_open" and "maybe_open", which are ages 5 to 45. It looks at the window
  // alone, so an order that has already been requested can pass this filter and still have
  // `can_request` set to false.
  const isWindowOpen = ({ at }: Order) => getReviewWindow(at, now).status.endsWith("_open");
  const orders = filterOrders([...pendingOrders, ...getStoredOrders(workspace)], filters).filter(
    (order) => !filters.eligible_only || isWindowOpen(order),
  );
  // Paging comes after the filters, so the total counts matching orders.
  const { items, total } = getOffsetPage(orders, filters);
  return {
    total,
    as_of: syncedAt,
    items: items.map((order) => toOrderRow(reviews, order, now, pendingOrders.includes(order))),
  };
}

function toOrderRow(
  reviews: Reviews,
  order: Order,
  now: number,
  isPending: boolean,
): ReviewOrderList["items"][number] {
  const blockingReason = findObstacle(reviews, order, now);
  // Applies unless the order was cancelled: a cancelled order shows "Canceled" even while it is
  // pending.
  const shippingStatus = isPending ? "Pending" : "Shipped";
  return {
    amazon_order_id: order.id,
    purchase_date: toIsoString(order.at),
    ...getOrderProducts(order),
    units: order.units,
    status: order.cancelled ? "Canceled" : shippingStatus,
    fulfillment_channel: order.channel === "FBA" ? "AFN" : "MFN",
    refunded: order.refunded,
    promoted: order.promoted,
    window: getReviewWindow(order.at, now),
    request_state: reviews.requests.get(order.id)?.state ?? null,
    can_request: blockingReason === null,
    cannot_request_reason: blockingReason,
  };
}

interface RequestWithOrder {
  order: Order;
  request: StoredRequest;
}

function listRequests({ workspace, parseQuery, now }: Context): ReviewRequestList {
  const filters = parseQuery(
    listQuerySchema.extend({ state: z.string().optional(), campaign_id: z.string().optional() }),
  );
  const reviews = catchUpReviews(workspace);
  const entries: RequestWithOrder[] = [];
  // Starts from the orders and not from the requests, so the entries are newest first, and a
  // request is left out once its order is no longer among the stored ones.
  for (const order of filterOrders(getStoredOrders(workspace), filters)) {
    const request = reviews.requests.get(order.id);
    if (!request) continue;
    if (!filters.campaign_id || request.campaign === filters.campaign_id) entries.push({ order, request });
  }
  // The state filter applies after `entries` is complete, because the counts must cover the other
  // states too. With three sent requests and one failed, filtering by "failed" gives a total of 1,
  // but the counts still show 3 and 1.
  const listedEntries = filters.state
    ? entries.filter(({ request }) => request.state === filters.state)
    : moveProblemsToTop(entries);
  const { items, total } = getOffsetPage(listedEntries, filters);
  return {
    items: items.map(({ order, request }) => toRequestResponse(reviews, request, order, now)),
    total,
    counts: countByState(entries.map(({ request }) => request)),
  };
}

function moveProblemsToTop(entries: readonly RequestWithOrder[]): RequestWithOrder[] {
  const needsAttention = ({ request }: RequestWithOrder) =>
    request.state === "unknown" || request.state === "failed";
  // Two passes keep the newest-first order within both groups: sent, failed, sent, unknown becomes
  // failed, unknown, sent, sent.
  return [...entries.filter(needsAttention), ...entries.filter((entry) => !needsAttention(entry))];
}

const SEND_ROUTE_OPTIONS = { permission: "reviews.request", requirements: ["real", "amazon"] } as const;

export const requestRoutes = [
  get("/reviews/orders", "reviews.see", listOrders),
  get("/reviews/requests", "reviews.see", listRequests),
  post("/reviews/orders/:id/request", { ...SEND_ROUTE_OPTIONS, audit: "review.request" }, sendRequest),
  post("/reviews/requests/:id/retry", { ...SEND_ROUTE_OPTIONS, audit: "review.retry" }, (context) => {
    const request = requireFound(
      catchUpReviews(context.workspace).requests.get(context.params.id),
      "This order has no request.",
    );
    // Needed here because `sendRequest` also accepts orders whose request is still scheduled or
    // doesn't exist.
    if (request.state !== "failed") rejectRequest(409, "Only a failed request can be tried again.");
    return sendRequest(context);
  }),
  post("/reviews/requests/:id/recheck", { ...SEND_ROUTE_OPTIONS, audit: "review.recheck" }, recheckRequest),
];
