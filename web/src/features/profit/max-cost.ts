/** Describes a Max cost: its value, why there is none at this price, or what is missing to calculate it. */

import type { Decimal } from "#core/api/records/common.ts";
import type { BuyingTargets, ProfitLine, ProfitResult, ScenarioRow } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { rounded, sumOf, toCents } from "#shared/arithmetic.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import type { MaxCostState } from "#ui/product/max-cost-state.ts";
import { formatTargetValue, hasTargets, shortPercent, targetLabel, targetValue } from "./targets.ts";

const NEEDS_TARGETS = "Set a minimum profit or ROI in Settings to work out Max cost";
const NEEDS_PRICE = "Needs a sale price to work out Max cost";
const NEEDS_FEES = "Needs Amazon's fees to work out Max cost";
const NEEDS_SOMETHING = "Needs a sale price, Amazon's fees and a minimum profit or ROI";

export const MAX_COST_UNKNOWN_TEXTS: Record<string, string> = {
  no_targets: NEEDS_TARGETS,
  needs_price: NEEDS_PRICE,
  needs_fees: NEEDS_FEES,
  infeasible: "No purchase cost meets your minimums at this price",
};

const TARGET_PHRASES: Record<string, string> = {
  min_profit: "your minimum profit",
  min_roi_pct: "your minimum ROI",
  min_margin_pct: "your minimum margin",
  break_even: "breaking even",
};

const AMAZON_FEE_LINE_KEYS = [
  "referral_fee",
  "fulfillment_fee",
  "variable_closing_fee",
  "other_amazon_fees",
  "inbound_placement_fee",
  "storage_fee",
];
const LINES_OF_PURCHASE_COST = ["acquisition_cost", "acquisition_tax", "misc_fee_pct"];

const known = (value: string): MaxCostState => ({ kind: "known", value, reason: null });
const none = (reason: string): MaxCostState => ({ kind: "none", value: null, reason });
const unknown = (reason: string): MaxCostState => ({ kind: "unknown", value: null, reason });

const unknownText = (reason?: string | null) => MAX_COST_UNKNOWN_TEXTS[reason ?? ""] ?? NEEDS_SOMETHING;

const isAmazonFee = ({ key, group }: ProfitLine) =>
  group ? group === "amazon_fee" : AMAZON_FEE_LINE_KEYS.includes(key);

const amountOfLines = (lines: readonly ProfitLine[]) =>
  toCents(sumOf(lines, ({ exact, amount }) => toNumberOrNull(exact ?? amount) ?? 0));

interface CostsBeforeYours {
  price: number;
  amazonFees: number | null;
  costs: number;
  /** The price minus all costs except the purchase cost. */
  left: number;
}

type PricedLines = Pick<ProfitResult, "lines"> & Partial<ProfitResult>;

function costsBeforeYourCost(
  profit: PricedLines | null | undefined,
  givenPrice?: Decimal | null,
): CostsBeforeYours | null {
  const price = toNumberOrNull(givenPrice ?? profit?.revenue);
  if (!profit?.lines?.length || price === null) return null;
  const costs = amountOfLines(profit.lines.filter(({ key }) => !LINES_OF_PURCHASE_COST.includes(key)));
  const feeLines = profit.lines.filter(isAmazonFee);
  const amazonFees =
    toNumberOrNull(profit.amazon_fees_total) ?? (feeLines.length ? amountOfLines(feeLines) : null);
  return { price, amazonFees, costs, left: toCents(price - costs) };
}

function maxCostWhyNone(
  constraint: string | null | undefined,
  targets: BuyingTargets | null | undefined,
  before: CostsBeforeYours | null,
): string {
  const phrase = TARGET_PHRASES[constraint ?? ""] ?? "your minimums";
  if (!before) return `No purchase cost meets ${phrase} at this price.`;

  const { price, amazonFees, costs, left } = before;
  const other = amazonFees === null ? 0 : toCents(costs - amazonFees);
  const fees =
    amazonFees === null
      ? `Amazon's fees and your other costs are ${formatCurrency(costs)}`
      : `Amazon's fees are ${formatCurrency(amazonFees)}${other >= 0.005 ? ` and your other costs ${formatCurrency(other)}` : ""}`;
  const head = `At ${formatCurrency(price)}, ${fees}, leaving ${formatCurrency(left)} before your cost`;
  if (left <= 0) return `${head}, so you lose money at any cost.`;

  const share = constraint === "min_roi_pct" || constraint === "min_margin_pct" ? constraint : null;
  const minimumShare = share && targetValue(targets, share);
  if (share && minimumShare !== null) {
    return `${head}, too little for your ${shortPercent(minimumShare)} ${targetLabel(share)} at any cost.`;
  }
  const minimumProfit = targetValue(targets, "min_profit");
  if (minimumProfit !== null && left < minimumProfit + 0.005) {
    return `${head}, which is below your ${formatCurrency(minimumProfit)} minimum profit.`;
  }
  return `${head}, too little to meet ${phrase} at any cost.`;
}

