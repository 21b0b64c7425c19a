/*
 * Defines the built-in strategy templates and gives each workspace its own list of strategies made
 * from them. The list is shared, mutable state: the strategy routes add, edit and remove entries
 * in place, and the find functions search that same list. Template ids are derived from the
 * workspace and key, so seeded settings can refer to a strategy without looking it up.
 */
import type { RepricerChannel, Strategy, StrategyConfig } from "#core/api/records/repricer-strategies.ts";
import { normalizeStrategyConfig } from "#features/repricer/strategy-config.ts";
import { createUuid } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

export type StoredStrategy = Omit<Strategy, "kind" | "listings" | "config"> & { config: StrategyConfig };

/**
 * Templates state only the settings that matter to them. Normalizing turns even {} into a
 * StrategyConfig.
 */
const createTemplate = (
  key: string,
  channel: RepricerChannel,
  name: string,
  description: string | null,
  config: object,
) => ({
  template_key: key,
  channel,
  name,
  description,
  config: normalizeStrategyConfig(config),
});

/** The first strategy of each channel is the channel's default. */
export const STRATEGY_TEMPLATES = [
  createTemplate("win", "amazon", "Win the Buy Box", null, {}),
  createTemplate(
    "match",
    "amazon",
    "Buy Box match",
    "Follows the featured offer without starting a price war.",
    {
      adjustment: { mode: "match" },
    },
  ),
  createTemplate(
    "fba",
    "amazon",
    "Lowest FBA",
    "Competes with FBA sellers only, and keeps clear of Amazon.",
    {
      target: "lowest_fba",
      competitors: { fbm: { compete: false }, amazon: { mode: "stay_above_pct", pct: "3" } },
    },
  ),
  createTemplate("optimiser", "amazon", "Most profit per day", null, { kind: "maven" }),
  createTemplate("liquidation", "amazon", "Liquidation", null, { kind: "liquidation" }),
  createTemplate("walmart-win", "walmart", "Beat the lowest price", null, { target: "lowest" }),
  createTemplate("walmart-match", "walmart", "Walmart Buy Box match", null, {
    adjustment: { mode: "match" },
  }),
];

export const getTemplateId = ({ id }: Workspace, key: string) => createUuid(`strategy ${id} ${key}`);

/**
 * The clone keeps edits in one workspace from reaching the shared templates. The default is found
 * by comparing the template itself, not its clone, with the first of its channel: "win" for Amazon
 * and "walmart-win" for Walmart.
 */
export const getStrategies = defineState("repricer.strategies", (workspace: Workspace): StoredStrategy[] =>
  STRATEGY_TEMPLATES.map((it) => ({
    ...structuredClone(it),
    id: getTemplateId(workspace, it.template_key),
    is_default: it === STRATEGY_TEMPLATES.find(({ channel }) => channel === it.channel),
  })),
);

/**
 * A null or undefined id matches nothing, so a listing without a strategy gets undefined.
 */
export const findStrategy = (workspace: Workspace, id: string | null | undefined) =>
  getStrategies(workspace).find((it) => it.id === id);

export const findDefaultStrategy = (workspace: Workspace, channel: RepricerChannel) =>
  getStrategies(workspace).find((it) => it.channel === channel && it.is_default);
