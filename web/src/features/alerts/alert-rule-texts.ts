/*
 * Turns alert rules into the short texts shown to users: values, conditions, quiet times,
 * channels, products and problems. Metric texts go through findMetricFormat, which supplies the
 * label, unit and wording, and they fall back to the raw metric or value when nothing is known
 * about it. That way a stored rule stays readable even if its metric has left the list of choices.
 * The functions keep no state and don't change the rule they get.
 */
import type { AlertChannel, AlertRule } from "#core/api/records/alerts.ts";
import type { Decimal } from "#core/api/records/common.ts";
import { formatDecimal, pluralize, toNumberOrNull } from "#shared/format.ts";
import { formatSeriesValue } from "#ui/chart/series-format.ts";
import {
  ALERT_CHANNEL_LABELS,
  ALERT_OPERATOR_LABELS,
  type AlertConditionType,
  DEFAULT_COOLDOWN_MINUTES,
  findAlertCondition,
} from "./alert-conditions.ts";

/**
 * Holds just the parts of a condition type that the texts need, so an older metric can be
 * described without being a full, selectable condition.
 */
type MetricFormat = Pick<AlertConditionType, "label" | "unit" | "isEvent" | "nouns" | "valueLabels">;

/** Metrics that can no longer be chosen, but that older rules may still use. */
const OLDER_METRICS: Partial<Record<string, MetricFormat>> = {
  keepa_new_price: { label: "New price (Keepa)", unit: "dollars" },
  keepa_used_price: { label: "Used price (Keepa)", unit: "dollars" },
  keepa_in_stock: { label: "Back in stock (Keepa)", unit: "flag", isEvent: true },
  keepa_lightning_deal: { label: "Lightning deal starts (Keepa)", unit: "flag", isEvent: true },
};

/**
 * Current conditions win over the older ones. The result is undefined for a metric in neither, and
 * callers have to handle that.
 */
const findMetricFormat = (metric: string): MetricFormat | undefined =>
  findAlertCondition(metric) ?? OLDER_METRICS[metric];

/**
 * Formats a threshold or measured value in the metric's unit. The most specific wording wins:
 * value labels, then a noun, then the unit.
 */
export function formatAlertValue(metric: string, value: Decimal | null | undefined): string {
  // Null, undefined and an empty string count as missing. Zero isn't missing and gets formatted
  // like other numbers.
  if ((value ?? "") === "") return "?";
  const number = toNumberOrNull(value);
  // Text that isn't a number is shown as it came instead of being hidden.
  if (number === null) return String(value);

  const { unit, nouns, valueLabels } = findMetricFormat(metric) ?? {};
  // Labels are numbered from 1, so the value 1 shows the first label. A value without a label,
  // such as 0 or a fraction, is shown raw.
  if (valueLabels) return valueLabels[number - 1] ?? String(value);
  const noun = nouns?.[metric];
  // Rounds before choosing the plural so that number and noun agree: 1.4 becomes "1 offer", not "1
  // offers".
  if (noun) return `${Math.round(number)} ${pluralize(Math.round(number), noun)}`;
  switch (unit) {
    case "dollars":
    case "rank":
      return formatSeriesValue(number, unit);
    case "percent":
      return `${formatSeriesValue(number)}%`;
    case "score":
      return `${formatSeriesValue(number)}/100`;
    case "count":
    case "flag":
    // An old rule can have a metric that isn't listed anymore.
    case undefined:
      return formatSeriesValue(number);
  }
}

/** Describes a rule, for example as "Buy Box price drops below $19.99". */
export function alertRuleSummary({
  metric,
  operator,
  threshold,
}: Pick<AlertRule, "metric" | "operator"> & { threshold: Decimal | null }): string {
  const metricFormat = findMetricFormat(metric);
  const subject = metricFormat?.label ?? metric;
  // An event's label is already a full statement, so its operator and threshold are left out:
  // "Price reaches its lowest ever".
  if (metricFormat?.isEvent) return subject;
  // Some labels already end in "changes"; without this check the text would say "changes changes".
  if (operator === "changed") return subject.endsWith(" changes") ? subject : `${subject} changes`;
  // The threshold is a percentage here whatever the metric's unit is, so formatAlertValue can't be
  // used: 12.3456 on a dollar metric reads "12.35%".
  if (operator === "change_pct") return `${subject} moves ${formatDecimal(threshold, 2) ?? "?"}% or more`;
  return `${subject} ${ALERT_OPERATOR_LABELS[operator]} ${formatAlertValue(metric, threshold)}`;
}

