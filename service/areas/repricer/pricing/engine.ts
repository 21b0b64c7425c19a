/*
 * Turns a strategy's target price into the final decision by passing it through an ordered list of
 * rules. Each rule sees the price left by the one before it and either replaces it or returns
 * null. The last replacement sets the reason, while the explanations add up. The order of the list
 * is therefore part of the behavior: a price that one rule keeps can still be moved by a limit
 * further down.
 */
import { type Cents, toWholeCents } from "#service/shop/money.ts";
import { createVerdict, formatPrice, getSteps, getTarget, type Situation, type Verdict } from "./targets.ts";

interface RuleInput {
  situation: Situation;
  /** The min, or the break-even floor if the strategy may go below the min. */
  min: Cents;
  /** The max, or the price of a new item if a used one would cost more. */
  max: Cents;
  /**
   * Starts as the target and becomes the result of each rule that applies. The live price stays in
   * `situation.price`.
   */
  nextPrice: Cents;
}

/** Returns the price that replaces `nextPrice`, or null if the rule doesn't apply. */
type Rule = (input: RuleInput) => (Verdict & { price: Cents }) | null;

const override = (price: Cents, reason: string, explanation: string) => ({ price, reason, explanation });

const keepPriceIfBelowMin: Rule = ({ situation, min, nextPrice }) => {
  // Keeping the live price isn't final. If it is itself below the min, holdAtMin raises it
  // afterwards.
  if (nextPrice >= min || situation.config.below_min !== "no_change") return null;
  return override(situation.price, "below_min", "That is below min, so the price doesn't change.");
};

const keepPriceIfAboveMax: Rule = ({ situation, max, nextPrice }) => {
  if (nextPrice <= max || situation.config.above_max !== "no_change") return null;
  const isLimitedByNewItem = max < situation.max;
  const limit = isLimitedByNewItem ? "the price of a new one" : "max";
  return override(situation.price, "above_max", `That is above ${limit}, so the price doesn't change.`);
};

const capChange: Rule = ({ situation, min, max, nextPrice }) => {
  const { config, price } = situation;
  // Math.min returns Infinity if there are no steps, and then nothing is capped.
  const maxChange = Math.min(...getSteps(price, config.max_change_amount, config.max_change_pct));
  // The target is clamped first, so that a distance the limits would cut off doesn't count. From
  // 2000 with a min of 1500, a target of 899 is a change of -500, which a cap of 500 allows. The
  // min is applied last and wins if it exceeds the max.
  const change = Math.max(min, Math.min(nextPrice, max)) - price;
  if (Math.abs(change) <= maxChange) return null;
  return override(
    price + Math.sign(change) * maxChange,
    "change_capped",
    `Each change is at most ${formatPrice(situation, maxChange)}.`,
  );
};

const skipSmallChange: Rule = ({ situation: { config, price }, nextPrice }) => {
  // An unchanged price passes through, so the reason for keeping it isn't replaced.
  if (nextPrice === price || Math.abs(nextPrice - price) >= toWholeCents(config.min_change)) return null;
  return override(price, "change_too_small", "The change would be smaller than the minimum.");
};

const waitForCooldown: Rule = ({ situation: { config, price, minutesSinceChange }, nextPrice }) => {
  if (nextPrice === price || minutesSinceChange * 60 >= config.cooldown_seconds) return null;
  return override(price, "cooldown", "The last change was too recent.");
};

const holdAtMax: Rule = ({ situation, max, nextPrice }) => {
  if (nextPrice <= max) return null;
  const maxText = formatPrice(situation, max);
  const isLimitedByNewItem = max < situation.max;
  if (isLimitedByNewItem) return override(max, "held_at_new_price", `A new one sells for ${maxText}.`);
  return override(max, "held_at_max", `Your max is ${maxText}.`);
};

const holdAtMin: Rule = ({ situation, min, nextPrice }) => {
  if (nextPrice >= min) return null;
  // `min` is lower than the listing's own min only if decidePrice chose the break-even price.
  const isBreakEvenFloor = min < situation.min;
  const limit = isBreakEvenFloor ? "break-even floor" : "min";
  return override(min, "held_at_min", `Your ${limit} is ${formatPrice(situation, min)}.`);
};

const holdAtMap: Rule = ({ situation, nextPrice }) => {
  const { map } = situation;
  if (map === null || nextPrice >= map) return null;
  return override(map, "held_at_map", `MAP is ${formatPrice(situation, map)}.`);
};

/** The limits come last, so they override all other rules. */
const RULES = [
  keepPriceIfBelowMin,
  keepPriceIfAboveMax,
  capChange,
  skipSmallChange,
  waitForCooldown,
  holdAtMax,
  holdAtMin,
  holdAtMap,
];

/** Applies the safety rails to the strategy's target price. */
export function decidePrice(situation: Situation): Verdict {
  const { config, price, breakEvenPrice, newItemPrice } = situation;
  const canGoBelowMin = config.reduced_profit_range === "allow_to_floor";
  // An unknown break-even price becomes Infinity, so the listing's min applies. With a min of
  // 1500, a break-even price of 1200 gives 1200, and one of 1800 still gives 1500.
  const min = canGoBelowMin ? Math.min(breakEvenPrice ?? Infinity, situation.min) : situation.min;
  const max = Math.min(newItemPrice ?? Infinity, situation.max);
  const target = getTarget(situation);
  // A null target means that the strategy keeps the price. The rules then run on the live price,
  // so the limits can still correct it.
  let verdict = { ...target, price: target.price ?? price };
  for (const rule of RULES) {
    const newVerdict = rule({ situation, min, max, nextPrice: verdict.price });
    if (newVerdict)
      verdict = { ...newVerdict, explanation: `${verdict.explanation} ${newVerdict.explanation}` };
  }
  // The final price is compared with the live one, so null tells the caller that there is nothing
  // to change, even if rules applied on the way.
  return createVerdict(verdict.price === price ? null : verdict.price, verdict.reason, verdict.explanation);
}
