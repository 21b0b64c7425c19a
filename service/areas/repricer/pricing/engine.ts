import { toWholeCents } from "#service/shop/money.ts";
import { createVerdict, formatPrice, getSteps, getTarget, type Situation, type Verdict } from "./targets.ts";

/** Applies the safety rails to the strategy's target price. The limits come last, so they override all other rules. */
export function decidePrice(situation: Situation): Verdict {
  const { config, price, map, breakEvenPrice, newItemPrice } = situation;
  const min =
    config.reduced_profit_range === "allow_to_floor"
      ? Math.min(breakEvenPrice ?? Infinity, situation.min)
      : situation.min;
  const max = Math.min(newItemPrice ?? Infinity, situation.max);
  const target = getTarget(situation);
  let nextPrice = target.price ?? price;
  let { reason, explanation } = target;
  const overridePrice = (value: number, newReason: string, sentence: string) => {
    nextPrice = value;
    reason = newReason;
    explanation += ` ${sentence}`;
  };

  if (nextPrice < min && config.below_min === "no_change")
    overridePrice(price, "below_min", "That is below min, so the price doesn't change.");
  if (nextPrice > max && config.above_max === "no_change")
    overridePrice(
      price,
      "above_max",
      `That is above ${max < situation.max ? "the price of a new one" : "max"}, so the price doesn't change.`,
    );

  const maxChange = Math.min(...getSteps(price, config.max_change_amount, config.max_change_pct));
  const allowedPrice = Math.max(min, Math.min(nextPrice, max));
  if (Math.abs(allowedPrice - price) > maxChange)
    overridePrice(
      price + Math.sign(allowedPrice - price) * maxChange,
      "change_capped",
      `Each change is at most ${formatPrice(situation, maxChange)}.`,
    );
  if (nextPrice !== price && Math.abs(nextPrice - price) < toWholeCents(config.min_change))
    overridePrice(price, "change_too_small", "The change would be smaller than the minimum.");
  if (nextPrice !== price && situation.minutesSinceChange * 60 < config.cooldown_seconds)
    overridePrice(price, "cooldown", "The last change was too recent.");

  if (nextPrice > max && max < situation.max)
    overridePrice(max, "held_at_new_price", `A new one sells for ${formatPrice(situation, max)}.`);
  if (nextPrice > max) overridePrice(max, "held_at_max", `Your max is ${formatPrice(situation, max)}.`);
  if (nextPrice < min)
    overridePrice(
      min,
      "held_at_min",
      `Your ${min < situation.min ? "break-even floor" : "min"} is ${formatPrice(situation, min)}.`,
    );
  if (map !== null && nextPrice < map)
    overridePrice(map, "held_at_map", `MAP is ${formatPrice(situation, map)}.`);
  return createVerdict(nextPrice === price ? null : nextPrice, reason, explanation);
}