/** If `maxCost` is given, this uses it instead of the value in `profit`, even if `maxCost` is null. */
export function maxCostState(
  profit: ProfitResult | null | undefined,
  targets?: BuyingTargets | null,
  maxCost: Decimal | null | undefined = profit?.max_cost,
): MaxCostState {
  const value = formatCurrency(maxCost);
  if (value) return known(value);

  const reason = profit?.max_cost_unknown_reason;
  const constraint = profit?.max_cost_binding_constraint;
  const isBound = constraint && constraint !== "insufficient_inputs" && constraint !== "infeasible";
  if (reason === "infeasible" || (!reason && isBound)) {
    return none(maxCostWhyNone(constraint, targets, costsBeforeYourCost(profit)));
  }
  if (reason) return unknown(unknownText(reason));
  if (targets && !hasTargets(targets)) return unknown(NEEDS_TARGETS);
  if (toNumberOrNull(profit?.revenue) === null) return unknown(NEEDS_PRICE);
  if (toNumberOrNull(profit?.amazon_fees_total) === null) return unknown(NEEDS_FEES);
  return unknown("This analysis doesn't include Max cost. Refresh it to work Max cost out");
}

export function leadMaxCostState(lead: Lead): MaxCostState {
  const value = formatCurrency(lead.max_cost);
  if (value) return known(value);
  if (lead.figures_stale) {
    return unknown("Its cost, price or fulfillment changed. Refresh the lead to work out Max cost");
  }
  const {
    lines,
    max_cost_unknown_reason: reason,
    max_cost_binding_constraint,
    max_cost_targets,
  } = lead.fee_assumptions ?? {};
  const before = lines?.length ? costsBeforeYourCost({ lines }, lead.sale_price) : null;
  if (reason === "infeasible" || (!reason && before && before.left <= 0)) {
    return none(maxCostWhyNone(max_cost_binding_constraint, max_cost_targets, before));
  }
  if (reason) return unknown(unknownText(reason));
  if (toNumberOrNull(lead.sale_price) === null) return unknown(NEEDS_PRICE);
  return unknown(
    lines?.length ? "Saved before Max cost was worked out. Refresh the lead to work it out" : NEEDS_FEES,
  );
}

export function scenarioMaxCostState({
  max_cost,
  max_cost_unknown_reason: reason,
}: Pick<ScenarioRow, "max_cost" | "max_cost_unknown_reason">): MaxCostState {
  const value = formatCurrency(max_cost);
  if (value) return known(value);
  return reason === "infeasible"
    ? none("No purchase cost meets your minimums at this scenario's price.")
    : unknown(unknownText(reason));
}

/**
 * Returns why no cost meets the targets. Returns null if there is a Max cost, or if something is missing to calculate
 * it.
 */
export function maxCostNoneReason({ profit, settings_used, quick_info }: ProductAnalysis): string | null {
  const maxCost = quick_info?.max_cost ?? profit?.max_cost ?? null;
  const { kind, reason } = maxCostState(profit, settings_used, maxCost);
  return kind === "none" ? reason : null;
}

type MaxCostFigures = Pick<ProfitResult, "max_cost" | "max_cost_roi_pct" | "max_cost_meets_targets">;

interface MaxCostHint {
  tone?: "up" | "down";
  hint: string | null;
}

/** Says whether a purchase at the Max cost meets all targets. */
export function maxCostTargetHint(figures: MaxCostFigures | null | undefined): MaxCostHint {
  const meets = figures?.max_cost_meets_targets ?? null;
  if (meets === null || toNumberOrNull(figures?.max_cost) === null) return { hint: null };
  if (!meets) return { tone: "down", hint: "Below your minimum margin at Max cost" };
  const roi = toNumberOrNull(figures?.max_cost_roi_pct);
  return {
    tone: "up",
    hint:
      roi === null
        ? "Meets your minimum profit, ROI and margin"
        : `ROI at Max cost: ${shortPercent(rounded(roi, 1))} (meets your minimums)`,
  };
}

/** Names the target that limits the Max cost. */
export function limitingTargetText(
  constraint: string | null | undefined,
  targets?: BuyingTargets | null,
): string | null {
  if (!constraint || constraint === "insufficient_inputs" || constraint === "infeasible") return null;
  if (constraint === "break_even") return "Break-even: no minimum profit set";
  const value = formatTargetValue(constraint, targetValue(targets, constraint));
  return `Limited by: ${targetLabel(constraint)}${value ? ` ${value}` : ""}`;
}
