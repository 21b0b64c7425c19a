/*
 * Draws a product's history as a row of current figures above a stack of step charts. The history
 * is first turned into one entry per series, with its points and statistics; the figures use all
 * of these entries, while the charts use the ones that have values, grouped by `PANES`. The panes
 * share one time range and one sync id, and the last of them carries the time axis for the stack.
 * The caption is built from the Buy Box statistics alone and serves both as the group's label and
 * as hidden text.
 */
import { memo } from "react";
import type { ProductHistory } from "#core/api/records/research.ts";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { chartSeriesStyle } from "#ui/chart/chart-style.tsx";
import { SeriesSwatch } from "#ui/chart/series-legend.tsx";
import { TimeSeriesChart } from "#ui/chart/time-series-chart.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import {
  formatPriceRange,
  getPoints,
  getTimeRange,
  historyCaption,
  type SeriesKey,
  type SeriesStats,
  seriesStats,
} from "./history-stats.ts";

/**
 * Used for the chart's axis and for the left padding of the pane header. Both must stay equal, or
 * the titles no longer line up with the plot.
 */
const HISTORY_Y_AXIS_WIDTH = 60;

const formatRank = (value: number) => `#${formatInteger(value)}`;

const PRICE_SERIES = {
  unit: "dollars",
  format: formatCurrency,
  formatDetail: (stats: SeriesStats, days: number) =>
    `${formatPriceRange(stats)} · avg ${formatCurrency(stats.average)} over ${days} days`,
} as const;

/**
 * Looked up by series key, so each key listed in `PANES` needs an entry here.
 */
const PRODUCT_HISTORY_SERIES = {
  buy_box_price: { ...PRICE_SERIES, label: "Buy Box price", currentLabel: "Buy Box now" },
  new_price: { ...PRICE_SERIES, label: "Lowest new price", currentLabel: "Lowest new now" },
  bsr: {
    label: "Sales rank",
    currentLabel: "Sales rank now",
    unit: "rank",
    format: formatRank,
    // A low rank is a good one, so the lowest value is the best: a low of 12 and a high of 90 give
    // "best #12 · worst #90".
    formatDetail: ({ low, high }: SeriesStats) => `best ${formatRank(low)} · worst ${formatRank(high)}`,
  },
  offer_count: {
    label: "New offers",
    currentLabel: "New offers now",
    unit: "count",
    format: formatInteger,
    formatDetail: ({ low, high }: SeriesStats, days: number) =>
      `${formatInteger(low)}–${formatInteger(high)} over ${days} days`,
  },
} as const;

/**
 * The order matters twice. It sets the order of the figures and panes, and the first key with
 * values in a pane supplies the latest value in that pane's header.
 */
const PANES: { title: string; keys: SeriesKey[]; height: number; ariaLabel: string; isRank?: true }[] = [
  {
    title: "Price",
    keys: ["buy_box_price", "new_price"],
    height: 224,
    ariaLabel: "Buy Box and lowest new price",
  },
  { title: "Sales rank", keys: ["bsr"], height: 144, ariaLabel: "Sales rank, lower is better", isRank: true },
  { title: "New offers", keys: ["offer_count"], height: 112, ariaLabel: "New offer count" },
];
const SINGLE_PANE_HEIGHT = 288;

interface HistoryFigureProps {
  history: ProductHistory;
  days: number;
  isOutdated: boolean;
}

/** Memoized, because the page renders again with every keystroke. */
export const HistoryFigure = memo(function HistoryFigure({ history, days, isOutdated }: HistoryFigureProps) {
  // Series without values stay in this list with null `stats`, because their cell in the grid is
  // still drawn, with an unknown value.
  const series = PANES.flatMap(({ keys }) => keys).map((key) => ({
    ...PRODUCT_HISTORY_SERIES[key],
    key,
    points: getPoints(history, key),
    stats: seriesStats(history, key),
  }));
  const panes = PANES.flatMap((pane) => {
    const visibleSeries = series.filter(({ key, stats }) => stats && pane.keys.includes(key));
    const [mainSeries] = visibleSeries;
    // An empty array makes `flatMap` drop the pane. If the Buy Box has no values but the lowest
    // new price does, the price pane stays and its header shows the lowest new price.
    if (!mainSeries?.stats) return [];
    return { ...pane, visibleSeries, latest: mainSeries.format(mainSeries.stats.latest) };
  });
  // A price pane without others below it gets the larger height, 288 instead of 224.
  const hasOnlyPrices = panes.length === 1 && panes[0]?.title === "Price";
  const caption = historyCaption(seriesStats(history, "buy_box_price"), days);

  return (
    <figure className={isOutdated ? "opacity-70 transition-opacity" : "transition-opacity"}>
      <StatGrid cols={4}>
        {series.map(({ key, currentLabel, stats, format, formatDetail }) => (
          <StatCell key={key} label={currentLabel} detail={stats && formatDetail(stats, days)}>
            {stats ? format(stats.latest) : <UnknownValue />}
          </StatCell>
        ))}
      </StatGrid>
      <div role="group" aria-label={`Price, sales rank and offer history. ${caption}`} className="grid gap-3">
        {panes.map(({ title, visibleSeries, latest, height, ariaLabel, isRank }, index) => (
          <div key={title}>
            <HistoryPaneHeader
              title={title}
              series={visibleSeries}
              latest={isRank ? `${latest} · lower is better` : latest}
            />
            <TimeSeriesChart
              {...getTimeRange(history, days)}
              series={visibleSeries}
              legend={false}
              reverseLeft={isRank}
              syncId="product-history"
              xAxis={index === panes.length - 1}
              yAxisWidth={HISTORY_Y_AXIS_WIDTH}
              height={hasOnlyPrices ? SINGLE_PANE_HEIGHT : height}
              ariaLabel={ariaLabel}
            />
          </div>
        ))}
      </div>
      <figcaption className="sr-only">{caption}</figcaption>
    </figure>
  );
});

interface HistoryPaneHeaderProps {
  title: string;
  series: readonly { label: string }[];
  latest: string | null;
}

/**
 * Names its series only if there are at least two, since the title is enough for one. Swatch
 * styles go by position, so `series` must be in the same order as the array given to the chart.
 */
const HistoryPaneHeader = ({ title, series, latest }: HistoryPaneHeaderProps) => (
  <div
    style={{ paddingLeft: HISTORY_Y_AXIS_WIDTH }}
    className="flex items-center gap-4 pr-2 text-ink-2 text-label"
  >
    <h4 className={LABEL_STYLE}>{title}</h4>
    {series.length > 1 &&
      series.map(({ label }, index) => (
        <span key={label} aria-hidden="true" className="flex items-center gap-1.5">
          <SeriesSwatch style={chartSeriesStyle(index)} />
          {label}
        </span>
      ))}
    <span className="ml-auto">{latest}</span>
  </div>
);
