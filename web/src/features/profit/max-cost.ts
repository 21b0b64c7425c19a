/** Describes a Max cost: its value, why there is none at this price, or what is missing to calculate it. */

import type { Decimal } from "#core/api/records/common.ts";
import type { BuyingTargets, ProfitLine, ProfitResult, ScenarioRow } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { roundTo, roundToCents, sumBy } from "#shared/arithmetic.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import type { MaxCostState } from "#ui/product/max-cost-state.ts";
import { formatExactPercent, formatTargetValue, getTargetValue, hasTargets, targetLabel } from "./targets.ts";

const MISSING_TARGETS_TEXT = "Set a minimum profit or ROI in Settings to work out Max cost";
const MISSING_PRICE_TEXT = "Needs a sale price to work out Max cost";
const MISSING_FEES_TEXT = "Needs Amazon's fees to work out Max cost";
const MISSING_INPUTS_TEXT = "Needs a sale price, Amazon's fees and a minimum profit or ROI";

/**
 * Keyed by the service's reason codes. `describeUnknownReason` falls back to a general text for a
 * code that isn't here.
 */
export const MAX_COST_UNKNOWN_TEXTS: Record<string, string> = {
  no_targets: MISSING_TARGETS_TEXT,
  needs_price: MISSING_PRICE_TEXT,
  needs_fees: MISSING_FEES_TEXT,
  infeasible: "No purchase cost meets your minimums at this price",
};

/**
 * Worded to complete both "No purchase cost meets …" and "too little to meet …".
 */
const TARGET_PHRASES: Record<string, string> = {
  min_profit: "your minimum profit",
  min_roi_pct: "your minimum ROI",
  min_margin_pct: "your minimum margin",
  break_even: "breaking even",
};

/**
 * Used only for lines that have no group.
 */
const AMAZON_FEE_LINE_KEYS = [
  "referral_fee",
  "fulfillment_fee",
  "variable_closing_fee",
  "other_amazon_fees",
  "inbound_placement_fee",
  "storage_fee",
];
/**
 * Left out of the costs, so that what remains of the price is the amount available for the
 * purchase.
 */
const PURCHASE_COST_LINE_KEYS = ["acquisition_cost", "acquisition_tax", "misc_fee_pct"];

/** Smaller differences disappear when amounts are rounded to cents. */
const HALF_CENT = 0.005;

/**
 * Only a known state has a value, and only the other two have a reason. "None" means that no cost
 * can meet the targets; "unknown" means that the Max cost couldn't be determined.
 */
const createKnownState = (value: string): MaxCostState => ({ kind: "known", value, reason: null });
const createNoneState = (reason: string): MaxCostState => ({ kind: "none", value: null, reason });
const createUnknownState = (reason: string): MaxCostState => ({ kind: "unknown", value: null, reason });

const describeUnknownReason = (reason?: string | null) =>
  MAX_COST_UNKNOWN_TEXTS[reason ?? ""] ?? MISSING_INPUTS_TEXT;

const isAmazonFee = ({ key, group }: ProfitLine) =>
  group ? group === "amazon_fee" : AMAZON_FEE_LINE_KEYS.includes(key);

/**
 * Adds the exact amounts where they exist and rounds only the sum. Three lines of 0.334 give 1.00,
 * while adding their rounded amounts would give 0.99. A line without a readable amount counts as
 * 0.
 */
const sumLines = (lines: readonly ProfitLine[]) =>
  roundToCents(sumBy(lines, ({ exact, amount }) => toNumberOrNull(exact ?? amount) ?? 0));

interface CostsBeforePurchase {
  price: number;
  amazonFees: number | null;
  costs: number;
  /** The price minus all costs except the purchase cost. */
  remaining: number;
}

/**
 * Only the lines are required, so a lead can pass its saved lines without a full result.
 */
type PricedLines = Pick<ProfitResult, "lines"> & Partial<ProfitResult>;

/**
 * Returns null without lines or a price. A given sale price takes precedence over the revenue.
 */
function costsBeforeYourCost(
  profit: PricedLines | null | undefined,
  salePrice?: Decimal | null,
): CostsBeforePurchase | null {
  const price = toNumberOrNull(salePrice ?? profit?.revenue);
  if (!profit?.lines?.length || price === null) return null;
  // For a price of 20 with a referral fee of 3, a fulfillment fee of 4, shipping of 1 and an
  // acquisition cost of 10, the costs are 8 and 12 remains.
  const costs = sumLines(profit.lines.filter(({ key }) => !PURCHASE_COST_LINE_KEYS.includes(key)));
  const feeLines = profit.lines.filter(isAmazonFee);
  // Prefers the given total over adding up the fee lines. With neither, this is null and not 0, so
  // that `describeCosts` doesn't claim that the fees are $0.00.
  const amazonFees =
    toNumberOrNull(profit.amazon_fees_total) ?? (feeLines.length ? sumLines(feeLines) : null);
  return { price, amazonFees, costs, remaining: roundToCents(price - costs) };
}

