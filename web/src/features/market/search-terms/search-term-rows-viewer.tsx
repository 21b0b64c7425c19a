import { useDeferredValue, useMemo } from "react";
import type { SearchTermReport } from "#core/api/records/market.ts";
import { formatInteger } from "#shared/format.ts";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { NoMatches } from "#ui/status/states.tsx";
import {
  isSearchQueryPerformance,
  matchingRows,
  reportPeriodLabel,
  truncationOf,
} from "../search-term-reports.ts";
import { ReportRowsTable } from "./report-rows-table.tsx";

const MOST_DRAWN = 1000;

interface SearchTermRowsViewerProps {
  report: SearchTermReport;
  finished: SearchTermReport[];
  onSelect: (id: string) => void;
  search: string;
  onSearch: (text: string) => void;
}

export function SearchTermRowsViewer({
  report,
  finished,
  onSelect,
  search,
  onSearch,
}: SearchTermRowsViewerProps) {
  const { rows } = report;
  // Keeps the search field responsive, while the rows update a moment later.
  const wanted = useDeferredValue(search.trim());
  const matching = useMemo(() => matchingRows(rows ?? [], wanted), [rows, wanted]);
  const drawn = useMemo(() => matching.slice(0, MOST_DRAWN), [matching]);
  const count = formatInteger(matching.length);
  const cut = truncationOf(report);
  const hasMore = matching.length > MOST_DRAWN;

  return (
    <Panel
      flush
      title={reportPeriodLabel(report)}
      description={`${count} of ${formatInteger(rows?.length ?? 0)} rows${wanted && " match"}.`}
      actions={
        <>
          {finished.length > 1 && (
            <NativeSelect
              aria-label="Report period"
              className="h-8 w-auto"
              value={report.id}
              onChange={({ target }) => onSelect(target.value)}
            >
              {finished.map((option) => (
                <option key={option.id} value={option.id}>
                  {reportPeriodLabel(option)}
                </option>
              ))}
            </NativeSelect>
          )}
          <div className="w-52">
            <FilterSearch placeholder="Search rows" value={search} onChange={onSearch} />
          </div>
        </>
      }
      footer={
        (cut || hasMore) && (
          <>
            {cut && (
              <p>
                Amazon's report had {cut.total} rows; the first {cut.kept} are kept here, so a search covers
                only those. Request a narrower report (for example Search Query Performance for your own
                ASINs) to see the rest.
              </p>
            )}
            {hasMore && <p>Showing the first 1,000 of {count} rows.</p>}
          </>
        )
      }
    >
      <ReportRowsTable key={report.id} rows={drawn} isPerformance={isSearchQueryPerformance(report)} />
      {wanted && drawn.length === 0 && (
        <NoMatches clearLabel="Clear search" onClear={() => onSearch("")}>
          No search term or ASIN contains this text.
        </NoMatches>
      )}
    </Panel>
  );
}
