import { z } from "zod";
import type {
  ReviewActionResult,
  ReviewOrderList,
  ReviewRequest,
  ReviewRequestList,
} from "#core/api/records/reviews.ts";
import { ordersSyncedAt } from "#service/areas/business/syncs.ts";
import { iso } from "#service/kernel/clock.ts";
import { flag, moment } from "#service/kernel/fields.ts";
import { offsetPage, offsetQuery, searched } from "#service/kernel/lists.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { amazonOutcome } from "#service/kernel/switches.ts";
import { accountOf } from "#service/shop/account.ts";
import type { Order } from "#service/shop/orders.ts";
import { productsOf, storedOrders, windowOf } from "./orders.ts";
import { countsOf, endAs, hadArrived, hasGoneOut, isOffered, isTooEarly, type Request } from "./requests.ts";
import { holdIfBlocked, type Reviews, reviewsOf, stopForRole } from "./reviews.ts";

const listQuery = offsetQuery.extend({
  q: z.string().default(""),
  date_from: moment.optional(),
  date_to: moment.optional(),
});

function matching(
  all: readonly Order[],
  { q, date_from = 0, date_to = Number.POSITIVE_INFINITY }: z.output<typeof listQuery>,
) {
  const orders = all.filter(({ at }) => at >= date_from && at <= date_to);
  return searched(orders, q, (order) => [order.id, ...Object.values(productsOf(order)).flat()]);
}

/** Returns the reason that a review can't be requested for an order right now, or null if it can. */
function obstacle({ campaigns, requests, blocks }: Reviews, order: Order, now: number): string | null {
  const { status } = windowOf(order.at, now);
  const request = requests.get(order.id);
  if (request?.state === "unknown") return "Amazon may have it: re-check it under Requests";
  if (hasGoneOut(request)) return "Already requested";
  if (blocks.has(order.id)) return "On your blocklist";
  if (order.cancelled) return "The order was cancelled";
  const triedBy = campaigns.find(({ id }) => request?.state === "failed" && id === request.campaign);
  if (triedBy?.settings.exclude_refunded && order.refunded) return "The order was refunded";
  if (status === "too_early") return "Amazon's window isn't open yet";
  return status === "closed" ? "Amazon's window has closed" : null;
}

function answerOf(reviews: Reviews, request: Request, order: Order, now: number): ReviewRequest {
  const { id, state, at, campaign } = request;
  const inTheWay = state === "failed" ? obstacle(reviews, order, now) : null;
  return {
    id,
    amazon_order_id: id,
    purchase_date: iso(order.at),
    ...productsOf(order),
    campaign_name: reviews.campaigns.find((it) => it.id === campaign)?.settings.name ?? null,
    origin: campaign ? "campaign" : "manual",
    state,
    reason: inTheWay ? `${inTheWay}.` : request.reason,
    due_at: state === "scheduled" ? iso(at) : null,
    sent_at: state === "sent" ? iso(at) : null,
    last_checked_at: state === "scheduled" ? null : iso(at),
    amazon_error_code: request.code,
    retry_allowed: state === "failed" && !inTheWay,
    can_recheck: state === "unknown",
  };
}

type OrderContext = Context & { params: { id: string } };

const orderOf = ({ workspace, params }: OrderContext) =>
  found(accountOf(workspace).order(params.id), "This order isn't stored.");

const STATE_AFTER = {
  accepted: "sent",
  refused: "failed",
  unknown: "unknown",
  in_progress: "sending",
} as const;

function send(context: OrderContext): ReviewActionResult {
  const { workspace, now } = context;
  const reviews = reviewsOf(workspace);
  const order = orderOf(context);
  const inTheWay = obstacle(reviews, order, now);
  if (inTheWay) refuse(409, `${inTheWay}.`);

  const outcome = amazonOutcome(workspace);
  if (outcome === "throttled") refuse(429, "Amazon is busy. Try again in a moment.");
  reviews.roleRefusal = outcome === "permission_missing" ? "403: access to Solicitations denied" : null;
  if (outcome === "permission_missing") {
    stopForRole(reviews, now);
    refuse(403, { code: "role_missing" });
  }

  const known = reviews.requests.get(order.id);
  // Requesting a review too early must not remove the order from its campaign.
  if (known?.state === "scheduled" && isTooEarly(order, now))
    return {
      request: answerOf(reviews, known, order, now),
      message: "Amazon doesn't offer the request yet. It stays scheduled.",
    };
  const campaign = known?.state === "failed" ? known.campaign : null;
  const request: Request = { id: order.id, campaign, state: "scheduled", at: now, reason: null, code: null };
  reviews.requests.set(
    order.id,
    endAs(request, isOffered(order, now) ? STATE_AFTER[outcome] : "ineligible", now),
  );
  return {
    request: answerOf(reviews, request, order, now),
    message: request.reason ?? "Amazon accepted the request.",
  };
}

