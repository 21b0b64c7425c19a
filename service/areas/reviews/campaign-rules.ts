/** The rules that decide which orders a campaign covers. The preview and the real runs share them. */
import { z } from "zod";
import type { ReviewCampaignSettings, ReviewOption } from "#core/api/records/reviews.ts";
import { DAY } from "#service/kernel/clock.ts";
import { asin } from "#service/kernel/fields.ts";
import type { Order } from "#service/shop/orders.ts";
import { WINDOW, windowOf } from "./orders.ts";

const skus = z.array(z.string().min(1).max(200)).max(5000);
const asins = z.array(asin).max(5000);

export const campaignFields = z.object({
  name: z.string().trim().min(1).max(120),
  scope: z.enum(["all", "selected"]),
  include_skus: skus,
  include_asins: asins,
  exclude_skus: skus,
  exclude_asins: asins,
  timing_basis: z.literal("order_date", "Only the order date is known"),
  delay_days: z.number().int().min(WINDOW.opens).max(WINDOW.closes),
  send_now_if_in_window: z.boolean(),
  exclude_refunded: z.boolean(),
  exclude_promotions: z.boolean(),
  exclude_fbm: z.boolean(),
  exclude_cancelled: z.boolean(),
});

const offered = (key: string, label: string, note: string | null = null): ReviewOption => ({
  key,
  label,
  available: true,
  note,
  reason: null,
});
const lacking = (key: string, label: string, reason: string): ReviewOption => ({
  key,
  label,
  available: false,
  note: null,
  reason,
});

export const CAMPAIGN_OPTIONS = {
  bases: [
    offered("order_date", "Order date"),
    lacking("delivery_date", "Delivery date", "Amazon doesn't tell sellers when an FBA order was delivered."),
  ],
  exclusions: [
    offered("exclude_refunded", "Refunded or returned orders", "If the refund is posted by the send day."),
    offered("exclude_promotions", "Orders with a promotion", "Coupons, deals and other discounts."),
    offered("exclude_fbm", "Merchant-fulfilled (FBM) orders"),
    offered("exclude_cancelled", "Cancelled orders"),
    lacking(
      "exclude_feedback",
      "Buyers who left negative feedback",
      "Amazon's rules forbid choosing buyers by their opinion.",
    ),
  ],
  targeting: [
    offered("all", "All customers"),
    lacking("new", "New customers only", "It would need buyer data that Amazon restricts."),
  ],
};

export const SKIP_TEXTS = {
  cancelled: "The order was cancelled.",
  fbm: "The campaign leaves out merchant-fulfilled orders.",
  refunded: "The order was refunded.",
  promotion: "The campaign leaves out orders with a promotion.",
  excluded_product: "The campaign leaves out this product.",
  send_day_passed: "Its send day had passed when the campaign was turned on.",
  window_closed: "Amazon's window had closed.",
};

export function rulesOf(campaign: ReviewCampaignSettings) {
  const holdsAny = (skus: string[], asins: string[]) => {
    const [bySku, byAsin] = [new Set(skus), new Set(asins)];
    return ({ items }: Order) =>
      items.some(({ sku }) => bySku.has(sku.sku) || byAsin.has(sku.product?.asin ?? ""));
  };
  const isIncluded = holdsAny(campaign.include_skus, campaign.include_asins);
  const isExcluded = holdsAny(campaign.exclude_skus, campaign.exclude_asins);
  const dueAt = (order: Order) => order.at + campaign.delay_days * DAY;

  return {
    dueAt,
    covers: (order: Order) => campaign.scope === "all" || isIncluded(order),
    /**
     * Returns the reason that the campaign skips an order, or null if it doesn't. `since` is the time at which the
     * campaign was turned on.
     */
    skips(order: Order, since: number): keyof typeof SKIP_TEXTS | null {
      if (order.cancelled && campaign.exclude_cancelled) return "cancelled";
      if (order.channel === "FBM" && campaign.exclude_fbm) return "fbm";
      if (order.refunded && campaign.exclude_refunded) return "refunded";
      if (order.promoted && campaign.exclude_promotions) return "promotion";
      if (isExcluded(order)) return "excluded_product";
      if (windowOf(order.at, since).status === "closed") return "window_closed";
      return dueAt(order) < since && !campaign.send_now_if_in_window ? "send_day_passed" : null;
    },
  };
}
