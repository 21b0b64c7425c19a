/** The sections of a product's analysis. `days` are all the days on which Keepa read the product, oldest first. */

import type {
  KeepaCompetition,
  KeepaDemand,
  KeepaPriceStatistics,
  KeepaProductAnalysis,
  KeepaRow,
} from "#core/api/records/keepa.ts";
import { KEEPA_HISTORY_RANGES } from "#features/keepa/keepa-history.ts";
import { DAY } from "#service/kernel/clock.ts";
import { getChangePct, getPercentile } from "#service/kernel/statistics.ts";
import { getMean } from "#shared/arithmetic.ts";
import { type Day, getBuyBoxShares } from "../days.ts";
import { getCompetitionParts, getWeightedScore, toScore } from "../rows.ts";
import { getSeriesStatistics, getSeriesValues, PRICE_KEYS, SERIES } from "../series.ts";

/** Returns the last `count` calendar days, or all days if `count` is null. */
export const getRecentDays = (days: readonly Day[], count: number | null) =>
  count === null ? days : days.filter(({ dayNumber }) => dayNumber > days.at(-1)!.dayNumber - count);

/** Prices are flagged if they differ from their 90-day average by at least this percentage. */
const UNUSUAL_PCT = 15;

/**
 * Builds one entry per key in `PRICE_KEYS`, each with figures for the ranges in
 * `KEEPA_HISTORY_RANGES`. `days` must hold at least one day, oldest first, because the last entry
 * supplies the current price.
 */
export function getPriceStatistics(
  days: readonly Day[],
  observed_at: string,
): Record<string, KeepaPriceStatistics> {
  return Object.fromEntries(
    PRICE_KEYS.flatMap((key) => {
      const series = SERIES[key];
      const history: KeepaPriceStatistics["history"] = Object.fromEntries(
        Object.entries(KEEPA_HISTORY_RANGES).flatMap(([range, count]) => {
          const figures = getSeriesStatistics(series, getRecentDays(days, count));
          // A range in which the series had no value is left out rather than filled with nulls, so
          // a reader of `history` must expect absent ranges.
          return figures ? [[range, figures]] : [];
        }),
      );
      // Without figures for the whole history the product never had this kind of price, so the key
      // is dropped from the result.
      if (!history.all) return [];
      const value = series.getValue(days.at(-1)!);
      const averagePrice = history["90d"]?.average;
      // Compares the latest price with the 90-day average. With an average of 20 and a price of 24
      // the change is 20, which passes the limit of 15 and gives "Well above". If either price is
      // missing, the change counts as 0 and nothing is flagged.
      const change = value && averagePrice ? getChangePct(averagePrice, value) : 0;
      const flags =
        Math.abs(change) < UNUSUAL_PCT ? [] : [`Well ${change > 0 ? "above" : "below"} its 90-day average`];
      return [[key, { label: series.label, flags, current: { value, observed_at }, history }]];
    }),
  );
}

/** Demand is seasonal if the rank in the best month is at least this much better than in the worst. */
const MIN_SEASONAL_PCT = 45;

/**
 * Averages the sales rank per calendar month and compares the best month with the worst. A lower
 * rank is better, so the ascending sort puts the best month first.
 */
function getSeasonality(days: readonly Day[]): KeepaDemand["seasonality"] {
  // Less than a year between the first and last reading can't cover a full cycle, so there is no
  // answer yet.
  if (days.at(-1)!.dayNumber - days[0]!.dayNumber < 365) return null;
  // Groups at most the last three years by UTC month, numbered 1 to 12. The same month of
  // different years falls into one group, which evens out a single odd year.
  const months = Array.from(
    Map.groupBy(getRecentDays(days, 3 * 365), ({ dayNumber }) => new Date(dayNumber * DAY).getUTCMonth() + 1),
    ([month, monthDays]) => ({ month, rank: getMean(getSeriesValues(SERIES.SALES, monthDays)) }),
  ).sort((a, b) => a.rank - b.rank);
  const bestMonth = months[0]!;
  const worstMonth = months.at(-1)!;
  // The best rank is the lower number, so the change from worst to best is negative or zero, and
  // the minus sign makes it a strength. From 20,000 to 10,000 the change is -50, so the strength
  // is 50 and the product counts as seasonal.
  const strength_pct = -getChangePct(worstMonth.rank, bestMonth.rank);
  return { strength_pct, seasonal: strength_pct >= MIN_SEASONAL_PCT, best_month: bestMonth.month };
}

export function analyzeDemand(row: KeepaRow, days: readonly Day[]): KeepaDemand {
  // The category and leaf come from the product itself, so any day would do. `days` must not be
  // empty.
  const { category, leaf } = days[0]!.product;
  const ranks = getSeriesStatistics(SERIES.SALES, getRecentDays(days, 90));
  // A positive trend means that the rank number rose, so the product sells worse than before. It
  // stays null if no rank was read in 90 days, and then there is no warning about weakening
  // demand.
  const trend = ranks?.trend_pct ?? null;
  const rank = row.bsr;
  // The leaf rank is an estimate that scales the category rank by size: rank 5,000 of 1,000,000 in
  // a leaf of 20,000 gives 100. Rounding up keeps it at 1 or more. A leaf of size 0 gets no entry.
  return {
    current_rank: { value: rank },
    monthly_sold: row.monthly_sold,
    monthly_sold_note: "Amazon shows “bought in past month” in steps, starting at 50",
    bsr_note: "Sales rank is relative to the category and isn't a count of sales",
    rank_drops: { "30d": row.rank_drops_30d ?? null, "90d": row.rank_drops_90d ?? null },
    consistency: ranks && toScore(100 - ranks.volatility_pct),
    rank_history: { "90d": { trend_pct: trend, average: ranks?.average ?? null } },
    seasonality: getSeasonality(days),
    category_ranks: rank
      ? {
          [category.name]: { rank },
          ...(leaf.size && { [leaf.name]: { rank: Math.ceil((rank * leaf.size) / category.size) } }),
        }
      : {},
    warnings: [
      Number(trend) >= 40 && `Demand is weakening. The sales rank has worsened by ${trend}% over 90 days.`,
      Number(row.rank_drops_30d) < 5 &&
        "It rarely sells. The rank dropped fewer than 5 times in 30 days, so stock may sit for a long time.",
    ].filter((text) => text !== false),
  };
}

