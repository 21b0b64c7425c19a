/** Scores products and finds their risks, for product pages and leads. */

import type { ProductOpportunity, RiskFlag } from "#core/api/records/research.ts";
import type { LeadEligibility, SourcingSettings } from "#core/api/records/sourcing.ts";
import { isOnComplaintsList } from "#service/areas/ip-risk/complaints.ts";
import { DAY } from "#service/kernel/clock.ts";
import type { Product, World } from "#service/world/world.ts";
import { clamp, sumBy } from "#shared/arithmetic.ts";
import { getBuyBoxPrice, parseTimeframeDays } from "./pricing.ts";
import { getSimulatedFault } from "./simulated-faults.ts";

/** The inputs for a product's score and risks. */
export interface ScoringInput {
  product: Product;
  /**
   * The moment the market data is read for, in milliseconds. The price history is counted back
   * from here.
   */
  at: number;
  criteria: SourcingSettings;
  eligibility: LeadEligibility;
  /**
   * A percentage, like the minimum ROI in the settings. Null means unknown, which removes the
   * component from the score instead of counting as 0.
   */
  roi: number | null;
}

/** `coverage` is the total weight of the components with data, from 0 to 1. */
function getConfidence(coverage: number) {
  // Supplier matches never have a score here, so coverage reaches 0.92 at best and "high" needs
  // all the other components. Without offer data it is 0.79, which is "medium"; without an ROI it
  // is 0.62, which is "low".
  if (coverage > 0.9) return "high";
  return coverage > 0.7 ? "medium" : "low";
}

/**
 * Clamping first lets the formulas below run past their range: 1.4 becomes 100 and -0.2 becomes 0.
 */
const toPercent = (value: number) => Math.round(100 * clamp(value, 0, 1));

const hasOfferData = (product: Product) => getSimulatedFault(product) !== "no-offers";

/** Returns the percentage of products in the category that rank at least as well. */
export const getRankPercent = ({ category }: Product, rank: number) => (100 * rank) / category.size;

/** Returns the range of the Buy Box price over the configured time frame, as a share of the highest price. */
function getPriceSwing(world: World, { product, at, criteria }: ScoringInput): number | null {
  // Null means that the swing is unknown, which differs from 0, a price that didn't move.
  if (getSimulatedFault(product) === "no-history") return null;
  const span = parseTimeframeDays(criteria.buybox_timeframe) * DAY;
  // Takes five evenly spaced samples, not the whole history. For "avg90" they lie 0, 22.5, 45,
  // 67.5 and 90 days before the analysis, so a spike between two samples goes unnoticed.
  const prices = [0, 0.25, 0.5, 0.75, 1]
    .map((fraction) => getBuyBoxPrice(world, product, criteria, at - fraction * span))
    .filter((price) => price !== null);
  // One price alone can't show movement. With a lowest price of 20 and a highest of 25, the swing
  // is 1 - 20 / 25 = 0.2.
  return prices.length < 2 ? null : 1 - Math.min(...prices) / Math.max(...prices);
}

/** Calculates a product's opportunity score. Leaves out components without data, and gives the others more weight. */
export function scoreOpportunity(world: World, input: ScoringInput, now: number): ProductOpportunity {
  const { product, at, criteria, eligibility, roi } = input;
  const { monthlySales, offerCount, amazonPrice } = world.getMarket(product, at);
  const swing = getPriceSwing(world, input);
  // A minimum of 0 or a missing one becomes 30, which also keeps the division by twice this value
  // from dividing by zero.
  const minRoi = Number(criteria.min_roi_pct) || 30;
  const expectedSales = (monthlySales * Number(criteria.expected_sales_share_pct)) / 100;
  const amazonPenalty = amazonPrice === null ? 0 : 0.4;
  const ageInDays = Math.floor((now - at) / DAY);
  /** A component's value is from 0 to 1. Its score is the percentage. */
  const createComponent = (key: string, weight: number, value: number | null, explanation: string) => ({
    key,
    weight: weight / 100,
    score: value === null ? null : toPercent(value),
    explanation,
  });
  // The weights add up to 100. An ROI equal to the minimum scores 50, and twice the minimum scores
  // 100. Demand is logarithmic: 99 expected sales give 2 / 2.3, so 87, and about 199 reach the
  // top. Five offers with Amazon among the sellers give 1 - 0.25 - 0.4, so 35. A price swing of
  // 0.2 scores 50, and from 0.4 on the score is 0. Data that is 15 days old scores 75, and after
  // 60 days 0.
  const components = [
    createComponent(
      "profitability",
      30,
      roi === null ? null : roi / (2 * minRoi),
      "ROI against your minimum ROI",
    ),
    createComponent(
      "demand",
      20,
      Math.log10(1 + expectedSales) / 2.3,
      "Your expected share of the estimated sales per month",
    ),
    createComponent(
      "competition",
      13,
      hasOfferData(product) ? 1 - offerCount / 20 - amazonPenalty : null,
      "Number of offers, and Amazon on the listing",
    ),
    createComponent(
      "price_stability",
      12,
      swing === null ? null : 1 - 2.5 * swing,
      "How much the Buy Box price moved",
    ),
    createComponent(
      "eligibility",
      12,
      { eligible: 1, restricted: 0, unknown: null }[eligibility],
      "Whether your account can sell it",
    ),
    createComponent("match_confidence", 8, null, "Supplier-to-Amazon matches only"),
    createComponent("freshness", 5, 1 - ageInDays / 60, "How recent the data is"),
  ];
  const knownComponents = components.filter(({ score }) => score !== null);
  // Can't be 0, because demand and freshness have a value for any product. Dividing by it below
  // rescales the score to the components that are known.
  const weight = sumBy(knownComponents, (it) => it.weight);
  return {
    score: Math.round(sumBy(knownComponents, (it) => it.score! * it.weight) / weight),
    confidence: getConfidence(weight),
    components,
    missing: components.filter(({ score }) => score === null).map(({ key }) => key),
    disclaimer: "A triage aid, not a sales or profit prediction.",
  };
}

