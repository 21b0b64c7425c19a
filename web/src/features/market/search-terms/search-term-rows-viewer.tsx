/*
 * Shows the rows of one finished report with a search field and, if there are several finished
 * reports, a select to switch between them. The search text passes through trimming, a deferred
 * value, the filter and a cap before the rows reach the table. The parent owns the report choice
 * and the raw search text.
 */
import { useDeferredValue, useMemo } from "react";
import type { SearchTermReport } from "#core/api/records/market.ts";
import { formatInteger } from "#shared/format.ts";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { NoMatches } from "#ui/status/states.tsx";
import {
  filterRows,
  getTruncation,
  isSearchQueryPerformance,
  reportPeriodLabel,
} from "../search-term-reports.ts";
import { ReportRowsTable } from "./report-rows-table.tsx";

/**
 * Limits only what is rendered; the search and the counts cover all kept rows. The footer spells
 * this number out as "1,000", so change both together.
 */
const MAX_RENDERED_ROWS = 1000;

interface SearchTermRowsViewerProps {
  /**
   * Must be one of `finishedReports`, or the select has no option for its value.
   */
  report: SearchTermReport;
  finishedReports: SearchTermReport[];
  onSelect: (id: string) => void;
  search: string;
  onSearch: (text: string) => void;
}

export function SearchTermRowsViewer({
  report,
  finishedReports,
  onSelect,
  search,
  onSearch,
}: SearchTermRowsViewerProps) {
  const { rows } = report;
  // Keeps the search field responsive, while the rows update a moment later.
  const deferredSearch = useDeferredValue(search.trim());
  // The fallback to an empty array stays inside the callback, so missing rows don't create a new
  // dependency on each render.
  const matches = useMemo(() => filterRows(rows ?? [], deferredSearch), [rows, deferredSearch]);
  // `slice` makes a new array each time, so without `useMemo` the memoized table would render on
  // each keystroke.
  const renderedRows = useMemo(() => matches.slice(0, MAX_RENDERED_ROWS), [matches]);
  const count = formatInteger(matches.length);
  const truncation = getTruncation(report);
  // With 2,500 matches, 1,000 are rendered and the footer gives 2,500 as the total.
  const hasMore = matches.length > MAX_RENDERED_ROWS;

  // The table's key is the report ID because its rows are keyed by index. Switching reports mounts
  // a new table instead of reusing the old report's rows.
  return (
    <Panel
      flush
      title={reportPeriodLabel(report)}
      description={`${count} of ${formatInteger(rows?.length ?? 0)} rows${deferredSearch && " match"}.`}
      actions={
        <>
          {finishedReports.length > 1 && (
            <NativeSelect
              aria-label="Report period"
              className="h-8 w-auto"
              value={report.id}
              onChange={({ target }) => onSelect(target.value)}
            >
              {finishedReports.map((option) => (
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
        (truncation || hasMore) && (
          <>
            {truncation && (
              <p>
                Amazon's report had {truncation.total} rows; the first {truncation.limit} are kept here, so a
                search covers only those. Request a narrower report (for example Search Query Performance for
                your own ASINs) to see the rest.
              </p>
            )}
            {hasMore && <p>Showing the first 1,000 of {count} rows.</p>}
          </>
        )
      }
    >
      <ReportRowsTable key={report.id} rows={renderedRows} isPerformance={isSearchQueryPerformance(report)} />
      {deferredSearch && renderedRows.length === 0 && (
        <NoMatches clearLabel="Clear search" onClear={() => onSearch("")}>
          No search term or ASIN contains this text.
        </NoMatches>
      )}
    </Panel>
  );
}
