/** Adjusts the form's fields to the condition type, to the rule's plane, and to whether Keepa is available. */
import { alertMetricPlane, type DataPlane } from "#core/api/plane.ts";
import type { AlertMetric, AlertOperator, AlertRule } from "#core/api/records/alerts.ts";
import { countOf } from "#shared/format.ts";
import {
  type AlertConditionType,
  alertChannelsForMetric,
  alertMetricForType,
  alertTypeUnavailableReason,
  DEFAULT_COOLDOWN_MINUTES,
  findAlertCondition,
} from "../alert-conditions.ts";
import { type AlertRuleFormValues, alertRuleToForm } from "../alert-rule-values.ts";

export const RULE_NAME_LIMIT = 120;

/** Describes what the form edits or creates. By default, it creates one new rule. */
export interface RuleSubject {
  defaultAsin?: string;
  /** The rule to edit. */
  rule?: AlertRule;
  copyOf?: AlertRule;
  bulk?: ListSubject;
}

/** A list of products that each get a rule. */
interface ListSubject {
  asins: string[];
  /** The list's name for messages. */
  label: string;
  plane: DataPlane;
  /** The existing rules. */
  rules: readonly AlertRule[];
}

/** The most rules that can be created at once. */
export const RULES_AT_ONCE = 50;

/**
 * Returns the products that get a rule. Skips those that already have a rule of the same kind, so that saving again
 * covers the rest of a long list. If every product has such a rule, each gets another one.
 */
export function coverageOf(
  { asins, rules }: ListSubject,
  { metric, operator }: Pick<AlertRuleFormValues, "metric" | "operator">,
) {
  const alike = rules.filter((rule) => rule.metric === metric && rule.operator === operator);
  const watched = new Set(alike.map(({ asin }) => asin));
  const rest = asins.filter((asin) => !watched.has(asin));
  const isRepeat = rest.length === 0;
  return { isRepeat, asins: (isRepeat ? asins : rest).slice(0, RULES_AT_ONCE) };
}

export function coverageText(
  { asins, label }: ListSubject,
  { isRepeat, asins: { length } }: ReturnType<typeof coverageOf>,
): string {
  if (isRepeat)
    return `Another rule for ${countOf(length, "product")} in ${label} that already had one of this kind.`;
  return length === asins.length
    ? `One rule for each of the ${length} products in ${label}.`
    : `A rule for ${countOf(length, "product")} in ${label} that had no rule of this kind.`;
}

/** Returns the metric for a condition type, or the reason why it isn't available. */
export function metricChoice(
  type: AlertConditionType,
  { rule, bulk }: RuleSubject,
  keepaAvailable: boolean,
): { metric?: AlertMetric; reason?: string } {
  const choice = (metric: AlertMetric | undefined, reason?: string) => (metric ? { metric } : { reason });
  if (rule) {
    return rulePlane(rule) === "keepa"
      ? choice(type.keepa, "this rule uses Keepa data")
      : choice(type.amazon, "this rule uses your Amazon account");
  }
  if (bulk?.plane === "keepa") {
    return keepaAvailable
      ? choice(type.keepa, "this list holds Keepa research products")
      : { reason: "needs Keepa, which isn't available to this workspace" };
  }
  return choice(alertMetricForType(type, keepaAvailable), alertTypeUnavailableReason(type, keepaAvailable));
}

export const rulePlane = ({ plane, metric }: AlertRule): DataPlane => plane ?? alertMetricPlane(metric);

export function firstValues(
  { defaultAsin = "", rule, copyOf, bulk }: RuleSubject,
  keepaAvailable: boolean,
): AlertRuleFormValues {
  if (rule) return alertRuleToForm(rule);
  if (copyOf) return { ...alertRuleToForm(copyOf), name: `${copyOf.name} (copy)`.slice(0, RULE_NAME_LIMIT) };
  const name = defaultAsin ? `Watch ${defaultAsin}` : bulk ? `${bulk.label} price drop` : "";
  return {
    name: name.slice(0, RULE_NAME_LIMIT),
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
export function fitToType(
  values: AlertRuleFormValues,
  type: AlertConditionType,
  metric: AlertMetric | undefined,
): AlertRuleFormValues {
  const fitted = { ...values, metric: metric ?? values.metric };
  if (metric && type.only) fitted.operator = type.only.operator;
  else if (type.flag) Object.assign(fitted, { operator: "gt", threshold: "0" });
  else if (findAlertCondition(values.metric)?.only) fitted.operator = "lt";

  const allowed = values.channels.filter((one) => !metric || alertChannelsForMetric(metric).includes(one));
  if (allowed.length < values.channels.length) fitted.channels = allowed.length > 0 ? allowed : ["in_app"];
  return fitted;
}

export function valueHint({ hint }: AlertConditionType, operator: AlertOperator): string {
  if (operator === "changed") return "Not needed for “changes at all”.";
  if (operator === "change_pct") return "Percent move since the last alert (or since you save the rule).";
  return hint;
}
