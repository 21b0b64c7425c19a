import type {
  StrategyAdjustment,
  StrategyCondition,
  StrategyConfig,
} from "#core/api/records/repricer-strategies.ts";
import { type Cents, toWholeCents } from "#service/shop/money.ts";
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
  breakEvenPrice: Cents | null;
  isFba: boolean;
  /** Only for used listings. */
  grade?: Grade;
  /** The price of the cheapest new offer. Only for used listings. */
  newItemPrice?: Cents;
  /** The age of the oldest units. Null if there are none or their age is unknown. */
  ageDays: number | null;
  minutesSinceChange: number;
  /** How long automatic repricing was on but didn't run. */
  minutesMissed: number;
  /** Returns the profit per unit at a price. Null if the unit's costs are unknown. */
  getProfit: ((price: Cents) => Cents) | null;
}

/** A price of null keeps the current price. */
export interface Verdict {
  price: Cents | null;
  reason: string;
  explanation: string;
}

export const createVerdict = (price: Cents | null, reason: string, explanation: string): Verdict => ({
  price,
  reason,
  explanation,
});

/** Formats an amount in the listing's currency. */
export const formatPrice = ({ currency }: { currency: string }, cents: Cents) =>
  formatCurrency(cents / 100, currency)!;

const getPercentage = (price: Cents, pct: string | null) => Math.round((price * Number(pct)) / 100);

/** Converts an amount and a percentage of the price to cents. Leaves out either one if it's zero or not set. */
export const getSteps = (price: Cents, amount: string | null, pct: string | null): Cents[] =>
  [toWholeCents(amount ?? 0), getPercentage(price, pct)].filter((step) => step > 0);

/** How far the listing's price can be above this offer before the strategy competes with the offer. */
function getPriceLead({ config, isFba }: Situation, { type, price }: Rival): Cents {
  const { fbm, amazon } = config.competitors;
  if (type === "amazon" && amazon.mode === "stay_above_pct") return getPercentage(price, amazon.pct);
  if (type !== "fbm" || !isFba) return 0;
  // The percentage is relative to the higher price, not to the FBM offer's price.
  const higherPrice = price / (1 - Number(fbm.only_if_lower_by_pct) / 100);
  const gaps = getSteps(higherPrice, fbm.only_if_lower_by_amount, fbm.only_if_lower_by_pct);
  return gaps.length > 0 ? Math.min(...gaps) : 0;
}

/** Returns the offers that pass the strategy's filters, of any grade. Adds `getPriceLead` to their prices. */
function getComparableRivals(situation: Situation): Rival[] {
  const { competitors: rules } = situation.config;
  const { fbm, amazon } = rules;
  const hasAllowedType = (rival: Rival) =>
    ({
      you: !rules.exclude_own,
      amazon: amazon.mode !== "ignore",
      fba: rules.fba.compete,
      fbm: fbm.compete && !rules.prime_only && rival.handlingDays <= (fbm.max_handling_days ?? Infinity),
    })[rival.type];
  const hasAllowedFeedback = ({ feedback }: Rival) =>
    feedback
      ? feedback.pct >= (rules.min_feedback_pct ?? 0) && feedback.count >= (rules.min_feedback_count ?? 0)
      : !rules.exclude_unknown_feedback;
  return situation.rivals
    .filter(
      (rival) =>
        hasAllowedType(rival) && hasAllowedFeedback(rival) && !rules.ignore_seller_ids.includes(rival.id),
    )
    .map((rival) => {
      const lead = getPriceLead(situation, rival);
      return lead > 0 ? { ...rival, price: rival.price + lead, actualPrice: rival.price } : rival;
    })
    .sort((a, b) => a.price - b.price);
}

/** Formats an offer's price. If `getComparableRivals` raised the price, this also shows the real one. */
function formatRivalPrice(situation: Situation, { type, price, actualPrice }: Rival): string {
  if (actualPrice === undefined) return formatPrice(situation, price);
  const comparisonText =
    type === "amazon"
      ? `${Number(situation.config.competitors.amazon.pct)}% above Amazon's`
      : `${formatPrice(situation, price - actualPrice)} above an FBM offer of`;
  return `${formatPrice(situation, price)} (${comparisonText} ${formatPrice(situation, actualPrice)})`;
}

