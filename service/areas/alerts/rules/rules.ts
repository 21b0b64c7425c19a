import { randomUUID } from "node:crypto";
import { alertMetricPlane, type DataPlane } from "#core/api/plane.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { findLead } from "#service/areas/sourcing/leads/leads.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR, iso } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { checkRule, type Rule, resetRule } from "./check.ts";
import { READINGS } from "./readings.ts";

type NewRule = Pick<Rule, "name" | "metric" | "operator"> & Partial<Rule>;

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

export const canCheck = (workspace: Workspace, { metric }: Pick<Rule, "metric">) =>
  alertMetricPlane(metric) === "keepa" ? workspace.hasKeepa : hasAmazon(workspace);

/** `of` sets the threshold as a fraction of the product's value at the time the rule was created. */
const SAMPLES: (NewRule & { of?: number })[] = [
  { name: "price drop", metric: "buy_box_price", operator: "lt", of: 0.98, channels: ["in_app", "email"] },
  { name: "selling faster", metric: "keepa_bsr", operator: "lt", of: 0.9 },
  { name: "new sellers", metric: "offer_count", operator: "gt", of: 1.3 },
  { name: "price moves", metric: "keepa_buy_box_price", operator: "change_pct", threshold: 5 },
  {
    name: "rank for the team",
    metric: "bsr",
    operator: "change_pct",
    threshold: 15,
    channels: ["in_app", "discord"],
  },
  { name: "Amazon starts selling", metric: "keepa_amazon_returns", operator: "gt", threshold: 0 },
  { name: "clearance", metric: "buy_box_price", operator: "lt", of: 0.7, enabled: false },
  { name: "back to full price", metric: "buy_box_price", operator: "gt", of: 1.1, amazon_authorized: false },
];
const SEEDED_DAYS = 14;

/** The workspace's alert rules. The sample rules come with a history of daily check results. */
export const rulesOf = stateOf("alerts.rules", (workspace: Workspace): Rule[] => {
  if (!workspace.sample || !hasAmazon(workspace)) return [];
  const dice = random(`${workspace.id} alert rules`);
  const last = workspace.clock.now() - 2 * HOUR;
  const first = last - SEEDED_DAYS * DAY;
  const products = dice.sample(workspace.world.products, 30).filter((product) => !quirkOf(product));
  const seed = ({ of, ...values }: (typeof SAMPLES)[number], product = products.pop()!) => {
    const figure = of && Number(READINGS[values.metric]({ workspace, now: first }, product));
    const threshold = of ? Math.round((figure || 10) * of) : (values.threshold ?? null);
    const name = `${product.brand}: ${values.name}`;
    return createRule(workspace, { ...values, id: dice.uuid(), name, asin: product.asin, threshold }, first);
  };

  const rules = SAMPLES.filter((sample) => canCheck(workspace, sample)).map((sample) => seed(sample));
  for (let at = first; at <= last; at += DAY)
    for (const rule of rules) if (rule.enabled) checkRule(workspace, rule, at);
  const uncosted = products.find(({ asin }) => !findLead(workspace, asin));
  return [
    ...rules,
    {
      ...seed({ name: "worth buying", metric: "roi_pct", operator: "gt", threshold: 35 }, uncosted),
      last_checked_at: iso(last),
    },
    createRule(
      workspace,
      { id: dice.uuid(), name: "Under $15", metric: "buy_box_price", operator: "lt", threshold: 15 },
      first,
    ),
  ];
});

export const rulesOn = (workspace: Workspace, plane: DataPlane) =>
  rulesOf(workspace).filter(({ metric }) => alertMetricPlane(metric) === plane);

routine("alerts.check-rules", { every: 6 * HOUR, most: 8 }, (workspace, at) => {
  for (const rule of rulesOf(workspace))
    if (rule.enabled && canCheck(workspace, rule) && iso(at) > (rule.last_checked_at ?? ""))
      checkRule(workspace, rule, at);
});
