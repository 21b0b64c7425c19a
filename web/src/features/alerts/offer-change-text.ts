/*
 * Writes one sentence or a before-and-after pair for each kind of change to a product's offers.
 * The details are loosely typed and may be missing, so prices and fulfillment codes go through
 * helpers that fall back to "Unknown".
 */
import type { OfferWatchChange } from "#core/api/records/alerts.ts";
import { formatCurrency } from "#shared/format.ts";

/**
 * The keys are unknown so that an unchecked value can be looked up without a cast.
 */
const FULFILLMENT_LABELS = new Map<unknown, string>([
  ["FBA", "FBA"],
  ["FBM", "Merchant fulfilled"],
  ["AMZ", "Amazon"],
  ["BOTH", "FBA and merchant"],
]);

export const offerFulfillmentLabel = (code: unknown) => FULFILLMENT_LABELS.get(code) ?? "Unknown";

export const offerPriceText = (price: unknown) => formatCurrency(price) ?? "Unknown";

export function offerChangeText({ kind, details }: Pick<OfferWatchChange, "kind" | "details">): string {
  // Missing details act like an empty object. The fields old and new are renamed, since "new" is a
  // reserved word and can't name a variable.
  const {
    fulfillment,
    confirmations,
    last_price,
    buy_box_price,
    won,
    old: previous,
    new: current,
  } = details ?? {};
  const price = offerPriceText(details?.price);
  // The fulfillment is added in parentheses only when it is known.
  const terms = fulfillment ? `${price} (${offerFulfillmentLabel(fulfillment)})` : price;
  switch (kind) {
    case "new":
      return `Now offering at ${terms}. Not among the offers at the previous complete check.`;
    case "returned":
      return `Offering again at ${terms}.`;
    case "first_observed":
      return `First seen by Zanquill at ${price}; they may have offered it before.`;
    case "removed":
      return `Not among the offers at ${confirmations ?? 2} complete checks. Last price ${offerPriceText(last_price)}.`;
    case "price":
      return `${offerPriceText(previous)} → ${offerPriceText(current)}`;
    case "fulfillment":
      return `${offerFulfillmentLabel(previous)} → ${offerFulfillmentLabel(current)}`;
    case "offer_count":
      // A count of 0 is shown as 0; just null and undefined become "Unknown".
      return `New offers on the listing: ${previous ?? "Unknown"} → ${current ?? "Unknown"}`;
    case "buy_box":
      // A missing won counts as lost.
      return won
        ? `Won the Buy Box at ${price}.`
        : `Lost the Buy Box; the Buy Box is now ${offerPriceText(buy_box_price)}.`;
    default:
      return "";
  }
}
