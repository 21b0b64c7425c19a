import { offerWatchOf } from "#service/areas/alerts/offer-watch/state.ts";
import { type Observation, observationsOf } from "#service/areas/research/observations.ts";
import { OFFERS_NAMED } from "#service/areas/research/offers.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { keptSince } from "#service/areas/settings/retention.ts";
import { DAY } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import type { Offer, Product } from "#service/world/world.ts";

/** A seller's offer in one of the offer lists that the workspace fetched. */
export interface Sighting extends Offer {
  product: Product;
  at: number;
}

const known = new WeakMap<Observation, Sighting[]>();

/** Returns the other sellers' offers that Amazon included in the list. */
export function sightingsIn(workspace: Workspace, observation: Observation): Sighting[] {
  if (!known.has(observation)) {
    const { product, at, offers } = observationsOf(workspace).seen(observation);
    const named = quirkOf(product) === "no-offers" ? [] : offers.slice(0, OFFERS_NAMED);
    const own = sellerIdOf(workspace);
    known.set(
      observation,
      named.flatMap((offer) => (offer.seller.id === own ? [] : { ...offer, product, at })),
    );
  }
  return known.get(observation)!;
}

/**
 * Returns the sightings of the last `days` days by product, oldest first. Unlike other figures, this includes offer
 * lists that were only read for the seller activity alert.
 */
export function sightingsOf(workspace: Workspace, days: number, among?: readonly Product[]): Sighting[] {
  const observations = observationsOf(workspace);
  const { products: watched } = offerWatchOf(workspace);
  const since = Math.max(keptSince(workspace), workspace.clock.now() - days * DAY);
  const asins = among
    ? among.map(({ asin }) => asin)
    : new Set([...observations.products().map(({ asin }) => asin), ...watched.keys()]);
  return [...asins]
    .flatMap((asin) =>
      [...observations.of(asin), ...(watched.get(asin)?.looks ?? [])].sort((a, b) => a.at - b.at),
    )
    .flatMap((observation) => (observation.at >= since ? sightingsIn(workspace, observation) : []));
}

export const isFba = ({ fulfillment }: Sighting) => fulfillment !== "FBM";

/** Amazon shows no feedback for its own offers, or for sellers with very few ratings. */
export const feedbackOf = ({ seller, fulfillment }: Sighting) =>
  fulfillment === "AMZ" || seller.ratingCount < 10
    ? null
    : { feedback_pct: seller.rating, feedback_count: seller.ratingCount };
