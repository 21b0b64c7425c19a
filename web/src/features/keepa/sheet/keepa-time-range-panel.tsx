/*
 * Draws Keepa series in a panel whose header lets the user choose the time range. The choice is
 * local state and is translated into a number of days for the plot.
 */
import { type ReactNode, useState } from "react";
import type { KeepaSeriesMap } from "#core/api/records/keepa.ts";
import type { ChartMark } from "#ui/chart/time-series-chart.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { KEEPA_HISTORY_RANGES } from "../keepa-history.ts";
import { KeepaHistoryPlot } from "./keepa-history-plot.tsx";

const DAYS_BY_RANGE = new Map(Object.entries(KEEPA_HISTORY_RANGES));
/**
 * The buttons follow the order of the keys in `KEEPA_HISTORY_RANGES`.
 */
const RANGES = [...DAYS_BY_RANGE.keys()].map((value) => ({ value, label: value === "all" ? "All" : value }));

interface KeepaTimeRangePanelProps {
  title: string;
  series: KeepaSeriesMap;
  keys: readonly string[];
  marks?: readonly ChartMark[];
  note?: ReactNode;
}

/**
 * The plot renders nothing without a history, so the panel looks for points itself and shows a
 * message if no series has any.
 */
export function KeepaTimeRangePanel({ note, ...plotProps }: KeepaTimeRangePanelProps) {
  // Must be a key of `DAYS_BY_RANGE`. An unknown key gives undefined days, which the plot treats
  // as the whole history.
  const [range, setRange] = useState("90d");
  return (
    <Panel
      title={plotProps.title}
      headingAs="h3"
      actions={<SegmentedFilter label="Time range" items={RANGES} value={range} onChange={setRange} />}
    >
      {plotProps.keys.some((key) => plotProps.series[key]?.points.length) ? (
        <KeepaHistoryPlot {...plotProps} days={DAYS_BY_RANGE.get(range)} />
      ) : (
        <p className="py-10 text-center text-copy text-ink-2">No Keepa observations in this range.</p>
      )}
      {note && <p className="mt-3 text-ink-3 text-label">{note}</p>}
    </Panel>
  );
}