/** The offers that the strategy competes with. */
function getCompetitors(situation: Situation): Rival[] {
  const { sub_conditions } = situation.config.competitors;
  const hasChosenGrades = sub_conditions.length > 0;
  return getComparableRivals(situation).filter(({ grade }) => {
    if (grade && hasChosenGrades) return sub_conditions.includes(grade);
    return grade === situation.grade;
  });
}

const isPrime = ({ type }: Rival) => type !== "fbm";

function findTargetOffer(target: string, competitors: Rival[]): [name: string, rival: Rival | undefined] {
  const lowestFbaOffer = competitors.find(isPrime);
  if (target === "lowest_fba" || (target === "lowest_fba_then_buy_box" && lowestFbaOffer))
    return ["The lowest FBA price", lowestFbaOffer];
  if (target === "above_competitors") return ["The highest competitor", competitors.at(-1)];
  return [target === "lowest" ? "The lowest price" : "The best offer that counts", competitors[0]];
}

function applyAdjustment(price: Cents, { mode, value }: StrategyAdjustment): Cents {
  if (mode === "match") return price;
  const step = mode.endsWith("_pct") ? getPercentage(price, value) : toWholeCents(value ?? 0);
  return mode.startsWith("undercut") ? price - step : price + step;
}

/** Without competition, the price can rise to max, as long as the offer is still featured. */
function decideWithoutCompetition(situation: Situation): Verdict {
  const { max, featuredPriceLimit } = situation;
  const rule = situation.config.no_competition;
  if (rule.mode === "max" && featuredPriceLimit <= max)
    return createVerdict(
      featuredPriceLimit - 1,
      "no_competition",
      `No competitor counts. ${describeFeaturedPriceLimit(situation)}`,
    );
  // The mode "keep" has no price here, so the current one stays.
  const price = { max, custom: toWholeCents(rule.custom_price ?? 0) }[rule.mode] ?? null;
  return createVerdict(price, "no_competition", "No competitor counts.");
}

function decideByTarget(
  situation: Situation,
  competitors: Rival[],
  target: string,
  adjustment: StrategyAdjustment,
): Verdict {
  const [name, rival] = findTargetOffer(target, competitors);
  if (!rival) return decideWithoutCompetition(situation);
  const price = applyAdjustment(rival.price, adjustment);
  return createVerdict(
    price,
    "follow_target",
    `${name} is ${formatRivalPrice(situation, rival)}, so the target is ${formatPrice(situation, price)}.`,
  );
}

function matchesCondition({ when = {} }: StrategyCondition, { rivals, status, price }: Situation): boolean {
  const offerCount = rivals.length + 1;
  const rank = rivals.filter((rival) => rival.price < price).length + 1;
  const facts: Record<string, boolean | number> = {
    only_seller: rivals.length === 0,
    buy_box_held_by_amazon: status === "not_winning" && rivals[0]?.type === "amazon",
    buy_box_suppressed: status === "suppressed",
    we_own_buy_box: status === "winning",
    offer_count: offerCount,
    our_rank: rank,
  };
  const criteria = Object.entries(when).filter(([, expected]) => expected !== null && expected !== undefined);
  return (
    criteria.length > 0 &&
    // A criterion such as "offer_count_gte" is a minimum, and "offer_count_lte" is a maximum.
    criteria.every(([key, expected]) => {
      const actual = facts[key.replace(/_[gl]te$/, "")];
      if (typeof expected !== "number") return actual === expected;
      return key.endsWith("_gte") ? Number(actual) >= expected : Number(actual) <= expected;
    })
  );
}

function decideByCondition(
  situation: Situation,
  competitors: Rival[],
  condition: StrategyCondition,
): Verdict {
  const { config, min, max } = situation;
  const { action = "target", target, adjustment } = condition.then ?? {};
  const name = condition.name ? `“${condition.name}”` : config.conditions.indexOf(condition) + 1;
  const conditionText = `Condition ${name} applies.`;
  if (action !== "target") return createVerdict({ min, max }[action] ?? null, "condition", conditionText);
  const targetVerdict = decideByTarget(
    situation,
    competitors,
    target ?? "lowest",
    adjustment ?? { mode: "match", value: null },
  );
  return createVerdict(targetVerdict.price, "condition", `${conditionText} ${targetVerdict.explanation}`);
}

