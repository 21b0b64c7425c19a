/*
 * Answers the review overview and manages the blocklist, and joins these routes with those for
 * campaigns and requests. Each handler here first calls catchUpReviews, so it reads or changes the
 * state only after due requests were sent and answered. Blocks and requests are separate maps that
 * share the order id as key, so a change to a block also has to update the order's request.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ReviewBlock, ReviewBlockResult, ReviewOverview } from "#core/api/records/reviews.ts";
import { getOrdersSyncedAt } from "#service/areas/business/syncs.ts";
import { hasAmazon, hasPermission } from "#service/kernel/access.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { del, get, post } from "#service/kernel/route.ts";
import { campaignRoutes } from "./campaign-routes.ts";
import { CAMPAIGN_OPTIONS } from "./campaign-rules.ts";
import { getStoredOrders } from "./orders.ts";
import { requestRoutes } from "./request-routes.ts";
import { countByState, wasSubmitted } from "./requests.ts";
import { applyBlock, catchUpReviews, isSending } from "./reviews.ts";

/**
 * An order id has 3, 7 and 7 digits, as in 123-1234567-1234567. The note may be null but can't be
 * left out.
 */
const newBlocksSchema = z.object({
  order_ids: z.array(z.string().regex(/^\d{3}-\d{7}-\d{7}$/, "Not an order id")).min(1),
  note: z.string().max(300).nullable(),
});

export const reviewRoutes = [
  ...campaignRoutes,
  ...requestRoutes,
  get("/reviews/overview", "reviews.see", (context): ReviewOverview => {
    const { workspace } = context;
    const { campaigns, requests, roleRefusal } = catchUpReviews(workspace);
    // Starting from the stored orders means that a request whose order isn't among them isn't
    // counted.
    const orderRequests = getStoredOrders(workspace)
      .map(({ id }) => requests.get(id))
      .filter((request) => request !== undefined);
    return {
      can_manage: hasPermission(context, "reviews.campaigns"),
      connected: hasAmazon(workspace),
      connection_detail: null,
      role_check: hasAmazon(workspace) ? { ok: roleRefusal === null, detail: roleRefusal } : null,
      orders_synced_at: getOrdersSyncedAt(workspace),
      campaigns_active: campaigns.filter(isSending).length,
      counts: countByState(orderRequests),
      ...CAMPAIGN_OPTIONS,
    };
  }),
  get("/reviews/blocklist", "reviews.see", ({ workspace }): ReviewBlock[] => {
    const { blocks, requests } = catchUpReviews(workspace);
    // The spread makes an array to sort, so the map keeps its own order. An order without a
    // request gets a null state.
    return [...blocks]
      .sort(([, a], [, b]) => b.at - a.at)
      .map(([orderId, { id, note, at }]) => ({
        id,
        amazon_order_id: orderId,
        note,
        created_at: toIsoString(at),
        request_state: requests.get(orderId)?.state ?? null,
      }));
  }),
  post(
    "/reviews/blocklist",
    { permission: "reviews.campaigns", audit: "review_block.create" },
    ({ workspace, parseBody, now }): ReviewBlockResult => {
      const { order_ids, note } = parseBody(newBlocksSchema);
      const reviews = catchUpReviews(workspace);
      // Duplicates are dropped before counting. For A, A and B, with B already blocked, the answer
      // is 1 added and 1 already.
      const orderIds = [...new Set(order_ids)];
      const addedIds = orderIds.filter((id) => !reviews.blocks.has(id));
      for (const orderId of addedIds) {
        reviews.blocks.set(orderId, { id: randomUUID(), note, at: now });
        // The block has to be stored first, because applyBlock looks it up and does nothing
        // without it.
        applyBlock(reviews, orderId);
      }
      return {
        added: addedIds.length,
        already: orderIds.length - addedIds.length,
        too_late: addedIds.filter((id) => wasSubmitted(reviews.requests.get(id))),
      };
    },
  ),
  del(
    "/reviews/blocklist/:id",
    { permission: "reviews.campaigns", audit: "review_block.delete" },
    ({ workspace, params, addAuditDetails, now }) => {
      const { blocks, requests } = catchUpReviews(workspace);
      const [orderId] = requireFound(
        [...blocks].find(([, { id }]) => id === params.id),
        "This order is no longer blocked.",
      );
      blocks.delete(orderId);
      const request = requests.get(orderId);
      // Only a request that the block had stopped is changed. One that was already submitted keeps
      // its state, and a skipped one can be scheduled again by a campaign's run.
      if (request?.state === "blocked")
        Object.assign(request, { state: "skipped", at: now, reason: "It was on your blocklist." });
      addAuditDetails({ target: orderId });
    },
  ),
];
