/*
 * Builds the full analysis of a single product from its summary row, its past days and its
 * history. The summary comes first, because its number of offers decides how much is read. The
 * tokens are spent before the past days and the series are collected. Demand is calculated ahead
 * of the result, since the risk needs it too.
 */
import { z } from "zod";
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { getEmbeddedIpRisk } from "#service/areas/ip-risk/ip-risk.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { getCategoryPath } from "#service/world/categories.ts";
import { getAmazonFees } from "#service/world/fees.ts";
import { getPrimePrice } from "#service/world/market.ts";
import { getCheckTime } from "#service/world/readings.ts";
import type { Product } from "#service/world/world.ts";
import { roundTo } from "#shared/arithmetic.ts";
import { type Day, getLastDays } from "../days.ts";
import { createHistoryReads } from "../reads.ts";
import { createKeepaRow } from "../rows.ts";
import { getProductHistory, PRICE_KEYS } from "../series.ts";
import { analyzeCompetition, analyzeDemand, calculateRisk, getPriceStatistics } from "./figures.ts";
import { getRiskSections } from "./risk-sections.ts";

/**
 * Limits the offers that are read for an analysis. The number of offers in the summary isn't cut.
 */
export const MAX_OFFERS = 100;

/**
 * Query values arrive as text, so the days are converted to a number first: “30” becomes 30, while
 * 0, 400 and 7.5 are refused. `ip_brands` is a single text with commas between the brands.
 */
const analysisQuery = z.object({
  confirm: flag,
  history_days: z.coerce.number().int().min(1).max(365).default(90),
  ip_brands: z.string().default(""),
});

export const getPrimeExclusivePrice = ({ product, price }: Day) => getPrimePrice(product, price);

/** Returns Amazon's fulfillment fee in cents, at the price on that day. */
export const getFbaFee = ({ product, price }: Day) =>
  getAmazonFees(product, 100 * (price ?? product.basePrice)).fulfilment;

/**
 * Rounding removes floating-point noise: a rate of 0.07 gives 7 instead of 7.000000000000001.
 */
export const getReferralPct = ({ category }: Product) => roundTo(100 * category.referralRate, 2);

export function analyzeProduct(context: Context, product: Product): KeepaProductAnalysis {
  const { confirm, history_days, ip_brands } = context.parseQuery(analysisQuery);
  const summary = createKeepaRow(context, product);
  // Reads at least one offer and at most `MAX_OFFERS`: 0 offers count as 1, and 250 count as 100.
  const offers = Math.min(MAX_OFFERS, summary.offers || 1);
  const meta = spendTokens(context, {
    isConfirmed: confirm,
    reads: createHistoryReads([product], offers, "product_analysis"),
  });

  // `history_days` doesn't shorten this list; it only applies to the risk sections.
  const days = getLastDays(context, product);
  // The days end with the current one, which supplies the prices and the fee shown as today's.
  const today = days.at(-1)!;
  const demand = analyzeDemand(summary, days);
  const prime_exclusive = getPrimeExclusivePrice(today);
  // Null for `prime_exclusive` means that there's no such price now, and the active flag is
  // derived from it so that the two can't disagree. The time given to the price statistics is
  // capped at the present, because today's check may still lie ahead.
  return {
    asin: product.asin,
    title: product.title,
    image: product.image,
    brand: product.brand,
    category_path: getCategoryPath(product.leaf).map(({ name }) => name),
    fba_fee: getFbaFee(today),
    referral_fee_pct: getReferralPct(product),
    summary,
    prices_now: { buy_box: today.price, prime_exclusive, prime_exclusive_active: prime_exclusive !== null },
    demand,
    competition: analyzeCompetition(summary, days),
    risk: calculateRisk(summary, demand),
    risk_analysis: getRiskSections(context, product, history_days, ip_brands.split(",")),
    ip_risk: getEmbeddedIpRisk(context, product, meta),
    series: getProductHistory(context, product, [
      ...PRICE_KEYS,
      "SALES",
      "COUNT_NEW",
      "COUNT_NEW_FBA",
      "COUNT_NEW_FBM",
      "COUNT_USED",
    ]),
    price: getPriceStatistics(
      days,
      toIsoString(Math.min(context.now, getCheckTime(product, today.dayNumber))),
    ),
    meta,
  };
}