const describeFeaturedPriceLimit = (situation: Situation) =>
  `Offers at ${formatPrice(situation, situation.featuredPriceLimit)} or more aren't featured.`;

/** Returns the price to set while the Buy Box is suppressed, or null to keep the current price. */
function getSuppressedPrice(
  { config, max, featuredPriceLimit }: Situation,
  competitors: Rival[],
): Cents | null {
  const { mode, step } = config.buy_box.suppressed;
  if (mode === "max") return max;
  if (mode === "keep") return null;
  const lowestOffer = mode === "lowest_fba_minus_step" ? competitors.find(isPrime) : competitors[0];
  const lowestPrice = lowestOffer?.price ?? Infinity;
  const targetPrice = mode === "reference_price" ? lowestPrice : lowestPrice - toWholeCents(step);
  return Math.min(targetPrice, featuredPriceLimit - 1);
}

function decideWhileSuppressed(situation: Situation, competitors: Rival[]): Verdict {
  const { config, minutesSinceChange } = situation;
  if (minutesSinceChange < config.buy_box.suppressed.attempt_interval_minutes)
    return createVerdict(null, "waiting", "It is too soon to try for the Buy Box again.");
  const price = getSuppressedPrice(situation, competitors);
  return createVerdict(price, "buy_box_suppressed", describeFeaturedPriceLimit(situation));
}

/** Returns the highest price that the strategy wants while the listing has the Buy Box. */
function getHighestWinningPrice(situation: Situation, competitors: Rival[], nextOffer: Rival): Cents {
  const { config, featuredPriceLimit } = situation;
  const gap = config.buy_box.maintain.stay_below_next_competitor_by;
  const targetPrice = decideByTarget(situation, competitors, config.target, config.adjustment).price ?? 0;
  // A strategy that stays above competitors can also raise the price past the next offer.
  const canPassNextOffer = gap === null && targetPrice > nextOffer.price;
  const desiredPrice = canPassNextOffer ? targetPrice : nextOffer.price - toWholeCents(gap ?? "0.01");
  return Math.min(desiredPrice, featuredPriceLimit - 1);
}

/** Returns how many steps the price can rise by: one, plus one for each missed interval. */
function countAllowedSteps({ config, minutesSinceChange, minutesMissed }: Situation): number {
  const interval = Math.max(config.buy_box.maintain.interval_minutes, 1);
  return Math.floor(Math.min(minutesSinceChange, interval + minutesMissed) / interval);
}

function decideWhileWinning(situation: Situation, competitors: Rival[], nextOffer: Rival): Verdict {
  const { price } = situation;
  const { enabled, raise_step_amount, raise_step_pct } = situation.config.buy_box.maintain;
  const [step] = getSteps(price, raise_step_amount, raise_step_pct);
  const highestPrice = getHighestWinningPrice(situation, competitors, nextOffer);
  const stepCount = countAllowedSteps(situation);
  if (!enabled || !step || highestPrice <= price || stepCount === 0)
    return createVerdict(null, "holding_buy_box", "You hold the Buy Box.");
  const explanation = `You hold the Buy Box, and the next offer is ${formatRivalPrice(situation, nextOffer)}.`;
  return createVerdict(Math.min(price + stepCount * step, highestPrice), "raise_while_winning", explanation);
}

function decideByRules(situation: Situation, competitors: Rival[]): Verdict {
  const { config, status, price } = situation;
  const condition = config.conditions.find((it) => matchesCondition(it, situation));
  if (condition) return decideByCondition(situation, competitors, condition);
  const [nextOffer] = competitors;
  if (!nextOffer) return decideWithoutCompetition(situation);
  if (status === "suppressed") return decideWhileSuppressed(situation, competitors);
  if (status === "winning") return decideWhileWinning(situation, competitors, nextOffer);

  const targetVerdict = decideByTarget(situation, competitors, config.target, config.adjustment);
  const { enabled, step_amount, step_pct } = config.buy_box.pursue;
  const [step] = enabled ? getSteps(price, step_amount, step_pct) : [];
  if (!step || targetVerdict.price === null || price - targetVerdict.price <= step) return targetVerdict;
  const explanation = `${targetVerdict.explanation} It moves in steps of ${formatPrice(situation, step)}.`;
  return createVerdict(price - step, "pursue_buy_box", explanation);
}

