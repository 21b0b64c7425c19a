/*
 * Defines, per layout, how a comparison of breakdown rows is worded, ranked and drawn. COMPARE is
 * the set that byLayout picks from two objects of the same shape, the first for Sleek and the
 * second for Aura, so code that reads it needs no layout test of its own. Both sets take their
 * revenue and profit series from MONEY_SERIES, and Aura adds units.
 */
import type { ReactNode } from "react";
import { formatCurrency } from "#shared/format.ts";
import { CHART_INKS } from "#ui/chart/chart-style.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { formatCompactMoney } from "#ui/money/money-currency.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { BREAKDOWN_FIGURES, type BreakdownFigure } from "./breakdown-rows.ts";
import { bestCompareIndex, bestCompareKey, COMPARE_FIGURES, type CompareSeries } from "./comparison.ts";

interface CompareManner {
  /**
   * Leaving out the period gives a neutral subject, for use when no period label is known yet:
   * Sleek then starts with "This period, side by side."
   */
  description(period?: string): string;
  figures: readonly BreakdownFigure[];
  /**
   * Both candidates rank only known values and need at least two of them, so [null, 7] has no
   * best. They differ on ties: the first equal value wins in Sleek, none does in Aura.
   */
  best: typeof bestCompareKey;
  loading: ReactNode;
  nothing: ReactNode;
  missing(hasRow: boolean): ReactNode;
  lines: { color: string; dash?: string }[];
  switchLabel: string;
  series: { value: CompareSeries; label: string }[];
  chartLabel(series: CompareSeries, noun: string): string;
  moneyTick(value: number, currency?: string): string;
  /** Whether the profit line continues where costs are missing. */
  countsPartial: boolean;
  /**
   * Must agree with countsPartial: Sleek keeps the line going and warns that profit is overstated,
   * Aura leaves gaps and explains them.
   */
  profitNote: string;
  /**
   * Whether to also show a chart heading, a chart legend and the service's notes. If so, download errors appear next to
   * the button instead of in a toast.
   */
  isFull: boolean;
}

const NO_ACTIVITY = "No posted activity in this period";
const MONEY_SERIES: CompareManner["series"] = [
  { value: "revenue", label: "Revenue" },
  { value: "profit", label: "Net profit" },
];

export const COMPARE = byLayout<CompareManner>(
  {
    description: (period = "This period") => `${period}, side by side. The best value in each line is lit.`,
    figures: BREAKDOWN_FIGURES,
    best: bestCompareKey,
    loading: <LoadingBlock className="h-120" />,
    nothing: <p>Pick at least two rows to compare.</p>,
    // Without a row the item had no activity, so the text is "None" with a tooltip; with a row the
    // figure itself is missing, hence "Unknown".
    missing: (hasRow) => (
      <span title={hasRow ? undefined : NO_ACTIVITY} className="text-ink-3">
        {hasRow ? "Unknown" : "None"}
      </span>
    ),
    lines: CHART_INKS.map((color, i) => ({ color, dash: i === 3 ? "4 3" : undefined })),
    switchLabel: "Compare series",
    series: MONEY_SERIES,
    chartLabel: (series) => `${series} per bucket for each item`,
    moneyTick: (value, currency) => formatCurrency(value, currency)!.replace(/\.00$/, ""),
    countsPartial: true,
    profitNote: "Where a sold unit has no cost, the line counts only costed units (profit overstated).",
    isFull: false,
  },
  {
    description: (period = "The selected period") =>
      `${period}. The best value of each figure is marked; unknown figures (a sold unit without a cost) are never ranked.`,
    figures: COMPARE_FIGURES,
    best: bestCompareIndex,
    loading: (
      <>
        <LoadingBlock className="h-80" />
        <LoadingBlock className="h-64" />
      </>
    ),
    nothing: <EmptyState title="Nothing to compare">Choose two to four rows in the table.</EmptyState>,
    missing: (hasRow) => <UnknownValue why={hasRow ? "A sold unit has no cost" : NO_ACTIVITY} />,
    lines: [1, 2, 3, 6].map((number) => ({ color: `var(--chart-${number})` })),
    switchLabel: "Compared measure",
    series: [...MONEY_SERIES, { value: "units", label: "Units" }],
    chartLabel: (series, noun) => `${series} of the compared ${noun} over time`,
    moneyTick: formatCompactMoney,
    countsPartial: false,
    profitNote: "Gaps are periods where some units sold had no cost, so net profit is unknown.",
    isFull: true,
  },
);
