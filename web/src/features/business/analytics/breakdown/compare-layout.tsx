/*
 * Holds everything that differs between the two layouts of the row comparison: texts,
 * placeholders, figure list, line colours and the rules for ranking and missing costs. byLayout
 * gets one complete set for Sleek and then one for Aura, and the sheet, the table and the chart
 * read the result as COMPARE_LAYOUT instead of testing the layout themselves. Some entries depend
 * on each other and must change together: profitNote tells the user what includesPartial does to
 * the profit line.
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

interface CompareLayout {
  getDescription(period?: string): string;
  figures: readonly BreakdownFigure[];
  /**
   * Receives one value per compared item, in column order, and returns the position of the winner
   * or null. On a tie such as [5, 5, 3], bestCompareKey gives 0 and bestCompareIndex gives null.
   */
  findBest: typeof bestCompareKey;
  loading: ReactNode;
  emptyContent: ReactNode;
  /**
   * hasRow tells two gaps apart: false means the item has no row at all for the period, true means
   * it has one but this figure is not known.
   */
  renderMissing(hasRow: boolean): ReactNode;
  /**
   * Indexed by the item's position in the comparison, so the swatch above a column and the chart
   * line share one entry.
   */
  lineStyles: { color: string; dash?: string }[];
  switchLabel: string;
  series: { value: CompareSeries; label: string }[];
  getChartLabel(series: CompareSeries, noun: string): string;
  formatMoneyTick(value: number, currency?: string): string;
  /** Whether the profit line continues where costs are missing. */
  includesPartial: boolean;
  profitNote: string;
  /**
   * Whether to also show a chart heading, a chart legend and the service's notes. If so, download errors appear next to
   * the button instead of in a toast.
   */
  isFull: boolean;
}

const NO_ACTIVITY = "No posted activity in this period";
const MONEY_SERIES: CompareLayout["series"] = [
  { value: "revenue", label: "Revenue" },
  { value: "profit", label: "Net profit" },
];

export const COMPARE_LAYOUT = byLayout<CompareLayout>(
  {
    getDescription: (period = "This period") =>
      `${period}, side by side. The best value in each line is lit.`,
    figures: BREAKDOWN_FIGURES,
    findBest: bestCompareKey,
    loading: <LoadingBlock className="h-120" />,
    emptyContent: <p>Pick at least two rows to compare.</p>,
    renderMissing: (hasRow) => (
      <span title={hasRow ? undefined : NO_ACTIVITY} className="text-ink-3">
        {hasRow ? "Unknown" : "None"}
      </span>
    ),
    lineStyles: CHART_INKS.map((color, i) => ({ color, dash: i === 3 ? "4 3" : undefined })),
    switchLabel: "Compare series",
    series: MONEY_SERIES,
    getChartLabel: (series) => `${series} per bucket for each item`,
    // Drops the decimals only when they are zero: "$1,200.00" becomes "$1,200", while "$12.50"
    // stays as it is.
    formatMoneyTick: (value, currency) => formatCurrency(value, currency)!.replace(/\.00$/, ""),
    includesPartial: true,
    profitNote: "Where a sold unit has no cost, the line counts only costed units (profit overstated).",
    isFull: false,
  },
  {
    getDescription: (period = "The selected period") =>
      `${period}. The best value of each figure is marked; unknown figures (a sold unit without a cost) are never ranked.`,
    figures: COMPARE_FIGURES,
    findBest: bestCompareIndex,
    loading: (
      <>
        <LoadingBlock className="h-80" />
        <LoadingBlock className="h-64" />
      </>
    ),
    emptyContent: <EmptyState title="Nothing to compare">Choose two to four rows in the table.</EmptyState>,
    renderMissing: (hasRow) => <UnknownValue why={hasRow ? "A sold unit has no cost" : NO_ACTIVITY} />,
    lineStyles: [1, 2, 3, 6].map((number) => ({ color: `var(--chart-${number})` })),
    switchLabel: "Compared measure",
    series: [...MONEY_SERIES, { value: "units", label: "Units" }],
    getChartLabel: (series, noun) => `${series} of the compared ${noun} over time`,
    formatMoneyTick: formatCompactMoney,
    includesPartial: false,
    profitNote: "Gaps are periods where some units sold had no cost, so net profit is unknown.",
    isFull: true,
  },
);
