/*
 * Turns a stored strategy config into English sentences for the user: a one-line summary, a fuller
 * description and a list of contradictions. The config may be incomplete, so settings are read
 * through helpers that tolerate gaps, and each describer supplies its own wording for a missing
 * value. Describers return text, or a non-string when there is nothing to say, and `filterStrings`
 * removes the latter before the sentences are joined. Amounts are written with "$"; a caller that
 * shows another currency has to convert the text itself.
 */
import type { StoredStrategyConfig, StrategyCondition } from "#core/api/records/repricer-strategies.ts";
import { formatCount, toNumberOrNull } from "#shared/format.ts";
import { findOptionLabel } from "#ui/controls/select-options.ts";
import { isInverted } from "../parts/is-inverted.ts";
import { findEntry } from "../parts/vocabulary.ts";
import { getConfigPath } from "../strategy-config.ts";
import { STRATEGY_TARGETS } from "./options.ts";

/**
 * Gives null when there is no number, which lets callers tell "not set" from zero.
 */
const getNumber = (config: StoredStrategyConfig, path: string) => toNumberOrNull(getConfigPath(config, path));
const getText = (config: StoredStrategyConfig, path: string, defaultText = "") =>
  String(getConfigPath(config, path) ?? defaultText);
/**
 * Two decimals, so 0.5 becomes "$0.50"; a missing amount becomes "$—".
 */
const formatDollars = (amount: number | null) => `$${amount?.toFixed(2) ?? "—"}`;
/**
 * Lets callers write `condition && text` inside a list: the false, null, undefined or 0 left by a
 * failed condition is dropped. An empty string would be kept.
 */
const filterStrings = (items: unknown[]) => items.filter((item) => typeof item === "string");

export const getAggressiveness = (config: StoredStrategyConfig) =>
  getNumber(config, "maven.aggressiveness") ?? 50;

/** Describes the aggressiveness, for example as "50/100 (balanced)". */
export function describeAggressiveness(config: StoredStrategyConfig): string {
  // Both limits are exclusive, so 40 and 60 still count as balanced. On the slider's steps of 5,
  // 35 is the highest "margin first" value and 65 the lowest "velocity first" one.
  const value = getAggressiveness(config);
  if (value < 40) return `${value}/100 (margin first)`;
  if (value > 60) return `${value}/100 (velocity first)`;
  return `${value}/100 (balanced)`;
}

/**
 * Other kinds are handled first, so whatever remains, including a config with no kind, is
 * described as a rule.
 */
export function strategySummary(config: StoredStrategyConfig | null | undefined): string {
  if (!config) return "No strategy";
  if (config.kind === "maven")
    return `Profit optimiser: best expected profit per day, aggressiveness ${describeAggressiveness(config)}.`;
  if (config.kind === "liquidation")
    return `Liquidation: steps toward min as inventory ages (at most ${getText(config, "liquidation.step_pct", "5")}% per change).`;
  // An unknown or missing target is worded as the Buy Box.
  const target = findOptionLabel(STRATEGY_TARGETS, config.target) ?? "Buy Box";
  const amount = getText(config, "adjustment.value", "0");
  const adjustmentTexts = {
    match: "match",
    undercut_amount: `beat by $${amount}`,
    undercut_pct: `beat by ${amount}%`,
    above_amount: `stay $${amount} above`,
  };
  // "above_pct" has no entry in the table and gets its text from the fallback. With the target
  // "lowest", the mode "undercut_amount" and the value "0.01" the result is "Lowest price: beat by
  // $0.01."; with "above_pct" and "2" it ends in "stay 2% above."
  return `${target}: ${findEntry(adjustmentTexts, config.adjustment?.mode) ?? `stay ${amount}% above`}.`;
}

/**
 * A config without a kind counts as a rule strategy.
 */
const isRuleStrategy = ({ kind }: StoredStrategyConfig) => (kind ?? "rule") === "rule";

/**
 * Covers just the dollar steps; percentage steps get no sentence.
 */
function describeBuyBoxSteps(config: StoredStrategyConfig): string[] {
  if (!isRuleStrategy(config)) return [];
  // Gives false when the section is switched off, otherwise the step or null. Only an explicit
  // false switches it off, so a missing `enabled` counts as on. The callers test for truthiness,
  // so a step of 0 adds no sentence either.
  const getStep = (section: string, field: string) =>
    getConfigPath(config, `buy_box.${section}.enabled`) !== false &&
    getNumber(config, `buy_box.${section}.${field}`);
  const pursueStep = getStep("pursue", "step_amount");
  const raiseStep = getStep("maintain", "raise_step_amount");
  const sentences: string[] = [];
  if (pursueStep)
    sentences.push(
      `Without the Buy Box it moves toward the target in steps of ${formatDollars(pursueStep)}.`,
    );
  if (raiseStep)
    sentences.push(`While it holds the Buy Box it raises by ${formatDollars(raiseStep)} toward max.`);
  return sentences;
}

/**
 * The "compete" mode has no entry, so it adds no sentence to the description.
 */
