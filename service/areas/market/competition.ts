/*
 * Answers who competes for a listing's Featured Offer, at what prices and how hard it is to win.
 * The GET route rebuilds the result for the time of the latest observation, while the POST route
 * fetches the listing and records a new observation first. Both end in `createCompetitionResult`,
 * which combines the offers at that time with the history from the workspace's observations. The
 * offers feed the table, the price distribution and the score, and the history feeds the shares.
 */
import type {
  CompetitionOffer,
  CompetitionResult,
  FeaturedObservation,
  FeaturedShare,
} from "#core/api/records/market.ts";
import { AMAZON_READ_OPTIONS, createProvenance } from "#service/areas/research/catalog.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import {
  countByRange,
  getObservedProducts,
  getWeeklyTrends,
} from "#service/areas/research/observed-groups.ts";
import { getProductOffers, MAX_LISTED_OFFERS } from "#service/areas/research/offers.ts";
import { SECOND, toIsoString } from "#service/kernel/clock.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { calculateStatistics, countNames } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Offer, Product } from "#service/world/world.ts";
import { roundTo } from "#shared/arithmetic.ts";
import { calculateCompetitionScore } from "./competition-score.ts";
import { fetchListing } from "./fetch-listing.ts";

/** `price` includes shipping. For some merchants, the response lists part of the price as shipping. */
function toOfferResponse({ seller, fulfillment, price, buyBox }: Offer): CompetitionOffer {
  // The seller's seed picks the amount, so a seller has the same shipping on every offer it
  // applies to. For example, an FBM price of 20.00 with 3.99 shipping gives a listing price of
  // 16.01 and a landed price of 20.00. The limit of 12 keeps the listing price well above zero.
  const shipping = fulfillment === "FBM" && price > 12 ? [0, 3.99, 4.99][seller.seed % 3]! : 0;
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
function getFeaturedHistory(workspace: Workspace, product: Product): FeaturedObservation[] {
  // Several observations can have the same time. The set keeps one of each, so that no time counts
  // twice in the shares.
  const times = new Set(
    getObservations(workspace)
      .getByAsin(product.asin)
      .map(({ at }) => at),
  );
  // An observation only supplies the time here. The offers themselves are looked up again in the
  // world for that time.
  return Array.from(times, (at) => {
    // Without a Featured Offer, the entry stays in the history with nulls, so it still counts as
    // an observation and lowers the sellers' shares.
    const featuredOffer = workspace.world.getOffers(product, at).find(({ buyBox }) => buyBox);
    return {
      observed_at: toIsoString(at),
      seller_id: featuredOffer?.seller.id ?? null,
      price: featuredOffer?.price.toFixed(2) ?? null,
      fulfillment: featuredOffer?.fulfillment ?? null,
    };
  });
}

/** Also returns the share of the times without a Featured Offer, which has no seller ID. */
const getFeaturedShares = (history: readonly FeaturedObservation[]): FeaturedShare[] =>
  countNames(history.map(({ seller_id }) => seller_id ?? "")).map(([seller, observations]) => ({
    seller_id: seller || null,
    share_pct: roundTo((100 * observations) / history.length, 1),
    observations,
  }));

/** Groups the offers by how much more they cost than the first one, which is the Featured Offer. */
const getPriceDistribution = (offers: readonly Offer[]) =>
  offers.length === 0
    ? []
    : countByRange(
        offers.map(({ price }) => roundTo(100 * (price / offers[0]!.price - 1), 4)),
        [
          ["Same price", 0.0001],
          ["Up to +2%", 2],
          ["+2–5%", 5],
          ["+5–10%", 10],
          ["+10% or more", Infinity],
        ],
      );

/**
 * Null means unknown here, as opposed to a count of zero. The fields match those of a result with
 * offers, so clients get the same shape in both cases. The arrays are shared by the results that
 * spread this object, so don't change them in place.
 */
const NO_OFFER_FIGURES = {
  data_status: null,
  observations: 0,
  total_offers: null,
  offers_complete: null,
  offers: [],
  featured_offer_price: null,
  featured_seller_id: null,
  fba_offers: null,
  fbm_offers: null,
  amazon_present: null,
  lowest_fba_price: null,
  lowest_fbm_price: null,
  featured_share: [],
  featured_history: [],
  price_distribution: [],
};

/**
 * A complete result returns this array itself, so it must not be changed in place either.
 */
const GENERAL_NOTES = [
  "Only offers in new condition are counted.",
  "Shares and trends come from the times your workspace looked at this listing, so they get better with every check.",
];

/**
 * Builds the result for the offers as they were at `at`. Trends and volatility don't depend on
 * `at`; they come from the observed product.
 */
function createCompetitionResult(workspace: Workspace, product: Product, at: number): CompetitionResult {
  const observedProduct = getObservedProducts(workspace, [product])[0]!;
  const volatility = observedProduct.variation;
  // Without any days, the first count is undefined and the trend becomes null as well. Past that
  // check there is at least one count, which the non-null assertion on the statistics relies on.
  const offerCounts = observedProduct.days.map(({ offerCount }) => offerCount);
  // If there were no offers at first, a change in percent can't be calculated.
  const sellerTrend = offerCounts[0] ? calculateStatistics(offerCounts)!.trend_pct : null;
  // These figures don't need the current offers, so both results below include them.
  const productFigures = {
    asin: product.asin,
    title: product.title,
    ...getWeeklyTrends([observedProduct]),
    volatility_pct: volatility,
    seller_trend_pct: sellerTrend,
  };
  // The score then rests on volatility and seller trend alone: null offers leave three factors
  // without data, and the empty shares do the same for the top holder.
  if (observedProduct.offers === null)
    return {
      ...productFigures,
      ...NO_OFFER_FIGURES,
      score: calculateCompetitionScore({ offers: null, shares: [], volatility, sellerTrend }),
      notes: ["Amazon didn't return the offers for this listing.", ...GENERAL_NOTES],
    };

  // The score and the featured seller use the full list. Only the table and the price distribution
  // use the shortened one.
  const allOffers = workspace.world.getOffers(product, at);
  const listedOffers = allOffers.slice(0, MAX_LISTED_OFFERS);
  // A listing with exactly `MAX_LISTED_OFFERS` offers still counts as complete, because nothing
  // was cut off.
  const isComplete = listedOffers.length === allOffers.length;
  // Uses the same `at` as the offers above, so that the counts and the table describe the same
  // moment.
  const offerFigures = getProductOffers(workspace, product, at);
  const history = getFeaturedHistory(workspace, product);
  // If one seller held the Featured Offer 5 of 8 times and nobody did the other 3 times, the
  // shares are 62.5% and 37.5%, the latter with a null seller ID.
  const shares = getFeaturedShares(history);
  const truncationNote = `The table and the price distribution cover the ${MAX_LISTED_OFFERS} lowest-priced offers; the counts and the score cover all.`;
  return {
    ...productFigures,
    data_status: createProvenance(workspace, at).status,
    observations: history.length,
    score: calculateCompetitionScore({ offers: allOffers, shares, volatility, sellerTrend }),
    total_offers: offerFigures.new_offer_count,
    offers_complete: isComplete,
    offers: listedOffers.map(toOfferResponse),
    featured_offer_price: offerFigures.featured_offer_price,
    featured_seller_id: allOffers.find(({ buyBox }) => buyBox)?.seller.id ?? null,
    fba_offers: offerFigures.fba_offer_count,
    fbm_offers: offerFigures.fbm_offer_count,
    amazon_present: offerFigures.amazon_is_seller,
    lowest_fba_price: offerFigures.lowest_fba_price,
    lowest_fbm_price: offerFigures.lowest_fbm_price,
    featured_share: shares,
    featured_history: history,
    price_distribution: getPriceDistribution(listedOffers),
    notes: isComplete ? GENERAL_NOTES : [truncationNote, ...GENERAL_NOTES],
  };
}

/**
 * Both routes convert the ASIN to upper case before the lookup, the POST route inside
 * `fetchListing`.
 */
export const competitionRoutes = [
  get("/market/competition/:asin", "member", ({ workspace, world, params }) => {
    // Reading never starts a check. The `not_run` code lets a client tell a listing that was never
    // checked from other errors.
    const observation =
      getObservations(workspace).getLatest(params.asin.toUpperCase()) ??
      rejectRequest(404, { code: "not_run", reason: "Nobody has checked this listing's offers yet." });
    // The non-null assertion relies on the world still having each product that was observed.
    return createCompetitionResult(workspace, world.findProduct(observation.asin)!, observation.at);
  }),
  post("/market/competition/:asin", AMAZON_READ_OPTIONS, async ({ workspace, params }) => {
    // A failed fetch rejects the request here, before an observation is added, so it leaves no
    // trace in the history.
    const product = await fetchListing(workspace, params.asin, SECOND);
    // The observation is added while the arguments are evaluated, so it exists before the result
    // reads the history. Its time also selects the offers.
    return createCompetitionResult(
      workspace,
      product,
      getObservations(workspace).add(product, "competition").at,
    );
  }),
];
