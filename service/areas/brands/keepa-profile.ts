/**
 * Calculates the result of Keepa brand research. Only the run itself is stored, because its result can be recalculated
 * at any time.
 */

import type { KeepaBrandProduct, KeepaBrandProfile } from "#core/api/records/brands.ts";
import { Day, getLastDays, type MarketContext } from "#service/areas/keepa/days.ts";
import { getAmazonPresence, roundBoughtCount } from "#service/areas/keepa/rows.ts";
import {
  calculateScore,
  scoreAmazonPresence,
  scoreCompetition,
  scoreDemand,
  scoreFactor,
  scoreStability,
} from "#service/areas/research/factor-score.ts";
import { getPriceBuckets } from "#service/areas/research/observed-groups.ts";
import { MONTH_FORMAT, toIsoDate, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import {
  calculateStatistics,
  countNames,
  getPercentage,
  getRoundedAverage,
  getRoundedMedian,
} from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Market } from "#service/world/world.ts";
import { getMean, sumBy } from "#shared/arithmetic.ts";
import { getBrand, getMostFrequentName } from "./names.ts";

/**
 * Limits the product rows, trends, score inputs and price range to the best-ranked products. The
 * insights still cover the whole brand. Research also reads at most this many products, so a
 * higher value raises the token cost of each run as well as the size of the profile.
 */
export const SAMPLE_SIZE = 40;

/**
 * Everything besides the workspace that a profile is calculated from. `at` becomes the current
 * time of the calculation, and `tokens` is only passed through to the result.
 */
export interface KeepaRun {
  brand: string;
  at: number;
  tokens: number;
}

/**
 * Drops days without a price, so the result can be shorter than the input or empty. Callers can
 * pass `Day` objects as well as markets, because only the `price` field is read.
 */
const getPrices = (items: readonly Pick<Day, "price">[]) =>
  items.map(({ price }) => price).filter((price) => price !== null);
const getRanks = (items: readonly Pick<Day, "rank">[]) =>
  items.map(({ rank }) => rank).filter((rank) => rank !== null);
/**
 * Treats the first offer of a day as the one that holds the buy box. A product without offers adds
 * no entry, so the counts made from this list can add up to less than the number of products.
 */
const getBuyBoxSellers = (days: readonly Day[]) =>
  days.map(({ offers }) => offers[0]?.seller.id).filter((id) => id !== undefined);

/**
 * Averages how far the prices lie from their own mean, ignoring the direction. Prices of 10, 12
 * and 14 have a mean of 12 and distances of 2, 0 and 2, which gives about 1.33.
 */
const getMeanDeviation = (prices: readonly number[]) =>
  getMean(prices.map((price) => Math.abs(price - getMean(prices))));

/**
 * Combines the average price of the snapshots with figures from three past windows. The longer
 * windows read fewer prices per product: every third day for 90 days and every seventh for 365.
 * The deviation reads each of the last 30 days, because it measures small movements.
 */
function getPriceInsights(context: MarketContext, snapshots: readonly Day[]) {
  /** Calculates a figure from each product's past prices, and averages it. Reads one price per `stepDays`. */
  function averagePastPrices(
    { lastDays, stepDays }: { lastDays: number; stepDays: number },
    calculate: (prices: readonly number[]) => number,
  ) {
    const figures: number[] = [];
    for (const { product } of snapshots) {
      const prices = getPrices(getLastDays(context, product, lastDays, stepDays));
      // A product without a price in the window is left out. Otherwise `calculate` would get an
      // empty list, and the product would distort the average of the others.
      if (prices.length > 0) figures.push(calculate(prices));
    }
    // Averages one figure per product, so a product with many known prices weighs no more than one
    // with few.
    return getRoundedAverage(figures, 2);
  }
  return {
    avg_buy_box: getRoundedAverage(getPrices(snapshots), 2),
    avg_buy_box_90d: averagePastPrices({ lastDays: 90, stepDays: 3 }, getMean),
    avg_buy_box_365d: averagePastPrices({ lastDays: 365, stepDays: 7 }, getMean),
    avg_buy_box_deviation: averagePastPrices({ lastDays: 30, stepDays: 1 }, getMeanDeviation),
  };
}

