/** Compares a product's current offers with the stored ones, and returns the changes. */
import type { OfferWatchChoices } from "#core/api/records/alerts.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { hasMovedBy } from "#service/kernel/statistics.ts";
import type { Offer } from "#service/world/world.ts";
import {
  type Change,
  checkedSellers,
  type OfferWatch,
  offerKey,
  type SeenOffer,
  type Sighting,
  watchedOf,
} from "./records.ts";

type Found = Pick<Change, "kind" | "details">;

/** Amazon returns at most this many offers, cheapest first. */
const OFFERS_NAMED = 20;
const SIGHTINGS_KEPT = 60;

export function compareOffers(watch: OfferWatch, asin: string, offers: readonly Offer[], at: number) {
  const { settings } = watch;
  const product = watchedOf(watch, asin);
  const offerCount = offers.length;
  const isComplete = offerCount <= OFFERS_NAMED;
  const changes: (Found & Pick<Change, "followedId">)[] = [];

  for (const { id: followedId, seller_id } of checkedSellers(watch)) {
    const key = offerKey(followedId, asin);
    const known = watch.offers.get(key);
    const lacked = product.lacked.get(followedId);
    const offer = offers.slice(0, OFFERS_NAMED).find(({ seller }) => seller.id === seller_id);
    product.lacked.set(followedId, Boolean(lacked) || (!offer && isComplete));
    const tell = (...found: Found[]) => changes.push(...found.map((it) => ({ ...it, followedId })));

    if (!offer) {
      if (known && isComplete) tell(...miss(known, settings, at));
      continue;
    }
    const { price, fulfillment, buyBox } = offer;
    const sighting = { at, price, fulfillment, buyBox, offerCount };
    if (known) {
      const found = differences(known, sighting, offers[0]!.price, settings);
      tell(...found);
      if (found.some(({ kind }) => kind === "price" || kind === "returned")) known.toldPrice = price;
      const history = [sighting, ...known.history.slice(0, SIGHTINGS_KEPT - 1)];
      Object.assign(known, { state: "observed", removedAt: null, misses: [], history });
      continue;
    }
    const inBaseline = lacked === undefined;
    const first = { followedId, asin, inBaseline, firstAt: at, removedAt: null, misses: [] };
    watch.offers.set(key, { ...first, state: "observed", toldPrice: price, history: [sighting] });
    if (!inBaseline) tell({ kind: lacked ? "new" : "first_observed", details: { price, fulfillment } });
  }

  const old = product.toldCount ?? product.offerCount ?? offerCount;
  const { offer_count_min_delta, offer_count_pct } = settings;
  const hasMoved = hasMovedBy(old, offerCount, offer_count_min_delta, offer_count_pct);
  if (hasMoved) changes.push({ kind: "offer_count", details: { old, new: offerCount }, followedId: null });
  product.toldCount = hasMoved ? offerCount : old;
  Object.assign(product, { checkedAt: at, offerCount, status: isComplete ? "complete" : "partial" });
  return changes;
}

function miss(offer: SeenOffer, settings: Required<OfferWatchChoices>, at: number): Found[] {
  if (offer.state === "not_observed") return [];
  const confirmations = offer.misses.push(at);
  const isGone =
    confirmations >= settings.removal_confirmations &&
    at - offer.misses[0]! >= settings.removal_min_hours * HOUR;
  offer.state = isGone ? "not_observed" : "missing";
  if (!isGone) return [];
  offer.removedAt = at;
  return [{ kind: "removed", details: { confirmations, last_price: offer.history[0].price } }];
}

function differences(
  known: SeenOffer,
  now: Sighting,
  buyBoxPrice: number,
  settings: Required<OfferWatchChoices>,
): Found[] {
  const { price, fulfillment, buyBox } = now;
  if (known.state === "not_observed") return [{ kind: "returned", details: { price, fulfillment } }];
  const [old] = known.history;
  const { toldPrice } = known;
  const found: Found[] = [];
  if (hasMovedBy(toldPrice, price, Number(settings.price_change_min_usd), Number(settings.price_change_pct)))
    found.push({ kind: "price", details: { old: toldPrice, new: price } });
  if (old.fulfillment !== fulfillment)
    found.push({ kind: "fulfillment", details: { old: old.fulfillment, new: fulfillment } });
  if (settings.alert_buy_box && old.buyBox !== buyBox)
    found.push({ kind: "buy_box", details: { won: buyBox, price, buy_box_price: buyBoxPrice } });
  return found;
}
