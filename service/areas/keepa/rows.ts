/*
 * Builds the row that stands for a product in Keepa lists, along with the scores shown in it.
 * `createKeepaRow` combines the product's current market with statistics over its last 90 days,
 * and feeds the same figures to `getCompetitionParts` and `getWeightedScore`. The product analysis
 * reuses the scoring helpers for its risk score. `getRowsWithIpRisk` adds an IP risk summary on
 * top if the member filters by it.
 */
import type { KeepaRow, KeepaScorePart } from "#core/api/records/keepa.ts";
import { ipRiskFilterActive } from "#features/ip-risk/list-filter.ts";
import { normalizeIpRiskSettings } from "#features/ip-risk/settings.ts";
import { getIpRiskSummary } from "#service/areas/ip-risk/ip-risk.ts";
import { getMemberSettings } from "#service/areas/sourcing/criteria.ts";
import { isLead } from "#service/areas/sourcing/leads/leads.ts";
import { isWatched } from "#service/areas/sourcing/watchlists.ts";
import { toUtcDay } from "#service/kernel/clock.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Product } from "#service/world/world.ts";
import { clampPercent, sumBy } from "#shared/arithmetic.ts";
import { Day, getLastDays, getPercentageOfDays, type MarketContext } from "./days.ts";
import { getSeriesStatistics, SERIES } from "./series.ts";

/**
 * Rounds down the way Amazon does: to a multiple of 10,000, 1,000 or 100, or to 50. Returns null below 50, because
 * Amazon shows nothing then.
 */
export function roundBoughtCount(sales: number): number | null {
  // The steps must run from largest to smallest, because the first one that fits is taken. 2,345
  // sales use the step 1000 and give 2000, while 75 sales use the step 50 and give 50.
  const step = [10_000, 1000, 100, 50].find((it) => sales >= it);
  return step ? Math.floor(sales / step) * step : null;
}

/** Keepa sees at most about two rank drops a day, no matter how many units sell. */
const MAX_MONTHLY_DROPS = 60;

/** Only counts full months of 30 days. */
export function countRankDrops(context: MarketContext, product: Product, days: number): number {
  let drops = 0;
  // Walks back in blocks of 30 days and stops before a block that wouldn't fit: 90 days give three
  // blocks, 45 days only one.
  for (let daysAgo = 0; daysAgo + 30 <= days; daysAgo += 30) {
    const lastDay = toUtcDay(context.now) - daysAgo;
    // Counts the listing day itself, so a product listed nine days before the block's end was
    // listed for 10 of its 30 days.
    const daysListed = Math.min(30, lastDay - toUtcDay(product.listedAt) + 1);
    // Earlier blocks lie even further before the listing date, so the loop can stop here.
    if (daysListed <= 0) break;
    // The sales level on the block's last day stands for the whole block.
    const { monthlySales } = new Day(context, product, lastDay).market;
    // The curve follows sales closely while they are low and flattens towards 60. In a full block,
    // 6 monthly sales give 6 drops, 60 give 38 and 300 give 60. A block that was only half listed
    // counts half, so 60 sales give 19.
    drops += Math.round(
      (daysListed / 30) * MAX_MONTHLY_DROPS * (1 - Math.exp(-monthlySales / MAX_MONTHLY_DROPS)),
    );
  }
  return drops;
}

export const getAmazonPresence = (days: readonly Day[]) => getPercentageOfDays(days, (day) => day.hasAmazon);

export const toScore = (value: number) => Math.round(clampPercent(value));

/**
 * Used for both the competition score and the risk; `kind` picks the field to weigh. The weights
 * must add up to 1 for the result to stay between 0 and 100.
 */
export function getWeightedScore(parts: readonly KeepaScorePart[], kind: "score" | "risk"): number | null {
  // One unknown part makes the total unknown. Otherwise `Number(null)` would count it as 0 and
  // drag the score down.
  if (parts.some((part) => part[kind] === null)) return null;
  return Math.round(sumBy(parts, (part) => part.weight * Number(part[kind])));
}

/**
 * Just the figures the score needs, so that both a finished row and one still being built can be
 * passed.
 */
type CompetitionFigures = Pick<KeepaRow, "offers" | "amazon_presence_90d_pct" | "volatility_90d_pct">;

/**
 * Higher is better here, unlike in the risk parts. With 5 offers, Amazon present on 20% of days
 * and a volatility of 4, the parts are 76, 80 and 80, which weigh up to 78. Without offers the
 * first part is null, and so is the total score.
 */
export const getCompetitionParts = ({
  offers,
  amazon_presence_90d_pct: amazon,
  volatility_90d_pct: volatility,
}: CompetitionFigures): KeepaScorePart[] => [
  {
    key: "offers",
    label: "Few offers",
    score: offers ? toScore(106 - 6 * offers) : null,
    weight: 0.4,
    explanation: offers
      ? `Each offer after the first costs 6 points; there are ${offers}.`
      : "Nobody offers it now.",
  },
  {
    key: "amazon",
    label: "Amazon absent",
    score: amazon === null ? null : toScore(100 - amazon),
    weight: 0.35,
    explanation: "The share of the last 90 days on which Amazon didn't sell it.",
  },
  {
    key: "price",
    label: "Stable prices",
    score: volatility === null ? null : toScore(100 - 5 * volatility),
    weight: 0.25,
    explanation:
      "Sellers who undercut each other move the Buy Box price; each percent of volatility costs 5 points.",
  },
];

/** Returns a product as all Keepa lists show it. The caller spends the tokens. */
export function createKeepaRow(context: MarketContext, product: Product): KeepaRow {
  const { asin, title, brand, category, image } = product;
  const days = getLastDays(context, product, 90);
  const { price, rank, offerCount, monthlySales } = new Day(context, product).market;
  const priceStatistics = getSeriesStatistics(SERIES.BUY_BOX_SHIPPING, days);
  // The row and its score share this object, so the score always matches the figures shown beside
  // it.
  const competitionFigures = {
    offers: offerCount,
    amazon_presence_90d_pct: getAmazonPresence(days),
    volatility_90d_pct: priceStatistics?.volatility_pct ?? null,
  };
  return {
    asin,
    title,
    brand,
    category: category.name,
    image,
    buy_box: price,
    buy_box_avg_90d: priceStatistics?.average ?? null,
    bsr: rank,
    monthly_sold: roundBoughtCount(monthlySales),
    rank_drops_30d: countRankDrops(context, product, 30),
    rank_drops_90d: countRankDrops(context, product, 90),
    ...competitionFigures,
    competition_score: getWeightedScore(getCompetitionParts(competitionFigures), "score"),
    in_leads: isLead(context.workspace, asin),
    in_watchlist: isWatched(context.workspace, asin),
  };
}

/**
 * Returns the products' rows. If the member filters by IP risk, the rows include it, so that the page can hide the
 * risky ones.
 */
export function getRowsWithIpRisk(context: Context, products: readonly Product[]): KeepaRow[] {
  // The settings are normalized once, outside the loop, as they are the same for every product.
  const settings = normalizeIpRiskSettings(getMemberSettings(context).ip_risk);
  // If the filter is off, spreading `false` adds nothing, so the rows have no `ip_risk_summary`
  // and the summary isn't computed.
  return products.map((product) => ({
    ...createKeepaRow(context, product),
    ...(ipRiskFilterActive(settings.filter) && {
      ip_risk_summary: getIpRiskSummary(context, product, settings),
    }),
  }));
}
