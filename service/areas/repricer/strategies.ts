import type { RepricerChannel, Strategy, StrategyConfig } from "#core/api/records/repricer-strategies.ts";
import { normalizeStrategyConfig } from "#features/repricer/strategy-config.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

export type StoredStrategy = Omit<Strategy, "kind" | "listings" | "config"> & { config: StrategyConfig };

const template = (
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
  template("win", "amazon", "Win the Buy Box", null, {}),
  template("match", "amazon", "Buy Box match", "Follows the featured offer without starting a price war.", {
    adjustment: { mode: "match" },
  }),
  template("fba", "amazon", "Lowest FBA", "Competes with FBA sellers only, and keeps clear of Amazon.", {
    target: "lowest_fba",
    competitors: { fbm: { compete: false }, amazon: { mode: "stay_above_pct", pct: "3" } },
  }),
  template("optimiser", "amazon", "Most profit per day", null, { kind: "maven" }),
  template("liquidation", "amazon", "Liquidation", null, { kind: "liquidation" }),
  template("walmart-win", "walmart", "Beat the lowest price", null, { target: "lowest" }),
  template("walmart-match", "walmart", "Walmart Buy Box match", null, { adjustment: { mode: "match" } }),
];

export const templateId = ({ id }: Workspace, key: string) => uuidOf(`strategy ${id} ${key}`);

export const strategies = stateOf("repricer.strategies", (workspace: Workspace): StoredStrategy[] =>
  STRATEGY_TEMPLATES.map((it) => ({
    ...structuredClone(it),
    id: templateId(workspace, it.template_key),
    is_default: it === STRATEGY_TEMPLATES.find(({ channel }) => channel === it.channel),
  })),
);

export const findStrategy = (workspace: Workspace, id: string | null | undefined) =>
  strategies(workspace).find((it) => it.id === id);

export const defaultStrategy = (workspace: Workspace, channel: RepricerChannel) =>
  strategies(workspace).find((it) => it.channel === channel && it.is_default);
