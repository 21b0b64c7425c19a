/*
 * Holds the choices offered by the strategy forms and the labels for their stored values. The keys
 * are what the config stores, and other code compares against them directly, so a renamed key
 * needs the same change in the forms and in the plain-words descriptions. Labels can change freely
 * as far as storage is concerned. Labels that contain a currency sign go through a formatter hook
 * before they are shown.
 */
import type { StrategyKind } from "#core/api/records/repricer-strategies.ts";
import { findOptionLabel, toSelectOptions } from "#ui/controls/select-options.ts";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { repricerLabel } from "../parts/vocabulary.ts";

/**
 * The order here is the order of the cards in the form.
 */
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

/**
 * Accepts any string, so a kind that isn't in the list above still gets a label from the general
 * vocabulary.
 */
export const getStrategyKindLabel = (kind: string) =>
  findOptionLabel(STRATEGY_KINDS, kind) ?? repricerLabel(kind);

/**
 * Used for the strategy's own target and for the target of a condition, so a new entry appears in
 * both. `strategySummary` also takes its wording from here.
 */
export const STRATEGY_TARGETS = toSelectOptions({
  buy_box: "Buy Box (featured offer)",
  lowest: "Lowest price",
  lowest_fba: "Lowest FBA price",
  lowest_fba_then_buy_box: "Lowest FBA, else Buy Box",
  above_competitors: "Above competitors",
});

/**
 * Not exported, because the labels with "$" must first pass through `useAdjustmentOptions`.
 */
const STRATEGY_ADJUSTMENTS = toSelectOptions({
  match: "Match",
  undercut_amount: "Beat by an amount ($)",
  undercut_pct: "Beat by a percentage",
  above_amount: "Stay above by an amount ($)",
  above_pct: "Stay above by a percentage",
});

/**
 * A hook because the label formatter is one, so components must call it on every render, before
 * any early return. It changes labels only; the stored values stay the same for every currency.
 */
export function useAdjustmentOptions() {
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  return STRATEGY_ADJUSTMENTS.map(({ value, label }) => ({ value, label: formatCurrencyLabel(label) }));
}

export const AMAZON_RETAIL_MODES = toSelectOptions({
  compete: "Compete with Amazon",
  stay_above_pct: "Stay above Amazon by a percentage",
  dont_compete: "Keep my price while Amazon is on the listing",
  ignore: "Ignore Amazon's offer",
});

/**
 * These labels are shared by several lists so that the same behaviour reads the same everywhere.
 * The stored values behind them can differ between lists.
 */
const GO_TO_MAX = "Go to max";
const GO_TO_MIN = "Go to min";
const KEEP_PRICE = "Keep the price";

export const SUPPRESSED_BUY_BOX_MODES = toSelectOptions({
  lowest_minus_step: "Lowest price minus a step",
  lowest_fba_minus_step: "Lowest FBA price minus a step",
  reference_price: "Amazon's competitive price threshold",
  max: GO_TO_MAX,
  keep: KEEP_PRICE,
});

export const NO_COMPETITION_MODES = toSelectOptions({
  max: GO_TO_MAX,
  keep: KEEP_PRICE,
  custom: "A fixed price",
});
/**
 * Here "Keep the price" is stored as "no_change", while the suppressed, no-competition and
 * condition lists store it as "keep". The two aren't interchangeable: `describeMinRule` looks for
 * "no_change".
 */
export const BELOW_MIN_MODES = toSelectOptions({ min: GO_TO_MIN, no_change: KEEP_PRICE });
export const ABOVE_MAX_MODES = toSelectOptions({ max: GO_TO_MAX, no_change: KEEP_PRICE });
export const REDUCED_PROFIT_MODES = toSelectOptions({
  stay_at_min: "Stay at min",
  allow_to_floor: "Allow down to the floor (break-even)",
});
export const CONDITION_ACTIONS = toSelectOptions({
  target: "Use another target",
  max: GO_TO_MAX,
  min: GO_TO_MIN,
  keep: KEEP_PRICE,
});

export const USED_SUB_CONDITIONS = ["mint", "very_good", "good", "acceptable"].map((value) => ({
  value,
  label: repricerLabel(value),
}));

/**
 * `as const` keeps the keys as literal types, so the conditions editor can index a condition's
 * `when` with them. `kind` selects the control: "number" gives a typed number, anything else the
 * Any/Yes/No select. The "gte" and "lte" keys form pairs that `getConditionWarnings` checks
 * against each other.
 */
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
