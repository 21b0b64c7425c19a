import type { IpRiskAssessment, IpRiskQuery, IpRiskSummary } from "#core/api/records/ip-risk.ts";
import { IP_RISK_CATEGORIES, IP_RISK_INDEX_LABEL, ipRiskWindowLabel } from "#features/ip-risk/vocabulary.ts";
import { iso } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { US } from "#service/kernel/samples.ts";
import { median } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import type { Product } from "#service/world/world.ts";
import { meanOf, sum } from "#shared/arithmetic.ts";
import { countOf } from "#shared/format.ts";
import { brandLevelOf, offerTokens } from "./checks.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { alternativesOf, confidenceOf, findingsOf, headlineOf, indicatorsOf } from "./conclusions.ts";
import { shiftsBuyBox } from "./drop-events.ts";
import { eventsOf } from "./events.ts";
import { type History, pointsOf, readHistory, share, tenth } from "./history.ts";
import { buyBoxOf, lifecycleMetrics, participationOf } from "./participation.ts";
import { categoryOf, findDrops, LEAST_COVERAGE } from "./patterns.ts";
import { those } from "./words.ts";

interface Moment {
  workspace: Workspace;
  now: number;
}

type Lens = Pick<IpRiskQuery, "window_days" | "sensitivity">;
const USUAL: Lens = { window_days: 90, sensitivity: "balanced" };

/** Each category has its own range, so that the index never contradicts the category. */
const INDEX_RANGES = { low: [0, 24], moderate: [25, 49], elevated: [50, 74], high: [75, 100] } as const;

function read({ workspace, now }: Moment, product: Product, { window_days, sensitivity }: Lens) {
  const history = readHistory(workspace.world, product, window_days, now);
  const drops = findDrops(history, sensitivity);
  const category = categoryOf(history, drops);
  return { history, drops, summary: { category, category_label: IP_RISK_CATEGORIES[category].label } };
}

/** Returns only the category, which is fast enough for every row of a list. */
export const ipRiskSummaryOf = (moment: Moment, product: Product, lens = USUAL): IpRiskSummary =>
  read(moment, product, lens).summary;

/** Calculates an assessment without spending tokens or caching it. */
export function assessmentOf(
  moment: Moment,
  product: Product,
  options: Lens & Partial<IpRiskQuery> = USUAL,
): Omit<IpRiskAssessment, "cost"> {
  const { workspace, now } = moment;
  const { window_days: days, sensitivity, enrich = false, brand_level } = options;
  const { history, drops, summary } = read(moment, product, options);
  const { category } = summary;
  const { events, unlisted } = eventsOf(history, drops, sensitivity, enrich);
  const evidence = { history, category, drops, events };
  const confidence = confidenceOf(history, enrich);
  const indicators = indicatorsOf(evidence);
  const points = sum(indicators.map((indicator) => indicator.points));
  const range = category !== "insufficient_data" && INDEX_RANGES[category];
  const participation = participationOf(history, drops, sellerIdOf(workspace));
  const sellers = enrich ? participation.sellers : [];
  const match = participation.sellers.find(({ affiliation }) => affiliation === "possible");
  // Simulate that some assessments come from an older engine, which didn't return findings.
  const isOlder = hash(`${product.asin} engine`) % 7 === 0;

  return {
    asin: product.asin,
    ...summary,
    index: range ? Math.round(range[0] + ((range[1] - range[0]) * points) / (points + 60)) : null,
    index_label: IP_RISK_INDEX_LABEL,
    headline: headlineOf(evidence),
    indicators,
    events,
    window: { days, label: ipRiskWindowLabel(days) },
    sensitivity,
    confidence,
    ...(!isOlder && { findings: findingsOf(evidence, confidence) }),
    seller_count: sellerCountOf(history),
    lifecycle: {
      available: enrich,
      reason: null,
      enrichment_cost_tokens: enrich ? null : offerTokens(product),
      metrics: lifecycleMetrics(sellers),
      sellers,
    },
    buy_box: {
      ...buyBoxOf(participation),
      coincides_with_drops: drops.length > 0 ? drops.some((drop) => shiftsBuyBox(history, drop)) : null,
    },
    brand: {
      name: product.brand,
      affiliation_label: match ? "Possibly brand-affiliated" : "Not identified",
      matched_seller: match
        ? {
            seller_id: match.seller_id,
            name: match.name,
            is_amazon: false,
            basis: "The storefront's name starts like the brand's.",
          }
        : null,
      brand_level: brand_level
        ? brandLevelOf(workspace, product, category)
        : { available: false, asins_analyzed: 0, categories: {}, findings: [], reason: null },
    },
    external: {
      records: isOnComplaintsList(product)
        ? [
            {
              label: product.brand,
              detail: "Sellers have reported complaints from this brand.",
              marketplace: US.name,
            },
          ]
        : [],
      disclaimer:
        "Its entries come from sellers and aren't verified. Brands that aren't on the list can still file complaints.",
    },
    alternatives: alternativesOf(evidence),
    limitations: those(
      "Keepa records offers, not complaints. It can't show why a seller left.",
      "Keepa checks a listing at irregular times and misses what happens in between.",
      "The thresholds are provisional, and a quiet past doesn't guarantee a quiet future.",
      unlisted > 0 &&
        `This window has ${countOf(unlisted, "more minor event")}. A shorter window lists them all.`,
    ),
    computed_at: iso(now),
    data_as_of: iso(history.readings.at(-1)!.at),
    engine_version: isOlder ? "1.4" : "2.1",
    disclaimer:
      "This reads patterns in Keepa's history. It doesn't prove that a complaint was made, and it isn't legal advice.",
  };
}

function sellerCountOf(history: History): IpRiskAssessment["seller_count"] {
  const counts = history.readings.map(({ count }) => count);
  const series = pointsOf(history, ({ count }) => count, true);
  const mean = meanOf(counts);
  const stdev = Math.sqrt(meanOf(counts.map((count) => (count - mean) ** 2)));
  const third = Math.ceil(counts.length / 3);
  const change = meanOf(counts.slice(-third)) - meanOf(counts.slice(0, third));
  const direction = Math.abs(change) < Math.max(1, 0.2 * mean) ? "flat" : change > 0 ? "rising" : "falling";
  const timeAt = (level: number) => share(counts.filter((count) => count === level).length, counts.length);
  return {
    series,
    amazon_series: pointsOf(history, ({ hasAmazon }) => Number(hasAmazon)),
    stats: {
      current: counts.at(-1)!,
      min: Math.min(...counts),
      max: Math.max(...series.map(([, count]) => count ?? 0)),
      median: median(counts),
      mean: tenth(mean),
      stdev: tenth(stdev),
      time_at_zero_pct: timeAt(0),
      time_at_one_pct: timeAt(1),
    },
    trend:
      history.coverage < LEAST_COVERAGE
        ? "unknown"
        : direction === "flat" && stdev > 0.35 * mean
          ? "volatile"
          : direction,
  };
}
