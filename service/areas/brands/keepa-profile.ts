/**
 * Calculates the result of Keepa brand research. Only the run itself is stored, because its result can be recalculated
 * at any time.
 */

import type { KeepaBrandProduct, KeepaBrandProfile } from "#core/api/records/brands.ts";
import { Day, lastDays, type Reader } from "#service/areas/keepa/days.ts";
import { amazonPresence, boughtBracket } from "#service/areas/keepa/rows.ts";
import {
  amazonFactor,
  competitionFactor,
  demandFactor,
  factor,
  factorScore,
  stabilityFactor,
} from "#service/areas/research/factor-score.ts";
import { priceBuckets } from "#service/areas/research/observed-groups.ts";
import { dayOf, iso, isoDate, MONTH_NAME } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import { averageOf, roundedMedian, shareOf, statisticsOf, tally } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { meanOf, sumOf } from "#shared/arithmetic.ts";
import { brandNamed } from "./names.ts";

export const SAMPLE_SIZE = 40;

export interface KeepaRun {
  brand: string;
  at: number;
  tokens: number;
}

const pricesOn = (days: readonly Day[]) => days.flatMap(({ price }) => price ?? []);
const holdersOf = (days: readonly Day[]) => days.flatMap(({ offers }) => offers[0]?.seller.id ?? []);

function insightsOf(reader: Reader, all: readonly Day[]): KeepaBrandProfile["insights"] {
  const markets = all.map(({ market }) => market);
  const ranks = markets.flatMap(({ rank }) => rank ?? []).sort((a, b) => a - b);
  const pastPrices = (count: number, step: number) =>
    all
      .map(({ product }) => pricesOn(lastDays(reader, product, count, step)))
      .filter(({ length }) => length > 0);
  /** Positive if the price fell. */
  const priceFall = (count: number) =>
    averageOf(
      all.flatMap(({ product, number, price }) => {
        const before = new Day(reader, product, number - count).price;
        return price && before ? (100 * (before - price)) / before : [];
      }),
      2,
    );
  const deviationOf = (prices: number[]) => meanOf(prices.map((price) => Math.abs(price - meanOf(prices))));
  return {
    avg_buy_box: averageOf(pricesOn(all), 2),
    avg_buy_box_90d: averageOf(pastPrices(90, 3).map(meanOf), 2),
    avg_buy_box_365d: averageOf(pastPrices(365, 7).map(meanOf), 2),
    avg_buy_box_deviation: averageOf(pastPrices(30, 1).map(deviationOf), 2),
    avg_rating: averageOf(
      markets.flatMap(({ rating }) => rating ?? []),
      1,
    ),
    avg_review_count: averageOf(markets.map(({ reviewCount }) => reviewCount)),
    seller_count: new Set(all.flatMap(({ offers }) => offers.map(({ seller }) => seller.id))).size,
    fba_pct: shareOf(
      all.flatMap(({ offers }) => offers[0] ?? []),
      ({ fulfillment }) => fulfillment !== "FBM",
    ),
    sold_by_amazon_pct: shareOf(all, ({ hasAmazon }) => hasAmazon),
    price_change_30d_pct: priceFall(30),
    price_change_90d_pct: priceFall(90),
    avg_offers_new: averageOf(
      markets.map(({ offerCount }) => offerCount),
      1,
    ),
    avg_offers_fba: averageOf(
      markets.map(({ fbaCount }) => fbaCount),
      1,
    ),
    avg_offers_fbm: averageOf(
      markets.map(({ offerCount, fbaCount }) => offerCount - fbaCount),
      1,
    ),
    best_rank: ranks.at(0) ?? null,
    worst_rank: ranks.at(-1) ?? null,
    related_categories: [...new Set(all.map(({ product }) => product.leaf.id))].slice(0, 8),
  };
}

const productRow = (reader: Reader, { product, market, offers }: Day): KeepaBrandProduct => ({
  asin: product.asin,
  title: product.title,
  category: product.leaf.name,
  image: product.image,
  buy_box: market.price,
  bsr: market.rank,
  offers: market.offerCount,
  rating: market.rating,
  reviews: market.reviewCount,
  monthly_sold: boughtBracket(market.monthlySales),
  amazon_presence_90d_pct: amazonPresence(lastDays(reader, product, 90)),
  listed_since: isoDate(product.listedAt),
  buy_box_seller: offers[0]?.seller.id ?? null,
});

