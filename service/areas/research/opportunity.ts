/** How attractive a product looks, and what speaks against it: the same on its page and in a lead. */
import type { ProductOpportunity, RiskFlag } from "#core/api/records/research.ts";
import type { LeadEligibility, SourcingSettings } from "#core/api/records/sourcing.ts";
import { DAY } from "#service/kernel/clock.ts";
import type { Product, World } from "#service/world/world.ts";

/** A product as an analysis found it. */
export interface Judged {
  product: Product;
  at: number;
  criteria: SourcingSettings;
  eligibility: LeadEligibility;
  roi: number | null;
}

const share = (value: number) => Math.round(100 * Math.min(1, Math.max(0, value)));

/** The span of the Buy Box price in the last eight weeks, as a share of its highest. */
function priceSwing(world: World, { product, at }: Judged): number | null {
  const prices = [0, 14, 28, 42, 56].flatMap((days) => world.market(product, at - days * DAY).price ?? []);
  return prices.length < 2 ? null : 1 - Math.min(...prices) / Math.max(...prices);
}

/** Parts that can't be judged are left out, and the others weigh more. */
export function opportunityOf(world: World, judged: Judged, now: number): ProductOpportunity {
  const { product, at, criteria, eligibility, roi } = judged;
  const { monthlySales, offerCount, amazonPrice } = world.market(product, at);
  const swing = priceSwing(world, judged);
  const part = (key: string, weight: number, value: number | null, explanation: string) => ({
    key,
    weight: weight / 100,
    score: value === null ? null : share(value),
    explanation,
  });
  const components = [
    part(
      "profitability",
      30,
      roi === null ? null : roi / (2 * (Number(criteria.min_roi_pct) || 30)),
      "ROI against your minimum ROI",
    ),
    part("demand", 20, Math.log10(1 + monthlySales) / 3.3, "Estimated sales per month"),
    part(
      "competition",
      13,
      1 - offerCount / 20 - (amazonPrice === null ? 0 : 0.4),
      "Number of offers, and Amazon on the listing",
    ),
    part("price_stability", 12, swing === null ? null : 1 - 2.5 * swing, "How much the Buy Box price moved"),
    part(
      "eligibility",
      12,
      { eligible: 1, restricted: 0, unknown: null }[eligibility],
      "Whether your account can sell it",
    ),
    part("match_confidence", 8, null, "Supplier-to-Amazon matches only"),
    part("freshness", 5, 1 - Math.floor((now - at) / DAY) / 60, "How recent the data is"),
  ];
  const known = components.filter(({ score }) => score !== null);
  const weight = known.reduce((sum, it) => sum + it.weight, 0);
  return {
    score: Math.round(known.reduce((sum, it) => sum + it.score! * it.weight, 0) / weight),
    confidence: weight > 0.9 ? "high" : weight > 0.7 ? "medium" : "low",
    components,
    missing: components.filter(({ score }) => score === null).map(({ key }) => key),
    disclaimer: "A triage aid, not a sales or profit prediction.",
  };
}

export function riskFlagsOf(world: World, judged: Judged): RiskFlag[] {
  const { product, at, criteria } = judged;
  const { amazonPrice, offerCount, rank } = world.market(product, at);
  const names = (brands: string[]) =>
    brands.some((brand) => brand.toLowerCase() === product.brand.toLowerCase());
  const rules: [boolean, RiskFlag["severity"], string, string][] = [
    [names(criteria.ip_risk_brands), "critical", "ip_risk_brand", "The brand is on your list of IP risks."],
    [names(criteria.excluded_brands), "warning", "excluded_brand", "The brand is one that you skip."],
    [product.hazmat, "warning", "hazmat", "Amazon may treat it as dangerous goods."],
    [amazonPrice !== null, "warning", "amazon_on_listing", "Amazon sells this product itself."],
    [
      offerCount > (criteria.max_offer_count ?? Infinity),
      "warning",
      "too_many_offers",
      "It has more sellers than your limit.",
    ],
    [
      (rank ?? 0) > (criteria.max_bsr ?? Infinity),
      "warning",
      "slow_seller",
      "It ranks worse than your limit.",
    ],
    [
      (priceSwing(world, judged) ?? 0) > 0.25,
      "info",
      "volatile_price",
      "The Buy Box price moved by more than a quarter in eight weeks.",
    ],
  ];
  return rules.flatMap(([applies, severity, code, message]) => (applies ? { code, severity, message } : []));
}
