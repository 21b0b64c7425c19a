/*
 * Shows the results of an analysis in two blocks: the max cost compared with the user's cost, and
 * the figures per unit. The headline amounts come from the quick info, and the profit result adds
 * the cost parts and the target that limits the max cost. A missing amount is replaced by words or
 * a reason. Signs go through `getSign`, which decides tones, hides empty cost rows and drops parts
 * that the price ribbon can't draw.
 */
import type { ReactNode } from "react";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { compareWithMaxCost } from "#features/profit/cautions.ts";
import { PriceRibbon } from "#features/profit/price-ribbon.tsx";
import {
  limitingTargetText,
  maxCostState,
  maxCostTargetHint,
  parseCostInput,
} from "#features/profit/product-helpers.ts";
import { QuickFigure } from "#features/profit/quick-figure.tsx";
import { formatCurrency, formatPercent, toNumberOrNull } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, TONE_TEXT_CLASS, toneOf } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { NoMaxCostMark } from "#ui/product/max-cost.tsx";
import type { FeeQuoteState } from "./use-exact-fee-quote.ts";
import { getFeesFigure, lowercaseFirstLetter } from "./verdict.ts";

interface BlockProps {
  analysis: ProductAnalysis;
  className?: string;
}

/** The highest cost that meets the targets, compared with the cost in the field. */
export function MaxCostBlock({ analysis, cost, className }: BlockProps & { cost: string }) {
  const { profit, quick_info: quickInfo, settings_used: targets } = analysis;
  const state = maxCostState(profit, targets, quickInfo.max_cost);
  // Missing if there is no max cost. The block then shows a mark and the reason from `state`
  // instead of an amount.
  const amount = formatCurrency(quickInfo.max_cost);
  // The max cost of the quick info replaces the one in `profit`, so the hint judges the same
  // amount that is displayed.
  const { tone, hint } = maxCostTargetHint({ ...profit, max_cost: quickInfo.max_cost });
  // A limiting target is named just for a known max cost, since without one there is nothing that
  // it limits.
  const limitText =
    state.kind === "known" ? limitingTargetText(profit.max_cost_binding_constraint, targets) : null;
  // An emptied field counts as no cost at once, even if the analysis still has one. Otherwise the
  // cost of the analysis goes first, so that it matches the figures: if the user types 12.50 over
  // an analysis made for 12.00, this stays 12.00 until the new analysis arrives. The typed text is
  // the fallback.
  const costUsed = cost.trim() === "" ? null : (quickInfo.cost_price ?? parseCostInput(cost));
  const costStatus = compareWithMaxCost(quickInfo.max_cost, costUsed);

  // The group label gives the amount in words too, and tells "none at this price" apart from
  // "unknown". The separator ". " needs both texts, so a single one stands without stray
  // punctuation.
  return (
    <div
      role="group"
      aria-label={`Max cost: ${amount ?? (state.kind === "none" ? "none at this price" : "unknown")}`}
      className={className}
    >
      <p className={LABEL_STYLE}>Max cost: the most you can pay</p>
      <p className={mergeClasses(FIGURE_STYLE, "mt-1 text-hero", TONE_TEXT_CLASS[toneOf(tone)])}>
        {amount ?? <NoMaxCostMark d={state} className="text-stat" />}
      </p>
      {!amount && <p className="mt-1 text-ink-3 text-label">{state.reason}</p>}
      <p className="mt-3 flex flex-wrap gap-x-2 text-copy">
        <span className="text-ink-2">Your cost</span>
        <span className="font-medium text-ink">{formatCurrency(costUsed) ?? "Not entered"}</span>
        {costStatus && (
          <StatusText tone={costStatus.isWithinMaxCost ? "pass" : "fail"}>{costStatus.text}</StatusText>
        )}
      </p>
      {(limitText || hint) && (
        <p className="mt-2 text-ink-3 text-label">
          {limitText}
          {limitText && hint && ". "}
          <span className={tone === "down" ? "text-negative" : "text-positive"}>{hint}</span>
        </p>
      )}
    </div>
  );
}

