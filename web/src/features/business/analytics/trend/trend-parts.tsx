/** The parts of the trend that both layouts share. */

import type { UseQueryResult } from "@tanstack/react-query";
import { type ComponentProps, type ReactNode, useMemo } from "react";
import { ComposedChart, ReferenceLine } from "recharts";
import type { ProfitTrend } from "#core/api/records/business-analytics.ts";
import { ChartGrid, ChartXAxis } from "#ui/chart/chart-parts.tsx";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { Panel } from "#ui/page/panel.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { NotPostedBand } from "../../parts/not-posted-band.tsx";
import { hasChartData, type TrendChartPoint, trendChartPoints } from "./trend-points.ts";
import { CHART_KEYS_HINT, useChartKeyboardReading } from "./use-chart-keyboard-reading.ts";

/**
 * `query`, `partialMark` and `children` are used by TrendPanel itself, and the rest goes on to
 * Panel. The callback is called only with points that have something to draw.
 */
interface TrendPanelProps {
  query: UseQueryResult<ProfitTrend>;
  description: string;
  actions?: ReactNode;
  partialMark?: string;
  children: (points: TrendChartPoint[]) => ReactNode;
}

export function TrendPanel({ query, partialMark, children, ...panelProps }: TrendPanelProps) {
  const { data } = query;
  // The hook runs on each render, before QueryContent decides what to show, so it needs the empty
  // list while there is no data. Memoizing keeps the same array until the data or the mark
  // changes, which spares the charts a new `data` prop on unrelated renders.
  const points = useMemo(() => (data ? trendChartPoints(data, partialMark) : []), [data, partialMark]);
  // Two checks come before the chart: QueryContent deals with the state of the query, then
  // `hasChartData` catches an answer with nothing to plot. The caller's props are spread last, so
  // they win over the defaults here.
  return (
    <Panel title="Revenue and profit" titleId="pa-trend-title" bodyClassName="grid gap-2" {...panelProps}>
      <QueryContent query={query} dataName="the trend" loading={<LoadingBlock className="h-100" />}>
        {() =>
          hasChartData(points) ? (
            children(points)
          ) : (
            <EmptyState title={NOTHING_POSTED_IN_PERIOD}>
              The chart appears once Amazon has posted a sale in these days.
            </EmptyState>
          )
        }
      </QueryContent>
    </Panel>
  );
}

/**
 * Points need only a `label` at this level, because it is the key of the x-axis. The series passed
 * as children name the other fields through their own `dataKey`.
 */
interface BucketChartProps {
  points: readonly { label: string }[];
  height: number;
  tickGap?: number;
  children: ReactNode;
}

/** A chart with one position for each bucket. It doesn't support the keyboard. */
export const BucketChart = ({ points, height, tickGap = 28, children }: BucketChartProps) => (
  <ComposedChart
    responsive
    width="100%"
    height={height}
    data={points}
    accessibilityLayer={false}
    margin={{ top: 8, right: 12, bottom: 0, left: 0 }}
  >
    <ChartGrid />
    <ChartXAxis dataKey="label" minTickGap={tickGap} tickMargin={8} />
    {children}
  </ComposedChart>
);

/**
 * Narrows the points to the full trend type, since the readout and the band for days not posted
 * need more than a label.
 */
interface TrendPlotProps extends BucketChartProps {
  points: readonly TrendChartPoint[];
  label: string;
  formatReadout: (point: TrendChartPoint) => string;
  /** The style of the line at the selected point. */
  marker: Pick<ComponentProps<"line">, "stroke" | "strokeDasharray">;
}

/** The main chart. The user can read it point by point with the arrow keys. */
export function TrendPlot({ label, formatReadout, marker, children, ...chartProps }: TrendPlotProps) {
  // Read from `chartProps` rather than separated from it, because BucketChart must still receive
  // the points in the spread below.
  const { points } = chartProps;
  // The hook gets the number of points as its limit. Leaving the chart calls `clear` through
  // `onBlur`, which ends the reading.
  const { index, onKeyDown, clear } = useChartKeyboardReading(points.length);
  // Compares with null because index 0 is the first point and must count as selected. An index
  // past the end gives undefined, and then both the readout and the marker disappear.
  const selectedPoint = index === null ? undefined : points[index];
  // The live region stays mounted while empty so that screen readers notice when its text changes,
  // and its minimum height of one line stops the chart from jumping. The marker is placed by
  // `label`, which must therefore match a value on the x-axis. The band and the marker come before
  // the children, so the series are drawn after them.
  return (
    <div>
      <p aria-live="polite" data-testid="trend-readout" className="min-h-[1lh] text-ink-2 text-label">
        {selectedPoint && formatReadout(selectedPoint)}
      </p>
      <div
        role="group"
        aria-roledescription="chart"
        aria-label={`${label} ${CHART_KEYS_HINT}`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys read it
        tabIndex={0}
        onKeyDown={onKeyDown}
        onBlur={clear}
        className="rounded-tag"
      >
        <BucketChart {...chartProps}>
          <NotPostedBand
            labels={points.filter(({ notPosted }) => notPosted).map((point) => point.label)}
            dayCount={points.length}
          />
          {selectedPoint && <ReferenceLine x={selectedPoint.label} {...marker} />}
          {children}
        </BucketChart>
      </div>
    </div>
  );
}
