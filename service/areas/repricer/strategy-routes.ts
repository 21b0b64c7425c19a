/*
 * Serves the endpoints that list, create, edit and delete repricing strategies and choose each
 * channel's default. Creating and editing share parseStrategy, which validates the body and
 * returns values without storing anything, so a rejected request leaves the workspace's list
 * unchanged. Handlers then change that list or its entries in place and answer with a record built
 * by toStrategyRecords. Edits and deletions also reach the listings that use the strategy.
 */
import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { StrategyConfig } from "#core/api/records/repricer-strategies.ts";
import { normalizeStrategyConfig } from "#features/repricer/strategy-config.ts";
import { amount } from "#service/kernel/fields.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { createTypedAmountSchema, parseTypedBody, parseTypedValue } from "#service/kernel/typed-values.ts";
import { repriceSoon } from "./automation.ts";
import { priceSchema } from "./changes.ts";
import { getRepricedListings } from "./listings.ts";
import { getOptimiserUsage } from "./plan.ts";
import { toStrategyRecords } from "./records.ts";
import { getAllSettings } from "./settings.ts";
import { findStrategy, getStrategies, STRATEGY_TEMPLATES, type StoredStrategy } from "./strategies.ts";
import { getAssignedStrategyIds } from "./workflows/actions.ts";
import { getWorkflows } from "./workflows/workflows.ts";

/**
 * Text that isn't a number becomes NaN, which passes this negated comparison, so the message about
 * the maximum appears only for real numbers above it. With a maximum of 100, "100" passes and
 * "100.5" fails.
 */
const createMaxAmountSchema = (max: number) =>
  amount.refine((text) => !(Number(text) > max), `Enter at most ${max}`);
const percentField = createMaxAmountSchema(100);
/**
 * Counts are JSON numbers, unlike amounts and percentages, which arrive as text. Zero is allowed.
 */
const countField = z.int("Enter a whole number").min(0);

/** Validates the settings that have a limited range. */
const configRangesSchema = z.object({
  kind: z.enum(["rule", "maven", "liquidation"]),
  adjustment: z.object({ value: amount.nullable() }),
  competitors: z.object({
    fbm: z.object({
      only_if_lower_by_amount: amount.nullable(),
      only_if_lower_by_pct: percentField.nullable(),
      max_handling_days: countField.nullable(),
    }),
    amazon: z.object({ pct: percentField.nullable() }),
    min_feedback_pct: countField.max(100).nullable(),
    min_feedback_count: countField.nullable(),
    ignore_seller_ids: z.array(z.string()),
  }),
  buy_box: z.object({
    pursue: z.object({ step_amount: amount.nullable(), step_pct: percentField.nullable() }),
    maintain: z.object({
      raise_step_amount: amount.nullable(),
      raise_step_pct: percentField.nullable(),
      interval_minutes: countField,
      stay_below_next_competitor_by: amount.nullable(),
    }),
    suppressed: z.object({ step: amount, attempt_interval_minutes: countField }),
  }),
  conditions: z
    .array(z.object({ when: z.record(z.string(), z.union([z.boolean(), countField]).nullable()).optional() }))
    .max(20),
  liquidation: z.object({
    schedule: z.array(z.object({ after_days: countField, position_pct: percentField })),
    step_pct: percentField,
  }),
  maven: z.object({
    aggressiveness: countField.max(100),
    yo_yo_step_pct: percentField,
    yo_yo_interval_minutes: countField,
    auto_max_headroom_pct: percentField,
    demand_elasticity: createMaxAmountSchema(5),
  }),
  no_competition: z.object({ custom_price: createTypedAmountSchema(priceSchema).nullable() }),
  min_change: amount,
  max_change_pct: percentField.nullable(),
  max_change_amount: amount.nullable(),
  cooldown_seconds: countField,
  stale_after_minutes: countField,
});

/**
 * Normalizes first, because the schema expects its fields to be present even when they are null.
 * The schema's result is discarded and the normalized config returned, so settings the schema
 * doesn't list, such as target, are kept.
 */
function parseConfig(value: unknown): StrategyConfig {
  const config = normalizeStrategyConfig(value);
  // Rejects numbers that are out of range.
  parseTypedValue(configRangesSchema, config);
  // The schema accepts a null custom price because the other modes don't need one. Only the custom
  // mode requires it.
  if (config.no_competition.mode === "custom" && config.no_competition.custom_price === null)
    rejectRequest(422, "A fixed price without competition needs the price to use.");
  return config;
}

const channelField = z.enum(["amazon", "walmart"]);
/**
 * The loose object lets unknown config keys through to normalizeStrategyConfig. Name and config
 * are required in updates too, and leaving out the description sets it to null.
 */
const strategyFields = z.object({
  name: z.string().max(120).regex(/\S/, "Enter a name"),
  description: z.string().max(1000).nullable().default(null),
  config: z.looseObject({}),
});

/**
 * Takes the channel from the existing strategy, not from these fields, so an update can't move a
 * strategy to another channel.
 */
