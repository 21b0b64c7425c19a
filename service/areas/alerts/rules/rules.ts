/*
 * Stores each workspace's alert rules and checks the enabled ones every six hours. Sample
 * workspaces with an Amazon connection start with ready-made rules, whose history comes from
 * running the real check over past days; other workspaces start with none. New rules from requests
 * and samples alike pass through the same constructor, which fills in defaults and resets the rule
 * at the given time.
 */
import { randomUUID } from "node:crypto";
import { alertMetricPlane, type DataPlane } from "#core/api/plane.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { findLead } from "#service/areas/sourcing/leads/leads.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR, toIsoString } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { checkRule, type Rule, resetRule } from "./check.ts";
import { METRIC_READERS } from "./metric-readers.ts";

type NewRule = Pick<Rule, "name" | "metric" | "operator"> & Partial<Rule>;

/**
 * The given values are spread last, so they override the defaults, including the generated ID. A
 * key present with the value undefined would override its default too.
 */
export function createRule(workspace: Workspace, values: NewRule, now: number): Rule {
  const rule: Rule = {
    id: randomUUID(),
    asin: null,
    product_title: null,
    threshold: null,
    channels: ["in_app"],
    cooldown_minutes: 360,
    enabled: true,
    amazon_authorized: true,
    reference: null,
    last_triggered_at: null,
    last_value: null,
    last_checked_at: null,
    last_check_status: null,
    last_check_detail: null,
    last_delivery_error: null,
    ...values,
  };
  resetRule(workspace, rule, now);
  return rule;
}

/**
 * Tells whether the connection that feeds the metric is there. It doesn't look at whether the rule
 * is on or has a product.
 */
export const canCheck = (workspace: Workspace, { metric }: Pick<Rule, "metric">) =>
  alertMetricPlane(metric) === "keepa" ? workspace.hasKeepa : hasAmazon(workspace);

/** `thresholdRatio` sets the threshold as a fraction of the product's value at the time the rule was created. */
const SAMPLE_RULES: (NewRule & { thresholdRatio?: number })[] = [
  {
    name: "price drop",
    metric: "buy_box_price",
    operator: "lt",
    thresholdRatio: 0.98,
    channels: ["in_app", "email"],
  },
  { name: "selling faster", metric: "keepa_bsr", operator: "lt", thresholdRatio: 0.9 },
  { name: "new sellers", metric: "offer_count", operator: "gt", thresholdRatio: 1.3 },
  { name: "price moves", metric: "keepa_buy_box_price", operator: "change_pct", threshold: 5 },
  {
    name: "rank for the team",
    metric: "bsr",
    operator: "change_pct",
    threshold: 15,
    channels: ["in_app", "discord"],
  },
  { name: "Amazon starts selling", metric: "keepa_amazon_returns", operator: "gt", threshold: 0 },
  { name: "clearance", metric: "buy_box_price", operator: "lt", thresholdRatio: 0.7, enabled: false },
  {
    name: "back to full price",
    metric: "buy_box_price",
    operator: "gt",
    thresholdRatio: 1.1,
    amazon_authorized: false,
  },
];
const SAMPLE_DAYS = 14;
/** Used for thresholds if the product has no value at that time. */
const DEFAULT_VALUE = 10;

/** The workspace's alert rules. The sample rules come with a history of daily check results. */
export const getAlertRules = defineState("alerts.rules", (workspace: Workspace): Rule[] => {
  if (!workspace.sample || !hasAmazon(workspace)) return [];
  // The seed is built from the workspace ID, and sample rules take their IDs from this generator
  // too, not from randomUUID.
  const rng = createRandom(`${workspace.id} alert rules`);
  const lastCheckTime = workspace.clock.now() - 2 * HOUR;
  const firstCheckTime = lastCheckTime - SAMPLE_DAYS * DAY;
  // Products with a simulated fault are removed after sampling, so fewer than 30 may remain.
  const products = rng.sample(workspace.world.products, 30).filter((product) => !getSimulatedFault(product));
  // By default each call pops a product off the shared list, so sample rules don't reuse one
  // another's product.
  const createSampleRule = (
    { thresholdRatio, ...values }: (typeof SAMPLE_RULES)[number],
    product = products.pop()!,
  ) => {
    let { threshold = null } = values;
    if (thresholdRatio) {
      // Read at the first check time, so the threshold relates to the price or rank at the start
      // of the history.
      const initialValue = METRIC_READERS[values.metric]({ workspace, now: firstCheckTime }, product);
      // A reading of 40 with a ratio of 0.98 gives 39.2, rounded to 39. A message converts to NaN
      // and falls back to the default: 10 × 0.7 = 7.
      threshold = Math.round((Number(initialValue) || DEFAULT_VALUE) * thresholdRatio);
    }
    const name = `${product.brand}: ${values.name}`;
    return createRule(
      workspace,
      { ...values, id: rng.uuid(), name, asin: product.asin, threshold },
      firstCheckTime,
    );
  };

  const rules = SAMPLE_RULES.filter((sample) => canCheck(workspace, sample)).map((sample) =>
    createSampleRule(sample),
  );
  // Runs from oldest to newest because each check builds on the state left by the one before. Both
  // ends are included, so 14 days make 15 checks.
  for (let checkTime = firstCheckTime; checkTime <= lastCheckTime; checkTime += DAY)
    for (const rule of rules) if (rule.enabled) checkRule(workspace, rule, checkTime);
  // Searched after the other rules took their products. If none is found, undefined triggers the
  // default parameter and a product is popped instead.
  const productWithoutLead = products.find(({ asin }) => !findLead(workspace, asin));
  // The last two rules are added after the loop, so they have no simulated checks. One gets just a
  // check time, and the other has no product.
  return [
    ...rules,
    {
      ...createSampleRule(
        { name: "worth buying", metric: "roi_pct", operator: "gt", threshold: 35 },
        productWithoutLead,
      ),
      last_checked_at: toIsoString(lastCheckTime),
    },
    createRule(
      workspace,
      { id: rng.uuid(), name: "Under $15", metric: "buy_box_price", operator: "lt", threshold: 15 },
      firstCheckTime,
    ),
  ];
});

/**
 * Returns a new array of the same rule objects. Edits to a rule persist, but adding or removing
 * must go through getAlertRules.
 */
export const getRulesOnPlane = (workspace: Workspace, plane: DataPlane) =>
  getAlertRules(workspace).filter(({ metric }) => alertMetricPlane(metric) === plane);

defineRoutine("alerts.check-rules", { every: 6 * HOUR, maxMissedRuns: 8 }, (workspace, now) => {
  // Skips rules already checked at or after this run's time, for example by a manual evaluation.
  // ISO timestamps in one format sort by time, so comparing them as text works.
  for (const rule of getAlertRules(workspace))
    if (rule.enabled && canCheck(workspace, rule) && toIsoString(now) > (rule.last_checked_at ?? ""))
      checkRule(workspace, rule, now);
});
