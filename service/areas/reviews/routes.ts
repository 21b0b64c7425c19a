import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ReviewBlock, ReviewBlockResult, ReviewOverview } from "#core/api/records/reviews.ts";
import { ordersSyncedAt } from "#service/areas/business/syncs.ts";
import { hasAmazon, may } from "#service/kernel/access.ts";
import { iso } from "#service/kernel/clock.ts";
import { found } from "#service/kernel/refusal.ts";
import { del, get, post } from "#service/kernel/route.ts";
import { campaignRoutes } from "./campaign-routes.ts";
import { CAMPAIGN_OPTIONS } from "./campaign-rules.ts";
import { storedOrders } from "./orders.ts";
import { requestRoutes } from "./request-routes.ts";
import { countsOf, hasGoneOut } from "./requests.ts";
import { holdIfBlocked, isSending, reviewsOf } from "./reviews.ts";

const newBlocks = z.object({
  order_ids: z.array(z.string().regex(/^\d{3}-\d{7}-\d{7}$/, "Not an order id")).min(1),
  note: z.string().max(300).nullable(),
});

export const reviewRoutes = [
  ...campaignRoutes,
  ...requestRoutes,
  get("/reviews/overview", "reviews.see", (member): ReviewOverview => {
    const { workspace } = member;
    const { campaigns, requests, roleRefusal } = reviewsOf(workspace);
    return {
      can_manage: may(member, "reviews.campaigns"),
      connected: hasAmazon(workspace),
      connection_detail: null,
      role_check: hasAmazon(workspace) ? { ok: roleRefusal === null, detail: roleRefusal } : null,
      orders_synced_at: ordersSyncedAt(workspace),
      campaigns_active: campaigns.filter(isSending).length,
      counts: countsOf(storedOrders(workspace).flatMap(({ id }) => requests.get(id) ?? [])),
      ...CAMPAIGN_OPTIONS,
    };
  }),
  get("/reviews/blocklist", "reviews.see", ({ workspace }): ReviewBlock[] => {
    const { blocks, requests } = reviewsOf(workspace);
    return [...blocks]
      .sort(([, a], [, b]) => b.at - a.at)
      .map(([order, { id, note, at }]) => ({
        id,
        amazon_order_id: order,
        note,
        created_at: iso(at),
        request_state: requests.get(order)?.state ?? null,
      }));
  }),
  post(
    "/reviews/blocklist",
    { right: "reviews.campaigns", audit: "review_block.create" },
    ({ workspace, body, now }): ReviewBlockResult => {
      const { order_ids, note } = body(newBlocks);
      const reviews = reviewsOf(workspace);
      const asked = [...new Set(order_ids)];
      const added = asked.filter((order) => !reviews.blocks.has(order));
      for (const order of added) {
        reviews.blocks.set(order, { id: randomUUID(), note, at: now });
        holdIfBlocked(reviews, order);
      }
      return {
        added: added.length,
        already: asked.length - added.length,
        too_late: added.filter((order) => hasGoneOut(reviews.requests.get(order))),
      };
    },
  ),
  del(
    "/reviews/blocklist/:id",
    { right: "reviews.campaigns", audit: "review_block.delete" },
    ({ workspace, params, note, now }) => {
      const { blocks, requests } = reviewsOf(workspace);
      const [order] = found(
        [...blocks].find(([, { id }]) => id === params.id),
        "This order is no longer blocked.",
      );
      blocks.delete(order);
      const request = requests.get(order);
      if (request?.state === "blocked")
        Object.assign(request, { state: "skipped", at: now, reason: "It was on your blocklist." });
      note({ target: order });
    },
  ),
];
