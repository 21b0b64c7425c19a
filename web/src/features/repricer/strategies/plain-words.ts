import type { StoredStrategyConfig, StrategyCondition } from "#core/api/records/repricer-strategies.ts";
import { countOf, toNumberOrNull } from "#shared/format.ts";
import { labelIn } from "#ui/controls/choices.ts";
import { isInverted } from "../parts/is-inverted.ts";
import { entryOf } from "../parts/vocabulary.ts";
import { getConfigPath } from "../strategy-config.ts";
import { STRATEGY_TARGETS } from "./options.ts";

const numberAt = (config: StoredStrategyConfig, path: string) => toNumberOrNull(getConfigPath(config, path));
const textAt = (config: StoredStrategyConfig, path: string, usual = "") =>
  String(getConfigPath(config, path) ?? usual);
const dollars = (amount: number | null) => `$${amount?.toFixed(2) ?? "—"}`;
const present = (sentences: unknown[]) => sentences.filter((sentence) => typeof sentence === "string");

export const aggressivenessOf = (config: StoredStrategyConfig) =>
  numberAt(config, "maven.aggressiveness") ?? 50;

/** Describes the aggressiveness, for example as "50/100 (balanced)". */
export function aggressivenessText(config: StoredStrategyConfig): string {
  const value = aggressivenessOf(config);
  return `${value}/100 (${value < 40 ? "margin first" : value > 60 ? "velocity first" : "balanced"})`;
}

export function strategySummary(config: StoredStrategyConfig | null | undefined): string {
  if (!config) return "No strategy";
  if (config.kind === "maven")
    return `Profit optimiser: best expected profit per day, aggressiveness ${aggressivenessText(config)}.`;
  if (config.kind === "liquidation")
    return `Liquidation: steps toward min as inventory ages (at most ${textAt(config, "liquidation.step_pct", "5")}% per change).`;
  const target = labelIn(STRATEGY_TARGETS, config.target) ?? "Buy Box";
  const by = textAt(config, "adjustment.value", "0");
  const words = {
    match: "match",
    undercut_amount: `beat by $${by}`,
    undercut_pct: `beat by ${by}%`,
    above_amount: `stay $${by} above`,
  };
  return `${target}: ${entryOf(words, config.adjustment?.mode) ?? `stay ${by}% above`}.`;
}

export function strategyPlainWords(config: StoredStrategyConfig): string {
  const isRule = (config.kind ?? "rule") === "rule";
  const stepOf = (block: string, step: string) =>
    isRule &&
    getConfigPath(config, `buy_box.${block}.enabled`) !== false &&
    numberAt(config, `buy_box.${block}.${step}`);
  const pursue = stepOf("pursue", "step_amount");
  const raise = stepOf("maintain", "raise_step_amount");
  const amazon = {
    ignore: "Amazon retail is ignored.",
    dont_compete: "It keeps the price while Amazon retail is on the listing.",
    stay_above_pct: `It stays ${numberAt(config, "competitors.amazon.pct") ?? 0}% above Amazon retail.`,
  };
  const alone = {
    keep: "keeps the price",
    custom: `uses ${dollars(numberAt(config, "no_competition.custom_price"))}`,
  };
  const belowMin =
    config.below_min === "no_change" ? "Below min it keeps the price." : "It never goes below min.";
  const [pct, amount] = [numberAt(config, "max_change_pct"), numberAt(config, "max_change_amount")];
  const caps = present([pct !== null && `${pct}%`, amount !== null && dollars(amount)]);
  const conditions = isRule && config.conditions?.length;

  return present([
    strategySummary(config),
    pursue && `Without the Buy Box it moves toward the target in steps of ${dollars(pursue)}.`,
    raise && `While it holds the Buy Box it raises by ${dollars(raise)} toward max.`,
    entryOf(amazon, textAt(config, "competitors.amazon.mode")),
    `With no competition it ${entryOf(alone, config.no_competition?.mode) ?? "goes to max"}.`,
    config.reduced_profit_range === "allow_to_floor"
      ? "Below a computed min it may go down to the break-even floor."
      : belowMin,
    caps.length > 0 && `Each change is at most ${caps.join(" and ")}.`,
    conditions && `${countOf(conditions, "condition")} can change this.`,
  ]).join(" ");
}

function conditionWarnings({ name, when, then }: StrategyCondition, place: number): string[] {
  const label = `Condition ${place + 1}${name ? ` (“${name}”)` : ""}`;
  const number = (key: string) => toNumberOrNull(when?.[key]);
  const [fewest, most, best, worst] = [
    "offer_count_gte",
    "offer_count_lte",
    "our_rank_gte",
    "our_rank_lte",
  ].map(number);
  return present([
    Object.values(when ?? {}).every((value) => value === null || value === undefined) &&
      `${label} has no “when” criteria, so it would never apply.`,
    isInverted(fewest, most) &&
      `${label} needs at least ${fewest} and at most ${most} offers at once, which can't happen.`,
    isInverted(best, worst) && `${label} needs a rank of at least ${best} and at most ${worst}.`,
    when?.only_seller === true &&
      (fewest ?? 0) >= 2 &&
      `${label} needs you to be the only seller and at least ${fewest} offers.`,
    (then?.action ?? "target") === "target" &&
      !then?.target &&
      !then?.adjustment &&
      `${label} says “use another target” but sets no target or adjustment.`,
  ]);
}

/** Describes the contradictions that must be fixed before a strategy can be saved. */
export function strategyWarnings(config: StoredStrategyConfig): string[] {
  const [least, most] = [numberAt(config, "min_change"), numberAt(config, "max_change_amount")];
  return present([
    ...(config.conditions ?? []).flatMap(conditionWarnings),
    config.no_competition?.mode === "custom" &&
      numberAt(config, "no_competition.custom_price") === null &&
      "“No competition: a fixed price” needs the price to use.",
    isInverted(least, most) &&
      `The minimum change (${least}) is larger than the maximum change per step (${most}), so the price could never move.`,
  ]);
}
