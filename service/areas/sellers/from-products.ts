import { z } from "zod";
import type { BuyBoxHolderSellers, CurrentOfferSellers } from "#core/api/records/sellers.ts";
import { buyBoxShares, lastDays } from "#service/areas/keepa/days.ts";
import { observationsOf } from "#service/areas/research/observations.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { trackedSellerOf } from "#service/areas/seller-tracking/tracked.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { storedRow } from "./profiles.ts";
import { feedbackOf, isFba, sightingsIn } from "./sightings.ts";

const request = z.object({
  asins: z
    .array(asin)
    .min(1)
    .max(20)
    .transform((all) => [...new Set(all)]),
  confirm: flag,
});

export function buyBoxHolders(member: Context): BuyBoxHolderSellers {
  const { workspace, world } = member;
  const { asins, confirm } = member.body(request);
  spendTokens(member, confirm, { kind: "product_with_buy_box", keys: asins, purpose: "seller_search" });
  const left = [AMAZON.id, sellerIdOf(workspace)];
  const shares = asins
    .flatMap((asin) => world.product(asin) ?? [])
    .flatMap((product) =>
      buyBoxShares(lastDays(member, product, 90)).map((share) => ({ ...share, asin: product.asin })),
    )
    .filter(({ seller_id }) => !left.includes(seller_id));
  const sellers = Array.from(
    Map.groupBy(shares, ({ seller_id }) => seller_id),
    ([seller_id, own]) => ({
      seller_id,
      profile: storedRow(workspace, seller_id),
      max_share_pct: Math.max(...own.map(({ share_pct }) => share_pct)),
      asins: own.map(({ asin }) => asin),
    }),
  );
  return {
    sellers: sorted(sellers, ({ max_share_pct }) => max_share_pct, "desc"),
    coverage_note:
      "Other sellers who won the Buy Box in the last 90 days, except Amazon. Names are shown for sellers that you've already found.",
  };
}

/**
 * Returns the sellers who currently offer the products. Adds each offer list that it fetches to the workspace's
 * observations.
 */
export function currentOfferSellers({ workspace, world, body }: Context): CurrentOfferSellers {
  const { asins } = body(request);
  const read = asins
    .flatMap((asin) => world.product(asin) ?? [])
    .filter((product) => quirkOf(product) !== "fails");
  const sightings = read.flatMap((product) =>
    sightingsIn(workspace, observationsOf(workspace).add(product, "competition")),
  );
  const sellers = Array.from(
    Map.groupBy(sightings, ({ seller }) => seller.id),
    ([seller_id, own]) => ({
      seller_id,
      tracked: trackedSellerOf(workspace, seller_id) !== undefined,
      asins: own.map(({ product }) => product.asin),
      offers: own.length,
      fba_offers: own.filter(isFba).length,
      featured_offers: own.filter(({ buyBox }) => buyBox).length,
      min_price: Math.min(...own.map(({ price }) => price)),
      ...(feedbackOf(own[0]!) ?? { feedback_pct: null, feedback_count: null }),
    }),
  );
  return {
    sellers: sorted(sellers, ({ offers }) => offers, "desc"),
    coverage_note: "The 20 cheapest offers of each product, not including your own.",
    asins_checked: read.length,
    asins_failed: asins.filter((asin) => !read.some((product) => product.asin === asin)),
  };
}
