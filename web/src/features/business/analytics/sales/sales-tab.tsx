import { useState } from "react";
import type { MoverMetric } from "#core/api/records/business-analytics.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { PanelGrid } from "#ui/page/panel.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { ProfitChoice } from "../profit-tabs.ts";
import { useProfitSales } from "../use-profit-queries.ts";
import { MoversPanel } from "./movers-panel.tsx";
import { PeriodsPanel } from "./periods-panel.tsx";
import { LosingPanel, MissingCostsPanel } from "./trouble-panels.tsx";

const ListLoading = byLayout(
  () => <LoadingBlock className="h-64" />,
  () => <TableSkeleton rows={5} />,
);

const LOADING = (
  <>
    <LoadingBlock className="h-96" />
    <PanelGrid cols={2}>
      <ListLoading />
      <ListLoading />
    </PanelGrid>
  </>
);

export function SalesTab({ range, compare }: ProfitChoice) {
  const [metric, setMetric] = useState<MoverMetric>("revenue");
  // The top movers always need a comparison period.
  const query = useProfitSales(range, compare === "none" ? "previous" : compare, metric);
  return (
    <Answered query={query} thing="your sales" loading={LOADING}>
      {(answer) =>
        answer.provenance.data_since ? (
          <>
            <PeriodsPanel answer={answer} />
            <MoversPanel answer={answer} metric={metric} onMetric={setMetric} />
            <PanelGrid cols={2} align="start">
              <LosingPanel answer={answer} />
              <MissingCostsPanel answer={answer} />
            </PanelGrid>
            <ProfitAsOfLine answer={answer} />
          </>
        ) : (
          <MoneyNoData />
        )
      }
    </Answered>
  );
}
