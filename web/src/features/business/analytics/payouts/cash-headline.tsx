/*
 * Shows the cash flow of a period as the main figure, with revenue, net profit and units sold
 * beside it. The three side figures share one function that produces their change and caption, so
 * they pass through the same states while the comparison loads or has no data. The cash flow
 * itself isn't compared. Net profit is shown only if the ledger has postings, and sold units
 * without a buy cost change its caption.
 */
import { useId } from "react";
import type { ProfitAndLoss } from "#core/api/records/business.ts";
import type { LabelledPeriod, ProfitKpi } from "#core/api/records/business-analytics.ts";
import { formatCount, formatCurrency, formatInteger } from "#shared/format.ts";
import { Figure } from "#ui/display/figure.tsx";
import { signTone } from "#ui/money/metric.tsx";
import { MetricLine } from "#ui/money/metric-line.tsx";
import { formatDayRange, METRIC_DEFINITIONS } from "#ui/money/money.ts";
import { Eyebrow, Surface } from "#ui/page/surface.tsx";
import { pctChange } from "../../parts/change.ts";
import { SplitFigure } from "../../parts/split-figure.tsx";
import { isBelowZero } from "../profit-format.ts";
import { LedgerBadge } from "./ledger-badge.tsx";

interface CashHeadlineProps {
  /**
   * The figures of the current period, which also supply the currency for all amounts.
   */
  pnl: ProfitAndLoss;
  comparison: LabelledPeriod | null;
  /** The figures of the comparison period. `isLoadingComparison` is set while they load. */
  previousFigures?: { has_data: boolean } & Record<
    "revenue" | "accrual_profit" | "units_sold",
    ProfitKpi["previous"]
  >;
  /**
   * Must be set while `previousFigures` is still undefined. Otherwise, the captions would claim
   * that nothing was posted.
   */
  isLoadingComparison: boolean;
  /**
   * Whether sales from the last few days are still missing. The cash flow already includes purchases from those days.
   */
  isIncomplete: boolean;
}

export function CashHeadline({
  pnl,
  comparison,
  previousFigures,
  isLoadingComparison,
  isIncomplete,
}: CashHeadlineProps) {
  // Links the surface to its heading, which serves as its accessible name.
  const id = useId();
  const { cash_flow, revenue, net_profit, units } = METRIC_DEFINITIONS;
  // If this is empty, an unknown figure of the same size takes its place.
  const cashFlowText = formatCurrency(pnl.cash_flow, pnl.currency);
  // A missing ledger and the ledger "none" are treated alike. The profit is then null and reads
  // "Not reported", even if the record contains an amount.
  const hasPostings = Boolean(pnl.ledger) && pnl.ledger !== "none";
  const profit = hasPostings ? pnl.accrual_profit : null;

  // The order of the checks matters. Loading is tested before `has_data`, because the previous
  // figures may not exist until then. Only the last case returns a `delta`.
  function getComparison(field: "revenue" | "accrual_profit" | "units_sold") {
    if (!comparison) return { caption: "No comparison selected" };
    if (isLoadingComparison) return { caption: "Comparing…" };
    const days = formatDayRange(comparison.start, comparison.end);
    // Missing previous figures are handled like a period without data, so the access below can't
    // fail.
    if (!previousFigures?.has_data) return { caption: `Nothing posted in ${days}` };
    const delta = pctChange(pnl[field], previousFigures[field]);
    // A null delta means that no percentage could be calculated. The caption then says so instead
    // of naming only the period.
    return { delta, caption: delta === null ? `No change to compare vs ${days}` : `vs ${days}` };
  }

  // For net profit, the caption about missing buy costs must be spread after the comparison,
  // because the later property wins. It replaces only the caption, so a delta is still shown. With
  // no missing units, false is spread, which adds nothing.
  return (
    <Surface aria-labelledby={id} className="grid gap-3">
      <div className="flex items-center justify-between gap-4">
        <Eyebrow as="h2" id={id}>
          {cash_flow.label}, {formatDayRange(pnl.period_start, pnl.period_end)}
        </Eyebrow>
        <LedgerBadge ledger={pnl.ledger} className="sleek:hidden" />
      </div>
      <div className="grid items-start gap-x-12 gap-y-5 @5xl:grid-cols-[minmax(0,2fr)_minmax(0,3.4fr)]">
        <div>
          {cashFlowText ? (
            <SplitFigure
              text={cashFlowText}
              size="hero"
              tone={isBelowZero(pnl.cash_flow) ? "negative" : "neutral"}
            />
          ) : (
            <Figure value={null} size="hero" />
          )}
          <p className="mt-2 max-w-[70ch] text-ink-3 text-label">
            {isIncomplete && (
              <span className="text-warning">
                Amazon hasn't posted the last days' sales yet, but your purchases already count.{" "}
              </span>
            )}
            {cash_flow.definition}
          </p>
        </div>
        <MetricLine
          label="Sales, profit and units"
          items={[
            {
              label: revenue.label,
              value: formatCurrency(pnl.revenue, pnl.currency),
              ...getComparison("revenue"),
            },
            {
              label: net_profit.label,
              value: formatCurrency(profit, pnl.currency),
              unknownReason: "Not reported",
              tone: signTone(profit),
              ...getComparison("accrual_profit"),
              ...(pnl.cogs_missing_units > 0 && {
                caption: `${formatCount(pnl.cogs_missing_units, "sold unit")} without a buy cost`,
              }),
            },
            { label: units.label, value: formatInteger(pnl.units_sold), ...getComparison("units_sold") },
          ]}
        />
      </div>
    </Surface>
  );
}
