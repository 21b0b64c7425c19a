import { alertMetricPlane } from "#core/api/plane.ts";
import type { AlertMetric, AlertRule } from "#core/api/records/alerts.ts";
import { findAlertCondition } from "#features/alerts/alert-conditions.ts";
import { alertRuleSummary, formatAlertValue } from "#features/alerts/alert-rule-texts.ts";
import type { Reader } from "#service/areas/keepa/days.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { iso, MINUTE } from "#service/kernel/clock.ts";
import { hasMovedBy } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { deliver } from "../delivery.ts";
import { lastChecks } from "../last-checks.ts";
import { lowestBefore, READINGS } from "./readings.ts";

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
export function readingOf(reader: Reader, { asin, metric }: Rule): number | string | undefined {
  const product = asin && metric !== "eligibility" ? reader.workspace.world.product(asin) : undefined;
  return product && READINGS[metric](reader, product);
}

/**
 * Resets a rule. Call this when a rule is created, turned back on, or changed to watch something else. If data is
 * missing, the rule's status shows that immediately.
 */
export function resetRule(workspace: Workspace, rule: Rule, now: number): void {
  const product = rule.asin ? workspace.world.product(rule.asin) : undefined;
  const value = readingOf({ workspace, now }, rule);
  const lack = typeof value === "string" ? value : null;
  // Changes and events from before the reset aren't reported, but a price that is already below the limit is.
  const isEvent = rule.operator === "change_pct" || rule.metric === "keepa_amazon_returns";
  Object.assign(rule, {
    product_title: product?.title ?? null,
    reference: isEvent && typeof value === "number" ? value : null,
    knownLow:
      product && rule.metric === "keepa_historical_low"
        ? lowestBefore({ workspace, now }, product)
        : undefined,
    last_checked_at: null,
    last_check_status: rule.asin ? lack && "no_value" : "needs_product",
    last_check_detail: lack,
  });
}

function isTriggered(rule: Rule, value: number): boolean {
  const { metric, operator, threshold, reference, knownLow = Infinity } = rule;
  if (metric === "keepa_historical_low") return value > 0 && value < knownLow;
  const limit = threshold ?? 0;
  if (operator === "lt") return value < limit && !(reference !== null && reference < limit);
  if (operator === "gt") return value > limit && !(reference !== null && reference > limit);
  return reference !== null && hasMovedBy(reference, value, 0, operator === "changed" ? 0 : limit);
}

export function checkRule(workspace: Workspace, rule: Rule, at: number): Outcome {
  const plane = alertMetricPlane(rule.metric);
  if (!rule.asin) return "needs_product";
  if (plane === "amazon" && !rule.amazon_authorized) return "unauthorized";

  const end = (outcome: Outcome, detail: string | null = null) => {
    rule.last_checked_at = iso(at);
    rule.last_check_status = detail ? outcome : "ok";
    rule.last_check_detail = detail;
    return outcome;
  };
  const product = workspace.world.product(rule.asin);
  if (!product) return end("error", "Amazon doesn't know this ASIN.");
  if (plane === "amazon" && quirkOf(product) === "fails")
    return end("error", "Amazon didn't answer. The next check tries again.");
  if (rule.metric !== "eligibility") lastChecks(workspace).set(product.asin, at);
  const reader = { workspace, now: at };
  // Skip prices that aren't below the known low, because reading the price history is slow.
  const isKnown = () => Number(READINGS.keepa_buy_box_price(reader, product)) >= (rule.knownLow ?? Infinity);
  if (rule.metric === "keepa_historical_low" && isKnown()) return end("quiet");
  const value = READINGS[rule.metric](reader, product);
  if (typeof value === "string") return end("no_value", value);

  if (!isTriggered(rule, value)) {
    if (rule.operator !== "change_pct" || rule.reference === null) rule.reference = value;
    return end("quiet");
  }
  // Keep the reference, so that changes during the cooldown are reported once it ends.
  if (rule.last_triggered_at && at < Date.parse(rule.last_triggered_at) + rule.cooldown_minutes * MINUTE)
    return end("quiet");

  const isLow = rule.metric === "keepa_historical_low";
  if (isLow) rule.knownLow = value;
  // Don't show a value for events. Otherwise, the notification would say "at 1".
  const shown = findAlertCondition(rule.metric)?.flag ? null : value;
  const [metric, told] = isLow ? ["keepa_buy_box_price", value] : [rule.metric, shown];
  // "Moves 5% or more" and "changes" don't give a direction, so show both values.
  const isMove = rule.operator === "change_pct" || rule.operator === "changed";
  const since = isMove ? `from ${formatAlertValue(metric, rule.reference)} to` : "at";
  const figure = told === null ? "" : ` (${since} ${formatAlertValue(metric, told)})`;
  const news = {
    plane,
    category: CATEGORIES[rule.metric] ?? "price",
    severity: "warning",
    title: rule.name,
    body: `${alertRuleSummary(rule)}${figure}: ${product.title}`,
    link: plane === "keepa" ? `/keepa?asin=${rule.asin}` : `/research/${rule.asin.toLowerCase()}`,
  } as const;
  rule.last_delivery_error = deliver(workspace, rule.channels, news, at);
  Object.assign(rule, { reference: value, last_value: shown, last_triggered_at: iso(at) });
  return end("fired");
}
