import type {
  StrategyAdjustment,
  StrategyCondition,
  StrategyConfig,
} from "#core/api/records/repricer-strategies.ts";
import { type Cents, centsOf } from "#service/shop/money.ts";
import type { Grade } from "#service/world/market.ts";
import { formatCurrency } from "#shared/format.ts";
import type { Competition, Rival } from "./market.ts";

/** Everything that a pricing decision depends on. */
export interface Situation extends Competition {
  config: StrategyConfig;
  currency: string;
  price: Cents;
  min: Cents;
  max: Cents;
  map: Cents | null;
  /** The break-even price, if the min comes from a profit target. */
  floor: Cents | null;
  isFba: boolean;
  /** Only for used listings. */
  grade?: Grade;
  /** The price of the cheapest new offer. Only for used listings. */
  newPrice?: Cents;
  /** The age of the oldest units. Null if there are none or their age is unknown. */
  ageDays: number | null;
  minutesSinceChange: number;
  /** How long automatic repricing was on but didn't run. */
  minutesMissed: number;
  /** Returns the profit per unit at a price. Null if the unit's costs are unknown. */
  profit: ((price: Cents) => Cents) | null;
}

/** A price of null keeps the current price. */
export interface Verdict {
  price: Cents | null;
  reason: string;
  explanation: string;
}

export const verdict = (price: Cents | null, reason: string, explanation: string): Verdict => ({
  price,
  reason,
  explanation,
});

/** Formats an amount in the listing's currency. */
export const written = ({ currency }: { currency: string }, cents: Cents) =>
  formatCurrency(cents / 100, currency)!;

const share = (price: Cents, pct: string | null) => Math.round((price * Number(pct)) / 100);

/** Converts an amount and a percentage of the price to cents. Leaves out either one if it's zero or not set. */
export const stepsOf = (price: Cents, amount: string | null, pct: string | null): Cents[] =>
  [centsOf(amount ?? 0), share(price, pct)].filter((step) => step > 0);

/** How far the listing's price can be above this offer before the strategy competes with the offer. */
function leadOver({ config, isFba }: Situation, { type, price }: Rival): Cents {
  const { fbm, amazon } = config.competitors;
  if (type === "amazon" && amazon.mode === "stay_above_pct") return share(price, amazon.pct);
  if (type !== "fbm" || !isFba) return 0;
  // The percentage is relative to the higher price, not to the FBM offer's price.
  const higher = price / (1 - Number(fbm.only_if_lower_by_pct) / 100);
  const gaps = stepsOf(higher, fbm.only_if_lower_by_amount, fbm.only_if_lower_by_pct);
  return gaps.length > 0 ? Math.min(...gaps) : 0;
}

/**
 * Returns the offers, of any grade, that pass the strategy's filters. Adds the result of `leadOver` to their prices.
 */
function seenRivals(situation: Situation): Rival[] {
  const { competitors: rules } = situation.config;
  const { fbm, amazon } = rules;
  const byType = (rival: Rival) =>
    ({
      you: !rules.exclude_own,
      amazon: amazon.mode !== "ignore",
      fba: rules.fba.compete,
      fbm: fbm.compete && !rules.prime_only && rival.handlingDays <= (fbm.max_handling_days ?? Infinity),
    })[rival.type];
  const byFeedback = ({ feedback }: Rival) =>
    feedback
      ? feedback.pct >= (rules.min_feedback_pct ?? 0) && feedback.count >= (rules.min_feedback_count ?? 0)
      : !rules.exclude_unknown_feedback;
  return situation.rivals
    .filter((rival) => byType(rival) && byFeedback(rival) && !rules.ignore_seller_ids.includes(rival.id))
    .map((rival) => {
      const lead = leadOver(situation, rival);
      return lead > 0 ? { ...rival, price: rival.price + lead, asked: rival.price } : rival;
    })
    .sort((a, b) => a.price - b.price);
}

/**
 * Formats an offer's price. If `seenRivals` raised the price, this also shows the real price, as in the list of offers.
 */
function priceOf(situation: Situation, { type, price, asked }: Rival): string {
  if (asked === undefined) return written(situation, price);
  const above =
    type === "amazon"
      ? `${Number(situation.config.competitors.amazon.pct)}% above Amazon's`
      : `${written(situation, price - asked)} above an FBM offer of`;
  return `${written(situation, price)} (${above} ${written(situation, asked)})`;
}

/** The offers that the strategy competes with. */
function countedRivals(situation: Situation): Rival[] {
  const { sub_conditions } = situation.config.competitors;
  return seenRivals(situation).filter(({ grade }) =>
    grade && sub_conditions.length > 0 ? sub_conditions.includes(grade) : grade === situation.grade,
  );
}

