import type {
  LimitRule,
  LimitsPreview,
  LimitsQuestion,
  RepricerListingChanges,
  RepricerListingSettings,
} from "#core/api/records/repricer.ts";
import { isInverted } from "../parts/is-inverted.ts";

/** A listing's limits and costs, as typed in the form. The service parses them. */
export type LimitValues = ReturnType<typeof limitValuesOf>;

export function limitValuesOf({
  cost_overrides: fees,
  limit_rule: rule,
  ...settings
}: RepricerListingSettings) {
  const text = (amount: unknown) => String(amount ?? "");
  return {
    min_price: text(settings.min_price),
    max_price: text(settings.max_price),
    map_price: text(settings.map_price),
    buy_cost: text(settings.buy_cost_override),
    additional_costs: text(settings.additional_costs_override),
    referral_pct: text(fees?.referral_pct),
    fba_fee: text(fees?.fba_fee),
    fba_fee_low_price: text(fees?.fba_fee_low_price),
    fbm_shipping_cost: text(fees?.fbm_shipping_cost),
    min_kind: rule?.min_kind || "roi",
    min_value: text(rule?.min_value) || "30",
    max_kind: rule?.max_kind || "multiple_of_min",
    max_value: text(rule?.max_value) || "2",
  };
}

const feesOf = (values: LimitValues) => ({
  referral_pct: values.referral_pct || null,
  fba_fee: values.fba_fee || null,
  fba_fee_low_price: values.fba_fee_low_price || null,
  fbm_shipping_cost: values.fbm_shipping_cost || null,
});

const costsBody = (values: LimitValues): RepricerListingChanges => ({
  buy_cost_override: values.buy_cost || null,
  additional_costs_override: values.additional_costs || null,
  cost_overrides: feesOf(values),
});

export const saveBody = (values: LimitValues): RepricerListingChanges => ({
  min_price: values.min_price || null,
  max_price: values.max_price || null,
  map_price: values.map_price || null,
  ...costsBody(values),
});

/** The fields that only the button "Use the profit target" saves. */
export const targetOf = ({ min_kind, min_value, max_kind, max_value }: LimitValues) => ({
  min_kind,
  min_value,
  max_kind,
  max_value,
});

const ruleOf = ({ min_kind, min_value, max_kind, max_value }: LimitValues): LimitRule => ({
  min_kind,
  min_value: min_value || null,
  max_kind,
  max_value: (max_kind !== "none" && max_value) || null,
  reduced_kind: "breakeven",
});

/** Replaces the manual limits with the profit target, and saves the costs that it was calculated from. */
export const targetBody = (values: LimitValues): RepricerListingChanges => ({
  limit_rule: ruleOf(values),
  min_price: null,
  max_price: null,
  ...costsBody(values),
});

/**
 * Returns the request for calculating the limits. If the buy cost or the additional costs are empty, the service uses
 * the stored ones.
 */
export function limitsQuestion(values: LimitValues): LimitsQuestion {
  const { buy_cost, additional_costs } = values;
  return {
    rule: ruleOf(values),
    costs: {
      ...feesOf(values),
      ...(buy_cost && { buy_cost }),
      ...(additional_costs && { additional_costs }),
    },
  };
}

export const isMinAboveMax = ({ detail, min_price, max_price }: LimitsPreview) =>
  detail?.min_above_max === true || isInverted(min_price, max_price);
