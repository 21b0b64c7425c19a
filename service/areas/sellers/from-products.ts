/*
 * Turns a list of ASINs into a list of sellers, once from Buy Box history and once from current
 * offer lists. Both handlers parse the same request fields, skip ASINs that the world doesn't
 * know, flatten the products' data into one list, and regroup it by seller ID. The history path
 * spends tokens before it reads, and the offer path adds new observations to the workspace.
 */
import { z } from "zod";
import type { BuyBoxHolderSellers, CurrentOfferSellers } from "#core/api/records/sellers.ts";
import { getBuyBoxShares, getLastDays } from "#service/areas/keepa/days.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { findTrackedSeller } from "#service/areas/seller-tracking/tracked.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { getSellerId } from "#service/shop/offers.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { findProfileRow } from "./profiles.ts";
import { getFeedback, getListedSightings, isFba } from "./sightings.ts";

/**
 * Twenty is the limit before duplicates are removed, so 21 entries fail even if two are equal.
 * Without the `Set`, a repeated ASIN would contribute its shares or sightings twice and inflate
 * the counts.
 */
const requestFields = z.object({
  asins: z
    .array(asin)
    .min(1)
    .max(20)
    .transform((list) => [...new Set(list)]),
  confirm: flag,
});

export function findBuyBoxHolders(context: Context): BuyBoxHolderSellers {
  const { workspace, world } = context;
  const { asins, confirm } = context.parseBody(requestFields);
  spendTokens(context, {
    isConfirmed: confirm,
    reads: [{ kind: "product_with_buy_box", keys: asins, purpose: "seller_search" }],
  });
  // The workspace's own seller ID is dropped along with Amazon's, so the result lists third-party
  // rivals.
  const excludedIds = [AMAZON.id, getSellerId(workspace)];
  // Each share is tagged with its ASIN here because the grouping below mixes the products
  // together.
  const shares = asins
    .map((asin) => world.findProduct(asin))
    .filter((product) => product !== undefined)
    .flatMap((product) =>
      getBuyBoxShares(getLastDays(context, product, 90)).map((share) => ({ ...share, asin: product.asin })),
    )
    .filter(({ seller_id }) => !excludedIds.includes(seller_id));
  // A seller with 40% on one product and 10% on another gets 40, not the average. `profile` is
  // null until the workspace has found the seller.
  const sellers = Array.from(
    Map.groupBy(shares, ({ seller_id }) => seller_id),
    ([seller_id, sellerShares]) => ({
      seller_id,
      profile: findProfileRow(workspace, seller_id),
      max_share_pct: Math.max(...sellerShares.map(({ share_pct }) => share_pct)),
      asins: sellerShares.map(({ asin }) => asin),
    }),
  );
  return {
    sellers: sortBy(sellers, ({ max_share_pct }) => max_share_pct, "desc"),
    coverage_note:
      "Other sellers who won the Buy Box in the last 90 days, except Amazon. Names are shown for sellers that you've already found.",
  };
}

/**
 * Returns the sellers who currently offer the products. Adds each offer list that it fetches to the workspace's
 * observations.
 */
export function findCurrentOfferSellers({ workspace, world, parseBody }: Context): CurrentOfferSellers {
  const { asins } = parseBody(requestFields);
  const checkedProducts = asins
    .map((asin) => world.findProduct(asin))
    .filter((product) => product !== undefined)
    .filter((product) => getSimulatedFault(product) !== "fails");
  // `add` records an observation for each product, so this step changes workspace state.
  const sightings = checkedProducts.flatMap((product) =>
    getListedSightings(workspace, getObservations(workspace).add(product, "competition")),
  );
  // A group holds at least one sighting, so index 0 exists and `Math.min` gets a number. Feedback
  // is taken from that first sighting.
  const sellers = Array.from(
    Map.groupBy(sightings, ({ seller }) => seller.id),
    ([seller_id, sellerSightings]) => ({
      seller_id,
      tracked: findTrackedSeller(workspace, seller_id) !== undefined,
      asins: sellerSightings.map(({ product }) => product.asin),
      offers: sellerSightings.length,
      fba_offers: sellerSightings.filter(isFba).length,
      featured_offers: sellerSightings.filter(({ buyBox }) => buyBox).length,
      min_price: Math.min(...sellerSightings.map(({ price }) => price)),
      ...(getFeedback(sellerSightings[0]!) ?? { feedback_pct: null, feedback_count: null }),
    }),
  );
  // Unknown ASINs and simulated failures both end up in `asins_failed`. With five ASINs, one
  // unknown and one failing, three are checked and two failed.
  return {
    sellers: sortBy(sellers, ({ offers }) => offers, "desc"),
    coverage_note: "The 20 cheapest offers of each product, not including your own.",
    asins_checked: checkedProducts.length,
    asins_failed: asins.filter((asin) => !checkedProducts.some((product) => product.asin === asin)),
  };
}
