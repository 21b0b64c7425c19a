import type {
  LimitRule,
  LimitsPreview,
  LimitsPreviewRequest,
  RepricerListingChanges,
  RepricerListingSettings,
} from "#core/api/records/repricer.ts";
import { isInverted } from "../parts/is-inverted.ts";

/** A listing's limits and costs, as typed in the form. The service parses them. */
export type LimitValues = ReturnType<typeof toLimitValues>;

export function toLimitValues({
  cost_overrides: fees,
  limit_rule: rule,
  ...settings
}: RepricerListingSettings) {
  const toText = (amount: unknown) => String(amount ?? "");
  return {
    min_price: toText(settings.min_price),
    max_price: toText(settings.max_price),
    map_price: toText(settings.map_price),
    buy_cost: toText(settings.buy_cost_override),
    additional_costs: toText(settings.additional_costs_override),
    referral_pct: toText(fees?.referral_pct),
    fba_fee: toText(fees?.fba_fee),
    fba_fee_low_price: toText(fees?.fba_fee_low_price),
    fbm_shipping_cost: toText(fees?.fbm_shipping_cost),
    min_kind: rule?.min_kind || "roi",
    min_value: toText(rule?.min_value) || "30",
    max_kind: rule?.max_kind || "multiple_of_min",
    max_value: toText(rule?.max_value) || "2",
  };
}

const toFees = (values: LimitValues) => ({
  referral_pct: values.referral_pct || null,
  fba_fee: values.fba_fee || null,
  fba_fee_low_price: values.fba_fee_low_price || null,
  fbm_shipping_cost: values.fbm_shipping_cost || null,
});

const toCostChanges = (values: LimitValues): RepricerListingChanges => ({
  buy_cost_override: values.buy_cost || null,
  additional_costs_override: values.additional_costs || null,
  cost_overrides: toFees(values),
});

export const toListingChanges = (values: LimitValues): RepricerListingChanges => ({
  min_price: values.min_price || null,
  max_price: values.max_price || null,
  map_price: values.map_price || null,
  ...toCostChanges(values),
});

/** The fields that only the button "Use the profit target" saves. */
export const getProfitTarget = ({ min_kind, min_value, max_kind, max_value }: LimitValues) => ({
  min_kind,
  min_value,
  max_kind,
  max_value,
});

const toLimitRule = ({ min_kind, min_value, max_kind, max_value }: LimitValues): LimitRule => ({
  min_kind,
  min_value: min_value || null,
  max_kind,
  max_value: (max_kind !== "none" && max_value) || null,
  reduced_kind: "breakeven",
});

/** Replaces the manual limits with the profit target, and saves the costs that it was calculated from. */
export const toTargetChanges = (values: LimitValues): RepricerListingChanges => ({
  limit_rule: toLimitRule(values),
  min_price: null,
  max_price: null,
  ...toCostChanges(values),
});

/**
 * Returns the request for calculating the limits. If the buy cost or the additional costs are empty, the service uses
 * the stored ones.
 */
export function toLimitsPreviewRequest(values: LimitValues): LimitsPreviewRequest {
  const { buy_cost, additional_costs } = values;
  return {
    rule: toLimitRule(values),
    costs: {
      ...toFees(values),
      ...(buy_cost && { buy_cost }),
      ...(additional_costs && { additional_costs }),
    },
  };
}

export const isMinAboveMax = ({ detail, min_price, max_price }: LimitsPreview) =>
  detail?.min_above_max === true || isInverted(min_price, max_price);
