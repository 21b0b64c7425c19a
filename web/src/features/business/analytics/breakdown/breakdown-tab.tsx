/*
 * Lets the user split a period's profit by a dimension, search the rows and pick some to compare.
 * useBreakdown supplies the query, the choices and the functions that change them, and the tab
 * passes that one object on to BreakdownTable, so both work on the same selection. The selected
 * keys then go to CompareSheet, which the Compare button opens. Titles, hints and notes vary by
 * layout. The only state kept here is whether the sheet is open.
 */
import { Columns3 } from "lucide-react";
import { useState } from "react";
import type { ProfitBreakdown } from "#core/api/records/business-analytics.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { PeriodSelection } from "../profit-tabs.ts";
import {
  BREAKDOWN_DIMENSIONS,
  type Dimension,
  dimensionInSentence,
  isProductDimension,
  MAX_COMPARE_ROWS,
} from "./breakdown-rows.ts";
import { BreakdownTable } from "./breakdown-table.tsx";
import { CompareSheet } from "./compare-sheet.tsx";
import { useBreakdown } from "./use-breakdown.ts";

/**
 * The texts are functions because they depend on the chosen dimension and, for the description, on
 * data that is absent until the first load.
 */
interface TabLayoutOptions {
  getTitle(dimension: Dimension): string;
  getDescription(dimension: Dimension, data?: ProfitBreakdown): string;
  getPlaceholder(dimension: Dimension): string;
  /**
   * Receives a finished phrase such as "500 of 1,200 SKUs".
   */
  describeTruncation(counts: string): string;
  /** Why the Compare button is disabled. */
  tooFewText?: string;
  skeletonRows: number;
  showsSelectedCount: boolean;
  /** Whether to show the notes below the panel even if the table has no rows. */
  keepsNotes: boolean;
}

const LAYOUT_OPTIONS = byLayout<TabLayoutOptions>(
  {
    getTitle: () => "Where the profit comes from",
    // Falls back to "This period" until the response brings the period's label.
    getDescription: ({ label }, data) =>
      `${data?.period.label ?? "This period"} by ${dimensionInSentence(label)}. Pick two to four rows to compare them.`,
    getPlaceholder: ({ noun }) => `Search ${noun}`,
    describeTruncation: (counts) => `Showing ${counts} by revenue; Export has every row.`,
    skeletonRows: 6,
    showsSelectedCount: false,
    keepsNotes: true,
  },
  {
    getTitle: ({ label }) => `Profit by ${dimensionInSentence(label)}`,
    // The count is total_rows, which can exceed the number of rows that were sent.
    getDescription: ({ noun }, data) =>
      data
        ? `${data.period.label} · ${formatInteger(data.total_rows)} ${noun}`
        : "Revenue, units, profit, margin, ROI and refunds per row",
    // For SKU and ASIN the placeholder names the fields to search by; other dimensions just use
    // their noun, as in "Search brands".
    getPlaceholder: (dimension) =>
      isProductDimension(dimension) ? "SKU, ASIN or title" : `Search ${dimension.noun}`,
    describeTruncation: (counts) => `Showing the first ${counts}; Export has them all.`,
    tooFewText: "Tick two to four rows to compare them",
    skeletonRows: 8,
    showsSelectedCount: true,
    keepsNotes: false,
  },
);

export function BreakdownTab({ range }: PeriodSelection) {
  const breakdown = useBreakdown(range);
  // The chosen dimension and shownDimension differ while the rows for a new choice load. Controls
  // follow the former, and text about the loaded rows follows the latter. Likewise, rows can be
  // empty while data.rows isn't, which the table handles itself.
  const { query, rows, dimension, shownDimension, selectedKeys, serverSearch } = breakdown;
  const { data } = query;
  // Closing the sheet changes only this flag, so the selected rows stay ticked.
  const [isComparing, setComparing] = useState(false);
  // One row has nothing to be compared with. The upper limit is enforced by the checkboxes in the
  // table.
  const canCompare = selectedKeys.length >= 2;
  // The description switches to shownDimension as soon as there is data, because its count belongs
  // to the loaded rows. Without data it describes the choice. The truncation note appears only if
  // the response holds fewer rows than the total: with 500 of 1,200 rows it does, with 40 of 40 it
  // doesn't.
  return (
    <>
      <Panel
        flush
        title={LAYOUT_OPTIONS.getTitle(dimension)}
        titleId="pa-breakdown-title"
        bodyClassName="*:[[role=alert]]:m-panel *:[[role=alert]]:mt-0"
        description={LAYOUT_OPTIONS.getDescription(data ? shownDimension : dimension, data)}
        actions={
          <Button
            size="sm"
            variant={canCompare ? "primary" : "secondary"}
            disabled={!canCompare}
            title={canCompare ? undefined : LAYOUT_OPTIONS.tooFewText}
            onClick={() => setComparing(true)}
          >
            <Columns3 aria-hidden="true" /> Compare{selectedKeys.length > 0 && ` (${selectedKeys.length})`}
          </Button>
        }
      >
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2 px-panel pb-3">
          <SegmentSwitch
            label="Break down by"
            options={BREAKDOWN_DIMENSIONS}
            value={dimension.value}
            onChange={breakdown.chooseDimension}
          />
          {LAYOUT_OPTIONS.showsSelectedCount && selectedKeys.length > 0 && (
            <p
              role="status"
              className="flex items-center gap-1 text-ink-2 text-label @max-5xl:order-last @max-5xl:basis-full"
            >
              {selectedKeys.length} of {MAX_COMPARE_ROWS} picked for comparison
              {canCompare ? "." : ": pick at least one more."}
              <Button size="xs" variant="ghost" onClick={breakdown.clearSelection}>
                Clear
              </Button>
            </p>
          )}
          <div className="ml-auto max-w-72 flex-[1_1_10rem]">
            <FilterSearch
              label={`Search ${dimension.noun}`}
              placeholder={LAYOUT_OPTIONS.getPlaceholder(dimension)}
              clearLabel="Clear search"
              value={breakdown.searchText}
              onChange={breakdown.setSearchText}
            />
          </div>
        </div>
        <QueryContent
          query={query}
          dataName="the breakdown"
          loading={<TableSkeleton rows={LAYOUT_OPTIONS.skeletonRows} />}
        >
          {(loadedData) => {
            // Tests the loaded rows, not the ones left after the search. If the search text hides
            // them all, the table stays and shows its own message under the headers.
            if (loadedData.rows.length > 0) return <BreakdownTable breakdown={breakdown} data={loadedData} />;
            // An empty response to a request without a search means there are no figures to show,
            // not that the search was too narrow.
            if (!serverSearch) return <MoneyNoData />;
            // Quotes the search that this response answers, which may lag behind the text in the
            // field.
            return (
              <EmptyState title="No match">{`No ${dimension.noun} match "${serverSearch}".`}</EmptyState>
            );
          }}
        </QueryContent>
      </Panel>
      {data && (LAYOUT_OPTIONS.keepsNotes || rows.length > 0) && (
        <div className="grid gap-1.5 text-ink-3 text-label">
          {data.total_rows > data.rows.length && (
            <p>
              {LAYOUT_OPTIONS.describeTruncation(
                `${formatInteger(data.rows.length)} of ${formatInteger(data.total_rows)} ${shownDimension.noun}`,
              )}
            </p>
          )}
          <ProfitAsOfLine data={data} />
        </div>
      )}
      <CompareSheet
        open={isComparing}
        onOpenChange={setComparing}
        range={range}
        dimension={dimension}
        keys={selectedKeys}
      />
    </>
  );
}
