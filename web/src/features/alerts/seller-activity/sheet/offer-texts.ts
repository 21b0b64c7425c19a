/*
 * Turns offer records into short texts for tables and details. The functions keep no state and
 * leave prices, fulfillment and badge labels to shared helpers, so the wording matches the changes
 * feed.
 */
import type { OfferWatchObservation, OfferWatchProduct, OfferWatchRun } from "#core/api/records/alerts.ts";
import { joinWithDots } from "#shared/format.ts";
import { offerFulfillmentLabel, offerPriceText } from "../../offer-change-text.ts";
import { OFFER_CHANGE_BADGES } from "../vocabulary.ts";

/**
 * Kinds with a count of zero are dropped, and a kind without a badge shows its raw name. Counts of
 * 2 for "price" and 0 for "removed" give one part that starts with "2"; if nothing is left, the
 * result is "None".
 */
export const describeRunChanges = ({ events }: Pick<OfferWatchRun, "events">) =>
  Object.entries(events)
    .filter(([, count]) => count > 0)
    .map(([kind, count]) => `${count} ${OFFER_CHANGE_BADGES[kind]?.label.toLowerCase() ?? kind}`)
    .join(", ") || "None";

export const describeProduct = ({ asin, brand, category }: OfferWatchProduct) =>
  joinWithDots(asin, brand, category);

export const formatShipping = ({ listing_price, shipping }: OfferWatchProduct) =>
  `${offerPriceText(listing_price)} + ${offerPriceText(shipping)} shipping`;

/**
 * The check against null keeps a count of zero, which reads "0 offers", apart from an unknown
 * count, which adds no text.
 */
export const describeObservation = ({
  price,
  fulfillment,
  is_buy_box,
  total_offers,
}: OfferWatchObservation) =>
  joinWithDots(
    offerPriceText(price),
    offerFulfillmentLabel(fulfillment),
    is_buy_box && "Buy Box",
    total_offers != null && `${total_offers} offers`,
  );

/**
 * Any status other than the two named ones, null and undefined included, counts as unknown, so a
 * new status never reads as permission to sell.
 */
export function eligibilityVerdict(status: string | null | undefined) {
  if (status === "eligible") return { verdict: "up", verdictText: "You can sell it" };
  if (status === "restricted")
    return { verdict: "caution", verdictText: "Restricted: needs approval before you can sell it" };
  return { verdict: "unknown", verdictText: "Eligibility unknown: Amazon didn't say" };
}
