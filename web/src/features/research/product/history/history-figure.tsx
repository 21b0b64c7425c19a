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
  historyCaption,
  historyWindow,
  pointsOf,
  priceRange,
  type SeriesKey,
  type SeriesStats,
  seriesStats,
} from "./history-stats.ts";

const HISTORY_Y_AXIS_WIDTH = 60;

const rank = (value: number) => `#${formatInteger(value)}`;

const PRICE = {
  unit: "dollars",
  write: formatCurrency,
  detail: (stats: SeriesStats, days: number) =>
    `${priceRange(stats)} · avg ${formatCurrency(stats.average)} over ${days} days`,
} as const;

const PRODUCT_HISTORY_SERIES = {
  buy_box_price: { ...PRICE, label: "Buy Box price", now: "Buy Box now" },
  new_price: { ...PRICE, label: "Lowest new price", now: "Lowest new now" },
  bsr: {
    label: "Sales rank",
    now: "Sales rank now",
    unit: "rank",
    write: rank,
    detail: ({ low, high }: SeriesStats) => `best ${rank(low)} · worst ${rank(high)}`,
  },
  offer_count: {
    label: "New offers",
    now: "New offers now",
    unit: "count",
    write: formatInteger,
    detail: ({ low, high }: SeriesStats, days: number) =>
      `${formatInteger(low)}–${formatInteger(high)} over ${days} days`,
  },
} as const;

const PANES: { title: string; keys: SeriesKey[]; height: number; name: string; isRank?: true }[] = [
  { title: "Price", keys: ["buy_box_price", "new_price"], height: 224, name: "Buy Box and lowest new price" },
  { title: "Sales rank", keys: ["bsr"], height: 144, name: "Sales rank, lower is better", isRank: true },
  { title: "New offers", keys: ["offer_count"], height: 112, name: "New offer count" },
];
const LONE_PRICE_HEIGHT = 288;

interface HistoryFigureProps {
  history: ProductHistory;
  days: number;
  isOutdated: boolean;
}

/** Memoized, because the page renders again with every keystroke. */
export const HistoryFigure = memo(function HistoryFigure({ history, days, isOutdated }: HistoryFigureProps) {
  const series = PANES.flatMap(({ keys }) => keys).map((key) => ({
    ...PRODUCT_HISTORY_SERIES[key],
    key,
    points: pointsOf(history, key),
    stats: seriesStats(history, key),
  }));
  const panes = PANES.flatMap((pane) => {
    const drawn = series.filter(({ key, stats }) => stats && pane.keys.includes(key));
    const [first] = drawn;
    return first?.stats ? { ...pane, drawn, latest: first.write(first.stats.latest) } : [];
  });
  const caption = historyCaption(seriesStats(history, "buy_box_price"), days);

  return (
    <figure className={isOutdated ? "opacity-70 transition-opacity" : "transition-opacity"}>
      <StatGrid cols={4}>
        {series.map(({ key, now, stats, write, detail }) => (
          <StatCell key={key} label={now} detail={stats && detail(stats, days)}>
            {stats ? write(stats.latest) : <UnknownValue />}
          </StatCell>
        ))}
      </StatGrid>
      <div role="group" aria-label={`Price, sales rank and offer history. ${caption}`} className="grid gap-3">
        {panes.map(({ title, drawn, latest, height, name, isRank }, place) => (
          <div key={title}>
            <HistoryPaneHeader
              title={title}
              series={drawn}
              latest={isRank ? `${latest} · lower is better` : latest}
            />
            <TimeSeriesChart
              {...historyWindow(history, days)}
              series={drawn}
              legend={false}
              reverseLeft={isRank}
              syncId="product-history"
              xAxis={place === panes.length - 1}
              yAxisWidth={HISTORY_Y_AXIS_WIDTH}
              height={panes.length === 1 && title === "Price" ? LONE_PRICE_HEIGHT : height}
              ariaLabel={name}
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

const HistoryPaneHeader = ({ title, series, latest }: HistoryPaneHeaderProps) => (
  <div
    style={{ paddingLeft: HISTORY_Y_AXIS_WIDTH }}
    className="flex items-center gap-4 pr-2 text-ink-2 text-label"
  >
    <h4 className={LABEL_STYLE}>{title}</h4>
    {series.length > 1 &&
      series.map(({ label }, place) => (
        <span key={label} aria-hidden="true" className="flex items-center gap-1.5">
          <SeriesSwatch style={chartSeriesStyle(place)} />
          {label}
        </span>
      ))}
    <span className="ml-auto">{latest}</span>
  </div>
);
