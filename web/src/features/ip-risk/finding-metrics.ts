/** Formats the key figures of a finding from the service's raw values. */
import { capitalize, formatDecimal, pluralize } from "#shared/format.ts";
import type { Finding } from "#ui/product/finding-model.ts";
import { getIpRiskCategoryInfo } from "./vocabulary.ts";

type MetricValue = number | boolean | string | null | undefined;

/**
 * `findingMetrics` leaves these keys out whatever their value is. `findingMetricValue` doesn't
 * check the set, so calling it directly still formats them.
 */
const HIDDEN_FINDING_METRICS = new Set([
  "ip_risk_engine_version",
  "engine_version",
  "detector",
  "family",
  "uncounted_points",
]);

/**
 * Holds the labels that can't be derived from the key. A key that is missing here still gets a
 * label from `findingMetricLabel`, so new metrics show up without a change to this map.
 */
const FINDING_METRIC_LABELS = new Map([
  ["third_party_sellers", "Third-party sellers"],
  ["third_party_winners", "Third-party Buy Box winners"],
  ["amazon_seen", "Amazon seen"],
  ["max_new_offers", "Most new offers"],
  ["top_seller_id", "Top seller"],
  ["top_pct", "Top seller's share"],
  ["amazon_pct", "Amazon's share"],
  ["top_third_party_pct", "Top third-party share"],
  ["winners", "Buy Box winners"],
  ["amazon_in_stock_lost_pct", "Lost while Amazon had stock"],
  ["current_marketplace", "Marketplace"],
  ["flagged_amazon_marketplaces", "Listed for"],
  ["flagged_other_platforms", "Other platforms"],
  ["pattern", "Pattern"],
  ["peak", "Peak"],
  ["current", "Now"],
  ["decline_pct", "Decline"],
  ["coverage_pct", "History covered"],
  ["ip_risk_category", "IP risk"],
  ["ip_risk_index", "Heuristic index"],
  ["ip_risk_confidence", "Data confidence"],
  ["ip_risk_window_days", "Window"],
  ["ip_risk_sensitivity", "Sensitivity"],
  ["ip_risk_seller_drops", "Seller-count drops"],
  ["ip_risk_short_visits", "Short visits"],
  ["ip_risk_distinct_sellers", "Distinct sellers"],
  ["ip_risk_bb_top_share_pct", "Top Buy Box share"],
  ["ip_risk_amazon_share_pct", "Amazon's share"],
  ["ip_risk_coverage_pct", "History covered"],
]);

const replaceUnderscores = (text: string) => text.replaceAll("_", " ").trim();

/**
 * Derives a label in steps if none is listed: `new_seller_pct` becomes `new_seller share`, then
 * `new seller share`, then `New seller share`. Other suffixes stay, so `gap_days` becomes `Gap
 * days`.
 */
export const findingMetricLabel = (key: string) =>
  FINDING_METRIC_LABELS.get(key) ?? capitalize(replaceUnderscores(key.replace(/_pct$/, " share")));

function formatNumber(key: string, value: number): string {
  // The index has a format of its own, which no suffix would reveal: 72.6 becomes `73/100`.
  if (key === "ip_risk_index") return `${Math.round(value)}/100`;
  const text = String(formatDecimal(value));
  if (key.endsWith("_pct")) return `${text}%`;
  // The value itself, not its formatted text, decides between singular and plural: 1 gives `1
  // day`, and 1234.56 gives `1,234.6 days`.
  if (key.endsWith("_days")) return `${text} ${pluralize(value, "day")}`;
  return text;
}

const findCategoryLabel = (category: MetricValue) => getIpRiskCategoryInfo(String(category))?.label;

/** Returns null if the value has nothing to show. */
export function findingMetricValue(key: string, value: MetricValue): string | null {
  // Booleans and numbers return before the check for emptiness at the end, so `false` shows as
  // `No` and a share of 0 as `0%` instead of disappearing.
  if (typeof value === "boolean") return value ? "Yes" : "No";
  if (typeof value === "number") return formatNumber(key, value);
  const categoryLabel = key === "ip_risk_category" && findCategoryLabel(value);
  // `||` is needed here, not `??`: `categoryLabel` is `false` for other keys, and text that is
  // empty after trimming has to become null. So ` slow_decline ` gives `slow decline`, and a lone
  // space gives null. An unknown category falls through to its raw text.
  return categoryLabel || replaceUnderscores(String(value ?? "")) || null;
}

/**
 * `flatMap` formats and filters in one pass: an entry with nothing to show returns an empty array
 * and vanishes, and the others keep their order.
 */
export const findingMetrics = (metrics?: Record<string, MetricValue> | null): Finding["metrics"] =>
  Object.entries(metrics ?? {}).flatMap(([key, raw]) => {
    const value = HIDDEN_FINDING_METRICS.has(key) ? null : findingMetricValue(key, raw);
    return value === null ? [] : { key, label: findingMetricLabel(key), value };
  });