function describeCosts({ price, amazonFees, costs, remaining }: CostsBeforePurchase): string {
  let costsText = `Amazon's fees and your other costs are ${formatCurrency(costs)}`;
  if (amazonFees !== null) {
    const otherCosts = roundToCents(costs - amazonFees);
    costsText = `Amazon's fees are ${formatCurrency(amazonFees)}`;
    // Costs of 8 with fees of 7 add "and your other costs $1.00". A difference below half a cent
    // would show as $0.00, so it isn't mentioned.
    if (otherCosts >= HALF_CENT) costsText += ` and your other costs ${formatCurrency(otherCosts)}`;
  }
  return `At ${formatCurrency(price)}, ${costsText}, leaving ${formatCurrency(remaining)} before your cost`;
}

/**
 * Goes from the most specific explanation to the most general: no cost details, nothing left of
 * the price, a percentage target, the minimum profit, and then any other target.
 */
function maxCostWhyNone(
  constraint: string | null | undefined,
  targets: BuyingTargets | null | undefined,
  costsBeforePurchase: CostsBeforePurchase | null,
): string {
  const targetPhrase = TARGET_PHRASES[constraint ?? ""] ?? "your minimums";
  if (!costsBeforePurchase) return `No purchase cost meets ${targetPhrase} at this price.`;

  const { remaining } = costsBeforePurchase;
  const costSummary = describeCosts(costsBeforePurchase);
  // Checked before the targets, because with nothing left even a free product makes no profit.
  if (remaining <= 0) return `${costSummary}, so you lose money at any cost.`;

  if (constraint === "min_roi_pct" || constraint === "min_margin_pct") {
    // If the targets don't include this percentage, the checks below choose the text.
    const minimumPercent = getTargetValue(targets, constraint);
    if (minimumPercent !== null)
      return `${costSummary}, too little for your ${formatExactPercent(minimumPercent)} ${targetLabel(constraint)} at any cost.`;
  }
  const minimumProfit = getTargetValue(targets, "min_profit");
  // With 5.00 left and a minimum of 5, 5 < 5.005 holds, so an equal amount is explained here too.
  // With 5.01 left, the general text is used.
  if (minimumProfit !== null && remaining < minimumProfit + HALF_CENT) {
    return `${costSummary}, which is below your ${formatCurrency(minimumProfit)} minimum profit.`;
  }
  return `${costSummary}, too little to meet ${targetPhrase} at any cost.`;
}

/** If `maxCost` is given, this uses it instead of the value in `profit`, even if `maxCost` is null. */
export function maxCostState(
  profit: ProfitResult | null | undefined,
  targets?: BuyingTargets | null,
  maxCost: Decimal | null | undefined = profit?.max_cost,
): MaxCostState {
  // A Max cost of 0 is formatted as "$0.00", which isn't empty, so it counts as known.
  const value = formatCurrency(maxCost);
  if (value) return createKnownState(value);

  const reason = profit?.max_cost_unknown_reason;
  const constraint = profit?.max_cost_binding_constraint;
  // These two codes don't name a target, so they can't show that a target is what rules out every
  // cost.
  const hasLimitingTarget = constraint && constraint !== "insufficient_inputs" && constraint !== "infeasible";
  // A limiting target without a Max cost means that no cost meets it, but only if no reason is
  // given. Any reason other than "infeasible" leads to an unknown state below.
  if (reason === "infeasible" || (!reason && hasLimitingTarget)) {
    return createNoneState(maxCostWhyNone(constraint, targets, costsBeforeYourCost(profit)));
  }
  if (reason) return createUnknownState(describeUnknownReason(reason));
  // From here on, the reason is worked out from what is missing. Targets that weren't passed in
  // say nothing, so only targets that are present but empty count as missing.
  if (targets && !hasTargets(targets)) return createUnknownState(MISSING_TARGETS_TEXT);
  if (toNumberOrNull(profit?.revenue) === null) return createUnknownState(MISSING_PRICE_TEXT);
  if (toNumberOrNull(profit?.amazon_fees_total) === null) return createUnknownState(MISSING_FEES_TEXT);
  return createUnknownState("This analysis doesn't include Max cost. Refresh it to work Max cost out");
}

