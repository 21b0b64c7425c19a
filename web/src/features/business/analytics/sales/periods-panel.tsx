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
const FIGURES = ["Revenue", "Units", "Orders", "Net profit", "Margin"];
const OVERSTATED = "Some units sold in this period have no cost: counting costed units only (overstated)";

interface PeriodsManner {
  description: string;
  noRevenue: string;
  partialMark(period: ProfitSalesPeriod): ReactNode;
  whyNoMargin(period: ProfitSalesPeriod): string | undefined;
}

const MANNER = byLayout<PeriodsManner>(
  {
    description: "The standard windows side by side, in the marketplace's calendar.",
    noRevenue: "Unknown",
    partialMark: ({ net_profit }) =>
      net_profit == null && (
        <Badge variant="caution" title={OVERSTATED} className="ml-auto block w-fit">
          partial
        </Badge>
      ),
    whyNoMargin: () => undefined,
  },
  {
    description: "Standard periods in the marketplace's calendar, whatever range is selected above.",
    noRevenue: "",
    partialMark: ({ cogs_complete }) =>
      !cogs_complete && (
        <StatusText tone="warn" title={OVERSTATED} className="block text-meta">
          Partial
        </StatusText>
      ),
    whyNoMargin({ cogs_complete, revenue }) {
      if (!cogs_complete) return "Needs a buy cost for every unit sold";
      return Number(revenue) ? "Not enough data for a margin" : "No sales in this period, so no margin";
    },
  },
);

export const PeriodsPanel = ({ answer: { periods, provenance } }: { answer: ProfitSales }) => (
  <Panel flush title={TITLE} titleId="pa-sales-periods" description={MANNER.description}>
    <Table density="regular" resizableColumns={false} aria-label={TITLE}>
      <TableHeader>
        <TableRow>
          <TableHead>Period</TableHead>
          {FIGURES.map((label) => (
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
              <TableCell numeric colSpan={FIGURES.length} className="text-ink-3">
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
  const profit = period.net_profit ?? period.net_profit_partial;
  return (
    <>
      <TableCell numeric>{formatCurrency(period.revenue, currency) ?? MANNER.noRevenue}</TableCell>
      <TableCell numeric>{formatInteger(period.units)}</TableCell>
      <TableCell numeric>{formatInteger(period.orders)}</TableCell>
      <TableCell numeric className={isBelowZero(profit) ? "py-1 text-negative" : "py-1"}>
        {formatCurrency(profit, currency) ?? "Unknown"}
        {MANNER.partialMark(period)}
      </TableCell>
      <TableCell numeric>
        {formatPercent(period.margin_pct) ?? (
          <UnknownValue why={MANNER.whyNoMargin(period)} className="font-normal" />
        )}
      </TableCell>
    </>
  );
}