const isPrime = ({ type }: Rival) => type !== "fbm";

function anchorOf(target: string, counted: Rival[]): [name: string, rival: Rival | undefined] {
  const fba = counted.find(isPrime);
  if (target === "lowest_fba" || (target === "lowest_fba_then_buy_box" && fba))
    return ["The lowest FBA price", fba];
  if (target === "above_competitors") return ["The highest competitor", counted.at(-1)];
  return [target === "lowest" ? "The lowest price" : "The best offer that counts", counted[0]];
}

function adjusted(price: Cents, { mode, value }: StrategyAdjustment): Cents {
  if (mode === "match") return price;
  const step = mode.endsWith("_pct") ? share(price, value) : centsOf(value ?? 0);
  return mode.startsWith("undercut") ? price - step : price + step;
}

/** Without competition, the price can rise to max, as long as the offer is still featured. */
function alone(situation: Situation): Verdict {
  const { max, ceiling } = situation;
  const rule = situation.config.no_competition;
  if (rule.mode === "max" && ceiling <= max)
    return verdict(ceiling - 1, "no_competition", `No competitor counts. ${notFeatured(situation)}`);
  const price = { max, custom: centsOf(rule.custom_price ?? 0) }[rule.mode] ?? null;
  return verdict(price, "no_competition", "No competitor counts.");
}

function towards(
  situation: Situation,
  counted: Rival[],
  target: string,
  adjustment: StrategyAdjustment,
): Verdict {
  const [name, rival] = anchorOf(target, counted);
  if (!rival) return alone(situation);
  const price = adjusted(rival.price, adjustment);
  return verdict(
    price,
    "follow_target",
    `${name} is ${priceOf(situation, rival)}, so the target is ${written(situation, price)}.`,
  );
}

function holds({ when = {} }: StrategyCondition, { rivals, status, price }: Situation): boolean {
  const offers = rivals.length + 1;
  const rank = rivals.filter((rival) => rival.price < price).length + 1;
  const facts: Record<string, boolean | number> = {
    only_seller: rivals.length === 0,
    buy_box_held_by_amazon: status === "not_winning" && rivals[0]?.type === "amazon",
    buy_box_suppressed: status === "suppressed",
    we_own_buy_box: status === "winning",
    offer_count: offers,
    our_rank: rank,
  };
  const criteria = Object.entries(when).filter(([, wanted]) => wanted !== null && wanted !== undefined);
  return (
    criteria.length > 0 &&
    criteria.every(([key, wanted]) => {
      const fact = facts[key.replace(/_[gl]te$/, "")];
      if (typeof wanted !== "number") return fact === wanted;
      return key.endsWith("_gte") ? Number(fact) >= wanted : Number(fact) <= wanted;
    })
  );
}

function byCondition(
  situation: Situation,
  counted: Rival[],
  { name, then = {} }: StrategyCondition,
): Verdict {
  const { config, min, max } = situation;
  const { action = "target", target, adjustment } = then;
  const applies = `Condition ${name ? `“${name}”` : config.conditions.findIndex((it) => it.then === then) + 1} applies.`;
  if (action !== "target") return verdict({ min, max }[action] ?? null, "condition", applies);
  const aim = towards(situation, counted, target ?? "lowest", adjustment ?? { mode: "match", value: null });
  return verdict(aim.price, "condition", `${applies} ${aim.explanation}`);
}

const notFeatured = (situation: Situation) =>
  `Offers at ${written(situation, situation.ceiling)} or more aren't featured.`;

function whileSuppressed(situation: Situation, counted: Rival[]): Verdict {
  const { config, max, minutesSinceChange, ceiling } = situation;
  const { mode, step, attempt_interval_minutes } = config.buy_box.suppressed;
  if (minutesSinceChange < attempt_interval_minutes)
    return verdict(null, "waiting", "It is too soon to try for the Buy Box again.");
  const lowest = (mode === "lowest_fba_minus_step" ? counted.find(isPrime) : counted[0])?.price ?? Infinity;
  const below = Math.min(lowest - (mode === "reference_price" ? 0 : centsOf(step)), ceiling - 1);
  return verdict(
    mode === "max" ? max : mode === "keep" ? null : below,
    "buy_box_suppressed",
    notFeatured(situation),
  );
}

