/*
 * Builds the full risk assessment of one product from its offer history, or only its category for
 * lists. Both paths start in `analyzeHistory`, which reads the history, finds the drops in it and
 * derives the category from both. The full path then turns the drops into events, the events into
 * indicators and the indicators' points into an index within the category's range. Confidence,
 * participation, seller statistics and alternative explanations come from the same history and are
 * merged into one result. The order matters, because each step takes what the one before it
 * returned.
 */
import type {
  IpRiskAssessment,
  IpRiskCategory,
  IpRiskQuery,
  IpRiskSummary,
} from "#core/api/records/ip-risk.ts";
import { IP_RISK_CATEGORIES, IP_RISK_INDEX_LABEL, ipRiskWindowLabel } from "#features/ip-risk/vocabulary.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import { getMedian } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getSellerId } from "#service/shop/offers.ts";
import type { Product } from "#service/world/world.ts";
import { getMean, sum } from "#shared/arithmetic.ts";
import { formatCount } from "#shared/format.ts";
import { getBrandLevel, getOfferTokens } from "./checks.ts";
import { isOnComplaintsList } from "./complaints.ts";
import {
  buildFindings,
  buildHeadline,
  buildIndicators,
  getAlternatives,
  getConfidence,
} from "./conclusions.ts";
import { shiftsBuyBox } from "./drop-events.ts";
import { buildEvents } from "./events.ts";
import { buildPoints, getPercentage, type History, readHistory, roundToTenth } from "./history.ts";
import { getLifecycleMetrics, getParticipation, summarizeBuyBox } from "./participation.ts";
import { findDrops, getCategory, MIN_COVERAGE } from "./patterns.ts";
import { filterTexts } from "./words.ts";

interface AssessmentContext {
  workspace: Workspace;
  /**
   * The moment that the assessment describes. It is passed in instead of read from the workspace's
   * clock, so a caller can recalculate an earlier check.
   */
  now: number;
}

/**
 * The category depends on these two options alone. `enrich` and `brand_level` add detail but don't
 * change it, so a list and a full assessment agree if they use the same options and time.
 */
type SummaryOptions = Pick<IpRiskQuery, "window_days" | "sensitivity">;
const DEFAULT_OPTIONS: SummaryOptions = { window_days: 90, sensitivity: "balanced" };

/** Each category has its own range, so that the index never contradicts the category. */
const INDEX_RANGES = { low: [0, 24], moderate: [25, 49], elevated: [50, 74], high: [75, 100] } as const;

/**
 * The shared first step of both paths. Keep the choice of category here, or the lists and the full
 * assessment could start to disagree.
 */
function analyzeHistory(
  { workspace, now }: AssessmentContext,
  product: Product,
  { window_days, sensitivity }: SummaryOptions,
) {
  const history = readHistory(workspace.world, product, window_days, now);
  const drops = findDrops(history, sensitivity);
  const category = getCategory(history, drops);
  return { history, drops, summary: { category, category_label: IP_RISK_CATEGORIES[category].label } };
}

/** Returns only the category, which is fast enough for every row of a list. */
export const getIpRiskSummary = (
  context: AssessmentContext,
  product: Product,
  options = DEFAULT_OPTIONS,
): IpRiskSummary => analyzeHistory(context, product, options).summary;

/** With this many points, the index is in the middle of its category's range. It never exceeds the range. */
const MIDDLE_POINTS = 60;

/**
 * Zero points give the bottom of the range, and more points approach the top ever more slowly. For
 * example, 45 points in "elevated" give 50 + 24 * 45 / 105 = 60.3, so 60. The category is decided
 * beforehand, so points can't move a product into another one. Without enough data there is no
 * range, and the index is null.
 */
function calculateIndex(category: IpRiskCategory, points: number): number | null {
  if (category === "insufficient_data") return null;
  const [min, max] = INDEX_RANGES[category];
  return Math.round(min + ((max - min) * points) / (points + MIDDLE_POINTS));
}

