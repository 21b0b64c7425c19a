import { alertMetricPlane } from "#core/api/plane.ts";
import type { AlertMetric, AlertRule } from "#core/api/records/alerts.ts";
import { findAlertCondition } from "#features/alerts/alert-conditions.ts";
import { alertRuleSummary, formatAlertValue } from "#features/alerts/alert-rule-texts.ts";
import type { MarketContext } from "#service/areas/keepa/days.ts";
import type { NotificationInput } from "#service/areas/notifications/notify.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { hasChangedBy } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { deliverAlert } from "../delivery.ts";
import { getLastCheckTimes } from "../last-checks.ts";
import { getPreviousLow, METRIC_READERS } from "./metric-readers.ts";

export interface Rule extends AlertRule {
  threshold: number | null;
  cooldown_minutes: number;
  enabled: boolean;
  metric: AlertMetric;
  /**
   * The value that the next check compares with. It's from the last check, or from the last alert if the rule watches a
   * change in percent.
   */
  reference: number | null;
  /** Only prices below this one are reported. Only set for rules about the lowest price ever. */
  knownLow?: number;
}

export type Outcome = "fired" | "quiet" | "unauthorized" | "needs_product" | "no_value" | "error";

const CATEGORIES: Partial<Record<AlertMetric, string>> = {
  profit: "profitability",
  roi_pct: "profitability",
  eligibility: "restrictions",
};

/** Returns the current value for a rule. Leaves out eligibility, because only the regular checks ask Amazon for it. */
export function readValue(context: MarketContext, { asin, metric }: Rule): number | string | undefined {
  const product = asin && metric !== "eligibility" ? context.workspace.world.findProduct(asin) : undefined;
  return product && METRIC_READERS[metric](context, product);
}

/**
 * Resets a rule. Call this when a rule is created, turned back on, or changed to watch something else. If data is
 * missing, the rule's status shows that immediately.
 */
export function resetRule(workspace: Workspace, rule: Rule, now: number): void {
  const product = rule.asin ? workspace.world.findProduct(rule.asin) : undefined;
  const value = readValue({ workspace, now }, rule);
  const missingReason = typeof value === "string" ? value : null;
  let status: AlertRule["last_check_status"] = null;
  if (!rule.asin) status = "needs_product";
  else if (missingReason) status = "no_value";
  // Changes and events from before the reset aren't reported, but a price that is already below the limit is.
  const isEvent = rule.operator === "change_pct" || rule.metric === "keepa_amazon_returns";
  Object.assign(rule, {
    product_title: product?.title ?? null,
    reference: isEvent && typeof value === "number" ? value : null,
    knownLow:
      product && rule.metric === "keepa_historical_low"
        ? getPreviousLow({ workspace, now }, product)
        : undefined,
    last_checked_at: null,
    last_check_status: status,
    last_check_detail: missingReason,
  });
}

function isTriggered(rule: Rule, value: number): boolean {
  const { metric, operator, threshold, reference, knownLow = Infinity } = rule;
  if (metric === "keepa_historical_low") return value > 0 && value < knownLow;
  const limit = threshold ?? 0;
  const wasBelow = reference !== null && reference < limit;
  const wasAbove = reference !== null && reference > limit;
  if (operator === "lt") return value < limit && !wasBelow;
  if (operator === "gt") return value > limit && !wasAbove;
  const minPercent = operator === "changed" ? 0 : limit;
  return reference !== null && hasChangedBy(reference, value, 0, minPercent);
}

const isEventRule = ({ metric }: Rule) => findAlertCondition(metric)?.isEvent === true;

/**
 * Describes the value that triggered a rule. Returns an empty string for events. Otherwise, the notification would say
 * "at 1".
 */
function describeValue(rule: Rule, value: number): string {
  const isLowestPriceRule = rule.metric === "keepa_historical_low";
  if (isEventRule(rule) && !isLowestPriceRule) return "";
  const metric = isLowestPriceRule ? "keepa_buy_box_price" : rule.metric;
  const valueText = formatAlertValue(metric, value);
  // "Moves 5% or more" and "changes" don't give a direction, so show both values.
  const isMove = rule.operator === "change_pct" || rule.operator === "changed";
  return isMove
    ? ` (from ${formatAlertValue(metric, rule.reference)} to ${valueText})`
    : ` (at ${valueText})`;
}

function createNotification(rule: Rule, { asin, title }: Product, value: number): NotificationInput {
  const plane = alertMetricPlane(rule.metric);
  return {
    plane,
    category: CATEGORIES[rule.metric] ?? "price",
    severity: "warning",
    title: rule.name,
    body: `${alertRuleSummary(rule)}${describeValue(rule, value)}: ${title}`,
    link: plane === "keepa" ? `/keepa?asin=${asin}` : `/research/${asin.toLowerCase()}`,
  };
}

export function checkRule(workspace: Workspace, rule: Rule, now: number): Outcome {
  const plane = alertMetricPlane(rule.metric);
  if (!rule.asin) return "needs_product";
  if (plane === "amazon" && !rule.amazon_authorized) return "unauthorized";

  const finishCheck = (outcome: Outcome, detail: string | null = null) => {
    rule.last_checked_at = toIsoString(now);
    rule.last_check_status = detail ? outcome : "ok";
    rule.last_check_detail = detail;
    return outcome;
  };
  const product = workspace.world.findProduct(rule.asin);
  if (!product) return finishCheck("error", "Amazon doesn't know this ASIN.");
  if (plane === "amazon" && getSimulatedFault(product) === "fails")
    return finishCheck("error", "Amazon didn't answer. The next check tries again.");
  if (rule.metric !== "eligibility") getLastCheckTimes(workspace).set(product.asin, now);
  const context = { workspace, now };
  // Skip prices that aren't below the known low, because reading the price history is slow.
  const isAboveKnownLow = () => {
    const price = METRIC_READERS.keepa_buy_box_price(context, product);
    return typeof price === "number" && price >= (rule.knownLow ?? Infinity);
  };
  if (rule.metric === "keepa_historical_low" && isAboveKnownLow()) return finishCheck("quiet");
  const value = METRIC_READERS[rule.metric](context, product);
  if (typeof value === "string") return finishCheck("no_value", value);

  if (!isTriggered(rule, value)) {
    if (rule.operator !== "change_pct" || rule.reference === null) rule.reference = value;
    return finishCheck("quiet");
  }
  // Keep the reference, so that changes during the cooldown are reported once it ends.
  if (rule.last_triggered_at && now < Date.parse(rule.last_triggered_at) + rule.cooldown_minutes * MINUTE)
    return finishCheck("quiet");

  if (rule.metric === "keepa_historical_low") rule.knownLow = value;
  const notification = createNotification(rule, product, value);
  rule.last_delivery_error = deliverAlert(workspace, rule.channels, notification, now);
  rule.reference = value;
  rule.last_value = isEventRule(rule) ? null : value;
  rule.last_triggered_at = toIsoString(now);
  return finishCheck("fired");
}