function whileWinning(situation: Situation, counted: Rival[]): Verdict {
  const { config, price, minutesSinceChange, minutesMissed, ceiling } = situation;
  const { maintain } = config.buy_box;
  const next = counted[0]!;
  const aim = towards(situation, counted, config.target, config.adjustment).price ?? 0;
  const [step] = stepsOf(price, maintain.raise_step_amount, maintain.raise_step_pct);
  const gap = maintain.stay_below_next_competitor_by;
  // A strategy that stays above competitors can also raise the price past the next offer.
  const beside = gap === null && aim > next.price ? aim : next.price - centsOf(gap ?? "0.01");
  const highest = Math.min(beside, ceiling - 1);
  const interval = Math.max(maintain.interval_minutes, 1);
  // Raise the price by one step, plus one for each missed interval.
  const steps = Math.floor(Math.min(minutesSinceChange, interval + minutesMissed) / interval);
  if (!maintain.enabled || !step || highest <= price || steps === 0)
    return verdict(null, "holding_buy_box", "You hold the Buy Box.");
  const sentence = `You hold the Buy Box, and the next offer is ${priceOf(situation, next)}.`;
  return verdict(Math.min(price + steps * step, highest), "raise_while_winning", sentence);
}

function byRules(situation: Situation, counted: Rival[]): Verdict {
  const { config, status, price } = situation;
  const condition = config.conditions.find((it) => holds(it, situation));
  if (condition) return byCondition(situation, counted, condition);
  if (!counted[0]) return alone(situation);
  if (status === "suppressed") return whileSuppressed(situation, counted);
  if (status === "winning") return whileWinning(situation, counted);

  const aim = towards(situation, counted, config.target, config.adjustment);
  const { enabled, step_amount, step_pct } = config.buy_box.pursue;
  const [step] = enabled ? stepsOf(price, step_amount, step_pct) : [];
  if (!step || aim.price === null || price - aim.price <= step) return aim;
  const sentence = `${aim.explanation} It moves in steps of ${written(situation, step)}.`;
  return verdict(price - step, "pursue_buy_box", sentence);
}

function byAge({ config: { liquidation }, price, min, max, ageDays }: Situation, counted: Rival[]): Verdict {
  if (ageDays === null) return verdict(null, "no_age", "The age of the units is unknown.");
  const step = liquidation.schedule
    .toSorted((a, b) => a.after_days - b.after_days)
    .findLast((it) => it.after_days <= ageDays);
  const position = step?.position_pct ?? "0";
  const scheduled = max - share(max - min, position);
  const beaten = liquidation.beat_competitors && counted[0] ? counted[0].price - 1 : Infinity;
  return verdict(
    Math.max(Math.min(scheduled, beaten), price - share(price, liquidation.step_pct)),
    "liquidation",
    `The oldest units are ${ageDays} days old: ${position}% of the way from max to min${beaten < scheduled ? ", and a competitor is cheaper" : ""}.`,
  );
}

/** Picks the price with the highest expected profit. Aggressive strategies expect fewer sales without the Buy Box. */
function byProfit(situation: Situation, counted: Rival[]): Verdict {
  const {
    config: { maven },
    price,
    min,
    max,
    profit,
    status,
    minutesSinceChange,
  } = situation;
  if (!counted[0]) return alone(situation);
  if (!profit) return verdict(null, "no_cost", "Profit can't be calculated without a cost.");
  // Offers at min or below can't be beaten, so compare with the next one.
  const rival = counted.find((it) => it.price > min) ?? counted[0];
  const lowest = rival.price;
  const mayTest = status !== "winning" || (maven.yo_yo && minutesSinceChange >= maven.yo_yo_interval_minutes);
  if (!mayTest) return verdict(null, "holding_buy_box", "You hold the Buy Box.");
  const ceiling = maven.auto_max ? lowest + share(lowest, maven.auto_max_headroom_pct) : max;
  const withoutBuyBox = 0.3 * (1 - maven.aggressiveness / 100) + 0.02;
  const expected = (at: Cents) =>
    profit(at) * (at < lowest ? 1 : withoutBuyBox) * (lowest / at) ** Number(maven.demand_elasticity);
  const isWar = maven.price_war_backoff && lowest <= min;
  const raised = status === "winning" ? price + share(price, maven.yo_yo_step_pct) : price;
  const [best] = [price, raised, isWar ? price : lowest - 1]
    .map((at) => Math.max(min, Math.min(at, max, ceiling)))
    .sort((a, b) => expected(b) - expected(a));
  return verdict(
    best!,
    "best_expected_profit",
    `With a competitor at ${priceOf(situation, rival)}, ${written(situation, best!)} earns the most per day (${written(situation, profit(best!))} a unit).`,
  );
}

/** The price that the strategy wants, before limits and caps. */
export function targetOf(situation: Situation): Verdict {
  const { config, rivals } = situation;
  if (config.competitors.amazon.mode === "dont_compete" && rivals.some(({ type }) => type === "amazon"))
    return verdict(null, "amazon_on_listing", "Amazon retail is on the listing.");
  return { rule: byRules, liquidation: byAge, maven: byProfit }[config.kind](
    situation,
    countedRivals(situation),
  );
}
