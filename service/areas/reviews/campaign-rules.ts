/** The rules that decide which orders a campaign covers. The preview and the real runs share them. */
import { z } from "zod";
import type { ReviewCampaignSettings, ReviewOption } from "#core/api/records/reviews.ts";
import { DAY } from "#service/kernel/clock.ts";
import { asin } from "#service/kernel/fields.ts";
import type { Order } from "#service/shop/orders.ts";
import { getReviewWindow, WINDOW_DAYS } from "./orders.ts";

const skuListSchema = z.array(z.string().min(1).max(200)).max(5000);
const asinListSchema = z.array(asin).max(5000);

/**
 * The limits on `delay_days` mean that an order is 5 to 30 days old when it falls due, an age that
 * `getReviewWindow` rates as "likely_open". The route for new campaigns adds `active`, and the one
 * for changes makes the fields optional.
 */
export const campaignSchema = z.object({
  name: z.string().trim().min(1).max(120),
  scope: z.enum(["all", "selected"]),
  include_skus: skuListSchema,
  include_asins: asinListSchema,
  exclude_skus: skuListSchema,
  exclude_asins: asinListSchema,
  timing_basis: z.literal("order_date", "Only the order date is known"),
  delay_days: z.number().int().min(WINDOW_DAYS.opens).max(WINDOW_DAYS.closes),
  send_now_if_in_window: z.boolean(),
  exclude_refunded: z.boolean(),
  exclude_promotions: z.boolean(),
  exclude_fbm: z.boolean(),
  exclude_cancelled: z.boolean(),
});

const createAvailableOption = (key: string, label: string, note: string | null = null): ReviewOption => ({
  key,
  label,
  available: true,
  note,
  reason: null,
});
const createUnavailableOption = (key: string, label: string, reason: string): ReviewOption => ({
  key,
  label,
  available: false,
  note: null,
  reason,
});

/**
 * The keys of the available options match fields or values in `campaignSchema`. The unavailable
 * ones have no counterpart there, so making one available also needs a change to the schema and
 * the rules.
 */
export const CAMPAIGN_OPTIONS = {
  bases: [
    createAvailableOption("order_date", "Order date"),
    createUnavailableOption(
      "delivery_date",
      "Delivery date",
      "Amazon doesn't tell sellers when an FBA order was delivered.",
    ),
  ],
  exclusions: [
    createAvailableOption(
      "exclude_refunded",
      "Refunded or returned orders",
      "If the refund is posted by the send day.",
    ),
    createAvailableOption(
      "exclude_promotions",
      "Orders with a promotion",
      "Coupons, deals and other discounts.",
    ),
    createAvailableOption("exclude_fbm", "Merchant-fulfilled (FBM) orders"),
    createAvailableOption("exclude_cancelled", "Cancelled orders"),
    createUnavailableOption(
      "exclude_feedback",
      "Buyers who left negative feedback",
      "Amazon's rules forbid choosing buyers by their opinion.",
    ),
  ],
  targeting: [
    createAvailableOption("all", "All customers"),
    createUnavailableOption("new", "New customers only", "It would need buyer data that Amazon restricts."),
  ],
};

/**
 * The keys are the reasons that `getSkipReason` can return, and the preview groups its skipped
 * orders by them.
 */
export const SKIP_REASONS = {
  cancelled: "The order was cancelled.",
  fbm: "The campaign leaves out merchant-fulfilled orders.",
  refunded: "The order was refunded.",
  promotion: "The campaign leaves out orders with a promotion.",
  excluded_product: "The campaign leaves out this product.",
  send_day_passed: "Its send day had passed when the campaign was turned on.",
  window_closed: "Amazon's window had closed.",
};

/**
 * The product lists are copied into sets here, but the other settings are read from `campaign` at
 * each call. Create new rules after the settings change, or the two can disagree.
 */
export function createCampaignRules(campaign: ReviewCampaignSettings) {
  const createProductMatcher = (skus: string[], asins: string[]) => {
    const [skuSet, asinSet] = [new Set(skus), new Set(asins)];
    // One matching item is enough, so a single excluded product rules out the whole order. Empty
    // lists match nothing: a campaign with the scope "selected" and no included products covers no
    // orders.
    return ({ items }: Order) =>
      items.some(({ sku }) => skuSet.has(sku.name) || asinSet.has(sku.product?.asin ?? ""));
  };
  const isIncluded = createProductMatcher(campaign.include_skus, campaign.include_asins);
  const isExcluded = createProductMatcher(campaign.exclude_skus, campaign.exclude_asins);
  const getDueTime = (order: Order) => order.at + campaign.delay_days * DAY;

  return {
    getDueTime,
    // Ignores the exclusions. An excluded order is still in scope and gets a skip reason instead.
    covers: (order: Order) => campaign.scope === "all" || isIncluded(order),
    /**
     * Returns the reason that the campaign skips an order, or null if it doesn't. `since` is the time at which the
     * campaign was turned on.
     */
    getSkipReason(order: Order, since: number): keyof typeof SKIP_REASONS | null {
      // The order of these checks decides which reason is reported. A cancelled FBM order gives
      // "cancelled" if both exclusions are on, but "fbm" if cancelled orders are allowed.
      if (order.cancelled && campaign.exclude_cancelled) return "cancelled";
      if (order.channel === "FBM" && campaign.exclude_fbm) return "fbm";
      if (order.refunded && campaign.exclude_refunded) return "refunded";
      if (order.promoted && campaign.exclude_promotions) return "promotion";
      if (isExcluded(order)) return "excluded_product";
      // Measures the age at `since`, not at the time of the call. An order that was 45 days old
      // then still passes, and one of 46 days doesn't. Orders placed after `since` have a negative
      // age, which counts as too early and not as closed.
      if (getReviewWindow(order.at, since).status === "closed") return "window_closed";
      // An order that falls due exactly at `since` hasn't passed its send day.
      return getDueTime(order) < since && !campaign.send_now_if_in_window ? "send_day_passed" : null;
    },
  };
}
