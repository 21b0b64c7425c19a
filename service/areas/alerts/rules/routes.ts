/*
 * Serves the alert rule endpoints: list, create singly or in batches, change, delete, and check
 * the Amazon rules on demand. Requests work on the rules of one data plane, and the Keepa plane
 * needs its connection first. Handlers change the stored rule objects and their array in place, so
 * there is no separate save step. Rules are converted before they leave, which hides internal
 * fields and adjusts the reported status without touching the stored one.
 */
import { z } from "zod";
import { alertMetricPlane } from "#core/api/plane.ts";
import type { AlertEvaluationResult, AlertRule } from "#core/api/records/alerts.ts";
import { ALERT_CHANNELS, ALERT_METRICS, ALERT_OPERATORS } from "#features/alerts/alert-conditions.ts";
import type { MarketContext } from "#service/areas/keepa/days.ts";
import { assertRequirements } from "#service/kernel/access.ts";
import { asin } from "#service/kernel/fields.ts";
import { rejectField, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { NOT_CONNECTED_REASON } from "../offer-watch/checks.ts";
import { checkRule, type Outcome, type Rule, readValue, resetRule } from "./check.ts";
import { canCheck, createRule, getAlertRules, getRulesOnPlane } from "./rules.ts";

/**
 * The threshold may arrive as text, so "12.5" becomes 12.5. Null is accepted before the coercion
 * runs, so it stays null instead of turning into 0.
 */
const ruleSchema = z.object({
  name: z.string().trim().min(1).max(120),
  metric: z.enum(ALERT_METRICS),
  operator: z.enum(ALERT_OPERATORS),
  asin: asin.nullable(),
  threshold: z.coerce.number().nullable(),
  channels: z.array(z.enum(ALERT_CHANNELS)).min(1),
  cooldown_minutes: z.number().int().min(5).max(10_080),
  enabled: z.boolean(),
});
/**
 * Makes all fields optional and then requires three again. createRule fills in the ones left out.
 */
const newRuleSchema = ruleSchema.partial().required({ name: true, metric: true, operator: true });
/**
 * A change to one of these alters what the rule compares, so its earlier check state no longer
 * applies.
 */
const RESET_FIELDS = ["metric", "asin", "operator", "threshold"] as const;

/**
 * If a rule can't be checked because a connection is missing, the response reports an error. The stored status stays
 * the same until the connection is back.
 */
function toRuleResponse(context: MarketContext, rule: Rule): AlertRule {
  // The reference and the known low are working values of the check, so they are taken out of the
  // response.
  const { reference: _, knownLow: _low, ...response } = rule;
  // A rule that is off or has no product isn't waiting for a connection, so it keeps its stored
  // status.
  const isWaiting = rule.enabled && rule.asin && !canCheck(context.workspace, rule);
  if (isWaiting) return { ...response, last_check_status: "error", last_check_detail: NOT_CONNECTED_REASON };
  // Clear the error if the missing data, such as a buy cost, has been added since the check.
  return rule.last_check_status === "no_value" && typeof readValue(context, rule) === "number"
    ? { ...response, last_check_status: null, last_check_detail: null }
    : response;
}

function getRequestedRules({ workspace, plane }: Context): Rule[] {
  if (plane === "keepa") assertRequirements(workspace, "keepa");
  return getRulesOnPlane(workspace, plane);
}

/**
 * Searches only the requested plane, so a Keepa rule's ID isn't found through the Amazon plane.
 */
const requireRule = (context: Context & { params: { rule: string } }) =>
  requireFound(
    getRequestedRules(context).find(({ id }) => id === context.params.rule),
    "This rule no longer exists.",
  );

function addRule(context: Context, values: z.output<typeof newRuleSchema>): AlertRule {
  const { workspace, now, plane } = context;
  if (plane === "keepa") assertRequirements(workspace, "keepa");
  const rule = createRule(workspace, values, now);
  getAlertRules(workspace).push(rule);
  return toRuleResponse(context, rule);
}

export const alertRuleRoutes = [
  get("[/keepa]/alerts/rules", "member", (member) =>
    getRequestedRules(member).map((rule) => toRuleResponse(member, rule)),
  ),
  post("[/keepa]/alerts/rules", { permission: "work", audit: "alert_rule.create" }, (member) =>
    respondCreated(addRule(member, member.parseBody(newRuleSchema))),
  ),
  post("[/keepa]/alerts/rules/batch", { permission: "work", audit: "alert_rule.create" }, (member) => {
    // The limit of 50 applies to the list as sent, before duplicates are removed.
    const { rule, asins } = member.parseBody(
      z.object({ rule: newRuleSchema, asins: z.array(asin).min(1).max(50) }),
    );
    member.addAuditDetails({ target: rule.name });
    // A repeated ASIN creates one rule: A, A, B gives two. The ASIN from the list replaces one set
    // in the shared rule.
    return respondCreated([...new Set(asins)].map((id) => addRule(member, { ...rule, asin: id })));
  }),
  patch("[/keepa]/alerts/rules/:rule", { permission: "work", audit: "alert_rule.update" }, (member) => {
    const rule = requireRule(member);
    const enabled = member.searchParams.get("enabled");
    // With an "enabled" query parameter the body isn't parsed, and a value other than "true"
    // switches the rule off.
    const changes: Partial<Rule> =
      enabled === null ? member.parseBody(ruleSchema.partial()) : { enabled: enabled === "true" };
    // Routes find rules by the plane of their metric, so a switch would move the rule out of reach
    // of the path it was edited through.
    if (changes.metric && alertMetricPlane(changes.metric) !== alertMetricPlane(rule.metric))
      rejectField(
        "body",
        "metric",
        "This rule can't switch to another data source. Create a new rule instead.",
      );
    // This and the comparison below need the old values, so both must come before Object.assign.
    const wasOff = !rule.enabled || !rule.amazon_authorized;
    // Enabling a rule that is already on and authorized doesn't reset it. The "in" test keeps
    // omitted fields from counting as changes, while a field explicitly set to null still can.
    const shouldReset =
      (changes.enabled && wasOff) ||
      RESET_FIELDS.some((name) => name in changes && changes[name] !== rule[name]);
    Object.assign(rule, changes);
    // Enabling also grants the Amazon authorization, so a rule that lacked it can run again.
    if (changes.enabled) rule.amazon_authorized = true;
    if (!rule.channels.includes("discord")) rule.last_delivery_error = null;
    // Comes after the assignment so that the reset sees the new metric, product and threshold.
    if (shouldReset) resetRule(member.workspace, rule, member.now);
    return toRuleResponse(member, rule);
  }),
  del("[/keepa]/alerts/rules/:rule", { permission: "work", audit: "alert_rule.delete" }, (member) => {
    const rule = requireRule(member);
    // Must be the stored array itself, because splice removes the rule from it in place.
    const rules = getAlertRules(member.workspace);
    member.addAuditDetails({ target: rule.name });
    rules.splice(rules.indexOf(rule), 1);
  }),
  post(
    "/alerts/evaluate",
    { permission: "work", requirements: ["amazon"], audit: "alert_rule.evaluate" },
    ({ workspace, now }): AlertEvaluationResult => {
      const rules = getRulesOnPlane(workspace, "amazon").filter(({ enabled }) => enabled);
      // Each rule is checked once, during the grouping. The counts below reuse these outcomes, so
      // they must not call checkRule again.
      const rulesByOutcome = Map.groupBy(rules, (rule) => checkRule(workspace, rule, now));
      const getRulesWith = (outcome: Outcome) => rulesByOutcome.get(outcome) ?? [];
      // Rules that couldn't be tried are subtracted: 10 enabled rules with 2 unauthorized and 1
      // lacking a product count as 7 evaluated. Rules without a value still count.
      return {
        evaluated: rules.length - getRulesWith("unauthorized").length - getRulesWith("needs_product").length,
        fired: getRulesWith("fired").length,
        errors: getRulesWith("error").map(({ name }) => ({ name })),
        unauthorized: getRulesWith("unauthorized").length,
        no_value: getRulesWith("no_value").length,
        needs_product: getRulesWith("needs_product").length,
        delivery_errors: getRulesWith("fired").filter((rule) => rule.last_delivery_error).length,
      };
    },
  ),
];
