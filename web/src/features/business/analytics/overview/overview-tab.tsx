/*
 * Lays out the overview of the profit figures for the selected period: key figures, trend and
 * statement. One dashboard query feeds most parts, while the trend gets the selection itself.
 * Until the dashboard arrives, placeholders keep the space of the parts that need it.
 */
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { PeriodSelection } from "../profit-tabs.ts";
import { RevenueProfitTrend } from "../trend/revenue-profit-trend.tsx";
import { useOverviewDashboard } from "../use-profit-queries.ts";
import { ProfitKeyFigures } from "./key-figures.tsx";
import { ProfitStatement } from "./statement.tsx";
import { NumbersNotes, StockStrip } from "./statement-foot.tsx";

/**
 * Decides whether the key figures stand above both columns or at the top of the left one. Exactly
 * one of the two places below renders them.
 */
const LAYOUT_OPTIONS = byLayout({ spansPage: true }, { spansPage: false });

export function ProfitOverviewTab(selection: PeriodSelection) {
  const { data: dashboard, error, refetch } = useOverviewDashboard(selection);
  // An error replaces the tab only if there's no dashboard. If a later request fails, the figures
  // already loaded stay visible.
  if (!dashboard && error) return <ErrorState error={error} dataName="profit figures" onRetry={refetch} />;
  if (dashboard && !dashboard.has_data) {
    return (
      <>
        <MoneyNoData />
        <ProfitAsOfLine data={dashboard} />
      </>
    );
  }
  // The dashboard can still be undefined here, so the key figures must cope with that while it
  // loads.
  const keyFigures = <ProfitKeyFigures dashboard={dashboard} />;
  return (
    <>
      {dashboard ? (
        <ProfitAsOfLine data={dashboard} />
      ) : (
        <Skeleton className="h-9 max-w-3xl scale-y-50 @7xl:h-4.25" />
      )}
      {LAYOUT_OPTIONS.spansPage && keyFigures}
      <div className="grid items-start gap-4 @5xl:grid-cols-[minmax(0,1fr)_22.5rem]">
        <div className="grid gap-4 @5xl:sleek:sticky @5xl:sleek:top-[calc(var(--app-header-h)+var(--bar-room,0px)+1rem)]">
          {!LAYOUT_OPTIONS.spansPage && keyFigures}
          <RevenueProfitTrend {...selection} />
        </div>
        {dashboard ? (
          <ProfitStatement dashboard={dashboard}>
            <StockStrip period={dashboard.period} />
            <NumbersNotes notes={dashboard.notes} />
          </ProfitStatement>
        ) : (
          <LoadingBlock className="h-160" />
        )}
      </div>
    </>
  );
}