/** Returns the average price drop in percent. It's negative if prices rose. */
function getAveragePriceDrop(context: MarketContext, snapshots: readonly Day[], dayCount: number) {
  const drops: number[] = [];
  for (const { product, dayNumber, price } of snapshots) {
    // Builds the same product's day `dayCount` days before the snapshot, so both prices come from
    // the same source.
    const previousPrice = new Day(context, product, dayNumber - dayCount).price;
    // Skips the product if either price is null or zero, which also rules out a division by zero.
    // A change from 25 to 20 gives 100 * 5 / 25 = 20, and one from 20 to 25 gives -25.
    if (price && previousPrice) drops.push((100 * (previousPrice - price)) / previousPrice);
  }
  return getRoundedAverage(drops, 2);
}

/**
 * Gives each product the same weight and rounds to one decimal. Offers that aren't counted in
 * `fbaCount` are taken as FBM, so 7 offers with 4 FBA leave 3 FBM.
 */
function getOfferInsights(markets: readonly Market[]) {
  const average = (getCount: (market: Market) => number) => getRoundedAverage(markets.map(getCount), 1);
  return {
    avg_offers_new: average(({ offerCount }) => offerCount),
    avg_offers_fba: average(({ fbaCount }) => fbaCount),
    avg_offers_fbm: average(({ offerCount, fbaCount }) => offerCount - fbaCount),
  };
}

/**
 * Expects the snapshots of all the brand's products, not just the sample, and in rank order:
 * `related_categories` keeps the first eight distinct leaf categories, so the order decides which
 * ones are kept.
 */
function calculateInsights(context: MarketContext, snapshots: readonly Day[]): KeepaBrandProfile["insights"] {
  const markets = snapshots.map(({ market }) => market);
  // The comparison function is needed because the default sort compares numbers as text and would
  // put 1000 before 20. The best rank is the lowest number, so it comes first and the worst comes
  // last.
  const ranks = getRanks(markets).sort((a, b) => a - b);
  const ratings = markets.map(({ rating }) => rating).filter((rating) => rating !== null);
  // The FBA percentage is based only on products that have an offer, while the share sold by
  // Amazon is based on all snapshots. The two percentages can therefore have different bases.
  const buyBoxOffers = snapshots.map(({ offers }) => offers[0]).filter((offer) => offer !== undefined);
  return {
    ...getPriceInsights(context, snapshots),
    avg_rating: getRoundedAverage(ratings, 1),
    avg_review_count: getRoundedAverage(markets.map(({ reviewCount }) => reviewCount)),
    seller_count: new Set(snapshots.flatMap(({ offers }) => offers.map(({ seller }) => seller.id))).size,
    fba_pct: getPercentage(buyBoxOffers, ({ fulfillment }) => fulfillment !== "FBM"),
    sold_by_amazon_pct: getPercentage(snapshots, ({ hasAmazon }) => hasAmazon),
    price_change_30d_pct: getAveragePriceDrop(context, snapshots, 30),
    price_change_90d_pct: getAveragePriceDrop(context, snapshots, 90),
    ...getOfferInsights(markets),
    best_rank: ranks.at(0) ?? null,
    worst_rank: ranks.at(-1) ?? null,
    related_categories: [...new Set(snapshots.map(({ product }) => product.leaf.id))].slice(0, 8),
  };
}

/**
 * Takes the current figures from the day's market and reads another 90 days of the product for
 * Amazon's presence. The seller is null if the day has no offers.
 */
