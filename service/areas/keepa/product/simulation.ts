/*
 * Works out what one unit would have earned at the product's past prices, after fees and costs.
 * The member's terms override the estimated fees, and the member's settings choose between new and
 * used prices. Percentiles of the daily prices then give a cautious, a middle and a hopeful
 * scenario, and the middle one is repeated with other fee levels.
 */
import { z } from "zod";
import type { KeepaScenario, KeepaSimulation } from "#core/api/records/keepa.ts";
import { getMemberSettings } from "#service/areas/sourcing/criteria.ts";
import { amount, decimal } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { calculateStatistics, getPercentile } from "#service/kernel/statistics.ts";
import { parseTypedBody } from "#service/kernel/typed-values.ts";
import type { Product } from "#service/world/world.ts";
import { roundTo } from "#shared/arithmetic.ts";
import { Day, getLastDays } from "../days.ts";
import { getBuyBoxSeries, getSeriesValues, SERIES } from "../series.ts";
import { getFbaFee, getReferralPct } from "./analysis.ts";

/**
 * The referral rate must stay under 100 because the break-even price divides by 1 minus the rate,
 * which would be zero or negative otherwise.
 */
const termsSchema = z.object({
  cost: decimal.transform(Number),
  referral_pct: amount.refine((text) => !(Number(text) >= 100), "Enter a rate under 100").nullish(),
  fba_fee: amount.nullish(),
  other_costs: amount.default("0").transform(Number),
  days: z.number().int().min(1).nullish(),
});

/**
 * Each factor multiplies the referral and FBA fees together, not just one of them.
 */
const FEE_LEVELS = { "−10%": 0.9, "+10%": 1.1, "+20%": 1.2 };
const UNKNOWN_SCENARIO: KeepaScenario = {
  price: null,
  fees: null,
  profit: null,
  roi_pct: null,
  margin_pct: null,
};

/** Calculates the profit per unit at past prices, for the condition chosen in the member's settings. */
export function simulateProfit(context: Context, product: Product): KeepaSimulation {
  const input = parseTypedBody(context, termsSchema);
  const series = getBuyBoxSeries(getMemberSettings(context));
  // A null `days` becomes undefined, which counts as leaving the argument out.
  const prices = getSeriesValues(series, getLastDays(context, product, input.days ?? undefined));
  const referralRate = Number(input.referral_pct ?? getReferralPct(product)) / 100;
  // Only the looked-up fee is divided by 100; a fee typed by the member is used as it is. `??`
  // keeps a typed fee of 0 instead of replacing it.
  const fbaFee = Number(input.fba_fee ?? getFbaFee(new Day(context, product)) / 100);
  const outlay = input.cost + input.other_costs;

  // At a price of 25 with a 15% referral rate, an FBA fee of 4 and an outlay of 10, the fees are
  // 7.75 and the profit is 7.25, so the ROI is 72.5% and the margin 29%. It must only run if there
  // are prices.
  function calculateScenario(percentile: number, feeLevel = 1) {
    const price = getPercentile(prices, percentile);
    const fees = roundTo((price * referralRate + fbaFee) * feeLevel, 2);
    const profit = roundTo(price - fees - outlay, 2);
    // With no outlay there is nothing to divide by, so the ROI is unknown rather than infinite.
    const roi_pct = outlay > 0 ? roundTo((100 * profit) / outlay, 1) : null;
    return { price, fees, profit, roi_pct, margin_pct: roundTo((100 * profit) / price, 1) };
  }

  const hasPrices = prices.length > 0;
  // The break-even price needs no price history, so it is given even if the scenarios are unknown.
  // With the terms above it is 14 / 0.85, or 16.47.
  return {
    scenarios: hasPrices
      ? {
          conservative: calculateScenario(0.2),
          expected: calculateScenario(0.5),
          optimistic: calculateScenario(0.8),
        }
      : { expected: UNKNOWN_SCENARIO },
    breakeven_price: Math.max(0, roundTo((outlay + fbaFee) / (1 - referralRate), 2)),
    volatility_risk: calculateStatistics(prices)?.volatility_pct ?? null,
    fee_sensitivity_at_expected_price: Object.fromEntries(
      Object.entries(hasPrices ? FEE_LEVELS : {}).map(([name, level]) => [
        name,
        { profit: calculateScenario(0.5, level).profit },
      ]),
    ),
    note: `Uses the ${series === SERIES.USED ? "lowest used" : "Buy Box"} prices of ${prices.length} days and today's fees. Storage, returns and tax aren't included.`,
  };
}
