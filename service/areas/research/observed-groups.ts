/** Calculates figures for a group of observed products, such as a brand or a category. */

import type { Bucket, FactorScoreRecord, WeeklyValue } from "#core/api/records/common.ts";
import { eligibilityOf } from "#service/areas/eligibility/eligibility.ts";
import { DAY, DAY_NAME, dayOf, iso } from "#service/kernel/clock.ts";
import { averageOf, roundedMedian, shareOf, statisticsOf, tally } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Market, Offer, Product } from "#service/world/world.ts";
import {
  amazonFactor,
  competitionFactor,
  demandFactor,
  factor,
  factorScore,
  stabilityFactor,
} from "./factor-score.ts";
import { observationsOf } from "./observations.ts";
import { quirkOf } from "./quirks.ts";

const RECENT = 90 * DAY;
const LEAST_PRICES = 3;
const LEAST_OF_BRAND = 3;

export const UNAVAILABLE_FIGURES = {
  estimated_sales: "Amazon shows a product's sales only to its sellers, and Zanquill doesn't estimate them.",
  estimated_revenue: "Revenue can't be calculated without sales figures.",
  reviews: "Amazon's seller APIs don't include reviews or ratings.",
  market_share: "Market share requires the sales of every seller, which no authorized source provides.",
};

/** A product as it was last observed. */
export interface ObservedProduct {
  product: Product;
  at: number;
  price: number | null;
  rank: number | null;
  /** Null if Amazon didn't return them. */
  offers: Offer[] | null;
  /** Market data from the last 90 days, for each day on which the product was observed. */
  days: Market[];
  /** How much the price varied on those days, in percent. */
  variation: number | null;
  eligibility: "eligible" | "restricted" | null;
}

/** Returns the products that were observed, or only those in `among`. */
export function observedProducts(workspace: Workspace, among?: readonly Product[]): ObservedProduct[] {
  const { world, clock } = workspace;
  const observations = observationsOf(workspace);
  const { status } = eligibilityOf(workspace);
  return (among ?? observations.products()).flatMap((product) => {
    const all = observations.of(product.asin);
    const latest = all.at(-1);
    if (!latest) return [];
    const { at, market, offers } = observations.seen(latest);
    const hasOffers = quirkOf(product) !== "no-offers";
    const recent = hasOffers ? all.filter((it) => it.at > clock.now() - RECENT) : [];
    const days = [...new Set(recent.map((it) => dayOf(it.at)))].map((day) =>
      world.market(product, day * DAY),
    );
    const prices = days.flatMap(({ price }) => price ?? []);
    const eligibility = status(product.asin);
    return {
      product,
      at,
      price: hasOffers ? market.price : null,
      rank: market.rank,
      offers: hasOffers ? offers : null,
      days,
      variation: prices.length >= LEAST_PRICES ? statisticsOf(prices)!.volatility_pct : null,
      eligibility: eligibility === "unknown" ? null : eligibility,
    };
  });
}

const isFba = ({ fulfillment }: Offer) => fulfillment !== "FBM";
const hasAmazonOffer = (offers: readonly Offer[]) => offers.some(({ fulfillment }) => fulfillment === "AMZ");
const offerListsOf = (group: readonly ObservedProduct[]) =>
  group.flatMap(({ offers }) => (offers ? [offers] : []));

/** A figure is null if none of the products has data for it. Amounts are decimal strings. */
export function groupFigures(group: readonly ObservedProduct[]) {
  const prices = group.flatMap(({ price }) => price ?? []).sort((a, b) => a - b);
  const lists = offerListsOf(group);
  const checked = group.flatMap(({ eligibility }) => eligibility ?? []);
  const figures = {
    products: group.length,
    priced_products: prices.length,
    avg_price: averageOf(prices, 2)?.toFixed(2) ?? null,
    min_price: prices.at(0)?.toFixed(2) ?? null,
    max_price: prices.at(-1)?.toFixed(2) ?? null,
    avg_offers: averageOf(
      lists.map(({ length }) => length),
      1,
    ),
    fba_pct: shareOf(lists.flat(), isFba),
    amazon_pct: shareOf(lists, hasAmazonOffer),
    median_bsr: roundedMedian(group.flatMap(({ rank }) => rank ?? [])),
    price_stability_pct: roundedMedian(
      group.flatMap(({ variation }) => variation ?? []),
      1,
    ),
    eligible_pct: shareOf(checked, (status) => status === "eligible"),
    last_observed_at: group.length > 0 ? iso(Math.max(...group.map(({ at }) => at))) : null,
  };
  const score: FactorScoreRecord = factorScore(
    [
      // Without any offers, low competition isn't an advantage: nobody is selling these products.
      competitionFactor(0.25, figures.avg_offers || null),
      amazonFactor(0.2, figures.avg_offers ? figures.amazon_pct : null),
      demandFactor(0.2, figures.median_bsr),
      stabilityFactor(0.15, figures.price_stability_pct),
      concentrationFactor(lists),
      eligibilityFactor(figures.eligible_pct),
    ],
    "Based on what your workspace has observed. Factors without data are left out, and the others count more.",
  );
  return { figures: { ...figures, opportunity: score.score, opportunity_coverage: score.coverage }, score };
}

