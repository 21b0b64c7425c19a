/*
 * Checks the alert rules' validation, conversion, texts and ordering without rendering anything.
 * Most tests start from createRule, a complete rule that works, and change just the fields that
 * matter to the case. FORM is the same rule converted by alertRuleToForm, so the validation cases
 * also depend on that conversion giving valid values.
 */
import { expect, test } from "vitest";
import type { AlertRule } from "#core/api/records/alerts.ts";
import { ALERT_CONDITION_TYPES, alertMetricForType } from "./alert-conditions.ts";
import { alertCooldownSummary, alertRuleProblem, alertRuleSummary } from "./alert-rule-texts.ts";
import {
  alertRuleBatchFormSchema,
  alertRuleFormSchema,
  alertRuleFromForm,
  alertRuleToForm,
} from "./alert-rule-values.ts";
import { recentlyFiredRules } from "./use-alert-rules.ts";

/**
 * The changes are spread last so that they override the defaults, including with null.
 */
const createRule = (changes: Partial<AlertRule> = {}): AlertRule => ({
  id: "1",
  name: "Cheap",
  asin: "B000000001",
  product_title: null,
  metric: "buy_box_price",
  operator: "lt",
  threshold: 19.9,
  channels: ["in_app"],
  cooldown_minutes: 360,
  enabled: true,
  last_triggered_at: null,
  last_value: null,
  last_checked_at: null,
  last_check_status: null,
  last_check_detail: null,
  last_delivery_error: null,
  amazon_authorized: true,
  ...changes,
});
/**
 * Shared by several tests, which copy it with a spread and don't modify it.
 */
const FORM = alertRuleToForm(createRule());

// Each case lists the changed fields and the fields that must then have an error. The order counts
// too: errors of single fields come first, then those that depend on the metric or operator, so
// "channels" precedes "threshold" when both are empty. The three "1.250" cases show that the text
// is ambiguous as a price but fine as a percentage.
test.each([
  [{ threshold: "-5", cooldown_minutes: "10080" }, []],
  [{ metric: "eligibility", operator: "changed", threshold: "x" }, []],
  [{ name: " ", asin: "B0", threshold: " ", channels: [] }, ["name", "asin", "channels", "threshold"]],
  [{ cooldown_minutes: "1e3" }, ["cooldown_minutes"]],
  [{ cooldown_minutes: "4" }, ["cooldown_minutes"]],
  [{ metric: "eligibility" }, ["operator"]],
  [{ metric: "keepa_bsr", channels: ["email", "discord"] }, ["channels"]],
  [{ operator: "change_pct", threshold: "0" }, ["threshold"]],
  [{ threshold: "cheap" }, ["threshold"]],
  [{ threshold: "-10000000000" }, ["threshold"]],
  [{ threshold: "1.250" }, ["threshold"]],
  [{ threshold: "1.250", operator: "change_pct" }, []],
  [{ threshold: "1.250", metric: "roi_pct" }, []],
  [{ threshold: "1,250,000", metric: "bsr" }, []],
])("for %j, rejects the fields %j", (changes, fields) => {
  // A successful parse has no error object, so it counts as an empty list of issues.
  const issues = alertRuleFormSchema.safeParse({ ...FORM, ...changes }).error?.issues ?? [];
  expect(issues.map(({ path }) => path[0])).toEqual(fields);
});

// The same empty ASIN would fail in the form for one product.
test("a rule for many products doesn't need an ASIN", () => {
  expect(alertRuleBatchFormSchema.safeParse({ ...FORM, asin: "" }).success).toBe(true);
});

// Covers values that are easy to lose: a threshold of 0 must not become an empty field, an empty
// channel list falls back to "in_app", and the ASIN comes back in upper case.
test("converts a stored rule to form values and back", () => {
  expect(
    alertRuleFromForm(alertRuleToForm(createRule({ asin: "b000000001", threshold: 0, channels: [] }))),
  ).toEqual({
    name: "Cheap",
    asin: "B000000001",
    metric: "buy_box_price",
    operator: "lt",
    threshold: "0",
    channels: ["in_app"],
    cooldown_minutes: 360,
    enabled: true,
  });
  // The old threshold stays in the form values but must not be sent with "changed".
  expect(alertRuleFromForm({ ...FORM, operator: "changed" }).threshold).toBeNull();
  // A stored price with three decimals has to be written so that the ambiguity check accepts it;
  // otherwise opening and saving the rule unchanged would fail.
  const savedPrice = alertRuleToForm(createRule({ threshold: 1.375 }));
  expect(alertRuleFormSchema.safeParse(savedPrice).success).toBe(true);
});

