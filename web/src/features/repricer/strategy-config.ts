/*
 * Holds the default strategy settings and the helpers that read and change a config. Stored
 * configs may be partial, so `normalizeStrategyConfig` lays them over the defaults before they are
 * used. Single settings are then reached by dotted paths, and writing one returns a copy instead
 * of changing the config passed in.
 */
import { isRecord } from "#core/api/api-error.ts";
import type { StrategyConfig, StrategyKind } from "#core/api/records/repricer-strategies.ts";

/**
 * A function, so each call builds new objects and a change to one config can't leak into the
 * defaults of another. Prices and percentages are strings, while counts, days and minutes are
 * numbers.
 */
export const DEFAULT_STRATEGY_CONFIG = (kind: StrategyKind = "rule"): StrategyConfig => ({
  kind,
  target: "buy_box",
  adjustment: { mode: "undercut_amount", value: "0.01" },
  competitors: {
    exclude_own: true,
    fba: { compete: true },
    fbm: {
      compete: true,
      only_if_lower_by_amount: null,
      only_if_lower_by_pct: null,
      max_handling_days: null,
    },
    amazon: { mode: "compete", pct: "0" },
    sub_conditions: [],
    min_feedback_pct: null,
    min_feedback_count: null,
    exclude_unknown_feedback: false,
    ignore_seller_ids: [],
    prime_only: false,
  },
  buy_box: {
    pursue: { enabled: true, step_amount: null, step_pct: null },
    maintain: {
      enabled: true,
      raise_step_amount: "0.10",
      raise_step_pct: null,
      interval_minutes: 60,
      stay_below_next_competitor_by: null,
    },
    suppressed: { mode: "lowest_minus_step", step: "0.01", attempt_interval_minutes: 240 },
  },
  conditions: [],
  no_competition: { mode: "max", custom_price: null },
  liquidation: {
    schedule: [
      { after_days: 0, position_pct: "50" },
      { after_days: 30, position_pct: "75" },
      { after_days: 60, position_pct: "100" },
    ],
    step_pct: "5",
    beat_competitors: true,
  },
  maven: {
    aggressiveness: 50,
    yo_yo: true,
    yo_yo_step_pct: "2",
    yo_yo_interval_minutes: 180,
    price_war_backoff: true,
    auto_max: false,
    auto_max_headroom_pct: "10",
    demand_elasticity: "1.0",
  },
  below_min: "min",
  above_max: "max",
  reduced_profit_range: "stay_at_min",
  min_change: "0.01",
  max_change_pct: "25",
  max_change_amount: null,
  cooldown_seconds: 0,
  stale_after_minutes: 240,
});

function fillDefaults<Value>(stored: unknown, defaults: Value): Value;
function fillDefaults(stored: unknown, defaults: unknown): unknown {
  // Only undefined takes the default. A stored null is a choice and stays: `max_change_pct: null`
  // means no percentage cap, not 25.
  if (!isRecord(defaults)) return stored === undefined ? defaults : stored;
  // Where the defaults have a group and the stored value isn't one, the whole default group is
  // used.
  const storedFields = isRecord(stored) ? stored : {};
  const knownFields = Object.entries(defaults).map(([name, value]) => [
    name,
    fillDefaults(storedFields[name], value),
  ]);
  // The known fields come last so that completed groups replace the partial stored ones. `{
  // future: { on: true } }` keeps `future` and gains the defaults.
  return { ...storedFields, ...Object.fromEntries(knownFields) };
}

/** Fills in missing settings with their defaults. Unknown settings are kept. */
export const normalizeStrategyConfig = (stored: unknown) => fillDefaults(stored, DEFAULT_STRATEGY_CONFIG());

/** Reads the setting at a path such as "buy_box.pursue.enabled". */
export const getConfigPath = (config: unknown, path: string): unknown =>
  path.split(".").reduce((value, key) => (isRecord(value) ? value[key] : undefined), config);

/** Returns a deep copy with a new value at the path. */
export function setConfigPath<Config extends object>(config: Config, path: string, value: unknown): Config {
  const copy = structuredClone(config);
  const keys = path.split(".");
  let parent: object = copy;
  for (const key of keys.slice(0, -1)) {
    // Creates a missing group on the way, and replaces a value that can't hold fields. For
    // "then.action" on a condition without `then`, it adds `then: {}` first.
    if (!isRecord(Reflect.get(parent, key))) Reflect.set(parent, key, {});
    parent = Reflect.get(parent, key);
  }
  // `split` returns at least one part, so there is a last key even when the path has no dot.
  Reflect.set(parent, keys.at(-1)!, value);
  return copy;
}
