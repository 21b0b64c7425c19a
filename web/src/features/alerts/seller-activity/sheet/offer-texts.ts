import type {
  OfferWatchChange,
  OfferWatchObservation,
  OfferWatchProduct,
  OfferWatchRun,
} from "#core/api/records/alerts.ts";
import { dotted } from "#ui/format.ts";
import { OFFER_CHANGE_BADGES, offerFulfillmentLabel, offerPriceText } from "../vocabulary.ts";

export function offerChangeText({ kind, details }: Pick<OfferWatchChange, "kind" | "details">): string {
  const { fulfillment, confirmations, last_price, buy_box_price, won, old, new: now } = details ?? {};
  const price = offerPriceText(details?.price);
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
      return `${offerPriceText(old)} → ${offerPriceText(now)}`;
    case "fulfillment":
      return `${offerFulfillmentLabel(old)} → ${offerFulfillmentLabel(now)}`;
    case "offer_count":
      return `New offers on the listing: ${old ?? "Unknown"} → ${now ?? "Unknown"}`;
    case "buy_box":
      return won
        ? `Won the Buy Box at ${price}.`
        : `Lost the Buy Box; the Buy Box is now ${offerPriceText(buy_box_price)}.`;
    default:
      return "";
  }
}

export const runChangesText = ({ events }: Pick<OfferWatchRun, "events">) =>
  Object.entries(events)
    .filter(([, count]) => count > 0)
    .map(([kind, count]) => `${count} ${OFFER_CHANGE_BADGES[kind]?.label.toLowerCase() ?? kind}`)
    .join(", ") || "None";

export const productLine = ({ asin, brand, category }: OfferWatchProduct) => dotted(asin, brand, category);

export const shippingText = ({ listing_price, shipping }: OfferWatchProduct) =>
  `${offerPriceText(listing_price)} + ${offerPriceText(shipping)} shipping`;

export const observationText = ({ price, fulfillment, is_buy_box, total_offers }: OfferWatchObservation) =>
  dotted(
    offerPriceText(price),
    offerFulfillmentLabel(fulfillment),
    is_buy_box && "Buy Box",
    total_offers != null && `${total_offers} offers`,
  );

export function eligibilityVerdict(status: string | null | undefined) {
  if (status === "eligible") return { verdict: "up", verdictText: "You can sell it" };
  if (status === "restricted")
    return { verdict: "caution", verdictText: "Restricted: needs approval before you can sell it" };
  return { verdict: "unknown", verdictText: "Eligibility unknown: Amazon didn't say" };
}
