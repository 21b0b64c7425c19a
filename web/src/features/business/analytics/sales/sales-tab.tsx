/*
 * Loads the sales figures for the selected period and hands the same answer to the panels below.
 * The chosen mover metric is state here because it is both an argument of the query and the value
 * that MoversPanel displays and changes. An answer without a `data_since` value replaces all the
 * panels with the no-data message.
 */
import { useState } from "react";
import type { MoverMetric } from "#core/api/records/business-analytics.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { PanelGrid } from "#ui/page/panel.tsx";
import { LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { PeriodSelection } from "../profit-tabs.ts";
import { useProfitSales } from "../use-profit-queries.ts";
import { MoversPanel } from "./movers-panel.tsx";
import { PeriodsPanel } from "./periods-panel.tsx";
import { LosingProductsPanel, MissingCostsPanel } from "./problem-panels.tsx";

const ListSkeleton = byLayout(
  () => <LoadingBlock className="h-64" />,
  () => <TableSkeleton rows={5} />,
);

/**
 * Follows the order of the loaded tab: one tall block, then a two-column grid of lists.
 */
const LOADING = (
  <>
    <LoadingBlock className="h-96" />
    <PanelGrid cols={2}>
      <ListSkeleton />
      <ListSkeleton />
    </PanelGrid>
  </>
);

export function SalesTab({ range, compare }: PeriodSelection) {
  // Held outside QueryContent, so the choice survives while the loading placeholder stands in for
  // the panels.
  const [metric, setMetric] = useState<MoverMetric>("revenue");
  // The top movers always need a comparison period.
  const query = useProfitSales(range, compare === "none" ? "previous" : compare, metric);
  return (
    <QueryContent query={query} dataName="your sales" loading={LOADING}>
      {(sales) =>
        sales.provenance.data_since ? (
          <>
            <PeriodsPanel sales={sales} />
            <MoversPanel sales={sales} metric={metric} onMetricChange={setMetric} />
            <PanelGrid cols={2} align="start">
              <LosingProductsPanel sales={sales} />
              <MissingCostsPanel sales={sales} />
            </PanelGrid>
            <ProfitAsOfLine data={sales} />
          </>
        ) : (
          <MoneyNoData />
        )
      }
    </QueryContent>
  );
}