interface UnitFiguresProps extends BlockProps {
  /** Why a figure is missing. */
  reason: string;
  /**
   * Affects the wording beside the fees, not the amounts.
   */
  quote: FeeQuoteState;
}

/**
 * Gives 1, 0 or -1, so "-3" becomes -1. A missing value becomes 0 as well, so callers can't tell
 * it from a real zero.
 */
const getSign = (value: unknown) => Math.sign(toNumberOrNull(value) ?? 0);

function getProfitTone(profit: unknown) {
  const sign = getSign(profit);
  // Breaking even and an unknown profit both stay without a tone.
  if (sign === 0) return undefined;
  return sign > 0 ? "up" : "down";
}

/**
 * Profit is toned in both directions, but the ROI just when it is negative.
 */
export function UnitFigures({ analysis, reason, quote, className }: UnitFiguresProps) {
  const { profit, quick_info: quickInfo } = analysis;
  // Worked out once, so that the fee row and the price ribbon use the same amount.
  const fees = getFeesFigure(analysis, quote);
  return (
    <div className={mergeClasses("grid content-start gap-3", className)}>
      <dl className="grid grid-cols-3 gap-4">
        <QuickFigure
          label="Net profit"
          value={formatCurrency(quickInfo.profit)}
          tone={getProfitTone(quickInfo.profit)}
          reason={reason}
        />
        <QuickFigure
          label="ROI"
          value={formatPercent(quickInfo.roi_pct)}
          tone={getSign(quickInfo.roi_pct) < 0 ? "down" : undefined}
          reason={reason}
        />
        <QuickFigure label="Margin" value={formatPercent(quickInfo.margin_pct)} reason={reason} />
      </dl>
      <KeyValueList className="*:min-h-8 *:py-1">
        <KeyValueRow label="Sale price">{formatCurrency(quickInfo.sale_price) ?? "No price yet"}</KeyValueRow>
        <KeyValueRow label={fees.label} detail={fees.detail}>
          {formatCurrency(fees.value) ?? "Unavailable"}
        </KeyValueRow>
        <CostRow label="Freight & prep" amount={profit.landed_cost_excl_acquisition} />
        <CostRow label="Other costs" amount={profit.other_costs_total} />
      </KeyValueList>
      <AuraPriceSplit analysis={analysis} fees={fees.value} reason={reason} />
    </div>
  );
}

/**
 * Leaves the row out for a zero or missing amount. A negative amount is still shown.
 */
const CostRow = ({ label, amount }: { label: string; amount: unknown }) =>
  getSign(amount) !== 0 && <KeyValueRow label={label}>{formatCurrency(amount)}</KeyValueRow>;

/**
 * Returns the value itself and not a number: "4.10" stays "4.10", while "0", "-2" and null become
 * null.
 */
const toPositiveOrNull = (value: unknown) => (getSign(value) > 0 ? value : null);

function PriceSplit({
  analysis: { profit, quick_info: quickInfo },
  fees,
  reason,
}: BlockProps & { fees: unknown; reason: string }) {
  // Compared with null because a profit of 0 is known. Without a known profit the ribbon gets no
  // price, and its text gives the missing input, such as "Profit unknown: needs Amazon's fees".
  const isProfitKnown = toNumberOrNull(quickInfo.profit) !== null;
  return (
    <PriceRibbon
      price={isProfitKnown ? quickInfo.sale_price : null}
      cost={toPositiveOrNull(profit.landed_cost) ?? toPositiveOrNull(profit.landed_cost_excl_acquisition)}
      costLabel={profit.landed_cost == null ? "Freight & prep" : "Landed cost"}
      fees={toPositiveOrNull(fees)}
      other={toPositiveOrNull(profit.other_costs_total)}
      profit={quickInfo.profit}
      unknownReason={isProfitKnown ? "Needs a sale price" : `Profit unknown: ${lowercaseFirstLetter(reason)}`}
    />
  );
}

/**
 * One layout renders nothing and the other the ribbon, so `UnitFigures` can place it without
 * asking which layout is active.
 */
const AuraPriceSplit = byLayout<(props: Parameters<typeof PriceSplit>[0]) => ReactNode>(
  () => null,
  PriceSplit,
);
