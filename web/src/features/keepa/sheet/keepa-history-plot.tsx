import { useMemo } from "react";
import type { KeepaSeriesMap } from "#core/api/records/keepa.ts";
import { formatDate } from "#shared/format.ts";
import { type ChartMark, TimeSeriesChart } from "#ui/chart/time-series-chart.tsx";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { buildHistoryChart } from "../keepa-history.ts";

interface KeepaHistoryPlotProps {
  series: KeepaSeriesMap;
  /** The series to draw, in this order. */
  keys: readonly string[];
  /** How far to look back from the latest observation. By default, the chart shows the whole history. */
  days?: number | null;
  marks?: readonly ChartMark[];
  title: string;
}

/** Renders nothing without a history, so the caller must explain why. */
export function KeepaHistoryPlot({ series, keys, days = null, marks, title }: KeepaHistoryPlotProps) {
  // Callers create a new array for each render. Depend on a string instead, so that years of points aren't
  // recalculated.
  const keyList = keys.join();
  const chart = useMemo(() => buildHistoryChart(series, keyList.split(","), days), [series, keyList, days]);
  const isWide = useMediaQuery("(min-width: 96rem)");
  if (!chart) return null;

  const span = days === null ? "All Keepa history" : `The last ${days} days`;
  return (
    <TimeSeriesChart
      {...chart}
      marks={marks?.map((mark) => ({ ...mark, active: false }))}
      height={isWide ? 320 : 256}
      ariaLabel={`${title}. ${span} to ${formatDate(chart.end)}.`}
    />
  );
}