/**
 * Looks for a falling Buy Box price and for a growing number of offers within 30 days. The two
 * checks are independent, so the list can hold none, one or both.
 */
function findPriceWarSignals(days: readonly Day[]): string[] {
  const recentDays = getRecentDays(days, 30);
  const trend = getSeriesStatistics(SERIES.BUY_BOX_SHIPPING, recentDays)?.trend_pct ?? 0;
  // Compares the first and last readings inside the window. The last day always passes the filter,
  // so both exist; with a single reading they are the same day and the difference is 0. Going from
  // 6 to 10 offers gives 4, which is enough for a signal.
  const addedOffers = recentDays.at(-1)!.market.offerCount - recentDays[0]!.market.offerCount;
  return [
    trend <= -10 &&
      `The Buy Box price fell by ${-trend}% in 30 days. Sellers may be undercutting each other.`,
    addedOffers >= 4 &&
      `There are ${addedOffers} more offers than 30 days ago. More sellers usually push the price down.`,
  ].filter((text) => text !== false);
}

export function analyzeCompetition(row: KeepaRow, days: readonly Day[]): KeepaCompetition {
  const { market, offers, hasAmazon } = days.at(-1)!;
  // The first price is reported as the minimum and the last as the maximum, so this relies on
  // `offers` being ordered from cheapest to dearest.
  const prices = offers.map(({ price }) => price);
  return {
    offers_now: row.offers,
    fba_offers: market.fbaCount,
    fbm_offers: market.offerCount - market.fbaCount,
    amazon_sells_now: hasAmazon,
    amazon_presence_90d_pct: row.amazon_presence_90d_pct,
    score: row.competition_score,
    score_note: "A rule of thumb from Keepa's history, not a forecast of your share of the sales.",
    score_parts: getCompetitionParts(row),
    offer_price_distribution:
      prices.length > 0
        ? { offers: prices.length, min: prices[0]!, max: prices.at(-1)!, median: getPercentile(prices, 0.5) }
        : null,
    buy_box_shares: getBuyBoxShares(getRecentDays(days, 90)),
    price_war_signals: findPriceWarSignals(days),
  };
}

/**
 * Expects a whole number, as `getWeightedScore` returns: 33 is still low, 34 to 54 is medium, and
 * 55 or more is high.
 */
function getRiskLevel(score: number) {
  if (score < 34) return "low";
  return score < 55 ? "medium" : "high";
}

/**
 * Turns four figures into risks from 0 to 100 and weighs them. The weights add up to 1, which
 * keeps the total on the same scale.
 */
export function calculateRisk(row: KeepaRow, { consistency }: KeepaDemand): KeepaProductAnalysis["risk"] {
  // A null risk counts as 50 and says so in its explanation, so a gap in the history neither
  // raises nor lowers the score much. `toScore` caps large values: a volatility of 25 would give
  // 125 and becomes 100.
  const createPart = (
    key: string,
    label: string,
    weight: number,
    risk: number | null,
    explanation: string,
  ) => ({
    key,
    label,
    weight,
    risk: toScore(risk ?? 50),
    explanation: risk === null ? "Too little history to tell, so this counts as average." : explanation,
  });
  // Null must reach `createPart` as null. Multiplying it directly would give 0, which would read
  // as perfectly stable prices; the `&&` below prevents that.
  const volatility = row.volatility_90d_pct;
  const parts = [
    createPart(
      "price",
      "Price swings",
      0.3,
      volatility && 5 * volatility,
      `The Buy Box price varies by ${volatility}% around its 90-day average.`,
    ),
    createPart(
      "demand",
      "Unsteady demand",
      0.25,
      consistency && 100 - consistency,
      "How much the sales rank moved over 90 days.",
    ),
    createPart(
      "amazon",
      "Amazon on the listing",
      0.25,
      row.amazon_presence_90d_pct,
      "The share of the last 90 days on which Amazon sold it.",
    ),
    createPart(
      "offers",
      "Crowded listing",
      0.2,
      row.offers && 5 * row.offers,
      `Each offer adds 5 points; there are ${row.offers}.`,
    ),
  ];
  // Part risks of 40, 40, 20 and 30 give 12 + 10 + 5 + 6 = 33, which is low. One more offer lifts
  // the last part to 35 and the total to 34, which is medium. `createPart` has already replaced
  // nulls, so the fallback mainly satisfies the type.
  const score = getWeightedScore(parts, "risk") ?? 50;
  return {
    score,
    level: getRiskLevel(score),
    parts,
    note: "Based on past prices, ranks and offers. It doesn't include IP risk or your eligibility.",
  };
}