function parseStrategy(
  { workspace, parseBody }: Context,
  existing: Pick<StoredStrategy, "id" | "channel"> & Partial<StoredStrategy>,
) {
  const values = parseTypedBody({ parseBody }, strategyFields);
  const config = parseConfig(values.config);
  // Ignores case and surrounding spaces, so " win the buy box" clashes with "Win the Buy Box". The
  // name is returned as it was typed.
  const normalizeName = ({ name }: { name: string }) => name.trim().toLowerCase();
  // Skipping the strategy's own id lets an update keep its name. The same name may exist once on
  // each channel.
  if (
    getStrategies(workspace).some(
      (it) =>
        it.id !== existing.id &&
        it.channel === existing.channel &&
        normalizeName(it) === normalizeName(values),
    )
  )
    rejectRequest(409, `There is already a strategy named “${values.name}”.`);
  if (config.kind === "maven" && existing.channel === "walmart")
    rejectRequest(422, "The Profit optimiser isn't available on Walmart.");
  return { ...values, config };
}

const requireStrategy = ({ workspace, params }: Context & { params: { id: string } }) =>
  requireFound(findStrategy(workspace, params.id), "That strategy doesn't exist.");

const toStrategyRecord = ({ workspace }: Context, strategy: StoredStrategy) =>
  toStrategyRecords(workspace, [strategy])[0]!;
/**
 * The const assertion keeps the permission's literal type instead of widening it to string.
 */
const getRouteOptions = (verb: string) =>
  ({ permission: "repricer.configure", audit: `repricer_strategy.${verb}` }) as const;

export const strategyRoutes = [
  get("/repricer/strategy-templates", "repricer.see", () => STRATEGY_TEMPLATES),
  get("/repricer/strategies", "repricer.see", ({ workspace, parseQuery }) => {
    const requestedChannel = parseQuery(z.object({ channel: channelField.optional() })).channel;
    return toStrategyRecords(
      workspace,
      getStrategies(workspace).filter((it) => !requestedChannel || it.channel === requestedChannel),
    );
  }),
  post("/repricer/strategies", getRouteOptions("create"), (context) => {
    // Gives parseStrategy the id and channel it needs before the strategy exists. The id is random
    // because there is no template key to derive one from.
    const newStrategy = {
      id: randomUUID(),
      ...context.parseBody(z.object({ channel: channelField })),
      is_default: false,
      template_key: null,
    };
    const strategy = { ...newStrategy, ...parseStrategy(context, newStrategy) };
    getStrategies(context.workspace).push(strategy);
    return respondCreated(toStrategyRecord(context, strategy));
  }),
  patch("/repricer/strategies/:id", getRouteOptions("update"), (context) => {
    const strategy = requireStrategy(context);
    const values = parseStrategy(context, strategy);
    const { used, limit } = getOptimiserUsage(context.workspace);
    // Only a switch to the optimiser adds to its usage; listings of a strategy that already uses
    // it are in the used count. With 40 of 50 used, switching a strategy with 10 listings is
    // allowed, but one with 12 is rejected. A strategy without listings can switch at any usage.
    const addedCount =
      values.config.kind === "maven" && strategy.config.kind !== "maven"
        ? toStrategyRecord(context, strategy).listings
        : 0;
    if (addedCount > 0 && used + addedCount > limit)
      rejectRequest(422, `Your plan allows ${limit} listings on the Profit optimiser.`);
    // Has to run before Object.assign, which would make the two configs equal. Changing just the
    // name or description doesn't trigger repricing.
    if (!isDeepStrictEqual(values.config, strategy.config))
      for (const listing of getRepricedListings(context.workspace))
        if (listing.settings.strategyId === strategy.id) repriceSoon(listing, context.now);
    return toStrategyRecord(context, Object.assign(strategy, values));
  }),
  post("/repricer/strategies/:id/make-default", getRouteOptions("make_default"), (context) => {
    const strategy = requireStrategy(context);
    // Sets the flag on every strategy of the channel in one pass, so exactly one ends up as the
    // default. The other channel keeps its own.
    for (const other of getStrategies(context.workspace))
      if (other.channel === strategy.channel) other.is_default = other === strategy;
    return toStrategyRecord(context, strategy);
  }),
  del("/repricer/strategies/:id", getRouteOptions("delete"), (context) => {
    const strategy = requireStrategy(context);
    // New listings start with their channel's default strategy, so it has to remain.
    if (strategy.is_default)
      rejectRequest(409, "The default strategy can't be deleted. Make another one the default first.");
    // Workflows that are turned off don't prevent the deletion.
    const workflow = getWorkflows(context.workspace).find(
      ({ enabled, actions }) => enabled && actions.flatMap(getAssignedStrategyIds).includes(strategy.id),
    );
    if (workflow)
      rejectRequest(
        409,
        `The workflow “${workflow.name}” assigns this strategy. Change it or turn it off first.`,
      );
    const all = getStrategies(context.workspace);
    // The strategy came from this same array, so indexOf finds it. A copy would give -1, and
    // splice would remove the last strategy instead.
    all.splice(all.indexOf(strategy), 1);
    // Listings that used the strategy are left without one rather than moved to the default.
    for (const settings of getAllSettings(context.workspace).values())
      if (settings.strategyId === strategy.id) settings.strategyId = null;
    context.addAuditDetails({ target: strategy.name });
  }),
];
