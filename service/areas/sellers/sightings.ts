import { getOfferWatch } from "#service/areas/alerts/offer-watch/state.ts";
import { getObservations, type Observation } from "#service/areas/research/observations.ts";
import { MAX_LISTED_OFFERS } from "#service/areas/research/offers.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { getRetentionStart } from "#service/areas/settings/retention.ts";
import { DAY } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getSellerId } from "#service/shop/offers.ts";
import type { Offer, Product } from "#service/world/world.ts";

/** A seller's offer in one of the offer lists that the workspace fetched. */
export interface Sighting extends Offer {
  product: Product;
  at: number;
}

const sightingsCache = new WeakMap<Observation, Sighting[]>();

/** Returns the other sellers' offers that Amazon included in the list. */
export function getListedSightings(workspace: Workspace, observation: Observation): Sighting[] {
  if (!sightingsCache.has(observation)) {
    const { product, at, offers } = getObservations(workspace).getSnapshot(observation);
    const listedOffers = getSimulatedFault(product) === "no-offers" ? [] : offers.slice(0, MAX_LISTED_OFFERS);
    const ownId = getSellerId(workspace);
    sightingsCache.set(
      observation,
      listedOffers.filter(({ seller }) => seller.id !== ownId).map((offer) => ({ ...offer, product, at })),
    );
  }
  return sightingsCache.get(observation)!;
}

/**
 * Returns the sightings of the last `days` days by product, oldest first. Unlike other figures, this includes offer
 * lists that were only read for the seller activity alert.
 */
export function getRecentSightings(
  workspace: Workspace,
  days: number,
  products?: readonly Product[],
): Sighting[] {
  const observations = getObservations(workspace);
  const { products: watchedProducts } = getOfferWatch(workspace);
  const startTime = Math.max(getRetentionStart(workspace), workspace.clock.now() - days * DAY);
  const asins = products
    ? products.map(({ asin }) => asin)
    : new Set([...observations.getProducts().map(({ asin }) => asin), ...watchedProducts.keys()]);
  return [...asins]
    .flatMap((asin) =>
      [...observations.getByAsin(asin), ...(watchedProducts.get(asin)?.pastObservations ?? [])].sort(
        (a, b) => a.at - b.at,
      ),
    )
    .filter(({ at }) => at >= startTime)
    .flatMap((observation) => getListedSightings(workspace, observation));
}

export const isFba = ({ fulfillment }: Sighting) => fulfillment !== "FBM";

/** Amazon shows no feedback for its own offers, or for sellers with very few ratings. */
export const getFeedback = ({ seller, fulfillment }: Sighting) =>
  fulfillment === "AMZ" || seller.ratingCount < 10
    ? null
    : { feedback_pct: seller.rating, feedback_count: seller.ratingCount };