function describeAmazonRule(config: StoredStrategyConfig): string | undefined {
  const texts = {
    ignore: "Amazon retail is ignored.",
    dont_compete: "It keeps the price while Amazon retail is on the listing.",
    stay_above_pct: `It stays ${getNumber(config, "competitors.amazon.pct") ?? 0}% above Amazon retail.`,
  };
  return findEntry(texts, getText(config, "competitors.amazon.mode"));
}

/**
 * "max" has no entry and is covered by the fallback, as is a config that doesn't set a mode.
 */
function describeNoCompetition(config: StoredStrategyConfig): string {
  const texts = {
    keep: "keeps the price",
    custom: `uses ${formatDollars(getNumber(config, "no_competition.custom_price"))}`,
  };
  return `With no competition it ${findEntry(texts, config.no_competition?.mode) ?? "goes to max"}.`;
}

/**
 * Permission to go down to the floor is checked first and hides the `below_min` setting: with
 * "allow_to_floor" and "no_change" together, the sentence is about the floor.
 */
function describeMinRule({ reduced_profit_range, below_min }: StoredStrategyConfig): string {
  if (reduced_profit_range === "allow_to_floor")
    return "Below a computed min it may go down to the break-even floor.";
  return below_min === "no_change" ? "Below min it keeps the price." : "It never goes below min.";
}

/**
 * Compares with null rather than testing for truthiness, so a limit of 0 is still mentioned. With
 * 5 percent and an amount of 2 the sentence is "Each change is at most 5% and $2.00."
 */
function describeMaxChange(config: StoredStrategyConfig): string | null {
  const pct = getNumber(config, "max_change_pct");
  const amount = getNumber(config, "max_change_amount");
  const limits: string[] = [];
  if (pct !== null) limits.push(`${pct}%`);
  if (amount !== null) limits.push(formatDollars(amount));
  return limits.length > 0 ? `Each change is at most ${limits.join(" and ")}.` : null;
}

export function strategyPlainWords(config: StoredStrategyConfig): string {
  // This is false for other kinds, undefined without a list and 0 for an empty one. None of these
  // is a string, so the sentence about conditions disappears in all three cases.
  const conditionCount = isRuleStrategy(config) && config.conditions?.length;
  return filterStrings([
    strategySummary(config),
    ...describeBuyBoxSteps(config),
    describeAmazonRule(config),
    describeNoCompetition(config),
    describeMinRule(config),
    describeMaxChange(config),
    conditionCount && `${formatCount(conditionCount, "condition")} can change this.`,
  ]).join(" ");
}

/**
 * Checks one condition by itself; overlaps between conditions aren't examined. `index` counts from
 * zero and the label from one, so the first condition is "Condition 1", with its name added if it
 * has one.
 */
function getConditionWarnings({ name, when, then }: StrategyCondition, index: number): string[] {
  const label = `Condition ${index + 1}${name ? ` (“${name}”)` : ""}`;
  const getCriterion = (key: string) => toNumberOrNull(when?.[key]);
  const minOffers = getCriterion("offer_count_gte");
  const maxOffers = getCriterion("offer_count_lte");
  const minRank = getCriterion("our_rank_gte");
  const maxRank = getCriterion("our_rank_lte");
  // Looks for null and undefined rather than falsy values, because false is a real answer to a
  // yes/no criterion.
  const hasCriteria = Object.values(when ?? {}).some((value) => value !== null && value !== undefined);
  // The user's own offer counts as one, so being the only seller fits "at least 1" but contradicts
  // "at least 2". For the last check, either a target or an adjustment is enough to make "use
  // another target" meaningful.
  return filterStrings([
    !hasCriteria && `${label} has no “when” criteria, so it would never apply.`,
    isInverted(minOffers, maxOffers) &&
      `${label} needs at least ${minOffers} and at most ${maxOffers} offers at once, which can't happen.`,
    isInverted(minRank, maxRank) && `${label} needs a rank of at least ${minRank} and at most ${maxRank}.`,
    when?.only_seller === true &&
      (minOffers ?? 0) >= 2 &&
      `${label} needs you to be the only seller and at least ${minOffers} offers.`,
    (then?.action ?? "target") === "target" &&
      !then?.target &&
      !then?.adjustment &&
      `${label} says “use another target” but sets no target or adjustment.`,
  ]);
}

/** Describes the contradictions that must be fixed before a strategy can be saved. */
export function strategyWarnings(config: StoredStrategyConfig): string[] {
  // A minimum change of 1 with a maximum of 0.5 would rule out every move, hence the last warning.
  // Only the dollar maximum is compared, since a percentage depends on the price.
  const minChange = getNumber(config, "min_change");
  const maxChange = getNumber(config, "max_change_amount");
  return filterStrings([
    ...(config.conditions ?? []).flatMap(getConditionWarnings),
    config.no_competition?.mode === "custom" &&
      getNumber(config, "no_competition.custom_price") === null &&
      "“No competition: a fixed price” needs the price to use.",
    isInverted(minChange, maxChange) &&
      `The minimum change (${minChange}) is larger than the maximum change per step (${maxChange}), so the price could never move.`,
  ]);
}
