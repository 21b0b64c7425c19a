import { centsOf } from "#service/shop/money.ts";
import { type Situation, stepsOf, targetOf, type Verdict, verdict, written } from "./targets.ts";

/** Applies the safety rails to the strategy's target price. The limits come last, so they override all other rules. */
export function decide(situation: Situation): Verdict {
  const { config, price, map, floor, newPrice } = situation;
  const min =
    config.reduced_profit_range === "allow_to_floor"
      ? Math.min(floor ?? Infinity, situation.min)
      : situation.min;
  const max = Math.min(newPrice ?? Infinity, situation.max);
  const target = targetOf(situation);
  let next = target.price ?? price;
  let { reason, explanation } = target;
  const hold = (at: number, why: string, sentence: string) => {
    next = at;
    reason = why;
    explanation += ` ${sentence}`;
  };

  if (next < min && config.below_min === "no_change")
    hold(price, "below_min", "That is below min, so the price doesn't change.");
  if (next > max && config.above_max === "no_change")
    hold(
      price,
      "above_max",
      `That is above ${max < situation.max ? "the price of a new one" : "max"}, so the price doesn't change.`,
    );

  const cap = Math.min(...stepsOf(price, config.max_change_amount, config.max_change_pct));
  const reachable = Math.max(min, Math.min(next, max));
  if (Math.abs(reachable - price) > cap)
    hold(
      price + Math.sign(reachable - price) * cap,
      "change_capped",
      `Each change is at most ${written(situation, cap)}.`,
    );
  if (next !== price && Math.abs(next - price) < centsOf(config.min_change))
    hold(price, "change_too_small", "The change would be smaller than the minimum.");
  if (next !== price && situation.minutesSinceChange * 60 < config.cooldown_seconds)
    hold(price, "cooldown", "The last change was too recent.");

  if (next > max && max < situation.max)
    hold(max, "held_at_new_price", `A new one sells for ${written(situation, max)}.`);
  if (next > max) hold(max, "held_at_max", `Your max is ${written(situation, max)}.`);
  if (next < min)
    hold(
      min,
      "held_at_min",
      `Your ${min < situation.min ? "break-even floor" : "min"} is ${written(situation, min)}.`,
    );
  if (map !== null && next < map) hold(map, "held_at_map", `MAP is ${written(situation, map)}.`);
  return verdict(next === price ? null : next, reason, explanation);
}
