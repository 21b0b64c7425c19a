import { z } from "zod";
import type { KeepaScenario, KeepaSimulation } from "#core/api/records/keepa.ts";
import { settingsOf } from "#service/areas/sourcing/criteria.ts";
import { amount, decimal } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { percentileOf, statisticsOf } from "#service/kernel/statistics.ts";
import { typedBody } from "#service/kernel/typed-values.ts";
import type { Product } from "#service/world/world.ts";
import { rounded } from "#shared/arithmetic.ts";
import { Day, lastDays } from "../days.ts";
import { buyBoxFor, SERIES, valuesOf } from "../series.ts";
import { keepaFbaFee, referralPct } from "./analysis.ts";

const terms = z.object({
  cost: decimal.transform(Number),
  referral_pct: amount.refine((text) => !(Number(text) >= 100), "Enter a rate under 100").nullish(),
  fba_fee: amount.nullish(),
  other_costs: amount.default("0").transform(Number),
  days: z.number().int().min(1).nullish(),
});

const FEE_LEVELS = { "−10%": 0.9, "+10%": 1.1, "+20%": 1.2 };
const UNKNOWN: KeepaScenario = { price: null, fees: null, profit: null, roi_pct: null, margin_pct: null };

/** Calculates the profit per unit at past prices, for the condition chosen in the member's settings. */
export function simulationOf(member: Context, product: Product): KeepaSimulation {
  const asked = typedBody(member, terms);
  const series = buyBoxFor(settingsOf(member));
  const prices = valuesOf(series, lastDays(member, product, asked.days ?? undefined));
  const rate = Number(asked.referral_pct ?? referralPct(product)) / 100;
  const fbaFee = Number(asked.fba_fee ?? keepaFbaFee(new Day(member, product)) / 100);
  const outlay = asked.cost + asked.other_costs;

  function scenario(share: number, feeLevel = 1) {
    const price = percentileOf(prices, share);
    const fees = rounded((price * rate + fbaFee) * feeLevel, 2);
    const profit = rounded(price - fees - outlay, 2);
    const roi_pct = outlay > 0 ? rounded((100 * profit) / outlay, 1) : null;
    return { price, fees, profit, roi_pct, margin_pct: rounded((100 * profit) / price, 1) };
  }

  const hasPrices = prices.length > 0;
  return {
    scenarios: hasPrices
      ? { conservative: scenario(0.2), expected: scenario(0.5), optimistic: scenario(0.8) }
      : { expected: UNKNOWN },
    breakeven_price: Math.max(0, rounded((outlay + fbaFee) / (1 - rate), 2)),
    volatility_risk: statisticsOf(prices)?.volatility_pct ?? null,
    fee_sensitivity_at_expected_price: Object.fromEntries(
      Object.entries(hasPrices ? FEE_LEVELS : {}).map(([name, level]) => [
        name,
        { profit: scenario(0.5, level).profit },
      ]),
    ),
    note: `Uses the ${series === SERIES.USED ? "lowest used" : "Buy Box"} prices of ${prices.length} days and today's fees. Storage, returns and tax aren't included.`,
  };
}