/**
 * Evaluates a fixed table of rules and returns those that apply, in the order of the table rather
 * than by severity. Unknown data or a limit that isn't set leaves a rule out instead of raising a
 * flag.
 */
export function findRiskFlags(world: World, input: ScoringInput): RiskFlag[] {
  const { product, at, criteria, roi } = input;
  const { amazonPrice, offerCount, rank } = world.getMarket(product, at);
  // A missing rank stays null here, so that the rules below can tell it from a very good rank.
  const topPercent = rank && getRankPercent(product, rank);
  // Compares whole brand names and ignores case, so part of a name doesn't match.
  const includesBrand = (brands: string[]) =>
    brands.some((brand) => brand.toLowerCase() === product.brand.toLowerCase());
  // An unknown swing counts as 0 and so never raises the volatility flag.
  const priceSwing = getPriceSwing(world, input) ?? 0;
  // The rules about Amazon and the number of offers also check `hasOfferData`, because the market
  // figures exist even when missing offers are simulated. Limits that aren't set become Infinity,
  // which nothing exceeds. The two rank rules share one code and differ only in the message, so
  // the code alone doesn't tell which limit was crossed.
  const rules: (RiskFlag & { applies: boolean })[] = [
    {
      applies: includesBrand(criteria.ip_risk_brands),
      severity: "critical",
      code: "ip_risk_brand",
      message: "The brand is on your list of IP risks.",
    },
    {
      applies: isOnComplaintsList(product),
      severity: "critical",
      code: "ip_risk_reported",
      message: "Sellers have reported complaints by this brand.",
    },
    {
      applies: includesBrand(criteria.excluded_brands),
      severity: "warning",
      code: "brand",
      message: "Excluded in your settings.",
    },
    {
      applies: roi !== null && roi < 0,
      severity: "critical",
      code: "negative_profit",
      message: "It loses money at this cost and price.",
    },
    {
      applies: product.hazmat,
      severity: "warning",
      code: "hazmat",
      message: "Amazon may treat it as dangerous goods.",
    },
    {
      applies: hasOfferData(product) && amazonPrice !== null,
      severity: "warning",
      code: "amazon_on_listing",
      message: "Amazon sells this product itself.",
    },
    {
      applies: hasOfferData(product) && offerCount > (criteria.max_offer_count ?? Infinity),
      severity: "warning",
      code: "crowded_listing",
      message: "It has more sellers than your limit.",
    },
    {
      applies:
        (rank ?? 0) > (criteria.max_bsr ?? Infinity) ||
        (topPercent ?? 0) > Number(criteria.max_bsr_pct ?? Infinity),
      severity: "warning",
      code: "bsr_out_of_range",
      message: "It ranks worse than your limit.",
    },
    {
      applies: topPercent !== null && topPercent < Number(criteria.min_bsr_pct),
      severity: "warning",
      code: "bsr_out_of_range",
      message: "It ranks better than your minimum BSR allows.",
    },
    {
      applies: priceSwing > 0.25,
      severity: "info",
      code: "price_volatility",
      message: `The Buy Box price moved by more than a quarter in ${parseTimeframeDays(criteria.buybox_timeframe)} days.`,
    },
  ];
  return rules
    .filter(({ applies }) => applies)
    .map(({ code, severity, message }) => ({ code, severity, message }));
}
