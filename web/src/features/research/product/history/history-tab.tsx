/*
 * Loads the price, rank and offer history for one ASIN and lets the user choose the range. The
 * chosen number of days is part of the query, so a new range starts a new request, and Refresh
 * repeats the current one. The panel and its controls stay in place while `renderBody` switches
 * between error, skeleton, figure and empty state.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { RotateCw } from "lucide-react";
import { useState } from "react";
import { historyQuery } from "#core/api/queries.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { DataStatusBadge } from "#ui/product/provenance.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { HistoryFigure } from "./history-figure.tsx";
import { getTimeRange } from "./history-stats.ts";

const PRODUCT_HISTORY_RANGES = [
  { value: "30", label: "30d" },
  { value: "90", label: "90d" },
  { value: "180", label: "180d" },
  { value: "365", label: "1y" },
];

export function ProductHistoryTab({ asin }: { asin: string }) {
  const [days, setDays] = useState(90);
  // Keeps the previous range's data while the next one loads, so the figure stays visible but
  // dimmed instead of giving way to the skeleton.
  const { data, error, isFetching, refetch } = useQuery({
    ...historyQuery(asin, days),
    placeholderData: keepPreviousData,
  });
  const reload = () => void refetch();

  function renderBody() {
    // Comes before the data check, so a failed refresh replaces an older figure too. During a
    // retry `isFetching` hides the error again.
    if (error && !isFetching) return <ErrorState dataName="the history" error={error} onRetry={reload} />;
    if (!data) return <HistorySkeleton />;
    // Points with a null value count here as well, so a history made up of gaps still reaches the
    // figure, which then shows unknown values.
    const hasPoints = getTimeRange(data) !== null;
    if (hasPoints) return <HistoryFigure history={data} days={days} isOutdated={isFetching} />;
    return (
      <EmptyState title="No history yet">
        The connected source has no price, rank or offer history for this ASIN in the last {days} days. Try a
        longer range.
      </EmptyState>
    );
  }

  return (
    <Panel
      title="Price, rank and offers"
      headingAs="h3"
      description="Each line holds its value until the next change, as the source recorded it."
      actions={
        <>
          <DataStatusBadge provenance={data?.provenance} compact />
          <SegmentedFilter
            label="History range"
            items={PRODUCT_HISTORY_RANGES}
            value={String(days)}
            onChange={(range) => setDays(Number(range))}
          />
          <Button type="button" size="sm" loading={isFetching} disabled={isFetching} onClick={reload}>
            <RotateCw aria-hidden="true" />
            Refresh
          </Button>
        </>
      }
    >
      {renderBody()}
    </Panel>
  );
}

const HistorySkeleton = () => (
  <div aria-busy="true" className="grid gap-4">
    <span className="sr-only">Loading the history…</span>
    <Skeleton className="h-12" />
    <Skeleton className="h-56" />
    <Skeleton className="h-28" />
  </div>
);
