/**
 * Declares a repricing strategy in two forms: the complete one that makes up a `StrategyBody`, and
 * the stored one, in which settings may be missing. The stored form is derived from the complete
 * one, so a new field in `StrategyConfig` becomes optional there without another edit. A stored
 * config needs its defaults filled in before it can be used as the config of a body.
 */
export type RepricerChannel = "amazon" | "walmart";
export type StrategyKind = "rule" | "maven" | "liquidation";

export interface StrategyAdjustment {
  mode: string;
  value: string | null;
}

export interface StrategyCondition {
  name: string;
  /** Criteria that are null or absent are ignored. */
  when?: Record<string, boolean | number | null | undefined>;
  /**
   * Optional at each level, so a condition with only a name compiles. Read it with `?.`.
   */
  then?: { action?: string; target?: string | null; adjustment?: StrategyAdjustment | null };
}

/** Amounts and percentages are strings, as typed. Every strategy has all of these fields, whatever its kind. */
export interface StrategyConfig {
  kind: StrategyKind;
  target: string;
  adjustment: StrategyAdjustment;
  competitors: {
    exclude_own: boolean;
    fba: { compete: boolean };
    fbm: {
      compete: boolean;
      only_if_lower_by_amount: string | null;
      only_if_lower_by_pct: string | null;
      max_handling_days: number | null;
    };
    amazon: { mode: string; pct: string | null };
    sub_conditions: string[];
    min_feedback_pct: number | null;
    min_feedback_count: number | null;
    exclude_unknown_feedback: boolean;
    ignore_seller_ids: string[];
    prime_only: boolean;
  };
  buy_box: {
    pursue: { enabled: boolean; step_amount: string | null; step_pct: string | null };
    maintain: {
      enabled: boolean;
      raise_step_amount: string | null;
      raise_step_pct: string | null;
      interval_minutes: number;
      stay_below_next_competitor_by: string | null;
    };
    suppressed: { mode: string; step: string; attempt_interval_minutes: number };
  };
  conditions: StrategyCondition[];
  no_competition: { mode: string; custom_price: string | null };
  liquidation: {
    /**
     * Days are numbers but positions are strings, so parse `position_pct` before calculating with
     * it.
     */
    schedule: { after_days: number; position_pct: string }[];
    step_pct: string;
    beat_competitors: boolean;
  };
  maven: {
    aggressiveness: number;
    yo_yo: boolean;
    yo_yo_step_pct: string;
    yo_yo_interval_minutes: number;
    price_war_backoff: boolean;
    auto_max: boolean;
    auto_max_headroom_pct: string;
    demand_elasticity: string;
  };
  below_min: string;
  above_max: string;
  reduced_profit_range: string;
  min_change: string;
  max_change_pct: string | null;
  max_change_amount: string | null;
  cooldown_seconds: number;
  stale_after_minutes: number;
}

export interface StrategyBody {
  name: string;
  description: string | null;
  channel: RepricerChannel;
  config: StrategyConfig;
}

/**
 * Makes objects optional at every depth but leaves arrays whole: a stored `conditions` list is
 * either absent or has complete entries. Defaults must therefore be merged level by level. With `{
 * ...defaults, ...stored }`, a stored `buy_box` that holds only `pursue` would wipe out the
 * default `maintain`.
 */
type DeepPartial<Whole> = Whole extends unknown[]
  ? Whole
  : { [Key in keyof Whole]?: DeepPartial<Whole[Key]> };

/** A strategy as stored. Missing settings have their default value. */
export type StoredStrategyConfig = DeepPartial<StrategyConfig>;

/**
 * `config` is omitted before it is redeclared because an interface can't loosen a property that it
 * inherits.
 */
export interface Strategy extends Omit<StrategyBody, "config"> {
  id: string;
  config: StoredStrategyConfig;
  /**
   * Repeated outside `config`, where `kind` may be missing. Read this one.
   */
  kind: StrategyKind;
  is_default: boolean;
  /** Only set for preconfigured strategies. */
  template_key: string | null;
  /** The number of listings that use the strategy. */
  listings: number;
}
