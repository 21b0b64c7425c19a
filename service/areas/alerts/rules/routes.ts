import { z } from "zod";
import { alertMetricPlane } from "#core/api/plane.ts";
import type { AlertEvaluationResult, AlertRule } from "#core/api/records/alerts.ts";
import { ALERT_CHANNELS, ALERT_METRICS, ALERT_OPERATORS } from "#features/alerts/alert-conditions.ts";
import type { Reader } from "#service/areas/keepa/days.ts";
import { need } from "#service/kernel/access.ts";
import { asin } from "#service/kernel/fields.ts";
import { found, refuseField } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { UNCONNECTED } from "../offer-watch/checks.ts";
import { checkRule, type Outcome, type Rule, readingOf, resetRule } from "./check.ts";
import { canCheck, createRule, rulesOf, rulesOn } from "./rules.ts";

const fields = z.object({
  name: z.string().trim().min(1).max(120),
  metric: z.enum(ALERT_METRICS),
  operator: z.enum(ALERT_OPERATORS),
  asin: asin.nullable(),
  threshold: z.coerce.number().nullable(),
  channels: z.array(z.enum(ALERT_CHANNELS)).min(1),
  cooldown_minutes: z.number().int().min(5).max(10_080),
  enabled: z.boolean(),
});
const newRule = fields.partial().required({ name: true, metric: true, operator: true });
const WATCHED = ["metric", "asin", "operator", "threshold"] as const;

/**
 * If a rule can't be checked because a connection is missing, the response reports an error. The stored status stays
 * the same until the connection is back.
 */
function answerOf(reader: Reader, rule: Rule): AlertRule {
  const { reference: _, knownLow: _low, ...answer } = rule;
  const waits = rule.enabled && rule.asin && !canCheck(reader.workspace, rule);
  if (waits) return { ...answer, last_check_status: "error", last_check_detail: UNCONNECTED };
  // Clear the error if the missing data, such as a buy cost, has been added since the check.
  return rule.last_check_status === "no_value" && typeof readingOf(reader, rule) === "number"
    ? { ...answer, last_check_status: null, last_check_detail: null }
    : answer;
}

function ofPlane({ workspace, plane }: Context): Rule[] {
  if (plane === "keepa") need(workspace, "keepa");
  return rulesOn(workspace, plane);
}

const ruleOf = (member: Context & { params: { rule: string } }) =>
  found(
    ofPlane(member).find(({ id }) => id === member.params.rule),
    "This rule no longer exists.",
  );

function add(member: Context, values: z.output<typeof newRule>): AlertRule {
  const { workspace, now, plane } = member;
  if (plane === "keepa") need(workspace, "keepa");
  const rule = createRule(workspace, values, now);
  rulesOf(workspace).push(rule);
  return answerOf(member, rule);
}

export const alertRuleRoutes = [
  get("[/keepa]/alerts/rules", "member", (member) => ofPlane(member).map((rule) => answerOf(member, rule))),
  post("[/keepa]/alerts/rules", { right: "work", audit: "alert_rule.create" }, (member) =>
    created(add(member, member.body(newRule))),
  ),
  post("[/keepa]/alerts/rules/batch", { right: "work", audit: "alert_rule.create" }, (member) => {
    const { rule, asins } = member.body(z.object({ rule: newRule, asins: z.array(asin).min(1).max(50) }));
    member.note({ target: rule.name });
    return created([...new Set(asins)].map((one) => add(member, { ...rule, asin: one })));
  }),
  patch("[/keepa]/alerts/rules/:rule", { right: "work", audit: "alert_rule.update" }, (member) => {
    const rule = ruleOf(member);
    const enabled = member.search.get("enabled");
    const changes: Partial<Rule> =
      enabled === null ? member.body(fields.partial()) : { enabled: enabled === "true" };
    if (changes.metric && alertMetricPlane(changes.metric) !== alertMetricPlane(rule.metric))
      refuseField(
        "body",
        "metric",
        "This rule can't switch to another data source. Create a new rule instead.",
      );
    const wasOff = !rule.enabled || !rule.amazon_authorized;
    const mustReset =
      (changes.enabled && wasOff) || WATCHED.some((name) => name in changes && changes[name] !== rule[name]);
    Object.assign(rule, changes);
    if (changes.enabled) rule.amazon_authorized = true;
    if (!rule.channels.includes("discord")) rule.last_delivery_error = null;
    if (mustReset) resetRule(member.workspace, rule, member.now);
    return answerOf(member, rule);
  }),
  del("[/keepa]/alerts/rules/:rule", { right: "work", audit: "alert_rule.delete" }, (member) => {
    const rule = ruleOf(member);
    const rules = rulesOf(member.workspace);
    member.note({ target: rule.name });
    rules.splice(rules.indexOf(rule), 1);
  }),
  post(
    "/alerts/evaluate",
    { right: "work", needs: ["amazon"], audit: "alert_rule.evaluate" },
    ({ workspace, now }): AlertEvaluationResult => {
      const rules = rulesOn(workspace, "amazon").filter(({ enabled }) => enabled);
      const outcomes = Map.groupBy(rules, (rule) => checkRule(workspace, rule, now));
      const having = (outcome: Outcome) => outcomes.get(outcome) ?? [];
      return {
        evaluated: rules.length - having("unauthorized").length - having("needs_product").length,
        fired: having("fired").length,
        errors: having("error").map(({ name }) => ({ name })),
        unauthorized: having("unauthorized").length,
        no_value: having("no_value").length,
        needs_product: having("needs_product").length,
        delivery_errors: having("fired").filter((rule) => rule.last_delivery_error).length,
      };
    },
  ),
];
