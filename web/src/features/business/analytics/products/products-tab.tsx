/*
 * Loads the products tab in two steps: the dashboard resolves the chosen range to dates, then the
 * product rows are requested for exactly those dates. If the dashboard has no data, the second
 * request isn't made.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { LabelledPeriod } from "#core/api/records/business-analytics.ts";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { PeriodSelection } from "../profit-tabs.ts";
import { useProfitDashboard } from "../use-profit-queries.ts";
import { ProductProfitTable } from "./products-table.tsx";

const LOADING = <TableSkeleton rows={8} />;

export const ProductProfitTab = ({ range, compare }: PeriodSelection) => (
  <QueryContent query={useProfitDashboard(range, compare)} dataName="profit figures" loading={LOADING}>
    {(dashboard) =>
      dashboard.has_data ? (
        <>
          <ProfitAsOfLine data={dashboard} />
          <ProductProfitContent period={dashboard.period} />
        </>
      ) : (
        <MoneyNoData />
      )
    }
  </QueryContent>
);

/**
 * A separate component because its query needs the dates, which exist only once the dashboard has
 * loaded.
 */
function ProductProfitContent({ period: { start, end } }: { period: LabelledPeriod }) {
  // The resolved dates are sent as a custom period, so the rows cover the same days as the line
  // above the table.
  const periodQuery = { period: "custom", start, end };
  const query = useQuery({
    queryKey: qk.businessProducts(periodQuery),
    queryFn: () => endpoints.businessProducts(periodQuery),
    // Keeps the search and the sort order when the user chooses another period.
    placeholderData: keepPreviousData,
  });
  return (
    <QueryContent query={query} dataName="your products" loading={LOADING}>
      {(rows) => <ProductProfitTable rows={rows} isOutdated={query.isPlaceholderData} />}
    </QueryContent>
  );
}
