/*
 * Loads and lays out the payouts tab. Requests form a chain: the dashboard supplies the dates of
 * the period, these start the statement, and a statement with data starts the one for the
 * comparison period. The daily trend loads beside this chain. The nested QueryContent blocks
 * follow the same order, so the content is drawn only when both dashboard and statement are there.
 */
import { useQuery } from "@tanstack/react-query";
import { Coins, RefreshCw } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { LabelledPeriod, ProfitKpi } from "#core/api/records/business-analytics.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { AMAZON_DATA_HREF, COSTS_HREF, useMoneyContext } from "#ui/money/use-money-context.ts";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import type { PeriodSelection } from "../profit-tabs.ts";
import { useProfitDashboard, useProfitTrend } from "../use-profit-queries.ts";
import { CashHeadline } from "./cash-headline.tsx";
import { DailyActivity } from "./daily-activity.tsx";
import { ProfitAndCashView } from "./profit-and-cash.tsx";

/** Loads the profit and loss statement once the period's dates are known. */
function useStatement(period?: LabelledPeriod | null) {
  // Without a period both dates are undefined. The key is still built from them, but the query is
  // disabled, so no request goes out with missing dates.
  const dates = { start: period?.start, end: period?.end };
  return useQuery({ queryKey: qk.pnl(dates), queryFn: () => endpoints.pnl(dates), enabled: Boolean(period) });
}

/** Returns the comparison period's figure from the dashboard, or null if the two periods can't be compared. */
const getPreviousValue = (kpis: readonly ProfitKpi[], kpiKey: string) =>
  kpis.find(({ key }) => key === kpiKey)?.previous ?? null;

/**
 * Used for the dashboard and for the statement, so the placeholder stays the same when loading
 * passes from one to the other.
 */
const LOADING = (
  <PanelGrid cols={2}>
    <LoadingBlock className="h-96" />
    <LoadingBlock className="h-96" />
  </PanelGrid>
);

/**
 * The headline's earlier figures are mixed on purpose of use: the amounts come from the
 * dashboard's KPIs, whereas the earlier statement only tells whether that period has data.
 */
export function PayoutsTab({ range, compare }: PeriodSelection) {
  const dashboard = useProfitDashboard(range, compare);
  const statement = useStatement(dashboard.data?.period);
  // Passing null keeps this query disabled. A disabled query isn't fetching, so its isLoading is
  // false and the headline doesn't wait for a comparison that will never arrive.
  const previousStatement = useStatement(statement.data?.has_data ? dashboard.data?.comparison : null);
  // Fixed to daily steps without a comparison, whatever the user has chosen to compare with.
  const trend = useProfitTrend(range, "day", "none");
  return (
    <QueryContent query={dashboard} dataName="profit figures" loading={LOADING}>
      {({ period, comparison, kpis }) => (
        <QueryContent query={statement} dataName="profit and cash" loading={LOADING}>
          {(pnl) =>
            pnl.has_data ? (
              <>
                <CashHeadline
                  pnl={pnl}
                  comparison={comparison}
                  previousFigures={
                    previousStatement.data && {
                      has_data: previousStatement.data.has_data,
                      revenue: getPreviousValue(kpis, "revenue"),
                      accrual_profit: getPreviousValue(kpis, "net_profit"),
                      units_sold: getPreviousValue(kpis, "units"),
                    }
                  }
                  isLoadingComparison={previousStatement.isLoading}
                  isIncomplete={period.data_incomplete}
                />
                <Panel
                  title="Profit and cash"
                  description="Profit and cash are kept apart on purpose: a month can be profitable and still use cash when you restock."
                  actions={<SetupLinks />}
                  bodyClassName="grid gap-4"
                >
                  <ProfitAndCashView pnl={pnl} />
                </Panel>
                <DailyActivity query={trend} period={period} />
              </>
            ) : (
              <>
                <MoneyNoData />
                <SetupLinks />
              </>
            )
          }
        </QueryContent>
      )}
    </QueryContent>
  );
}

/**
 * Appears in the panel and also when there is no data. The hook is called first in its expression,
 * so it runs on every render, as React requires; just the sync link depends on the result.
 */
const SetupLinks = () => (
  <div data-testid="payouts-setup-links" className="flex flex-wrap justify-center gap-2">
    {useMoneyContext().canSync && (
      <LinkButton href={AMAZON_DATA_HREF} variant="quiet" size="sm">
        <RefreshCw aria-hidden="true" />
        Sync or upload Amazon data
      </LinkButton>
    )}
    <LinkButton href={COSTS_HREF} variant="quiet" size="sm">
      <Coins aria-hidden="true" />
      Buy costs in Inventory
    </LinkButton>
  </div>
);
