/** Compares a product's current offers with the stored ones, and returns the changes. */
import type { OfferWatchSettingsInput } from "#core/api/records/alerts.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { hasChangedBy } from "#service/kernel/statistics.ts";
import type { Offer } from "#service/world/world.ts";
import {
  type FollowedSeller,
  getActiveSellers,
  getOfferKey,
  getWatchedProduct,
  type OfferChange,
  type OfferWatch,
  type SeenOffer,
  type Sighting,
  type WatchedProduct,
} from "./records.ts";

type DetectedChange = Pick<OfferChange, "kind" | "details">;

/** Amazon returns at most this many offers, cheapest first. */
const MAX_LISTED_OFFERS = 20;
const MAX_SIGHTINGS = 60;

/**
 * Exactly 20 offers still count as complete. With 21, a seller that isn't among the first 20 may
 * just be too expensive to be listed, so its absence proves nothing.
 */
const isCompleteList = (offers: readonly Offer[]) => offers.length <= MAX_LISTED_OFFERS;

/**
 * Updates the stored offers and the product as it compares, so a second call with the same offers
 * doesn't report the same changes again. Changes in the offer count belong to the whole listing
 * and have no seller.
 */
export function compareOffers(watch: OfferWatch, asin: string, offers: readonly Offer[], now: number) {
  const changes: (DetectedChange & Pick<OfferChange, "followedId">)[] = [];
  for (const seller of getActiveSellers(watch))
    for (const change of compareSellerOffer(watch, asin, seller, offers, now))
      changes.push({ ...change, followedId: seller.id });

  const product = getWatchedProduct(watch, asin);
  const countChange = compareOfferCount(product, offers.length, watch.settings);
  if (countChange) changes.push({ ...countChange, followedId: null });

  const status = isCompleteList(offers) ? "complete" : "partial";
  // Must come after `compareOfferCount`, which may still need the previous `offerCount`.
  Object.assign(product, { checkedAt: now, offerCount: offers.length, status });
  return changes;
}

/** Updates what is stored about a seller's offer, and returns the changes. */
function compareSellerOffer(
  watch: OfferWatch,
  asin: string,
  { id: followedId, seller_id }: FollowedSeller,
  offers: readonly Offer[],
  now: number,
): DetectedChange[] {
  const { wasMissingBySeller } = getWatchedProduct(watch, asin);
  const key = getOfferKey(followedId, asin);
  const knownOffer = watch.offers.get(key);
  const offer = offers.slice(0, MAX_LISTED_OFFERS).find(({ seller }) => seller.id === seller_id);
  const isMissing = !offer && isCompleteList(offers);
  // An entry in the map means that this seller was checked for this product before, so this must
  // be read before the `set` below. The value stays true once a complete list lacked the seller.
  const isFirstCheck = !wasMissingBySeller.has(followedId);
  const wasEverMissing = wasMissingBySeller.get(followedId) ?? false;
  wasMissingBySeller.set(followedId, wasEverMissing || isMissing);
  // Absence from a partial list leaves a known offer as it was, with no miss added and none
  // cleared.
  if (!offer) return knownOffer && isMissing ? recordMiss(knownOffer, watch.settings, now) : [];

  const { price, fulfillment, buyBox } = offer;
  const sighting = { at: now, price, fulfillment, buyBox, offerCount: offers.length };
  const buyBoxPrice = offers[0]!.price;
  if (knownOffer) return recordSighting(knownOffer, sighting, buyBoxPrice, watch.settings);

  // Offers found at the first check become the baseline and aren't reported, so following a seller
  // doesn't announce its whole range. Later finds are "new" only if a complete list once lacked
  // the seller. After partial lists alone, the offer may have been there all along, so it is
  // "first_observed".
  const newOffer = { followedId, asin, inBaseline: isFirstCheck, firstAt: now, removedAt: null, misses: [] };
  watch.offers.set(key, { ...newOffer, state: "observed", lastReportedPrice: price, history: [sighting] });
  if (isFirstCheck) return [];
  return [{ kind: wasEverMissing ? "new" : "first_observed", details: { price, fulfillment } }];
}

