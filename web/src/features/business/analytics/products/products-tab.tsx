import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { LabelledDays } from "#core/api/records/business-analytics.ts";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { ProfitChoice } from "../profit-tabs.ts";
import { useProfitDashboard } from "../use-profit-queries.ts";
import { ProductProfitTable } from "./products-table.tsx";

const LOADING = <TableSkeleton rows={8} />;

export const ProductProfitTab = ({ range, compare }: ProfitChoice) => (
  <Answered query={useProfitDashboard(range, compare)} thing="profit figures" loading={LOADING}>
    {(answer) =>
      answer.has_data ? (
        <>
          <ProfitAsOfLine answer={answer} />
          <ProductsOf days={answer.period} />
        </>
      ) : (
        <MoneyNoData />
      )
    }
  </Answered>
);

function ProductsOf({ days: { start, end } }: { days: LabelledDays }) {
  const period = { period: "custom", start, end };
  const query = useQuery({
    queryKey: qk.businessProducts(period),
    queryFn: () => endpoints.businessProducts(period),
    // Keeps the search and the sort order when the user chooses another period.
    placeholderData: keepPreviousData,
  });
  return (
    <Answered query={query} thing="your products" loading={LOADING}>
      {(rows) => <ProductProfitTable rows={rows} isOutdated={query.isPlaceholderData} />}
    </Answered>
  );
}
