/** Compares a product's current offers with the stored ones, and returns the changes. */
import type { OfferWatchSettingsInput } from "#core/api/records/alerts.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { hasChangedBy } from "#service/kernel/statistics.ts";
import type { Offer } from "#service/world/world.ts";
import {
  getActiveSellers,
  getOfferKey,
  getWatchedProduct,
  type OfferChange,
  type OfferWatch,
  type SeenOffer,
  type Sighting,
} from "./records.ts";

type DetectedChange = Pick<OfferChange, "kind" | "details">;

/** Amazon returns at most this many offers, cheapest first. */
const MAX_LISTED_OFFERS = 20;
const MAX_SIGHTINGS = 60;

export function compareOffers(watch: OfferWatch, asin: string, offers: readonly Offer[], now: number) {
  const { settings } = watch;
  const product = getWatchedProduct(watch, asin);
  const offerCount = offers.length;
  const isComplete = offerCount <= MAX_LISTED_OFFERS;
  const changes: (DetectedChange & Pick<OfferChange, "followedId">)[] = [];

  for (const { id: followedId, seller_id } of getActiveSellers(watch)) {
    const key = getOfferKey(followedId, asin);
    const knownOffer = watch.offers.get(key);
    const wasMissing = product.lacked.get(followedId);
    const offer = offers.slice(0, MAX_LISTED_OFFERS).find(({ seller }) => seller.id === seller_id);
    product.lacked.set(followedId, Boolean(wasMissing) || (!offer && isComplete));
    const addChanges = (...newChanges: DetectedChange[]) =>
      changes.push(...newChanges.map((it) => ({ ...it, followedId })));

    if (!offer) {
      if (knownOffer && isComplete) addChanges(...recordMiss(knownOffer, settings, now));
      continue;
    }
    const { price, fulfillment, buyBox } = offer;
    const sighting = { at: now, price, fulfillment, buyBox, offerCount };
    if (knownOffer) {
      const offerChanges = findDifferences(knownOffer, sighting, offers[0]!.price, settings);
      addChanges(...offerChanges);
      if (offerChanges.some(({ kind }) => kind === "price" || kind === "returned"))
        knownOffer.toldPrice = price;
      const history = [sighting, ...knownOffer.history.slice(0, MAX_SIGHTINGS - 1)];
      Object.assign(knownOffer, { state: "observed", removedAt: null, misses: [], history });
      continue;
    }
    const inBaseline = wasMissing === undefined;
    const newOffer = { followedId, asin, inBaseline, firstAt: now, removedAt: null, misses: [] };
    watch.offers.set(key, { ...newOffer, state: "observed", toldPrice: price, history: [sighting] });
    if (!inBaseline)
      addChanges({ kind: wasMissing ? "new" : "first_observed", details: { price, fulfillment } });
  }

  const previousCount = product.toldCount ?? product.offerCount ?? offerCount;
  const { offer_count_min_delta, offer_count_pct } = settings;
  const hasMoved = hasChangedBy(previousCount, offerCount, offer_count_min_delta, offer_count_pct);
  if (hasMoved)
    changes.push({ kind: "offer_count", details: { old: previousCount, new: offerCount }, followedId: null });
  product.toldCount = hasMoved ? offerCount : previousCount;
  Object.assign(product, { checkedAt: now, offerCount, status: isComplete ? "complete" : "partial" });
  return changes;
}

function recordMiss(
  offer: SeenOffer,
  settings: Required<OfferWatchSettingsInput>,
  now: number,
): DetectedChange[] {
  if (offer.state === "not_observed") return [];
  const confirmations = offer.misses.push(now);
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
  if (knownOffer.state === "not_observed") return [{ kind: "returned", details: { price, fulfillment } }];
  const [lastSighting] = knownOffer.history;
  const { toldPrice } = knownOffer;
  const changes: DetectedChange[] = [];
  if (
    hasChangedBy(toldPrice, price, Number(settings.price_change_min_usd), Number(settings.price_change_pct))
  )
    changes.push({ kind: "price", details: { old: toldPrice, new: price } });
  if (lastSighting.fulfillment !== fulfillment)
    changes.push({ kind: "fulfillment", details: { old: lastSighting.fulfillment, new: fulfillment } });
  if (settings.alert_buy_box && lastSighting.buyBox !== buyBox)
    changes.push({ kind: "buy_box", details: { won: buyBox, price, buy_box_price: buyBoxPrice } });
  return changes;
}
