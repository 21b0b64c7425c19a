/** Adjusts the form's fields to the condition type, to the rule's plane, and to whether Keepa is available. */
import { alertMetricPlane, type DataPlane } from "#core/api/plane.ts";
import type { AlertMetric, AlertOperator, AlertRule } from "#core/api/records/alerts.ts";
import { formatCount } from "#shared/format.ts";
import {
  type AlertConditionType,
  alertChannelsForMetric,
  alertMetricForType,
  alertTypeUnavailableReason,
  DEFAULT_COOLDOWN_MINUTES,
  findAlertCondition,
} from "../alert-conditions.ts";
import { type AlertRuleFormValues, alertRuleToForm } from "../alert-rule-values.ts";

export const MAX_NAME_LENGTH = 120;

/** Describes what the form edits or creates. By default, it creates one new rule. */
export interface RuleFormTarget {
  defaultAsin?: string;
  /** The rule to edit. */
  rule?: AlertRule;
  copyOf?: AlertRule;
  productList?: ProductList;
}

/** A list of products that each get a rule. */
interface ProductList {
  asins: string[];
  /** The list's name for messages. */
  label: string;
  plane: DataPlane;
  /** The existing rules. */
  rules: readonly AlertRule[];
}

/** The most rules that can be created at once. */
export const MAX_RULES_AT_ONCE = 50;

/**
 * Returns the products that get a rule. Skips those that already have a rule of the same kind, so that saving again
 * covers the rest of a long list. If every product has such a rule, each gets another one.
 */
export function selectProducts(
  { asins, rules }: ProductList,
  { metric, operator }: Pick<AlertRuleFormValues, "metric" | "operator">,
) {
  const similarRules = rules.filter((rule) => rule.metric === metric && rule.operator === operator);
  const coveredAsins = new Set(similarRules.map(({ asin }) => asin));
  const remainingAsins = asins.filter((asin) => !coveredAsins.has(asin));
  const isRepeat = remainingAsins.length === 0;
  return { isRepeat, asins: (isRepeat ? asins : remainingAsins).slice(0, MAX_RULES_AT_ONCE) };
}

export function describeSelection(
  { asins, label }: ProductList,
  { isRepeat, asins: selectedAsins }: ReturnType<typeof selectProducts>,
): string {
  const productCount = formatCount(selectedAsins.length, "product");
  if (isRepeat) return `Another rule for ${productCount} in ${label} that already had one of this kind.`;
  return selectedAsins.length === asins.length
    ? `One rule for each of the ${asins.length} products in ${label}.`
    : `A rule for ${productCount} in ${label} that had no rule of this kind.`;
}

/** Returns the metric for a condition type, or the reason why it isn't available. */
export function getMetricChoice(
  type: AlertConditionType,
  { rule, productList }: RuleFormTarget,
  keepaAvailable: boolean,
): { metric?: AlertMetric; reason?: string } {
  const toChoice = (metric: AlertMetric | undefined, reason?: string) => (metric ? { metric } : { reason });
  if (rule) {
    return getRulePlane(rule) === "keepa"
      ? toChoice(type.keepaMetric, "this rule uses Keepa data")
      : toChoice(type.amazonMetric, "this rule uses your Amazon account");
  }
  if (productList?.plane === "keepa") {
    return keepaAvailable
      ? toChoice(type.keepaMetric, "this list holds Keepa research products")
      : { reason: "needs Keepa, which isn't available to this workspace" };
  }
  return toChoice(alertMetricForType(type, keepaAvailable), alertTypeUnavailableReason(type, keepaAvailable));
}

export const getRulePlane = ({ plane, metric }: AlertRule): DataPlane => plane ?? alertMetricPlane(metric);

export function getInitialValues(
  { defaultAsin = "", rule, copyOf, productList }: RuleFormTarget,
  keepaAvailable: boolean,
): AlertRuleFormValues {
  if (rule) return alertRuleToForm(rule);
  if (copyOf) return { ...alertRuleToForm(copyOf), name: `${copyOf.name} (copy)`.slice(0, MAX_NAME_LENGTH) };
  let name = "";
  if (defaultAsin) name = `Watch ${defaultAsin}`;
  else if (productList) name = `${productList.label} price drop`;
  return {
    name: name.slice(0, MAX_NAME_LENGTH),
    asin: defaultAsin,
    // The form would switch to this metric anyway. Setting it here prevents an unedited form from having unsaved
    // changes.
    metric: keepaAvailable ? "keepa_buy_box_price" : "buy_box_price",
    operator: "lt",
    threshold: "",
    channels: ["in_app"],
    cooldown_minutes: String(DEFAULT_COOLDOWN_MINUTES),
  };
}

/** Adjusts the values to the chosen condition type and its metric. */
export function adjustToType(
  values: AlertRuleFormValues,
  type: AlertConditionType,
  metric: AlertMetric | undefined,
): AlertRuleFormValues {
  const adjusted = { ...values, metric: metric ?? values.metric };
  if (metric && type.operatorRule) adjusted.operator = type.operatorRule.operator;
  else if (type.isEvent) Object.assign(adjusted, { operator: "gt", threshold: "0" });
  else if (findAlertCondition(values.metric)?.operatorRule) adjusted.operator = "lt";

  const allowedChannels = values.channels.filter(
    (channel) => !metric || alertChannelsForMetric(metric).includes(channel),
  );
  if (allowedChannels.length < values.channels.length)
    adjusted.channels = allowedChannels.length > 0 ? allowedChannels : ["in_app"];
  return adjusted;
}

export function getValueHint({ hint }: AlertConditionType, operator: AlertOperator): string {
  if (operator === "changed") return "Not needed for “changes at all”.";
  if (operator === "change_pct") return "Percent move since the last alert (or since you save the rule).";
  return hint;
}
