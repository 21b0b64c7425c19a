/** Calculates figures for a group of observed products, such as a brand or a category. */

import type { Bucket, FactorScoreRecord, WeeklyValue } from "#core/api/records/common.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { DAY, DAY_FORMAT, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import {
  calculateStatistics,
  countNames,
  getPercentage,
  getRoundedAverage,
  getRoundedMedian,
} from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Market, Offer, Product } from "#service/world/world.ts";
import {
  calculateScore,
  scoreAmazonPresence,
  scoreCompetition,
  scoreDemand,
  scoreFactor,
  scoreStability,
} from "./factor-score.ts";
import { getObservations } from "./observations.ts";
import { getSimulatedFault } from "./simulated-faults.ts";

const RECENT_PERIOD = 90 * DAY;
const MIN_PRICES = 3;
const MIN_BRAND_PRODUCTS = 3;
const MIN_FEATURED_OFFERS = 3;

export const UNAVAILABLE_FIGURES = {
  estimated_sales: "Amazon shows a product's sales only to its sellers, and Zanquill doesn't estimate them.",
  estimated_revenue: "Revenue can't be calculated without sales figures.",
  reviews: "Amazon's seller APIs don't include reviews or ratings.",
  market_share: "Market share requires the sales of every seller, which no authorized source provides.",
};

/** A product as it was last observed. */
export interface ObservedProduct {
  product: Product;
  at: number;
  price: number | null;
  rank: number | null;
  /** Null if Amazon didn't return them. */
  offers: Offer[] | null;
  /** Market data from the last 90 days, for each day on which the product was observed. */
  days: Market[];
  /** How much the price varied on those days, in percent. */
  variation: number | null;
  eligibility: "eligible" | "restricted" | null;
}

const getKnownValues = <Item, Value>(items: readonly Item[], getValue: (item: Item) => Value | null) =>
  items.map(getValue).filter((value) => value !== null);

/** Returns the products that were observed, or only those in `subset`. */
export function getObservedProducts(workspace: Workspace, subset?: readonly Product[]): ObservedProduct[] {
  const { world, clock } = workspace;
  const observations = getObservations(workspace);
  const { getStatus } = createEligibilityChecker(workspace);
  return (subset ?? observations.getProducts()).flatMap((product) => {
    const productObservations = observations.getByAsin(product.asin);
    const latest = productObservations.at(-1);
    if (!latest) return [];
    const { at, market, offers } = observations.getSnapshot(latest);
    const hasOffers = getSimulatedFault(product) !== "no-offers";
    const recentObservations = hasOffers
      ? productObservations.filter((it) => it.at > clock.now() - RECENT_PERIOD)
      : [];
    const days = [...new Set(recentObservations.map((it) => toUtcDay(it.at)))].map((day) =>
      world.getMarket(product, day * DAY),
    );
    const prices = getKnownValues(days, ({ price }) => price);
    const eligibility = getStatus(product.asin);
    return {
      product,
      at,
      price: hasOffers ? market.price : null,
      rank: market.rank,
      offers: hasOffers ? offers : null,
      days,
      variation: prices.length >= MIN_PRICES ? calculateStatistics(prices)!.volatility_pct : null,
      eligibility: eligibility === "unknown" ? null : eligibility,
    };
  });
}

const isFba = ({ fulfillment }: Offer) => fulfillment !== "FBM";
const hasAmazonOffer = (offers: readonly Offer[]) => offers.some(({ fulfillment }) => fulfillment === "AMZ");

/** A figure is null if none of the products has data for it. Amounts are decimal strings. */
export function calculateGroupFigures(group: readonly ObservedProduct[]) {
  const prices = getKnownValues(group, ({ price }) => price).sort((a, b) => a - b);
  const offerLists = getKnownValues(group, ({ offers }) => offers);
  const eligibilities = getKnownValues(group, ({ eligibility }) => eligibility);
  const figures = {
    products: group.length,
    priced_products: prices.length,
    avg_price: getRoundedAverage(prices, 2)?.toFixed(2) ?? null,
    min_price: prices.at(0)?.toFixed(2) ?? null,
    max_price: prices.at(-1)?.toFixed(2) ?? null,
    avg_offers: getRoundedAverage(
      offerLists.map(({ length }) => length),
      1,
    ),
    fba_pct: getPercentage(offerLists.flat(), isFba),
    amazon_pct: getPercentage(offerLists, hasAmazonOffer),
    median_bsr: getRoundedMedian(getKnownValues(group, ({ rank }) => rank)),
    price_stability_pct: getRoundedMedian(
      getKnownValues(group, ({ variation }) => variation),
      1,
    ),
    eligible_pct: getPercentage(eligibilities, (status) => status === "eligible"),
    last_observed_at: group.length > 0 ? toIsoString(Math.max(...group.map(({ at }) => at))) : null,
  };
  const score: FactorScoreRecord = calculateScore(
    [
      // Without any offers, low competition isn't an advantage: nobody is selling these products.
      scoreCompetition(0.25, figures.avg_offers || null),
      scoreAmazonPresence(0.2, figures.avg_offers ? figures.amazon_pct : null),
      scoreDemand(0.2, figures.median_bsr),
      scoreStability(0.15, figures.price_stability_pct),
      scoreConcentration(offerLists),
      scoreEligibility(figures.eligible_pct),
    ],
    "Based on what your workspace has observed. Factors without data are left out, and the others count more.",
  );
  return { figures: { ...figures, opportunity: score.score, opportunity_coverage: score.coverage }, score };
}