function decideByAge(
  { config: { liquidation }, price, min, max, ageDays }: Situation,
  competitors: Rival[],
): Verdict {
  if (ageDays === null) return createVerdict(null, "no_age", "The age of the units is unknown.");
  const step = liquidation.schedule
    .toSorted((a, b) => a.after_days - b.after_days)
    .findLast((it) => it.after_days <= ageDays);
  const position = step?.position_pct ?? "0";
  const scheduledPrice = max - getPercentage(max - min, position);
  const priceBelowRival =
    liquidation.beat_competitors && competitors[0] ? competitors[0].price - 1 : Infinity;
  const targetPrice = Math.min(scheduledPrice, priceBelowRival);
  const maxDrop = getPercentage(price, liquidation.step_pct);
  const rivalText = priceBelowRival < scheduledPrice ? ", and a competitor is cheaper" : "";
  return createVerdict(
    Math.max(targetPrice, price - maxDrop),
    "liquidation",
    `The oldest units are ${ageDays} days old: ${position}% of the way from max to min${rivalText}.`,
  );
}

/** Returns the prices that the profit optimiser compares. */
function getCandidatePrices({ config, price, min, max, status }: Situation, rivalPrice: Cents): Cents[] {
  const { maven } = config;
  const candidates = [price];
  if (status === "winning") candidates.push(price + getPercentage(price, maven.yo_yo_step_pct));
  const isPriceWar = maven.price_war_backoff && rivalPrice <= min;
  if (!isPriceWar) candidates.push(rivalPrice - 1);
  const automaticMax = maven.auto_max
    ? rivalPrice + getPercentage(rivalPrice, maven.auto_max_headroom_pct)
    : max;
  return candidates.map((candidate) => Math.max(min, Math.min(candidate, max, automaticMax)));
}

/**
 * Returns the share of sales that remains without the Buy Box: 2% for the most aggressive strategy, and 32% for the
 * least aggressive one.
 */
const getSalesShareWithoutBuyBox = (aggressiveness: number) => 0.3 * (1 - aggressiveness / 100) + 0.02;

/** Picks the price with the highest expected profit. Aggressive strategies expect fewer sales without the Buy Box. */
function decideByProfit(situation: Situation, competitors: Rival[]): Verdict {
  const { config, min, getProfit, status, minutesSinceChange } = situation;
  const { maven } = config;
  if (!competitors[0]) return decideWithoutCompetition(situation);
  if (!getProfit) return createVerdict(null, "no_cost", "Profit can't be calculated without a cost.");
  // Offers at min or below can't be beaten, so compare with the next one.
  const rival = competitors.find((it) => it.price > min) ?? competitors[0];
  const canTest = status !== "winning" || (maven.yo_yo && minutesSinceChange >= maven.yo_yo_interval_minutes);
  if (!canTest) return createVerdict(null, "holding_buy_box", "You hold the Buy Box.");

  const salesShareWithoutBuyBox = getSalesShareWithoutBuyBox(maven.aggressiveness);
  const getExpectedProfit = (price: Cents) => {
    const salesShare = price < rival.price ? 1 : salesShareWithoutBuyBox;
    const demand = (rival.price / price) ** Number(maven.demand_elasticity);
    return getProfit(price) * salesShare * demand;
  };
  const [bestPrice] = getCandidatePrices(situation, rival.price).sort(
    (a, b) => getExpectedProfit(b) - getExpectedProfit(a),
  );
  return createVerdict(
    bestPrice!,
    "best_expected_profit",
    `With a competitor at ${formatRivalPrice(situation, rival)}, ${formatPrice(situation, bestPrice!)} earns the most per day (${formatPrice(situation, getProfit(bestPrice!))} a unit).`,
  );
}

/** The price that the strategy wants, before limits and caps. */
export function getTarget(situation: Situation): Verdict {
  const { config, rivals } = situation;
  if (config.competitors.amazon.mode === "dont_compete" && rivals.some(({ type }) => type === "amazon"))
    return createVerdict(null, "amazon_on_listing", "Amazon retail is on the listing.");
  return { rule: decideByRules, liquidation: decideByAge, maven: decideByProfit }[config.kind](
    situation,
    getCompetitors(situation),
  );
}