// Separators are removed from ranks and counts, but "change_pct" makes the same kind of text a
// percentage, so its point stays.
test.each([
  ["bsr", "lt", "1.250.000", "1250000"],
  ["offer_count", "gt", "1,250", "1250"],
  ["bsr", "change_pct", "1.250", "1.250"],
] as const)("for %s with %s, sends %j as %j", (metric, operator, threshold, sent) => {
  expect(alertRuleFromForm({ ...FORM, metric, operator, threshold }).threshold).toBe(sent);
});

test("uses Keepa for conditions that both planes can watch", () => {
  // The filter keeps the order of ALERT_CONDITION_TYPES, so the expected lists follow that order
  // and not the order of the keys here.
  const types = ALERT_CONDITION_TYPES.filter(({ key }) => ["rank", "roi", "volatility"].includes(key));
  expect(types.map((type) => alertMetricForType(type, true))).toEqual([
    "keepa_bsr",
    "roi_pct",
    "keepa_volatility",
  ]);
  // Without Keepa, volatility has no metric at all, while the return on investment uses the same
  // one either way.
  expect(types.map((type) => alertMetricForType(type, false))).toEqual(["bsr", "roi_pct", undefined]);
});

// The cases include a negative amount, rounding before the plural, a missing threshold, a label
// that already ends in "changes", an event that ignores its threshold, an older metric, and an
// unknown metric shown by its raw name.
test.each([
  ["profit", "lt", -1234.5, "Your profit per unit drops below -$1,234.50"],
  ["keepa_bsr", "gt", 50_000, "Sales rank rises above #50,000"],
  ["offer_count", "gt", 1.4, "Number of sellers rises above 1 offer"],
  ["keepa_seller_count", "lt", 12_000, "Number of sellers drops below 12000 sellers"],
  ["keepa_competition_score", "gt", null, "Competition score rises above ?"],
  ["buy_box_price", "change_pct", 12.3456, "Buy Box price moves 12.35% or more"],
  ["eligibility", "changed", null, "Your eligibility changes"],
  ["keepa_historical_low", "gt", 0, "Price reaches its lowest ever"],
  ["keepa_new_price", "lt", 5, "New price (Keepa) drops below $5.00"],
  ["stock", "changed", null, "stock changes"],
] as const)("describes %s %s %j as %j", (metric, operator, threshold, text) => {
  expect(alertRuleSummary({ metric, operator, threshold })).toBe(text);
});

test("shows quiet times in whole hours, or else in minutes", () => {
  // No quiet time is given, so this also fixes the default at 360 minutes.
  expect(alertCooldownSummary({ operator: "lt" })).toBe("once per crossing · waits 6 h between alerts");
  // The operator is "gt", yet the crossing note must be missing, because this metric notifies at
  // each new low.
  expect(alertCooldownSummary({ metric: "keepa_historical_low", operator: "gt" })).toBe(
    "waits 6 h between alerts",
  );
  expect(alertCooldownSummary({ operator: "changed", cooldown_minutes: 90 })).toBe(
    "waits 90 min between alerts",
  );
});

// Cases with several causes at once show which one wins: a missing product beats a delivery error,
// and a delivery error beats a failed check. The detail "Fine." must not be reported, since its
// rule has no problem status.
test.each<[Partial<AlertRule>, object]>([
  [
    { asin: null, amazon_authorized: false, last_delivery_error: "x" },
    { fix: "edit", confirmNeeded: false, product: "no product" },
  ],
  [
    { last_delivery_error: "Discord: 404", last_check_status: "error" },
    { problem: "Last alert wasn't delivered to Discord: 404.", tone: "error", fix: "integrations" },
  ],
  [
    { last_check_status: "no_value", last_check_detail: "No offer." },
    { problem: "No offer.", fix: null },
  ],
  [
    { amazon_authorized: false, last_check_detail: "Fine." },
    { problem: null, confirmNeeded: true },
  ],
  [
    { amazon_authorized: false, plane: "keepa", product_title: `${"a".repeat(59)} b` },
    { confirmNeeded: false, product: `${"a".repeat(59)}…` },
  ],
])("finds the problem of %j", (changes, problem) => {
  // Compares just the listed properties, so each case names only what it is about.
  expect(alertRuleProblem(createRule(changes))).toMatchObject(problem);
});

test("lists the most recently fired rules first", () => {
  // All four rules share an ID and differ only in this date, so the date is what tells them apart
  // in the comparison.
  const rules = ["2026-01-02", null, "2026-01-03", "2026-01-01"].map((at) =>
    createRule({ last_triggered_at: at }),
  );
  // With a limit of 2, the rules from January 3 and January 2 remain, newest first.
  expect(recentlyFiredRules(rules, 2)).toEqual([rules[2], rules[0]]);
  // Without a limit, the rule that has never fired is still left out, leaving three of the four.
  expect(recentlyFiredRules(rules)).toHaveLength(3);
});
