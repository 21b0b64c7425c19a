/*
 * Keeps a list of alert rules per workspace and provides the routes that read and change it.
 * Outside setup mode, the list starts with sample rules. Request bodies pass a schema, then
 * `createRule` adds defaults and empty check results. A rule's plane isn't stored but follows from
 * its metric, and the routes that list, change or delete rules see only those of the request's
 * plane.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { AlertRule } from "#core/api/records/alerts.ts";
import { asin } from "#service/kernel/fields.ts";
import { random } from "#service/kernel/random.ts";
import { found } from "#service/kernel/refusal.ts";
import { created, del, get, patch, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/**
 * The `keepa_` prefix matters, because `planeOf` derives the plane from it.
 */
const METRICS =
  `buy_box_price bsr offer_count roi_pct profit eligibility keepa_amazon_price keepa_buy_box_price
keepa_historical_low keepa_bsr keepa_seller_count keepa_amazon_returns keepa_competition_score keepa_volatility`.split(
    /\s+/,
  );

/**
 * `threshold` accepts numbers as text, so "12.5" becomes 12.5. Null is let through before the
 * conversion, which would turn it into 0. The longest cooldown, 10,080 minutes, is 7 days.
 */
const fields = z.object({
  name: z.string().trim().min(1).max(120),
  metric: z.enum(METRICS),
  operator: z.enum(["lt", "gt", "change_pct", "changed"]),
  asin: z.string().length(10).nullable(),
  threshold: z.coerce.number().nullable(),
  channels: z.array(z.enum(["in_app", "email", "discord"])).min(1),
  cooldown_minutes: z.number().int().min(5).max(10_080),
  enabled: z.boolean(),
});
const USUAL = {
  asin: null,
  threshold: null,
  channels: ["in_app" as const],
  cooldown_minutes: 360,
  enabled: true,
};
/**
 * These are the fields that have a value in `USUAL`. Another optional field would need a default
 * there too, or new rules would lack it.
 */
const newRule = fields.partial({
  asin: true,
  threshold: true,
  channels: true,
  cooldown_minutes: true,
  enabled: true,
});

const planeOf = (metric: string) => (metric.startsWith("keepa_") ? "keepa" : "amazon");

/** What follows from a rule's product. */
const aboutProduct = ({ world }: Workspace, asin: string | null) => ({
  product_title: (asin && world.product(asin)?.title) || null,
  last_check_status: asin ? null : "needs_product",
});

/**
 * The order of the spreads matters: given values replace the defaults, and what follows from the
 * product comes last.
 */
function createRule(
  workspace: Workspace,
  values: z.output<typeof newRule>,
  id: string = randomUUID(),
): AlertRule {
  return {
    id,
    ...USUAL,
    ...values,
    ...aboutProduct(workspace, values.asin ?? null),
    last_triggered_at: null,
    last_value: null,
    last_checked_at: null,
    last_check_detail: null,
    last_delivery_error: null,
    amazon_authorized: true,
  };
}

const rules = stateOf("alerts.rules", (workspace: Workspace): AlertRule[] => {
  if (workspace.mode === "setup") return [];
  const { world, id } = workspace;
  const dice = random(`${id} alert rules`);
  return dice.sample(world.products, 6).map((product, i) => {
    // The lists of metrics, values and names share one order, so `i % 3` picks matching entries
    // from each.
    const metric = ["buy_box_price", "keepa_bsr", "offer_count"][i % 3]!;
    const { price, rank, offerCount } = world.market(product);
    const value = [price, rank, offerCount][i % 3] ?? 10;
    const name = `${product.brand}: ${["price drop", "selling faster", "new sellers"][i % 3]}`;
    const operator = i % 3 === 2 ? "gt" : "lt";
    // Sets the limit a little away from the current value: a rank of 2000 gives 1800 for "lt", and
    // 10 offers give 13 for "gt".
    const threshold = Math.round(value * (operator === "lt" ? 0.9 : 1.3));
    return createRule(workspace, { name, metric, asin: product.asin, operator, threshold }, dice.uuid());
  });
});

const ofPlane = (workspace: Workspace, plane: string) =>
  rules(workspace).filter(({ metric }) => planeOf(metric) === plane);

export const alertRuleRoutes = [
  get("[/keepa]/alerts/rules", "member", ({ workspace, plane }) => ofPlane(workspace, plane)),
  post("[/keepa]/alerts/rules", { right: "work", audit: "alert_rule.create" }, ({ workspace, body }) => {
    const added = createRule(workspace, body(newRule));
    rules(workspace).push(added);
    return created(added);
  }),
  post("[/keepa]/alerts/rules/batch", { right: "work", audit: "alert_rule.create" }, (member) => {
    const { workspace, body, note } = member;
    const { rule, asins } = body(z.object({ rule: newRule, asins: z.array(asin).min(1).max(50) }));
    // Repeated ASINs make only one rule. Each rule gets its own ID, and its ASIN replaces any in
    // `rule`.
    const added = [...new Set(asins)].map((one) => createRule(workspace, { ...rule, asin: one }));
    rules(workspace).push(...added);
    note({ target: rule.name });
    return created(added);
  }),
  patch(
    "[/keepa]/alerts/rules/:rule",
    { right: "work", audit: "alert_rule.update" },
    ({ workspace, plane, params, search, body }) => {
      const old = found(ofPlane(workspace, plane).find(({ id }) => id === params.rule));
      const enabled = search.get("enabled");
      // With `enabled` in the query, the body isn't read. Any value other than "true" turns the
      // rule off.
      if (enabled !== null) return Object.assign(old, { enabled: enabled === "true" });
      const changes = body(fields.partial());
      // The title and status are worked out again only if the request contains `asin`, even as
      // null. Otherwise the last argument is false, which `Object.assign` ignores.
      return Object.assign(old, changes, "asin" in changes && aboutProduct(workspace, changes.asin ?? null));
    },
  ),
  del(
    "[/keepa]/alerts/rules/:rule",
    { right: "work", audit: "alert_rule.delete" },
    ({ workspace, plane, params, note }) => {
      const old = found(ofPlane(workspace, plane).find(({ id }) => id === params.rule));
      note({ target: old.name });
      // Removes the rule from the full list, because `ofPlane` returns a new, filtered array.
      rules(workspace).splice(rules(workspace).indexOf(old), 1);
    },
  ),
];