const createProductRow = (context: MarketContext, { product, market, offers }: Day): KeepaBrandProduct => ({
  asin: product.asin,
  title: product.title,
  category: product.leaf.name,
  image: product.image,
  buy_box: market.price,
  bsr: market.rank,
  offers: market.offerCount,
  rating: market.rating,
  reviews: market.reviewCount,
  monthly_sold: roundBoughtCount(market.monthlySales),
  amazon_presence_90d_pct: getAmazonPresence(getLastDays(context, product, 90)),
  listed_since: toIsoDate(product.listedAt),
  buy_box_seller: offers[0]?.seller.id ?? null,
});

/** Returns the middle of each of the last 11 months, and the current time. */
function getTrendTimes(now: number): number[] {
  const today = new Date(now);
  const times = [];
  // Counts down so that the oldest month comes first. `Date.UTC` accepts negative months: in
  // March, 11 months ago is month 2 - 11 = -9, which is April of the year before. The 15th exists
  // in every month, so no date spills over into the next one.
  for (let monthsAgo = 11; monthsAgo > 0; monthsAgo--)
    times.push(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - monthsAgo, 15));
  return [...times, now];
}

/**
 * Recalculates the sampled products for the UTC day of `time`. Products listed after that time are
 * left out, so early points can rest on fewer products than late ones.
 */
function calculateTrendPoint(context: MarketContext, sample: readonly Day[], time: number) {
  const markets = sample
    .filter(({ product }) => product.listedAt <= time)
    .map(({ product }) => new Day(context, product, toUtcDay(time)).market);
  const offerCounts = markets.map(({ offerCount }) => offerCount);
  // Products without a bought count add 0 to the sum. If the whole sum is 0, the point gets null
  // instead, so a month without data doesn't look like a month without sales.
  const boughtCount = sumBy(markets, ({ monthlySales }) => roundBoughtCount(monthlySales) ?? 0);
  return {
    month: MONTH_FORMAT.format(time),
    price: getRoundedMedian(getPrices(markets), 2),
    rank: getRoundedMedian(getRanks(markets)),
    offerCount: getRoundedMedian(offerCounts, 1),
    boughtCount: boughtCount || null,
  };
}

function calculateTrends(context: MarketContext, sample: readonly Day[]): KeepaBrandProfile["trends"] {
  // An empty sample gets no times, so all series are empty instead of holding twelve points
  // without values. The series are built from the same points, so an index means the same month in
  // each of them.
  const times = sample.length > 0 ? getTrendTimes(context.now) : [];
  const points = times.map((time) => calculateTrendPoint(context, sample, time));
  return {
    months: points.map(({ month }) => month),
    buy_box_median: points.map(({ price }) => price),
    sales_rank_median: points.map(({ rank }) => rank),
    offers_median: points.map(({ offerCount }) => offerCount),
    bought_past_month_sum: points.map(({ boughtCount }) => boughtCount),
    note: "Each point shows the sampled products in mid-month, the last one on the day of the research. “Bought in past month” adds up Amazon's own brackets, so it's a minimum, not a sales estimate.",
  };
}

/**
 * Lists the five sellers that hold the most buy boxes across the brand, followed by other holders
 * in the sample. A seller outside the top five gets null for the brand, even if it holds some
 * there. A top seller that is absent from the sample gets 0. This relies on `countNames` putting
 * the most frequent name first.
 */
function countBuyBoxHolders(snapshots: readonly Day[], sample: readonly Day[]): KeepaBrandProfile["sellers"] {
  const topCounts = new Map(countNames(getBuyBoxSellers(snapshots)).slice(0, 5));
  const sampleCounts = new Map(countNames(getBuyBoxSellers(sample)));
  return [...new Set([...topCounts.keys(), ...sampleCounts.keys()])].map((seller_id) => ({
    seller_id,
    buy_box_products_brand: topCounts.get(seller_id) ?? null,
    buy_box_products_sample: sampleCounts.get(seller_id) ?? 0,
  }));
}