function compareOfferCount(
  product: WatchedProduct,
  offerCount: number,
  { offer_count_min_delta, offer_count_pct }: Required<OfferWatchSettingsInput>,
): DetectedChange | undefined {
  // Measures from the last reported count, so that slow drift adds up: after 10 and an unreported
  // 12, a count of 14 is compared with 10. On the first check, the count is compared with itself.
  const previousCount = product.lastReportedCount ?? product.offerCount ?? offerCount;
  const hasMoved = hasChangedBy(previousCount, offerCount, offer_count_min_delta, offer_count_pct);
  product.lastReportedCount = hasMoved ? offerCount : previousCount;
  return hasMoved ? { kind: "offer_count", details: { old: previousCount, new: offerCount } } : undefined;
}

function recordSighting(
  knownOffer: SeenOffer,
  sighting: Sighting,
  buyBoxPrice: number,
  settings: Required<OfferWatchSettingsInput>,
): DetectedChange[] {
  // Has to run before the updates below, because it compares with the old state, price and
  // history.
  const changes = findDifferences(knownOffer, sighting, buyBoxPrice, settings);
  // Only these two kinds report a price. After any other change, the old reference stays, so price
  // drift keeps adding up.
  if (changes.some(({ kind }) => kind === "price" || kind === "returned"))
    knownOffer.lastReportedPrice = sighting.price;
  // The new sighting and up to 59 older ones make 60. A sighting also clears the misses, so only
  // misses in a row count towards a removal.
  const history = [sighting, ...knownOffer.history.slice(0, MAX_SIGHTINGS - 1)];
  Object.assign(knownOffer, { state: "observed", removedAt: null, misses: [], history });
  return changes;
}

function recordMiss(
  offer: SeenOffer,
  settings: Required<OfferWatchSettingsInput>,
  now: number,
): DetectedChange[] {
  if (offer.state === "not_observed") return [];
  offer.misses.push(now);
  const confirmations = offer.misses.length;
  // Both conditions must hold, so quick manual checks can't confirm a removal alone. With 2
  // confirmations and 24 hours, misses at hours 0 and 6 leave the offer missing, and one at hour
  // 24 makes it gone.
  const isGone =
    confirmations >= settings.removal_confirmations &&
    now - offer.misses[0]! >= settings.removal_min_hours * HOUR;
  offer.state = isGone ? "not_observed" : "missing";
  if (!isGone) return [];
  offer.removedAt = now;
  return [{ kind: "removed", details: { confirmations, last_price: offer.history[0].price } }];
}

function findDifferences(
  knownOffer: SeenOffer,
  current: Sighting,
  buyBoxPrice: number,
  settings: Required<OfferWatchSettingsInput>,
): DetectedChange[] {
  const { price, fulfillment, buyBox } = current;
  // A returned offer reports only its return, which already includes the current price.
  // Differences from before it disappeared aren't listed separately.
  if (knownOffer.state === "not_observed") return [{ kind: "returned", details: { price, fulfillment } }];
  const [lastSighting] = knownOffer.history;
  const { lastReportedPrice } = knownOffer;
  const changes: DetectedChange[] = [];
  // Compares with the last reported price, not the last sighting. If a drop from 20.00 to 19.60
  // wasn't reported, 19.20 counts as a drop of 0.80.
  if (
    hasChangedBy(
      lastReportedPrice,
      price,
      Number(settings.price_change_min_usd),
      Number(settings.price_change_pct),
    )
  )
    changes.push({ kind: "price", details: { old: lastReportedPrice, new: price } });
  if (lastSighting.fulfillment !== fulfillment)
    changes.push({ kind: "fulfillment", details: { old: lastSighting.fulfillment, new: fulfillment } });
  // Sightings store the buy box even while this setting is off, so turning it on doesn't report
  // older changes.
  if (settings.alert_buy_box && lastSighting.buyBox !== buyBox)
    changes.push({ kind: "buy_box", details: { won: buyBox, price, buy_box_price: buyBoxPrice } });
  return changes;
}
