import type { StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { choicesFrom, labelIn } from "#ui/controls/choices.ts";
import { useInCurrency } from "#ui/money/money-currency.tsx";
import { repricerLabel } from "../parts/vocabulary.ts";

export const STRATEGY_KINDS: readonly { value: StrategyKind; label: string; help: string }[] = [
  {
    value: "rule",
    label: "Rule-based",
    help: "Your rules: target, adjustment, Buy Box behaviour, conditions.",
  },
  {
    value: "maven",
    label: "Profit optimiser",
    help: "Deterministic optimisation on your own Buy Box history. No AI model receives your Amazon data.",
  },
  { value: "liquidation", label: "Liquidation", help: "Steps toward your min as inventory ages." },
];

export const strategyKindLabel = (kind: string) => labelIn(STRATEGY_KINDS, kind) ?? repricerLabel(kind);

export const STRATEGY_TARGETS = choicesFrom({
  buy_box: "Buy Box (featured offer)",
  lowest: "Lowest price",
  lowest_fba: "Lowest FBA price",
  lowest_fba_then_buy_box: "Lowest FBA, else Buy Box",
  above_competitors: "Above competitors",
});

const STRATEGY_ADJUSTMENTS = choicesFrom({
  match: "Match",
  undercut_amount: "Beat by an amount ($)",
  undercut_pct: "Beat by a percentage",
  above_amount: "Stay above by an amount ($)",
  above_pct: "Stay above by a percentage",
});

export function useAdjustments() {
  const inCurrency = useInCurrency();
  return STRATEGY_ADJUSTMENTS.map(({ value, label }) => ({ value, label: inCurrency(label) }));
}

export const AMAZON_RETAIL_MODES = choicesFrom({
  compete: "Compete with Amazon",
  stay_above_pct: "Stay above Amazon by a percentage",
  dont_compete: "Keep my price while Amazon is on the listing",
  ignore: "Ignore Amazon's offer",
});

const [MAX, MIN, KEEP] = ["Go to max", "Go to min", "Keep the price"];

export const SUPPRESSED_BUY_BOX_MODES = choicesFrom({
  lowest_minus_step: "Lowest price minus a step",
  lowest_fba_minus_step: "Lowest FBA price minus a step",
  reference_price: "Amazon's competitive price threshold",
  max: MAX,
  keep: KEEP,
});

export const NO_COMPETITION_MODES = choicesFrom({ max: MAX, keep: KEEP, custom: "A fixed price" });
export const BELOW_MIN_MODES = choicesFrom({ min: MIN, no_change: KEEP });
export const ABOVE_MAX_MODES = choicesFrom({ max: MAX, no_change: KEEP });
export const REDUCED_PROFIT_MODES = choicesFrom({
  stay_at_min: "Stay at min",
  allow_to_floor: "Allow down to the floor (break-even)",
});
export const CONDITION_ACTIONS = choicesFrom({
  target: "Use another target",
  max: MAX,
  min: MIN,
  keep: KEEP,
});

export const USED_SUB_CONDITIONS = ["mint", "very_good", "good", "acceptable"].map((value) => ({
  value,
  label: repricerLabel(value),
}));

export const CONDITION_CRITERIA = [
  { key: "only_seller", label: "You're the only seller", kind: "yes/no" },
  { key: "buy_box_held_by_amazon", label: "Amazon holds the Buy Box", kind: "yes/no" },
  { key: "buy_box_suppressed", label: "Buy Box suppressed", kind: "yes/no" },
  { key: "we_own_buy_box", label: "You hold the Buy Box", kind: "yes/no" },
  { key: "offer_count_gte", label: "Offers at least", kind: "number" },
  { key: "offer_count_lte", label: "Offers at most", kind: "number" },
  { key: "our_rank_lte", label: "Your rank at most", kind: "number" },
  { key: "our_rank_gte", label: "Your rank at least", kind: "number" },
] as const;
