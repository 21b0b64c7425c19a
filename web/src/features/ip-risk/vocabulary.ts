/** The labels for an assessment's category and for the IP risk settings. */

import type {
  IpRiskAssessment,
  IpRiskCategory,
  IpRiskFilter,
  IpRiskSensitivity,
  IpRiskSettings,
} from "#core/api/records/ip-risk.ts";
import { formatInteger } from "#shared/format.ts";
import { findOptionLabel } from "#ui/controls/select-options.ts";

/**
 * How one category is shown. The `tone` is separate from the `level`: levels 2 and 3 both use
 * "warn".
 */
interface CategoryInfo {
  label: string;
  shortLabel: string;
  /** The level on the meter, from 0 to 4. */
  level: number;
  tone: "fail" | "warn" | "pass" | "unknown";
}

/**
 * The record type requires an entry for each category. "high" and "elevated" share a short label,
 * so only the full label, the level and the tone tell them apart.
 */
export const IP_RISK_CATEGORIES: Record<IpRiskCategory, CategoryInfo> = {
  high: {
    label: "Strong seller-exit anomaly, brand on the reported-complaints list",
    shortLabel: "Strong anomaly",
    level: 4,
    tone: "fail",
  },
  elevated: { label: "Strong seller-exit anomaly", shortLabel: "Strong anomaly", level: 3, tone: "warn" },
  moderate: { label: "Moderate seller-exit anomaly", shortLabel: "Moderate anomaly", level: 2, tone: "warn" },
  low: { label: "No unusual seller exits", shortLabel: "No anomaly", level: 1, tone: "pass" },
  insufficient_data: { label: "Insufficient data", shortLabel: "Not enough data", level: 0, tone: "unknown" },
};

/**
 * Runs from the highest level to the lowest. The array type doesn't check for completeness, so a
 * new category must be added here by hand.
 */
export const IP_RISK_CATEGORY_ORDER: readonly IpRiskCategory[] = [
  "high",
  "elevated",
  "moderate",
  "low",
  "insufficient_data",
];

/**
 * A map can be looked up with any string and returns undefined for unknown ones, whereas a plain
 * object would also find inherited names such as "constructor".
 */
const CATEGORIES = new Map(Object.entries(IP_RISK_CATEGORIES));

/** Returns undefined for a category that only a newer service knows. */
export const getIpRiskCategoryInfo = (category: string) => CATEGORIES.get(category);

export const getIpRiskCategoryTone = (category: string) => CATEGORIES.get(category)?.tone ?? "unknown";

/**
 * A label from the server wins after trimming. A blank one counts as absent, which is why this
 * uses `||` rather than `??`.
 */
export const ipRiskCategoryLabel = (category: string, serverLabel?: string | null): string =>
  serverLabel?.trim() || (CATEGORIES.get(category)?.label ?? "Unknown");

export const IP_RISK_INDEX_LABEL = "Heuristic risk index, not a probability";

/**
 * Checks the type rather than truthiness, so an index of 0 gives "0/100" and not null. An index of
 * 72.6 gives "73/100".
 */
export const formatIpRiskIndex = ({ index }: Pick<IpRiskAssessment, "index">): string | null =>
  typeof index === "number" ? `${Math.round(index)}/100` : null;

/**
 * `More` adds required fields to each option, such as the `short` label of the windows. The
 * default, `unknown`, adds nothing.
 */
type Options<Value, More = unknown> = readonly ({ value: Value; label: string } & More)[];

/**
 * The value 0 stands for the whole history, not for an empty window, so code that reads it must
 * not treat 0 as unset.
 */
export const IP_RISK_WINDOW_OPTIONS: Options<IpRiskSettings["window_days"], { short: string }> = [
  { value: 30, label: "30 days", short: "30d" },
  { value: 60, label: "60 days", short: "60d" },
  { value: 90, label: "90 days", short: "90d" },
  { value: 180, label: "180 days", short: "180d" },
  { value: 365, label: "1 year", short: "1y" },
  { value: 0, label: "All history", short: "All" },
];

export const IP_RISK_SENSITIVITY_OPTIONS: Options<IpRiskSensitivity, { hint: string }> = [
  { value: "conservative", label: "Conservative", hint: "Only very large, lasting seller drops count." },
  { value: "balanced", label: "Balanced", hint: "The default (provisional) thresholds." },
  {
    value: "aggressive",
    label: "Aggressive",
    hint: "Smaller drops count too; expect more ordinary changes flagged.",
  },
];

export const IP_RISK_FILTER_OPTIONS: Options<IpRiskFilter> = [
  { value: "off", label: "Off" },
  { value: "flag", label: "Show the seller-exit finding on each product" },
  { value: "hide_high", label: "Hide strong anomalies on brands on the reported-complaints list" },
  { value: "hide_elevated", label: "Hide strong seller-exit anomalies" },
];

/**
 * A missing window counts as 0 and reads "All history". A number that isn't among the options
 * still gets a label, for example "45 days".
 */
export const ipRiskWindowLabel = (days?: number | null): string =>
  findOptionLabel(IP_RISK_WINDOW_OPTIONS, days ?? 0) ?? `${days} days`;

/**
 * A sensitivity that isn't among the options is shown as its raw value.
 */
export const ipRiskSensitivityLabel = (sensitivity: string): string =>
  findOptionLabel(IP_RISK_SENSITIVITY_OPTIONS, sensitivity) ?? sensitivity;

export const IP_RISK_TEXTS = {
  title: "IP risk",
  eyebrow: "Keepa history",
  loading: "Checking Keepa's history for IP enforcement patterns…",
  confirm(tokens: number, max?: number | null) {
    // The upper limit appears only if it exceeds the estimate. With 40 and 120 tokens the text
    // adds "up to 120"; with 40 and 40, or without a maximum, it gives just the estimate.
    const maxTokensText =
      max && max > tokens ? ` (up to ${formatInteger(max)} with first-time seller names)` : "";
    return `Checking this product reads Keepa's history, about ${formatInteger(tokens)} Keepa tokens${maxTokensText}.`;
  },
  // Needs a known estimate. `noEstimate` and `checkButton` provide wording that works without a
  // number.
  confirmButton: (tokens: number) => `Check IP risk · ${formatInteger(tokens)} tokens`,
  noEstimate:
    "The cost of this check couldn't be estimated right now. Keepa still asks before spending above your approval limit.",
  checkButton: "Check IP risk",
  disabled: "The IP risk check is off in your settings.",
  turnOn: "Turn it on in Settings",
  keepaOff: "Keepa isn't available for this workspace, so the IP risk check can't run.",
  insufficient:
    "Keepa's history for this product is too thin or too patchy to read a pattern. That is not a sign of low risk.",
  error: "The IP risk check didn't finish.",
  cached: "From cache, no tokens spent",
  details: "Details",
};