function recheck(context: OrderContext): ReviewActionResult {
  const { workspace, now, params } = context;
  const reviews = reviewsOf(workspace);
  const request = found(reviews.requests.get(params.id), "This order has no request.");
  if (request.state !== "unknown") refuse(409, "The outcome of this request is already known.");

  let [outcome, reason] = ["its outcome is still unknown", "Amazon didn't answer. Re-check it later."];
  request.at = now;
  if (amazonOutcome(workspace) === "accepted") {
    [outcome, reason] = hadArrived(request)
      ? ["sent", "Amazon no longer offers this request, so it did receive it."]
      : ["failed", "Amazon still offers this request, so it never received it. You can try again."];
    Object.assign(request, { state: outcome, reason });
    holdIfBlocked(reviews, request.id);
  }
  // Name the order, because its row may no longer be in the filtered list.
  const message = `Order ${request.id}: ${outcome}. ${reason}`;
  return { request: answerOf(reviews, request, orderOf(context), now), message };
}

const toAmazon = { right: "reviews.request", needs: ["real", "amazon"] } as const;

export const requestRoutes = [
  get("/reviews/orders", "reviews.see", ({ workspace, query, now }): ReviewOrderList => {
    const asked = query(listQuery.extend({ eligible_only: flag }));
    const reviews = reviewsOf(workspace);
    const isOpen = ({ at }: Order) => windowOf(at, now).status.endsWith("_open");
    const synced = ordersSyncedAt(workspace);
    const pending = synced ? accountOf(workspace).pendingOrders(Date.parse(synced)) : [];
    const orders = matching([...pending, ...storedOrders(workspace)], asked).filter(
      (order) => !asked.eligible_only || isOpen(order),
    );
    const { items, total } = offsetPage(orders, asked);
    return {
      total,
      as_of: synced,
      items: items.map((order) => ({
        amazon_order_id: order.id,
        purchase_date: iso(order.at),
        ...productsOf(order),
        units: order.units,
        status: order.cancelled ? "Canceled" : pending.includes(order) ? "Pending" : "Shipped",
        fulfillment_channel: order.channel === "FBA" ? "AFN" : "MFN",
        refunded: order.refunded,
        promoted: order.promoted,
        window: windowOf(order.at, now),
        request_state: reviews.requests.get(order.id)?.state ?? null,
        can_request: obstacle(reviews, order, now) === null,
        cannot_request_reason: obstacle(reviews, order, now),
      })),
    };
  }),
  get("/reviews/requests", "reviews.see", ({ workspace, query, now }): ReviewRequestList => {
    const asked = query(
      listQuery.extend({ state: z.string().optional(), campaign_id: z.string().optional() }),
    );
    const reviews = reviewsOf(workspace);
    const all = matching(storedOrders(workspace), asked).flatMap((order) => {
      const request = reviews.requests.get(order.id);
      return request && (!asked.campaign_id || request.campaign === asked.campaign_id)
        ? [{ order, request }]
        : [];
    });
    const needsLook = ({ request }: (typeof all)[number]) =>
      request.state === "unknown" || request.state === "failed";
    const { items, total } = offsetPage(
      asked.state
        ? all.filter(({ request }) => request.state === asked.state)
        : [...all.filter(needsLook), ...all.filter((it) => !needsLook(it))],
      asked,
    );
    return {
      items: items.map(({ order, request }) => answerOf(reviews, request, order, now)),
      total,
      counts: countsOf(all.map(({ request }) => request)),
    };
  }),
  post("/reviews/orders/:id/request", { ...toAmazon, audit: "review.request" }, send),
  post("/reviews/requests/:id/retry", { ...toAmazon, audit: "review.retry" }, (context) => {
    const request = found(
      reviewsOf(context.workspace).requests.get(context.params.id),
      "This order has no request.",
    );
    if (request.state !== "failed") refuse(409, "Only a failed request can be tried again.");
    return send(context);
  }),
  post("/reviews/requests/:id/recheck", { ...toAmazon, audit: "review.recheck" }, recheck),
];