/** Calculates an assessment without spending tokens or caching it. */
export function assessIpRisk(
  context: AssessmentContext,
  product: Product,
  options: SummaryOptions & Partial<IpRiskQuery> = DEFAULT_OPTIONS,
): Omit<IpRiskAssessment, "cost"> {
  const { workspace, now } = context;
  const { window_days: days, sensitivity, enrich = false, brand_level } = options;
  const { history, drops, summary } = analyzeHistory(context, product, options);
  const { category } = summary;
  // `unlistedCount` is the number of events that were left out of `events`. It only appears in the
  // limitations.
  const { events, unlistedCount } = buildEvents(history, drops, sensitivity, enrich);
  const evidence = { history, category, drops, events };
  const confidence = getConfidence(history, enrich);
  const indicators = buildIndicators(evidence);
  const points = sum(indicators.map((indicator) => indicator.points));
  // This is needed even without `enrich`, because the Buy Box summary and the search for a
  // brand-affiliated seller use it. Without `enrich`, the next line keeps the seller records out
  // of `lifecycle`.
  const participation = getParticipation(history, drops, getSellerId(workspace));
  const sellers = enrich ? participation.sellers : [];
  const matchingSeller = participation.sellers.find(({ affiliation }) => affiliation === "possible");
  // Simulate that some assessments come from an older engine, which didn't return findings.
  const isOlder = hash(`${product.asin} engine`) % 7 === 0;

  // The history must have at least one reading, because `data_as_of` and the current seller count
  // take the last one without a check.
  return {
    asin: product.asin,
    ...summary,
    index: calculateIndex(category, points),
    index_label: IP_RISK_INDEX_LABEL,
    headline: buildHeadline(evidence),
    indicators,
    events,
    window: { days, label: ipRiskWindowLabel(days) },
    sensitivity,
    confidence,
    ...(!isOlder && { findings: buildFindings(evidence, confidence) }),
    seller_count: summarizeSellerCount(history),
    lifecycle: {
      available: enrich,
      reason: null,
      enrichment_cost_tokens: enrich ? null : getOfferTokens(product),
      metrics: getLifecycleMetrics(sellers),
      sellers,
    },
    buy_box: {
      ...summarizeBuyBox(participation),
      coincides_with_drops: drops.length > 0 ? drops.some((drop) => shiftsBuyBox(history, drop)) : null,
    },
    brand: {
      name: product.brand,
      affiliation_label: matchingSeller ? "Possibly brand-affiliated" : "Not identified",
      matched_seller: matchingSeller
        ? {
            seller_id: matchingSeller.seller_id,
            name: matchingSeller.name,
            is_amazon: false,
            basis: "The storefront's name starts like the brand's.",
          }
        : null,
      brand_level: brand_level
        ? getBrandLevel(workspace, product, category)
        : { available: false, asins_analyzed: 0, categories: {}, findings: [], reason: null },
    },
    external: {
      records: isOnComplaintsList(product)
        ? [
            {
              label: product.brand,
              detail: "Sellers have reported complaints from this brand.",
              marketplace: US_MARKETPLACE.name,
            },
          ]
        : [],
      disclaimer:
        "Its entries come from sellers and aren't verified. Brands that aren't on the list can still file complaints.",
    },
    alternatives: getAlternatives(evidence),
    limitations: filterTexts(
      "Keepa records offers, not complaints. It can't show why a seller left.",
      "Keepa checks a listing at irregular times and misses what happens in between.",
      "The thresholds are provisional, and a quiet past doesn't guarantee a quiet future.",
      unlistedCount > 0 &&
        `This window has ${formatCount(unlistedCount, "more minor event")}. A shorter window lists them all.`,
    ),
    computed_at: toIsoString(now),
    data_as_of: toIsoString(history.readings.at(-1)!.at),
    engine_version: isOlder ? "1.4" : "2.1",
    disclaimer:
      "This reads patterns in Keepa's history. It doesn't prove that a complaint was made, and it isn't legal advice.",
  };
}

/** Compares the first third of the counts with the last one. */
function getTrend(counts: readonly number[], mean: number, stdev: number) {
  // Rounding up gives both parts at least one count. Ten counts are compared as the first four and
  // the last four, and a single count is compared with itself, so it shows no change.
  const partSize = Math.ceil(counts.length / 3);
  const change = getMean(counts.slice(-partSize)) - getMean(counts.slice(0, partSize));
  // A change must reach one seller or 20% of the mean, whichever is more. With a mean of 10, that
  // is 2 sellers; with a mean of 3, it is 1.
  const isSteady = Math.abs(change) < Math.max(1, 0.2 * mean);
  // Spread only matters if there is no clear direction. With a mean of 10, a deviation of 4 is
  // "volatile" and one of 3 is "flat".
  if (isSteady) return stdev > 0.35 * mean ? "volatile" : "flat";
  return change > 0 ? "rising" : "falling";
}

/**
 * Most figures treat each reading equally, however long the time between two readings was. The
 * maximum comes from the plotted series instead, which includes blips, so it can't be lower than
 * the chart's peak.
 */
function summarizeSellerCount(history: History): IpRiskAssessment["seller_count"] {
  const counts = history.readings.map(({ count }) => count);
  const series = buildPoints(history, ({ count }) => count, { includeBlips: true });
  const mean = getMean(counts);
  const stdev = Math.sqrt(getMean(counts.map((count) => (count - mean) ** 2)));
  // This is a share of the readings with exactly this count, not of the hours in between.
  const getTimeShare = (level: number) =>
    getPercentage(counts.filter((count) => count === level).length, counts.length);
  // With low coverage, the trend is "unknown", but the figures are still filled in.
  return {
    series,
    amazon_series: buildPoints(history, ({ hasAmazon }) => Number(hasAmazon)),
    stats: {
      current: counts.at(-1)!,
      min: Math.min(...counts),
      max: Math.max(...series.map(([, count]) => count ?? 0)),
      median: getMedian(counts),
      mean: roundToTenth(mean),
      stdev: roundToTenth(stdev),
      time_at_zero_pct: getTimeShare(0),
      time_at_one_pct: getTimeShare(1),
    },
    trend: history.coverage < MIN_COVERAGE ? "unknown" : getTrend(counts, mean, stdev),
  };
}