/** Calculates a brand's figures. Leaves out the score if there are too few products to judge the whole brand. */
export function brandFigures(group: readonly ObservedProduct[]): ReturnType<typeof groupFigures> {
  const { figures, score } = groupFigures(group);
  if (group.length >= LEAST_OF_BRAND) return { figures, score };
  const note = `A brand is scored once ${LEAST_OF_BRAND} of its products have been observed.`;
  return { figures: { ...figures, opportunity: null }, score: { ...score, score: null, note } };
}

/**
 * Scores how evenly the Featured Offers are spread across sellers. With fewer than three Featured Offers, it's too
 * early to judge.
 */
function concentrationFactor(lists: readonly Offer[][]) {
  const holders = lists.flatMap(([featured]) => featured?.seller.id ?? []);
  const [[, most] = ["", 0]] = tally(holders);
  return factor(
    {
      key: "concentration",
      label: "Offer concentration",
      weight: 0.1,
      explanation: "Featured Offers that are spread across many sellers score higher.",
    },
    holders.length >= 3 ? Math.round((100 * most) / holders.length) : null,
    (share) => [11 - share / 8, `One seller holds ${share}% of the Featured Offers`],
  );
}

const eligibilityFactor = (percent: number | null) =>
  factor(
    {
      key: "eligibility",
      label: "Your eligibility",
      weight: 0.1,
      explanation: "The share of checked products that your account can sell.",
    },
    percent,
    (share) => [share / 10, `${Math.round(share)}% eligible`],
  );

export function observedProductRow(observed: ObservedProduct) {
  const { product, price, rank, offers, variation, eligibility } = observed;
  const fba = offers?.filter(isFba).length ?? 0;
  return {
    asin: product.asin,
    title: product.title,
    image: product.image,
    subcategory: product.subcategory,
    price: price?.toFixed(2) ?? null,
    offers: offers?.length ?? null,
    fba_offers: offers && fba,
    fbm_offers: offers && offers.length - fba,
    amazon_present: offers && hasAmazonOffer(offers),
    bsr: rank,
    price_variation_pct: variation,
    eligibility,
    opportunity: groupFigures([observed]).score.score,
  };
}

/** Returns the Monday of the week, as a day number. Day 0 was a Thursday. */
const mondayOf = (at: number) => dayOf(at) - ((dayOf(at) + 3) % 7);

/**
 * Returns the median price and number of offers for each week with observations. Every product counts in every week,
 * with its observation closest to that week. Otherwise, the trend would depend on which products were looked up.
 */
export function weeklyTrends(group: readonly ObservedProduct[]) {
  const weeks = [...new Set(group.flatMap(({ days }) => days.map(({ at }) => mondayOf(at))))].sort(
    (a, b) => a - b,
  );
  const trend = (figure: (day: Market) => number | null): WeeklyValue[] => {
    const seen = group.map(({ days }) => days.filter((day) => figure(day) !== null));
    return weeks.flatMap((monday) => {
      const awayFrom = ({ at }: Market) => Math.abs(dayOf(at) - monday - 3);
      const nearest = seen.flatMap((days) => days.toSorted((a, b) => awayFrom(a) - awayFrom(b))[0] ?? []);
      const value = roundedMedian(
        nearest.map((day) => figure(day)!),
        2,
      );
      return value === null ? [] : { week: DAY_NAME.format(monday * DAY), value };
    });
  };
  return { price_trend: trend(({ price }) => price), offers_trend: trend(({ offerCount }) => offerCount) };
}

/**
 * Counts the values in each range, from the previous limit to just below its own. The last limit must be `Infinity`.
 */
export const bucketsOf = (
  values: readonly number[],
  limits: readonly [label: string, under: number][],
): Bucket[] =>
  limits.map(([label, under], i) => ({
    label,
    count: values.filter((value) => value < under && value >= (limits[i - 1]?.[1] ?? -Infinity)).length,
  }));

export const priceBuckets = (prices: readonly number[]) =>
  bucketsOf(prices, [
    ["Under $10", 10],
    ["$10–20", 20],
    ["$20–35", 35],
    ["$35–50", 50],
    ["$50–100", 100],
    ["$100+", Infinity],
  ]);
