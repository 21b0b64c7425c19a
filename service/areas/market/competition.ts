import type {
  CompetitionOffer,
  CompetitionResult,
  FeaturedObservation,
  FeaturedShare,
} from "#core/api/records/market.ts";
import { ASKS_AMAZON, provenanceOf } from "#service/areas/research/catalog.ts";
import { observationsOf } from "#service/areas/research/observations.ts";
import { bucketsOf, observedProducts, weeklyTrends } from "#service/areas/research/observed-groups.ts";
import { OFFERS_NAMED, offersOf } from "#service/areas/research/offers.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { statisticsOf, tally } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Offer, Product } from "#service/world/world.ts";
import { rounded } from "#shared/arithmetic.ts";
import { askAmazonFor } from "./ask-amazon.ts";
import { competitionScore } from "./competition-score.ts";

/** `price` includes shipping. For some merchants, the response lists part of the price as shipping. */
function offerAnswer({ seller, fulfillment, price, buyBox }: Offer): CompetitionOffer {
  const shipping = fulfillment === "FBM" && price > 12 ? [0, 3.99, 4.99][seller.chance % 3]! : 0;
  const isAmazon = fulfillment === "AMZ";
  return {
    seller_id: seller.id,
    is_featured_offer: buyBox,
    is_amazon: isAmazon,
    fulfillment,
    landed_price: price.toFixed(2),
    listing_price: (price - shipping).toFixed(2),
    shipping: shipping.toFixed(2),
    is_prime: fulfillment !== "FBM",
    feedback_pct: isAmazon ? null : seller.rating,
    feedback_count: isAmazon ? null : seller.ratingCount,
    ships_from: seller.country,
    ships_from_state: seller.country === "US" ? seller.region : null,
  };
}

/** Returns who held the Featured Offer each time the workspace saw the listing, on any page. */
function featuredHistory(workspace: Workspace, product: Product): FeaturedObservation[] {
  const moments = new Set(
    observationsOf(workspace)
      .of(product.asin)
      .map(({ at }) => at),
  );
  return Array.from(moments, (at) => {
    const featured = workspace.world.offers(product, at).find(({ buyBox }) => buyBox);
    return {
      observed_at: iso(at),
      seller_id: featured?.seller.id ?? null,
      price: featured?.price.toFixed(2) ?? null,
      fulfillment: featured?.fulfillment ?? null,
    };
  });
}

const sharesOf = (history: readonly FeaturedObservation[]): FeaturedShare[] =>
  tally(history.map(({ seller_id }) => seller_id ?? "")).map(([seller, observations]) => ({
    seller_id: seller || null,
    share_pct: rounded((100 * observations) / history.length, 1),
    observations,
  }));

/** Groups the offers by how much more they cost than the first one, which is the Featured Offer. */
const priceDistribution = (offers: readonly Offer[]) =>
  offers.length === 0
    ? []
    : bucketsOf(
        offers.map(({ price }) => rounded(100 * (price / offers[0]!.price - 1), 4)),
        [
          ["Same price", 0.0001],
          ["Up to +2%", 2],
          ["+2–5%", 5],
          ["+5–10%", 10],
          ["+10% or more", Infinity],
        ],
      );

function resultOf(workspace: Workspace, product: Product, at: number): CompetitionResult {
  const [observed] = observedProducts(workspace, [product]);
  const { days, variation } = observed!;
  const isTold = observed!.offers !== null;
  const all = isTold ? workspace.world.offers(product, at) : [];
  const named = all.slice(0, OFFERS_NAMED);
  const counted = isTold ? offersOf(workspace, product, at) : null;
  const history = isTold ? featuredHistory(workspace, product) : [];
  const shares = sharesOf(history);
  const counts = days.map(({ offerCount }) => offerCount);
  // If there were no offers at first, a change in percent can't be calculated.
  const sellerTrend = counts[0] ? statisticsOf(counts)!.trend_pct : null;
  return {
    asin: product.asin,
    title: product.title,
    data_status: isTold ? provenanceOf(workspace, at).status : null,
    observations: history.length,
    score: competitionScore({ offers: isTold ? all : null, shares, volatility: variation, sellerTrend }),
    total_offers: counted?.new_offer_count ?? null,
    offers_complete: isTold ? named.length === all.length : null,
    offers: named.map(offerAnswer),
    featured_offer_price: counted?.featured_offer_price ?? null,
    featured_seller_id: all.find(({ buyBox }) => buyBox)?.seller.id ?? null,
    fba_offers: counted?.fba_offer_count ?? null,
    fbm_offers: counted?.fbm_offer_count ?? null,
    amazon_present: counted?.amazon_is_seller ?? null,
    lowest_fba_price: counted?.lowest_fba_price ?? null,
    lowest_fbm_price: counted?.lowest_fbm_price ?? null,
    featured_share: shares,
    featured_history: history,
    price_distribution: priceDistribution(named),
    ...weeklyTrends([observed!]),
    volatility_pct: variation,
    seller_trend_pct: sellerTrend,
    notes: [
      ...(isTold ? [] : ["Amazon didn't return the offers for this listing."]),
      ...(named.length < all.length
        ? [
            `The table and the price distribution cover the ${OFFERS_NAMED} lowest-priced offers; the counts and the score cover all.`,
          ]
        : []),
      "Only offers in new condition are counted.",
      "Shares and trends come from the times your workspace looked at this listing, so they get better with every check.",
    ],
  };
}

export const competitionRoutes = [
  get("/market/competition/:asin", "member", ({ workspace, world, params }) => {
    const look =
      observationsOf(workspace).latest(params.asin.toUpperCase()) ??
      refuse(404, { code: "not_run", reason: "Nobody has checked this listing's offers yet." });
    return resultOf(workspace, world.product(look.asin)!, look.at);
  }),
  post("/market/competition/:asin", ASKS_AMAZON, async ({ workspace, params }) => {
    const product = await askAmazonFor(workspace, params.asin, SECOND);
    return resultOf(workspace, product, observationsOf(workspace).add(product, "competition").at);
  }),
];
