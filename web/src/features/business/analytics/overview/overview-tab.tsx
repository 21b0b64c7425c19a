import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { ProfitChoice } from "../profit-tabs.ts";
import { RevenueProfitTrend } from "../trend/revenue-profit-trend.tsx";
import { useOverviewDashboard } from "../use-profit-queries.ts";
import { ProfitKeyFigures } from "./key-figures.tsx";
import { ProfitStatement } from "./statement.tsx";
import { NumbersNotes, StockStrip } from "./statement-foot.tsx";

const BAND = byLayout({ spansPage: true }, { spansPage: false });

export function ProfitOverviewTab(choice: ProfitChoice) {
  const { data: answer, error, refetch } = useOverviewDashboard(choice);
  if (!answer && error) return <ErrorState error={error} thing="profit figures" onRetry={refetch} />;
  if (answer && !answer.has_data) {
    return (
      <>
        <MoneyNoData />
        <ProfitAsOfLine answer={answer} />
      </>
    );
  }
  const band = <ProfitKeyFigures answer={answer} />;
  return (
    <>
      {answer ? (
        <ProfitAsOfLine answer={answer} />
      ) : (
        <Skeleton className="h-9 max-w-3xl scale-y-50 @7xl:h-4.25" />
      )}
      {BAND.spansPage && band}
      <div className="grid items-start gap-4 @5xl:grid-cols-[minmax(0,1fr)_22.5rem]">
        <div className="grid gap-4 @5xl:sleek:sticky @5xl:sleek:top-[calc(var(--app-header-h)+var(--bar-room,0px)+1rem)]">
          {!BAND.spansPage && band}
          <RevenueProfitTrend {...choice} />
        </div>
        {answer ? (
          <ProfitStatement answer={answer}>
            <StockStrip days={answer.period} />
            <NumbersNotes notes={answer.notes} />
          </ProfitStatement>
        ) : (
          <LoadingBlock className="h-160" />
        )}
      </div>
    </>
  );
}
