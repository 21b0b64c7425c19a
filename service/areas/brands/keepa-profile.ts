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
import { getMean, sumBy } from "#shared/arithmetic.ts";
import { getBrand } from "./names.ts";

export const SAMPLE_SIZE = 40;

export interface KeepaRun {
  brand: string;
  at: number;
  tokens: number;
}

const getPrices = (days: readonly Day[]) => days.flatMap(({ price }) => price ?? []);
const getBuyBoxSellers = (days: readonly Day[]) => days.flatMap(({ offers }) => offers[0]?.seller.id ?? []);

function calculateInsights(context: MarketContext, snapshots: readonly Day[]): KeepaBrandProfile["insights"] {
  const markets = snapshots.map(({ market }) => market);
  const ranks = markets.flatMap(({ rank }) => rank ?? []).sort((a, b) => a - b);
  const getPastPrices = (dayCount: number, dayInterval: number) =>
    snapshots
      .map(({ product }) => getPrices(getLastDays(context, product, dayCount, dayInterval)))
      .filter(({ length }) => length > 0);
  /** Positive if the price fell. */
  const getAveragePriceDrop = (dayCount: number) =>
    getRoundedAverage(
      snapshots.flatMap(({ product, dayNumber, price }) => {
        const previousPrice = new Day(context, product, dayNumber - dayCount).price;
        return price && previousPrice ? (100 * (previousPrice - price)) / previousPrice : [];
      }),
      2,
    );
  const getDeviation = (prices: number[]) =>
    getMean(prices.map((price) => Math.abs(price - getMean(prices))));
  return {
    avg_buy_box: getRoundedAverage(getPrices(snapshots), 2),
    avg_buy_box_90d: getRoundedAverage(getPastPrices(90, 3).map(getMean), 2),
    avg_buy_box_365d: getRoundedAverage(getPastPrices(365, 7).map(getMean), 2),
    avg_buy_box_deviation: getRoundedAverage(getPastPrices(30, 1).map(getDeviation), 2),
    avg_rating: getRoundedAverage(
      markets.flatMap(({ rating }) => rating ?? []),
      1,
    ),
    avg_review_count: getRoundedAverage(markets.map(({ reviewCount }) => reviewCount)),
    seller_count: new Set(snapshots.flatMap(({ offers }) => offers.map(({ seller }) => seller.id))).size,
    fba_pct: getPercentage(
      snapshots.flatMap(({ offers }) => offers[0] ?? []),
      ({ fulfillment }) => fulfillment !== "FBM",
    ),
    sold_by_amazon_pct: getPercentage(snapshots, ({ hasAmazon }) => hasAmazon),
    price_change_30d_pct: getAveragePriceDrop(30),
    price_change_90d_pct: getAveragePriceDrop(90),
    avg_offers_new: getRoundedAverage(
      markets.map(({ offerCount }) => offerCount),
      1,
    ),
    avg_offers_fba: getRoundedAverage(
      markets.map(({ fbaCount }) => fbaCount),
      1,
    ),
    avg_offers_fbm: getRoundedAverage(
      markets.map(({ offerCount, fbaCount }) => offerCount - fbaCount),
      1,
    ),
    best_rank: ranks.at(0) ?? null,
    worst_rank: ranks.at(-1) ?? null,
    related_categories: [...new Set(snapshots.map(({ product }) => product.leaf.id))].slice(0, 8),
  };
}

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

function calculateTrends(context: MarketContext, sample: readonly Day[]): KeepaBrandProfile["trends"] {
  const today = new Date(context.now);
  const times = Array.from({ length: sample.length > 0 ? 12 : 0 }, (_, i) =>
    i === 11 ? context.now : Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - 11 + i, 15),
  );
  const marketsByMonth = times.map((time) =>
    sample.flatMap(({ product }) =>
      product.listedAt <= time ? new Day(context, product, toUtcDay(time)).market : [],
    ),
  );
  return {
    months: times.map((time) => MONTH_FORMAT.format(time)),
    buy_box_median: marketsByMonth.map((markets) =>
      getRoundedMedian(
        markets.flatMap(({ price }) => price ?? []),
        2,
      ),
    ),
    sales_rank_median: marketsByMonth.map((markets) =>
      getRoundedMedian(markets.flatMap(({ rank }) => rank ?? [])),
    ),
    offers_median: marketsByMonth.map((markets) =>
      getRoundedMedian(
        markets.map(({ offerCount }) => offerCount),
        1,
      ),
    ),
    bought_past_month_sum: marketsByMonth.map(
      (markets) => sumBy(markets, ({ monthlySales }) => roundBoughtCount(monthlySales) ?? 0) || null,
    ),
    note: "Each point shows the sampled products in mid-month, the last one on the day of the research. “Bought in past month” adds up Amazon's own brackets, so it's a minimum, not a sales estimate.",
  };
}

function countBuyBoxHolders(snapshots: readonly Day[], sample: readonly Day[]): KeepaBrandProfile["sellers"] {
  const topCounts = new Map(countNames(getBuyBoxSellers(snapshots)).slice(0, 5));
  const sampleCounts = new Map(countNames(getBuyBoxSellers(sample)));
  return [...new Set([...topCounts.keys(), ...sampleCounts.keys()])].map((seller_id) => ({
    seller_id,
    buy_box_products_brand: topCounts.get(seller_id) ?? null,
    buy_box_products_sample: sampleCounts.get(seller_id) ?? 0,
  }));
}

function scoreBrand(context: MarketContext, sample: readonly Day[], insights: KeepaBrandProfile["insights"]) {
  const variations = sample.flatMap(
    ({ product }) =>
      calculateStatistics(getPrices(getLastDays(context, product, 90, 3)))?.volatility_pct ?? [],
  );
  return calculateScore(
    [
      scoreDemand(0.3, getRoundedMedian(sample.flatMap(({ rank }) => rank ?? []))),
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

export function createKeepaProfile(workspace: Workspace, { brand, at, tokens }: KeepaRun): KeepaBrandProfile {
  const context = { workspace, now: at };
  const { key, products } = getBrand(workspace.world, brand);
  const snapshots = sortBy(
    products.map((product) => new Day(context, product)),
    ({ rank }) => rank,
  );
  const sample = snapshots.slice(0, SAMPLE_SIZE);
  const insights = calculateInsights(context, snapshots);
  const prices = getPrices(sample).sort((a, b) => a - b);
  const countCategories = (level: "root" | "leaf") =>
    countNames(sample.map(({ product }) => (level === "root" ? product.category : product.leaf).name)).map(
      ([category, count]) => ({ level, category, products: count }),
    );
  return {
    brand,
    brand_key: key,
    main_category: countNames(products.map(({ category }) => category.name))[0]?.[0] ?? null,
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