/**
 * Weighs five factors whose weights add up to 1, so a new factor has to take its weight from the
 * others. Demand and stability use the sample's medians. Competition, Amazon's presence and
 * ratings use the insights of the whole brand.
 */
function scoreBrand(context: MarketContext, sample: readonly Day[], insights: KeepaBrandProfile["insights"]) {
  const variations: number[] = [];
  for (const { product } of sample) {
    // One price every three days is enough.
    const prices = getPrices(getLastDays(context, product, 90, 3));
    const statistics = calculateStatistics(prices);
    // A product whose prices yield no statistics is left out of the median variation.
    if (statistics) variations.push(statistics.volatility_pct);
  }
  // The rating formula maps 3 stars to 0, 4.2 to 6 and 5 to 10. A rating below 3 gives a negative
  // number.
  return calculateScore(
    [
      scoreDemand(0.3, getRoundedMedian(getRanks(sample))),
      scoreCompetition(0.25, insights.avg_offers_new),
      scoreAmazonPresence(0.2, insights.sold_by_amazon_pct),
      scoreStability(0.15, getRoundedMedian(variations, 1)),
      scoreFactor(
        {
          key: "reviews",
          label: "Ratings",
          weight: 0.1,
          explanation: "Products that buyers rate well score higher.",
        },
        insights.avg_rating,
        (rating) => [5 * (rating - 3), `${rating} out of 5`],
      ),
    ],
    "A ranking aid built from Keepa's data. Not a profit prediction.",
  );
}

/**
 * Looks up the brand, takes a snapshot of each product, and derives the insights from all of them
 * and most other parts from the sample. The insights must come first, because the score and the
 * price range reuse them.
 */
export function createKeepaProfile(workspace: Workspace, { brand, at, tokens }: KeepaRun): KeepaBrandProfile {
  // Uses the time of the run as the current time, so a profile that is recalculated later still
  // describes the day of the research.
  const context = { workspace, now: at };
  const { key, products } = getBrand(workspace.world, brand);
  // `getBrand` sorts by the base rank, so the products are sorted again by their rank on the day
  // of the run. The sample and the related categories depend on this order.
  const snapshots = sortBy(
    products.map((product) => new Day(context, product)),
    ({ rank }) => rank,
  );
  const sample = snapshots.slice(0, SAMPLE_SIZE);
  const insights = calculateInsights(context, snapshots);
  // Sorted in ascending order, so the first price is the minimum and the last the maximum. Without
  // any prices both are null and there are no buckets.
  const prices = getPrices(sample).sort((a, b) => a - b);
  // Counts the sample's categories at one level. The main category, by contrast, is chosen from
  // all products of the brand.
  const countCategories = (level: "root" | "leaf") =>
    countNames(sample.map(({ product }) => (level === "root" ? product.category : product.leaf).name)).map(
      ([category, count]) => ({ level, category, products: count }),
    );
  return {
    brand,
    brand_key: key,
    main_category: getMostFrequentName(products.map(({ category }) => category.name)),
    researched_at: toIsoString(at),
    tokens,
    asin_total: snapshots.length,
    coverage_note:
      "Brand figures cover every product that Keepa tracks under this name. Listings that Keepa has never seen are missing.",
    sample_note: `Products, trends and price ranges come from the best-ranked products, ${SAMPLE_SIZE} at most.`,
    score: scoreBrand(context, sample, insights),
    insights,
    products: sample.map((day) => createProductRow(context, day)),
    trends: calculateTrends(context, sample),
    price_range: {
      min: prices.at(0) ?? null,
      median: getRoundedMedian(prices, 2),
      max: prices.at(-1) ?? null,
      avg_all_products: insights.avg_buy_box,
      buckets: prices.length > 0 ? getPriceBuckets(prices) : [],
    },
    sellers: countBuyBoxHolders(snapshots, sample),
    categories: [...countCategories("root"), ...countCategories("leaf")],
  };
}
