/*
 * Lists sales and profit for a set of standard periods in one table, a row per period. A period
 * with posted activity gets five figure cells, and one without gets a single message across those
 * columns. FigureCells falls back to a partial profit when the full one is unknown, and the layout
 * options decide how that is marked and how a missing margin is explained.
 */
import type { ReactNode } from "react";
import type { ProfitSales, ProfitSalesPeriod } from "#core/api/records/business-analytics.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { formatDayRange, NOTHING_POSTED } from "#ui/money/money.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { hasPostedActivity } from "../../posted-activity.ts";
import { isBelowZero } from "../profit-format.ts";

const TITLE = "Sales and profit by period";
/**
 * The order must match the cells in FigureCells. The length also sets the colSpan of the "nothing
 * posted" cell, so a new column needs a label here and a cell there.
 */
const COLUMN_LABELS = ["Revenue", "Units", "Orders", "Net profit", "Margin"];
/**
 * Leaving out the cost of some units makes the profit look higher than it is, hence "overstated".
 */
const OVERSTATED_NOTE =
  "Some units sold in this period have no cost: counting costed units only (overstated)";

interface PeriodsLayoutOptions {
  description: string;
  /**
   * Stands in for revenue that can't be formatted as an amount.
   */
  noRevenueText: string;
  /**
   * Returns false when no mark is needed, which React renders as nothing.
   */
  renderPartialMark(period: ProfitSalesPeriod): ReactNode;
  /**
   * The reason shown with an unknown margin, or undefined to give none.
   */
  explainMissingMargin(period: ProfitSalesPeriod): string | undefined;
}

const LAYOUT_OPTIONS = byLayout<PeriodsLayoutOptions>(
  {
    description: "The standard windows side by side, in the marketplace's calendar.",
    noRevenueText: "Unknown",
    // This layout marks a row when the full net profit is missing, which is exactly when
    // FigureCells turns to the partial figure.
    renderPartialMark: ({ net_profit }) =>
      net_profit == null && (
        <Badge variant="caution" title={OVERSTATED_NOTE} className="ml-auto block w-fit">
          partial
        </Badge>
      ),
    explainMissingMargin: () => undefined,
  },
  {
    description: "Standard periods in the marketplace's calendar, whatever range is selected above.",
    noRevenueText: "",
    // This layout goes by the cost flag instead of by which profit figure is present.
    renderPartialMark: ({ cogs_complete }) =>
      !cogs_complete && (
        <StatusText tone="warn" title={OVERSTATED_NOTE} className="block text-meta">
          Partial
        </StatusText>
      ),
    // Missing costs are checked first, so they are the reason given even if the period also had no
    // revenue. After that, revenue of 0 or null means there were no sales to take a margin of, and
    // any other amount leads to the general message.
    explainMissingMargin({ cogs_complete, revenue }) {
      if (!cogs_complete) return "Needs a buy cost for every unit sold";
      return Number(revenue) ? "Not enough data for a margin" : "No sales in this period, so no margin";
    },
  },
);

/**
 * The rows come from the periods in the sales data, not from the range chosen in the toolbar. The
 * preset is the row key, so it has to be unique within the list.
 */
export const PeriodsPanel = ({ sales: { periods, provenance } }: { sales: ProfitSales }) => (
  <Panel flush title={TITLE} titleId="pa-sales-periods" description={LAYOUT_OPTIONS.description}>
    <Table density="regular" resizableColumns={false} aria-label={TITLE}>
      <TableHeader>
        <TableRow>
          <TableHead>Period</TableHead>
          {COLUMN_LABELS.map((label) => (
            <TableHead key={label} numeric>
              {label}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {periods.map((period) => (
          <TableRow key={period.preset} data-testid="sales-period">
            <TableCell className="py-1">
              <div className="font-medium">{period.label}</div>
              <div className="text-ink-3 text-meta">{formatDayRange(period.start, period.end)}</div>
            </TableCell>
            {hasPostedActivity(period) ? (
              <FigureCells period={period} currency={provenance.currency} />
            ) : (
              <TableCell numeric colSpan={COLUMN_LABELS.length} className="text-ink-3">
                {NOTHING_POSTED}
              </TableCell>
            )}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  </Panel>
);

function FigureCells({ period, currency }: { period: ProfitSalesPeriod; currency?: string }) {
  // With a net profit of null and a partial profit of 40, the cell shows 40. A net profit of 0 is
  // kept, because ?? replaces only null and undefined. The same value decides the negative colour,
  // so colour and text agree.
  const profit = period.net_profit ?? period.net_profit_partial;
  return (
    <>
      <TableCell numeric>
        {formatCurrency(period.revenue, currency) ?? LAYOUT_OPTIONS.noRevenueText}
      </TableCell>
      <TableCell numeric>{formatInteger(period.units)}</TableCell>
      <TableCell numeric>{formatInteger(period.orders)}</TableCell>
      <TableCell numeric className={isBelowZero(profit) ? "py-1 text-negative" : "py-1"}>
        {formatCurrency(profit, currency) ?? "Unknown"}
        {LAYOUT_OPTIONS.renderPartialMark(period)}
      </TableCell>
      <TableCell numeric>
        {formatPercent(period.margin_pct) ?? (
          <UnknownValue why={LAYOUT_OPTIONS.explainMissingMargin(period)} className="font-normal" />
        )}
      </TableCell>
    </>
  );
}
