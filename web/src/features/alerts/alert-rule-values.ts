/*
 * Converts alert rules between their stored form and the text fields of the form, and validates
 * what the user typed. A stored rule goes through alertRuleToForm, the fields are checked by one
 * of two schemas, and the patch or create function builds the request. Checking and sending both
 * use cleanThreshold, so the number that was validated is the number that is sent. The schemas
 * don't clean the threshold themselves beyond trimming it.
 */
import { z } from "zod";
import type { AlertMetric, AlertOperator, AlertRule, AlertRuleInput } from "#core/api/records/alerts.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import { getAmbiguityError, removeSigns } from "#ui/controls/typed-number.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import { isValidAsin } from "#ui/product/product-links.tsx";
import {
  ALERT_CHANNELS,
  ALERT_METRICS,
  ALERT_OPERATORS,
  alertChannelsForMetric,
  DEFAULT_COOLDOWN_MINUTES,
  findAlertCondition,
} from "./alert-conditions.ts";

/**
 * The digit test rejects text such as "1e3", which Number alone would read as 1000. Both limits
 * are included, and 10,080 minutes is 7 × 24 × 60.
 */
const isValidCooldown = (text: string) => /^\d+$/.test(text) && Number(text) >= 5 && Number(text) <= 10_080;

interface Condition {
  metric: AlertMetric;
  operator: AlertOperator;
  /**
   * Text as typed, so it can be empty or contain separators.
   */
  threshold: string;
}

/**
 * With "change_pct" the threshold is a percentage, whatever the metric measures. For a rank,
 * "1.250" is then 1.25 percent and not 1250.
 */
const getThresholdUnit = ({ metric, operator }: Condition) =>
  operator === "change_pct" ? "percent" : findAlertCondition(metric)?.unit;

/** Removes the thousands separators from a rank or count. */
function cleanThreshold(condition: Condition): string {
  const unit = getThresholdUnit(condition);
  // Ranks and counts have no decimals, so a comma or point in them can only separate thousands:
  // "1.250.000" becomes "1250000". In other units a point may be a decimal point, so that text is
  // only trimmed.
  const isWholeNumber = unit === "rank" || unit === "count";
  return isWholeNumber ? removeSigns(condition.threshold, ",", ".") : condition.threshold.trim();
}

/**
 * Returns the first error that applies, or undefined for a usable threshold.
 */
function getThresholdError(condition: Condition): string | undefined {
  const { operator, threshold } = condition;
  // The threshold isn't used with this operator, so leftover text in the field must not block
  // saving.
  if (operator === "changed") return undefined;
  if (!threshold) return "Enter a value";
  const value = toNumberOrNull(cleanThreshold(condition));
  if (value === null) return "The value must be a number";
  // The limit applies in both directions because some thresholds, such as a profit, may be
  // negative.
  if (Math.abs(value) > 9_999_999_999) return "That number is too large";
  if (operator === "change_pct" && value <= 0) return "Percent change must be greater than 0";
  // Checks the typed text, because the parsed number no longer shows the doubt: "1.250" dollars
  // could mean 1.25 or 1250.
  return getThresholdUnit(condition) === "dollars" ? getAmbiguityError(threshold) : undefined;
}

/**
 * Takes the ASIN rule as a parameter so that the single form and the list form share the other
 * checks.
 */
const createRuleSchema = (asin: z.ZodString) =>
  z
    .object({
      name: z.string().trim().min(1, "Give the rule a name").max(120, "120 characters max"),
      asin,
      metric: z.enum(ALERT_METRICS),
      operator: z.enum(ALERT_OPERATORS),
      threshold: z.string().trim(),
      channels: z.array(z.enum(ALERT_CHANNELS)).min(1, "Pick at least one channel"),
      cooldown_minutes: z.string().trim().refine(isValidCooldown, "Between 5 and 10080 minutes (7 days)"),
    })
    .superRefine(({ metric, operator, threshold, channels }, context) => {
      // The path ties the message to one field, which is where the form can show it.
      const addError = (field: string, message: string) =>
        context.addIssue({ code: "custom", path: [field], message });
      // Some metrics work with one operator only; "eligibility", for example, is rejected with
      // "lt".
      const operatorRule = findAlertCondition(metric)?.operatorRule;
      if (operatorRule && operator !== operatorRule.operator) addError("operator", operatorRule.errorMessage);
      // Which channels are allowed depends on the metric, so the array's own check can't decide
      // it.
      if (channels.some((channel) => !alertChannelsForMetric(metric).includes(channel))) {
        addError("channels", "Keepa alerts can't post to Discord; pick in-app or email");
      }
      const thresholdError = getThresholdError({ metric, operator, threshold });
      if (thresholdError) addError("threshold", thresholdError);
    });

export const alertRuleFormSchema = createRuleSchema(
  z.string().trim().refine(isValidAsin, "Enter the product's ASIN: 10 letters or digits"),
);

/** Validates the form that creates a rule for each product in a list. That form has no ASIN field. */
export const alertRuleBatchFormSchema = createRuleSchema(z.string());

export type AlertRuleFormValues = z.infer<typeof alertRuleFormSchema>;

/**
 * Name and metric are enough to fill the form, so a partly filled rule can be converted as well.
 */
type StoredRule = Pick<AlertRule, "name" | "metric"> &
  Partial<Pick<AlertRule, "asin" | "operator" | "threshold" | "channels" | "cooldown_minutes">>;

/** Converts a rule to form values. Values that the form doesn't offer are replaced with defaults. */
export function alertRuleToForm(rule: StoredRule): AlertRuleFormValues {
  // Unknown channels are dropped. If none remain, the form starts with "in_app", since an empty
  // list wouldn't pass validation.
  const channels = rule.channels?.filter((channel) => ALERT_CHANNELS.includes(channel));
  return {
    name: rule.name,
    asin: rule.asin ?? "",
    metric: findKnownValue(ALERT_METRICS, rule.metric) ?? "buy_box_price",
    operator: findKnownValue(ALERT_OPERATORS, rule.operator) ?? "lt",
    threshold: toMoneyText(toNumberOrNull(rule.threshold)),
    channels: channels?.length ? channels : ["in_app"],
    cooldown_minutes: String(rule.cooldown_minutes ?? DEFAULT_COOLDOWN_MINUTES),
  };
}

/**
 * Leaves out enabled, so saving an edit doesn't resume a paused rule. The ASIN is converted to
 * upper case here, because the schema doesn't do it.
 */
export const alertRulePatchFromForm = (values: AlertRuleFormValues): AlertRuleInput => ({
  name: values.name.trim(),
  asin: values.asin.trim().toUpperCase(),
  metric: values.metric,
  operator: values.operator,
  threshold: values.operator === "changed" ? null : cleanThreshold(values),
  channels: values.channels,
  cooldown_minutes: Number(values.cooldown_minutes),
});

/**
 * New rules start enabled.
 */
export const alertRuleFromForm = (values: AlertRuleFormValues): AlertRuleInput => ({
  ...alertRulePatchFromForm(values),
  enabled: true,
});
