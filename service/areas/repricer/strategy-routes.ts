import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { StrategyConfig } from "#core/api/records/repricer-strategies.ts";
import { normalizeStrategyConfig } from "#features/repricer/strategy-config.ts";
import { amount } from "#service/kernel/fields.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { typedBody, typedMoney, typedValue } from "#service/kernel/typed-values.ts";
import { lookSoon } from "./automation.ts";
import { price } from "./changes.ts";
import { listingsOf } from "./listings.ts";
import { optimiserUsage } from "./plan.ts";
import { strategyRecords } from "./records.ts";
import { allSettings } from "./settings.ts";
import { findStrategy, STRATEGY_TEMPLATES, type StoredStrategy, strategies } from "./strategies.ts";
import { assignedBy } from "./workflows/actions.ts";
import { workflows } from "./workflows/workflows.ts";

const upTo = (most: number) => amount.refine((text) => !(Number(text) > most), `Enter at most ${most}`);
const pct = upTo(100);
const count = z.int("Enter a whole number").min(0);

/** Validates the settings that have a limited range. */
const ranges = z.object({
  kind: z.enum(["rule", "maven", "liquidation"]),
  adjustment: z.object({ value: amount.nullable() }),
  competitors: z.object({
    fbm: z.object({
      only_if_lower_by_amount: amount.nullable(),
      only_if_lower_by_pct: pct.nullable(),
      max_handling_days: count.nullable(),
    }),
    amazon: z.object({ pct: pct.nullable() }),
    min_feedback_pct: count.max(100).nullable(),
    min_feedback_count: count.nullable(),
    ignore_seller_ids: z.array(z.string()),
  }),
  buy_box: z.object({
    pursue: z.object({ step_amount: amount.nullable(), step_pct: pct.nullable() }),
    maintain: z.object({
      raise_step_amount: amount.nullable(),
      raise_step_pct: pct.nullable(),
      interval_minutes: count,
      stay_below_next_competitor_by: amount.nullable(),
    }),
    suppressed: z.object({ step: amount, attempt_interval_minutes: count }),
  }),
  conditions: z
    .array(z.object({ when: z.record(z.string(), z.union([z.boolean(), count]).nullable()).optional() }))
    .max(20),
  liquidation: z.object({
    schedule: z.array(z.object({ after_days: count, position_pct: pct })),
    step_pct: pct,
  }),
  maven: z.object({
    aggressiveness: count.max(100),
    yo_yo_step_pct: pct,
    yo_yo_interval_minutes: count,
    auto_max_headroom_pct: pct,
    demand_elasticity: upTo(5),
  }),
  no_competition: z.object({ custom_price: typedMoney(price).nullable() }),
  min_change: amount,
  max_change_pct: pct.nullable(),
  max_change_amount: amount.nullable(),
  cooldown_seconds: count,
  stale_after_minutes: count,
});

function checkedConfig(sent: unknown): StrategyConfig {
  const config = normalizeStrategyConfig(sent);
  typedValue(ranges, config);
  if (config.no_competition.mode === "custom" && config.no_competition.custom_price === null)
    refuse(422, "A fixed price without competition needs the price to use.");
  return config;
}

const channel = z.enum(["amazon", "walmart"]);
const fields = z.object({
  name: z.string().max(120).regex(/\S/, "Enter a name"),
  description: z.string().max(1000).nullable().default(null),
  config: z.looseObject({}),
});

function checked(
  { workspace, body }: Context,
  standing: Pick<StoredStrategy, "id" | "channel"> & Partial<StoredStrategy>,
) {
  const sent = typedBody({ body }, fields);
  const config = checkedConfig(sent.config);
  const nameOf = ({ name }: { name: string }) => name.trim().toLowerCase();
  if (
    strategies(workspace).some(
      (it) => it.id !== standing.id && it.channel === standing.channel && nameOf(it) === nameOf(sent),
    )
  )
    refuse(409, `There is already a strategy named “${sent.name}”.`);
  if (config.kind === "maven" && standing.channel === "walmart")
    refuse(422, "The Profit optimiser isn't available on Walmart.");
  return { ...sent, config };
}

const strategyAt = ({ workspace, params }: Context & { params: { id: string } }) =>
  found(findStrategy(workspace, params.id), "That strategy doesn't exist.");

const recordOf = ({ workspace }: Context, strategy: StoredStrategy) =>
  strategyRecords(workspace, [strategy])[0]!;
const configuring = (verb: string) =>
  ({ right: "repricer.configure", audit: `repricer_strategy.${verb}` }) as const;

export const strategyRoutes = [
  get("/repricer/strategy-templates", "repricer.see", () => STRATEGY_TEMPLATES),
  get("/repricer/strategies", "repricer.see", ({ workspace, query }) => {
    const asked = query(z.object({ channel: channel.optional() })).channel;
    return strategyRecords(
      workspace,
      strategies(workspace).filter((it) => !asked || it.channel === asked),
    );
  }),
  post("/repricer/strategies", configuring("create"), (context) => {
    const fresh = {
      id: randomUUID(),
      ...context.body(z.object({ channel })),
      is_default: false,
      template_key: null,
    };
    const strategy = { ...fresh, ...checked(context, fresh) };
    strategies(context.workspace).push(strategy);
    return created(recordOf(context, strategy));
  }),
  patch("/repricer/strategies/:id", configuring("update"), (context) => {
    const strategy = strategyAt(context);
    const sent = checked(context, strategy);
    const { used, limit } = optimiserUsage(context.workspace);
    const joining =
      sent.config.kind === "maven" && strategy.config.kind !== "maven"
        ? recordOf(context, strategy).listings
        : 0;
    if (joining > 0 && used + joining > limit)
      refuse(422, `Your plan allows ${limit} listings on the Profit optimiser.`);
    if (!isDeepStrictEqual(sent.config, strategy.config))
      for (const listing of listingsOf(context.workspace))
        if (listing.settings.strategyId === strategy.id) lookSoon(listing, context.now);
    return recordOf(context, Object.assign(strategy, sent));
  }),
  post("/repricer/strategies/:id/make-default", configuring("make_default"), (context) => {
    const strategy = strategyAt(context);
    for (const other of strategies(context.workspace))
      if (other.channel === strategy.channel) other.is_default = other === strategy;
    return recordOf(context, strategy);
  }),
  del("/repricer/strategies/:id", configuring("delete"), (context) => {
    const strategy = strategyAt(context);
    if (strategy.is_default)
      refuse(409, "The default strategy can't be deleted. Make another one the default first.");
    const user = workflows(context.workspace).find(
      ({ enabled, actions }) => enabled && actions.flatMap(assignedBy).includes(strategy.id),
    );
    if (user)
      refuse(409, `The workflow “${user.name}” assigns this strategy. Change it or turn it off first.`);
    const all = strategies(context.workspace);
    all.splice(all.indexOf(strategy), 1);
    for (const settings of allSettings(context.workspace).values())
      if (settings.strategyId === strategy.id) settings.strategyId = null;
    context.note({ target: strategy.name });
  }),
];