export function leadMaxCostState(lead: Lead): MaxCostState {
  const value = formatCurrency(lead.max_cost);
  if (value) return createKnownState(value);
  // Comes before the saved lines and targets are used, because they belong to the lead's earlier
  // figures.
  if (lead.figures_stale) {
    return createUnknownState(
      "Its cost, price or fulfillment changed. Refresh the lead to work out Max cost",
    );
  }
  const {
    lines,
    max_cost_unknown_reason: reason,
    max_cost_binding_constraint,
    max_cost_targets,
  } = lead.fee_assumptions ?? {};
  // The saved lines come without a revenue, so the price is taken from the lead.
  const costsBeforePurchase = lines?.length ? costsBeforeYourCost({ lines }, lead.sale_price) : null;
  // Without a reason, only a remainder of zero or less proves that no cost works. If something
  // remains, the state is unknown.
  if (reason === "infeasible" || (!reason && costsBeforePurchase && costsBeforePurchase.remaining <= 0)) {
    return createNoneState(
      maxCostWhyNone(max_cost_binding_constraint, max_cost_targets, costsBeforePurchase),
    );
  }
  if (reason) return createUnknownState(describeUnknownReason(reason));
  if (toNumberOrNull(lead.sale_price) === null) return createUnknownState(MISSING_PRICE_TEXT);
  // Saved lines show that the fees were there, so only the Max cost itself is missing.
  return createUnknownState(
    lines?.length
      ? "Saved before Max cost was worked out. Refresh the lead to work it out"
      : MISSING_FEES_TEXT,
  );
}

export function scenarioMaxCostState({
  max_cost,
  max_cost_unknown_reason: reason,
}: Pick<ScenarioRow, "max_cost" | "max_cost_unknown_reason">): MaxCostState {
  const value = formatCurrency(max_cost);
  if (value) return createKnownState(value);
  return reason === "infeasible"
    ? createNoneState("No purchase cost meets your minimums at this scenario's price.")
    : createUnknownState(describeUnknownReason(reason));
}

/**
 * Returns why no cost meets the targets. Returns null if there is a Max cost, or if something is missing to calculate
 * it.
 */
export function maxCostNoneReason({ profit, settings_used, quick_info }: ProductAnalysis): string | null {
  // The value in `quick_info` takes precedence over the one in `profit`.
  const maxCost = quick_info?.max_cost ?? profit?.max_cost ?? null;
  const { kind, reason } = maxCostState(profit, settings_used, maxCost);
  // An unknown state has a reason too, so the kind must be checked.
  return kind === "none" ? reason : null;
}

type MaxCostFigures = Pick<ProfitResult, "max_cost" | "max_cost_roi_pct" | "max_cost_meets_targets">;

interface MaxCostHint {
  tone?: "up" | "down";
  hint: string | null;
}

/** Says whether a purchase at the Max cost meets all targets. */
export function maxCostTargetHint(figures: MaxCostFigures | null | undefined): MaxCostHint {
  // Null means that it isn't known whether the targets are met, so there is no hint. It must not
  // be treated like false, which gives a warning.
  const meetsTargets = figures?.max_cost_meets_targets ?? null;
  if (meetsTargets === null || toNumberOrNull(figures?.max_cost) === null) return { hint: null };
  if (!meetsTargets) return { tone: "down", hint: "Below your minimum margin at Max cost" };
  // A ROI of 32.46 is shown rounded to one decimal, as 32.5. Without a ROI, the hint only says
  // that the minimums are met.
  const roi = toNumberOrNull(figures?.max_cost_roi_pct);
  return {
    tone: "up",
    hint:
      roi === null
        ? "Meets your minimum profit, ROI and margin"
        : `ROI at Max cost: ${formatExactPercent(roundTo(roi, 1))} (meets your minimums)`,
  };
}

/** Names the target that limits the Max cost. */
export function limitingTargetText(
  constraint: string | null | undefined,
  targets?: BuyingTargets | null,
): string | null {
  if (!constraint || constraint === "insufficient_inputs" || constraint === "infeasible") return null;
  // Handled separately, because breaking even has no target value to show.
  if (constraint === "break_even") return "Break-even: no minimum profit set";
  const value = formatTargetValue(constraint, getTargetValue(targets, constraint));
  const text = `Limited by: ${targetLabel(constraint)}`;
  // Without a value in the targets, the text names only the target.
  return value ? `${text} ${value}` : text;
}