export function alertCooldownSummary({
  metric,
  operator,
  cooldown_minutes,
}: Pick<AlertRule, "operator"> & { metric?: string; cooldown_minutes?: number | null }): string {
  const minutes = cooldown_minutes ?? DEFAULT_COOLDOWN_MINUTES;
  // Hours are used only when they come out whole: 360 gives "6 h", but 90 gives "90 min".
  const duration = minutes >= 60 && minutes % 60 === 0 ? `${minutes / 60} h` : `${minutes} min`;
  // A rule for the lowest price also has the operator "gt", but it notifies at every new low instead of once.
  const isCrossing = (operator === "lt" || operator === "gt") && metric !== "keepa_historical_low";
  const crossingNote = isCrossing ? "once per crossing · " : "";
  return `${crossingNote}waits ${duration} between alerts`;
}

/**
 * A channel without a label is listed under its raw name.
 */
export const formatAlertChannels = (channels: readonly AlertChannel[]) =>
  channels.map((channel) => ALERT_CHANNEL_LABELS[channel] ?? channel).join(", ");

/**
 * Counts the characters kept from the title; the ellipsis comes on top of them.
 */
const MAX_TITLE_LENGTH = 60;

export function alertRuleProductLabel({
  asin,
  product_title,
}: Pick<AlertRule, "asin" | "product_title">): string {
  if (!asin) return "no product";
  // A missing or blank title falls back to the ASIN, so a rule with a product has a label.
  const title = product_title?.trim() || asin;
  // Trims after cutting so that no space is left before the ellipsis. With 59 letters, a space and
  // one more letter, the length is 61, the cut keeps the space, and trimming leaves 59 letters.
  return title.length > MAX_TITLE_LENGTH ? `${title.slice(0, MAX_TITLE_LENGTH).trimEnd()}…` : title;
}

export interface AlertRuleProblem {
  /**
   * Whether the user has to resume the rule's checks. Until then, the service doesn't fetch Amazon data for this rule.
   */
  confirmNeeded: boolean;
  /**
   * Null means there is nothing to report. It is independent of confirmNeeded, which can be true
   * while this is null.
   */
  problem: string | null;
  tone: "warning" | "error";
  /** Where the user can fix the problem. */
  fix: "edit" | "integrations" | null;
  product: string;
}

/** Says why a rule isn't working. */
export function alertRuleProblem(rule: AlertRule): AlertRuleProblem {
  const { asin, last_check_status: status, last_delivery_error: deliveryError } = rule;
  // Every result starts from this one. Rules without a product and rules on the "keepa" plane
  // don't ask for confirmation, whatever amazon_authorized says.
  const ruleStatus: AlertRuleProblem = {
    confirmNeeded: Boolean(asin) && rule.plane !== "keepa" && !rule.amazon_authorized,
    product: alertRuleProductLabel(rule),
    problem: null,
    tone: "warning",
    fix: null,
  };
  // Comes first because a rule without a product can't be checked, which matters more than an old
  // delivery error.
  if (!asin || status === "needs_product") {
    return { ...ruleStatus, problem: "Never checked: this rule has no product.", fix: "edit" };
  }
  if (deliveryError) {
    // The sentence already names Discord, so the prefix is removed: "Discord: 404" ends up as "to
    // Discord: 404."
    const problem = `Last alert wasn't delivered to Discord: ${deliveryError.replace(/^Discord: /, "")}.`;
    return { ...ruleStatus, problem, tone: "error", fix: "integrations" };
  }
  // The detail counts as a problem only with these two statuses; with others it may be plain
  // information. An empty detail becomes null.
  return status === "no_value" || status === "error"
    ? { ...ruleStatus, problem: rule.last_check_detail || null }
    : ruleStatus;
}
