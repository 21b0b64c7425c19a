/*
 * Declares what the profit calculator is sent and what it answers. A request carries amounts as
 * strings, and the answer brings them back as `Decimal`. The single calculation and the what-if
 * scenarios take the same inputs and targets, so a field added to either must be filled in for
 * both requests. A scenario row repeats only some of the figures of a full result.
 */
import type { Decimal } from "./common.ts";

export type Fulfillment = "FBA" | "FBM";

export interface ProfitLine {
  key: string;
  label: string;
  /**
   * Optional, so code that sorts lines into groups needs a place for a line without one.
   */
  group?: "amazon_fee" | "landed_cost" | "other";
  amount: Decimal | null;
  /** The amount before rounding. */
  exact?: Decimal;
}

/**
 * Unlike in `CalculatorTargets`, a target may be absent here as well as null, and its value is a
 * `Decimal`.
 */
export interface BuyingTargets {
  min_profit?: Decimal | null;
  min_roi_pct?: Decimal | null;
  min_margin_pct?: Decimal | null;
}

/**
 * `met` can be true, false, null or absent. Compare it with false to find a missed target, because
 * `!met` would also count the undecided ones.
 */
export interface TargetCheck {
  target: string;
  /** Null if there isn't enough data to decide. */
  met?: boolean | null;
  required: Decimal;
  actual: Decimal | null;
}

/**
 * The first three values are also the keys of `BuyingTargets`, so they can be used to look up the
 * target concerned. The last three name no target and need their own wording.
 */
export type BindingConstraint =
  "min_profit" | "min_roi_pct" | "min_margin_pct" | "break_even" | "insufficient_inputs" | "infeasible";

/** The profit on one unit, and the highest cost that meets the targets. Null means unknown, not zero. */
export interface ProfitResult {
  lines: ProfitLine[];
  revenue: Decimal | null;
  net_profit: Decimal | null;
  roi_pct: Decimal | null;
  margin_pct: Decimal | null;
  amazon_fees_total: Decimal | null;
  landed_cost: Decimal | null;
  landed_cost_excl_acquisition: Decimal | null;
  other_costs_total: Decimal | null;
  total_costs: Decimal | null;
  breakeven_sale_price: Decimal | null;
  breakeven_acquisition_cost: Decimal | null;
  /**
   * When this is null, `max_cost_unknown_reason` is the field that can say why.
   */
  max_cost: Decimal | null;
  max_cost_binding_constraint: BindingConstraint | null;
  max_cost_unknown_reason: string | null;
  max_cost_roi_pct: Decimal | null;
  max_cost_meets_targets: boolean | null;
  target_checks: TargetCheck[];
  missing_inputs: string[];
  warnings: string[];
  is_complete: boolean;
}

/**
 * Check `mode` first: `tiers` exists only with "schedule" and `amount` only with "amount".
 */
export type ReferralFeeInput =
  | {
      mode: "schedule";
      tiers: { up_to: string | null; rate_pct: string }[];
      tier_basis: string;
      min_fee: string;
    }
  | { mode: "amount"; amount: string; tier_basis: "whole"; min_fee: string };

/** Numbers are sent as typed. */
export interface CalculatorInputs {
  /**
   * Only this price, the acquisition cost and the two main fees may be null. The other amounts
   * must be strings, so null doesn't compile for them.
   */
  sale_price: string | null;
  acquisition_cost: string | null;
  acquisition_tax_pct: string;
  supplier_shipping: string;
  inbound_shipping: string;
  prep_cost: string;
  variable_closing_fee: string;
  other_amazon_fees: string;
  inbound_placement_fee: string;
  storage_fee: string;
  advertising_pct: string;
  advertising_per_unit: string;
  returns_allowance_pct: string;
  overhead_per_unit: string;
  misc_fee_pct_of_cost: string;
  roi_basis: "acquisition" | "landed_cost";
  custom_costs: { label: string; amount: string; kind: string }[];
  fee_source: "user_input";
  referral_fee: ReferralFeeInput | null;
  fulfillment_fee: string | null;
  fulfillment_bands: { up_to: string | null; fee: string }[];
}

export interface CalculatorTargets {
  min_profit: string | null;
  min_roi_pct: string | null;
  min_margin_pct: string | null;
  max_cost_rule: "selleramp";
}

export interface ProfitCalcRequest {
  inputs: CalculatorInputs;
  targets: CalculatorTargets;
  quantity: number | null;
  est_monthly_units_for_you: string | null;
}

/**
 * Not exported; other modules can reach it as `CalculatorAnswer["batch"]`, which includes
 * undefined.
 */
interface CalcBatch {
  quantity: number;
  total_investment: Decimal | null;
  total_revenue: Decimal | null;
  total_profit: Decimal | null;
  est_months_to_sell: Decimal | null;
  note: string | null;
}

export interface CalculatorAnswer {
  result: ProfitResult;
  batch?: CalcBatch;
}

export interface WhatIfScenario {
  label: string;
  price_change_pct: string;
  cost_change_pct: string;
  fee_change_pct: string;
}

export interface ScenarioCalcRequest {
  inputs: CalculatorInputs;
  targets: CalculatorTargets;
  /** If null, the service uses its default scenarios. */
  scenarios: WhatIfScenario[] | null;
}

/**
 * `error` belongs to one row, so one scenario can fail while the others have figures. Check it
 * before showing the nulls of a row as unknown.
 */
export interface ScenarioRow {
  label: string;
  sale_price: Decimal | null;
  acquisition_cost: Decimal | null;
  net_profit: Decimal | null;
  roi_pct: Decimal | null;
  margin_pct: Decimal | null;
  max_cost: Decimal | null;
  max_cost_unknown_reason: string | null;
  error?: string;
}