/** Calculates a brand's figures. Leaves out the score if there are too few products to judge the whole brand. */
export function calculateBrandFigures(
  group: readonly ObservedProduct[],
): ReturnType<typeof calculateGroupFigures> {
  const { figures, score } = calculateGroupFigures(group);
  if (group.length >= MIN_BRAND_PRODUCTS) return { figures, score };
  const note = `A brand is scored once ${MIN_BRAND_PRODUCTS} of its products have been observed.`;
  return { figures: { ...figures, opportunity: null }, score: { ...score, score: null, note } };
}

/**
 * Scores how evenly the Featured Offers are spread across sellers. With fewer than three Featured Offers, it's too
 * early to judge.
 */
function scoreConcentration(offerLists: readonly Offer[][]) {
  const holderIds = offerLists.flatMap(([featured]) => featured?.seller.id ?? []);
  const offerCounts = countNames(holderIds).map(([, count]) => count);
  const highestShare = Math.round((100 * Math.max(0, ...offerCounts)) / holderIds.length);
  return scoreFactor(
    {
      key: "concentration",
      label: "Offer concentration",
      weight: 0.1,
      explanation: "Featured Offers that are spread across many sellers score higher.",
    },
    holderIds.length >= MIN_FEATURED_OFFERS ? highestShare : null,
    (share) => [11 - share / 8, `One seller holds ${share}% of the Featured Offers`],
  );
}

const scoreEligibility = (percent: number | null) =>
  scoreFactor(
    {
      key: "eligibility",
      label: "Your eligibility",
      weight: 0.1,
      explanation: "The share of checked products that your account can sell.",
    },
    percent,
    (share) => [share / 10, `${Math.round(share)}% eligible`],
  );

export function toProductRow(observed: ObservedProduct) {
  const { product, price, rank, offers, variation, eligibility } = observed;
  const fbaCount = offers?.filter(isFba).length ?? 0;
  return {
    asin: product.asin,
    title: product.title,
    image: product.image,
    subcategory: product.subcategory,
    price: price?.toFixed(2) ?? null,
    offers: offers?.length ?? null,
    fba_offers: offers ? fbaCount : null,
    fbm_offers: offers ? offers.length - fbaCount : null,
    amazon_present: offers && hasAmazonOffer(offers),
    bsr: rank,
    price_variation_pct: variation,
    eligibility,
    opportunity: calculateGroupFigures([observed]).score.score,
  };
}

/** Returns the Monday of the week, as a day number. Day 0 was a Thursday. */
const getMonday = (at: number) => toUtcDay(at) - ((toUtcDay(at) + 3) % 7);

/** Returns the day that is closest to the middle of the week. */
function findNearestDay(days: readonly Market[], monday: number): Market | undefined {
  const midweek = monday + 3;
  const getDistance = ({ at }: Market) => Math.abs(toUtcDay(at) - midweek);
  return days.toSorted((a, b) => getDistance(a) - getDistance(b))[0];
}

/**
 * Returns the median price and number of offers for each week with observations. Every product counts in every week,
 * with its observation closest to that week. Otherwise, the trend would depend on which products were looked up.
 */
export function getWeeklyTrends(group: readonly ObservedProduct[]) {
  const mondays = new Set(group.flatMap(({ days }) => days.map(({ at }) => getMonday(at))));
  const weeks = [...mondays].sort((a, b) => a - b);
  const getTrend = (getValue: (day: Market) => number | null): WeeklyValue[] => {
    const daysByProduct = group.map(({ days }) => days.filter((day) => getValue(day) !== null));
    return weeks.flatMap((monday) => {
      const nearestDays = daysByProduct.flatMap((days) => findNearestDay(days, monday) ?? []);
      const value = getRoundedMedian(
        nearestDays.map((day) => getValue(day)!),
        2,
      );
      return value === null ? [] : { week: DAY_FORMAT.format(monday * DAY), value };
    });
  };
  return {
    price_trend: getTrend(({ price }) => price),
    offers_trend: getTrend(({ offerCount }) => offerCount),
  };
}

/**
 * Counts the values in each range, from the previous limit to just below its own. The last limit must be `Infinity`.
 */
export const countByRange = (
  values: readonly number[],
  limits: readonly [label: string, under: number][],
): Bucket[] =>
  limits.map(([label, under], i) => {
    const [, previousLimit = -Infinity] = limits[i - 1] ?? [];
    return { label, count: values.filter((value) => value >= previousLimit && value < under).length };
  });

export const getPriceBuckets = (prices: readonly number[]) =>
  countByRange(prices, [
    ["Under $10", 10],
    ["$10–20", 20],
    ["$20–35", 35],
    ["$35–50", 50],
    ["$50–100", 100],
    ["$100+", Infinity],
  ]);