function trendsOf(reader: Reader, sample: readonly Day[]): KeepaBrandProfile["trends"] {
  const today = new Date(reader.now);
  const moments = Array.from({ length: sample.length > 0 ? 12 : 0 }, (_, i) =>
    i === 11 ? reader.now : Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - 11 + i, 15),
  );
  const months = moments.map((at) =>
    sample.flatMap(({ product }) =>
      product.listedAt <= at ? new Day(reader, product, dayOf(at)).market : [],
    ),
  );
  return {
    months: moments.map((at) => MONTH_NAME.format(at)),
    buy_box_median: months.map((month) =>
      roundedMedian(
        month.flatMap(({ price }) => price ?? []),
        2,
      ),
    ),
    sales_rank_median: months.map((month) => roundedMedian(month.flatMap(({ rank }) => rank ?? []))),
    offers_median: months.map((month) =>
      roundedMedian(
        month.map(({ offerCount }) => offerCount),
        1,
      ),
    ),
    bought_past_month_sum: months.map(
      (month) => sumOf(month, ({ monthlySales }) => boughtBracket(monthlySales) ?? 0) || null,
    ),
    note: "Each point shows the sampled products in mid-month, the last one on the day of the research. “Bought in past month” adds up Amazon's own brackets, so it's a minimum, not a sales estimate.",
  };
}

function buyBoxHolders(all: readonly Day[], sample: readonly Day[]): KeepaBrandProfile["sellers"] {
  const top = new Map(tally(holdersOf(all)).slice(0, 5));
  const sampled = new Map(tally(holdersOf(sample)));
  return [...new Set([...top.keys(), ...sampled.keys()])].map((seller_id) => ({
    seller_id,
    buy_box_products_brand: top.get(seller_id) ?? null,
    buy_box_products_sample: sampled.get(seller_id) ?? 0,
  }));
}

function scoreOf(reader: Reader, sample: readonly Day[], insights: KeepaBrandProfile["insights"]) {
  const variations = sample.flatMap(
    ({ product }) => statisticsOf(pricesOn(lastDays(reader, product, 90, 3)))?.volatility_pct ?? [],
  );
  return factorScore(
    [
      demandFactor(0.3, roundedMedian(sample.flatMap(({ rank }) => rank ?? []))),
      competitionFactor(0.25, insights.avg_offers_new),
      amazonFactor(0.2, insights.sold_by_amazon_pct),
      stabilityFactor(0.15, roundedMedian(variations, 1)),
      factor(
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

export function keepaProfile(workspace: Workspace, { brand, at, tokens }: KeepaRun): KeepaBrandProfile {
  const reader = { workspace, now: at };
  const { key, products } = brandNamed(workspace.world, brand);
  const all = sorted(
    products.map((product) => new Day(reader, product)),
    ({ rank }) => rank,
  );
  const sample = all.slice(0, SAMPLE_SIZE);
  const insights = insightsOf(reader, all);
  const prices = pricesOn(sample).sort((a, b) => a - b);
  const categories = (level: "root" | "leaf") =>
    tally(sample.map(({ product }) => (level === "root" ? product.category : product.leaf).name)).map(
      ([category, count]) => ({ level, category, products: count }),
    );
  return {
    brand,
    brand_key: key,
    main_category: tally(products.map(({ category }) => category.name))[0]?.[0] ?? null,
    researched_at: iso(at),
    tokens,
    asin_total: all.length,
    coverage_note:
      "Brand figures cover every product that Keepa tracks under this name. Listings that Keepa has never seen are missing.",
    sample_note: `Products, trends and price ranges come from the best-ranked products, ${SAMPLE_SIZE} at most.`,
    score: scoreOf(reader, sample, insights),
    insights,
    products: sample.map((day) => productRow(reader, day)),
    trends: trendsOf(reader, sample),
    price_range: {
      min: prices.at(0) ?? null,
      median: roundedMedian(prices, 2),
      max: prices.at(-1) ?? null,
      avg_all_products: insights.avg_buy_box,
      buckets: prices.length > 0 ? priceBuckets(prices) : [],
    },
    sellers: buyBoxHolders(all, sample),
    categories: [...categories("root"), ...categories("leaf")],
  };
}
