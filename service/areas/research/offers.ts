/*
 * Turns the simulated world's offers for one product at one moment into the record that the API
 * returns. The new or the used list is read once, and the counts, lowest prices and listed offers
 * are all derived from it. The seller ID of the workspace marks the user's own offers.
 */
import type { ProductOffers } from "#core/api/records/research.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getSellerId } from "#service/shop/offers.ts";
import type { Product } from "#service/world/world.ts";
import { createProvenance } from "./catalog.ts";

/** A competition check lists only this many offers, cheapest first, but counts all of them. */
export const MAX_LISTED_OFFERS = 20;

/** The offers for a product, as Amazon reported them at the time. */
export function getProductOffers(
  workspace: Workspace,
  product: Product,
  at: number,
  isUsed = false,
): ProductOffers {
  const { world } = workspace;
  const ownId = getSellerId(workspace);
  /** Cheapest first. */
  const offers = isUsed ? world.getUsedOffers(product, at) : world.getOffers(product, at);
  // Filtering keeps the order, so the first entry of each group is its lowest price. Amazon's own
  // offers ("AMZ") fall into the second group: with AMZ at 20, FBA at 21 and FBM at 19, the FBA
  // count is 2 and the lowest FBA price is 20.
  const fbm = offers.filter(({ fulfillment }) => fulfillment === "FBM");
  const fba = offers.filter(({ fulfillment }) => fulfillment !== "FBM");
  return {
    featured_offer_price: offers.find(({ buyBox }) => buyBox)?.price ?? null,
    new_offer_count: offers.length,
    fba_offer_count: fba.length,
    fbm_offer_count: fbm.length,
    amazon_is_seller: offers.some(({ fulfillment }) => fulfillment === "AMZ"),
    lowest_fba_price: fba[0]?.price ?? null,
    lowest_fbm_price: fbm[0]?.price ?? null,
    offers: offers.map(({ seller, fulfillment, buyBox, price }) => ({
      seller_id: seller.id,
      is_own: seller.id === ownId,
      fulfillment,
      is_featured_offer: buyBox,
      landed_price: price,
      ships_from: seller.country,
      ships_from_state: seller.country === "US" ? seller.region : null,
    })),
    provenance: createProvenance(workspace, at),
  };
}
