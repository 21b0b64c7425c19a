import { z } from "zod";
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { embeddedIpRisk } from "#service/areas/ip-risk/ip-risk.ts";
import { iso } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { pathOf } from "#service/world/categories.ts";
import { feesOf } from "#service/world/fees.ts";
import { primePrice } from "#service/world/market.ts";
import { readAt } from "#service/world/readings.ts";
import type { Product } from "#service/world/world.ts";
import { rounded } from "#shared/arithmetic.ts";
import { type Day, lastDays } from "../days.ts";
import { historyReads } from "../reads.ts";
import { keepaRow } from "../rows.ts";
import { PRICE_KEYS, productHistory } from "../series.ts";
import { competitionOf, demandOf, priceStatistics, riskOf } from "./figures.ts";
import { riskSectionsOf } from "./risk-sections.ts";

export const MOST_OFFERS = 100;

const analysisQuery = z.object({
  confirm: flag,
  history_days: z.coerce.number().int().min(1).max(365).default(90),
  ip_brands: z.string().default(""),
});

export const primeExclusivePrice = ({ product, price }: Day) => primePrice(product, price);

/** Returns Amazon's fulfillment fee in cents, at the price on that day. */
export const keepaFbaFee = ({ product, price }: Day) =>
  feesOf(product, 100 * (price ?? product.basePrice)).fulfilment;

export const referralPct = ({ category }: Product) => rounded(100 * category.referralRate, 2);

export function analysisOf(member: Context, product: Product): KeepaProductAnalysis {
  const { confirm, history_days, ip_brands } = member.query(analysisQuery);
  const summary = keepaRow(member, product);
  const offers = Math.min(MOST_OFFERS, summary.offers || 1);
  const meta = spendTokens(member, confirm, ...historyReads([product], offers, "product_analysis"));

  const days = lastDays(member, product);
  const today = days.at(-1)!;
  const demand = demandOf(summary, days);
  const prime_exclusive = primeExclusivePrice(today);
  return {
    asin: product.asin,
    title: product.title,
    image: product.image,
    brand: product.brand,
    category_path: pathOf(product.leaf).map(({ name }) => name),
    fba_fee: keepaFbaFee(today),
    referral_fee_pct: referralPct(product),
    summary,
    prices_now: { buy_box: today.price, prime_exclusive, prime_exclusive_active: prime_exclusive !== null },
    demand,
    competition: competitionOf(summary, days),
    risk: riskOf(summary, demand),
    risk_analysis: riskSectionsOf(member, product, history_days, ip_brands.split(",")),
    ip_risk: embeddedIpRisk(member, product, meta),
    series: productHistory(member, product, [
      ...PRICE_KEYS,
      "SALES",
      "COUNT_NEW",
      "COUNT_NEW_FBA",
      "COUNT_NEW_FBM",
      "COUNT_USED",
    ]),
    price: priceStatistics(days, iso(Math.min(member.now, readAt(product, today.number)))),
    meta,
  };
}
