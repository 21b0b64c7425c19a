/*
 * Shows daily profit and revenue for the period, or explains why there is no chart.
 * ProfitChartContent works through the states in a fixed order: failed queries, loading queries, a
 * drawable trend, then one of three messages over a decorative sketch. DailyProfit takes over when
 * there are at least two days to draw, and derives the chart, the note on unposted days and the
 * summary figures from the same currentDays list.
 */
import { formatCount } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { dayRangeLabel, dayStatsOf, getUnpostedDays } from "../data/days.ts";
import { HomeFigure, HomeFigures, HomeSwatch, HomeTile, type TileProps } from "../tile-kit.tsx";
import { DailyProfitChart, REVENUE_COLOR } from "./daily-profit-chart.tsx";

export const ProfitOverTimeTile = ({ dashboard, className }: TileProps) => (
  <HomeTile
    title="Profit over time"
    description={`Net profit per day as bars, revenue as a line, for the last ${dashboard.periodLabel}.`}
    link={dashboard.hasPostings && { href: "/profit-analytics", label: "Profit Analytics" }}
    data-testid="ov-chart"
    className={className}
  >
    <ProfitChartContent dashboard={dashboard} />
  </HomeTile>
);

function ProfitChartContent({ dashboard }: TileProps) {
  const { business, trend } = dashboard.queries;
  // The trend query counts as missing only when the period has postings. Without them the empty
  // message needs no trend data, so waiting for it would hold that message back.
  const missingQueries = [business, ...(dashboard.hasPostings ? [trend] : [])].filter(
    ({ data }) => data === undefined,
  );
  // Failures are handled before loading, so one failed query shows the error even while the other
  // is still on its way. Retry fetches again just the queries that failed and have no data.
  const failedQueries = missingQueries.filter(({ isError }) => isError);
  if (failedQueries.length > 0) {
    const retry = () => Promise.all(failedQueries.map(({ refetch }) => refetch()));
    // The length check above guarantees a first entry. If both queries failed, the error of the
    // business query is shown because it comes first in the list.
    return <ErrorState error={failedQueries[0]!.error} dataName="your sales and profit" onRetry={retry} />;
  }
  if (missingQueries.length > 0) return <LoadingBlock className="min-h-99 flex-1" />;
  // A single day gives no line to draw, so it falls through to the message about too few days.
  if (dashboard.hasTrend && dashboard.currentDays.length >= 2) return <DailyProfit dashboard={dashboard} />;
  if (dashboard.hasPostings)
    return <EmptyChartSketch>Not enough days with sales yet to draw a trend.</EmptyChartSketch>;
  return (
    <EmptyChartSketch>
      {dashboard.hasBusiness
        ? `${NOTHING_POSTED_IN_PERIOD}. Daily net profit and revenue draw here once Amazon posts a sale.`
        : "Your daily net profit and revenue appear here once your Amazon seller account is connected."}
    </EmptyChartSketch>
  );
}

const BARS_ICON = (
  <span aria-hidden="true" className="flex h-2.5 items-end gap-px *:w-0.75 *:rounded-[1px]">
    <span className="h-1.5 bg-positive" />
    <span className="h-2.5 bg-positive" />
    <span className="h-1 bg-negative" />
  </span>
);

/**
 * The revenue color is the constant exported by the chart, so the key and the line can't drift
 * apart.
 */
const ProfitChartKey = () => (
  <ChartLegend
    label="Chart key"
    items={[
      { label: "Net profit", swatch: BARS_ICON },
      { label: "Revenue", color: REVENUE_COLOR },
    ]}
  />
);

function DailyProfit({ dashboard }: TileProps) {
  const { currentDays, formatMoney, periodLabel } = dashboard;
  const { best, worst, inProfit, posted, unknown } = dayStatsOf(currentDays);
  const unpostedDays = getUnpostedDays(currentDays);
  // With no unposted days the first entry is undefined, which skips both the label and the lookup
  // of the last entry and hides the note. Otherwise the label runs from the first unposted day to
  // the last.
  const unpostedRange = unpostedDays[0] && dayRangeLabel(unpostedDays[0].date, unpostedDays.at(-1)!.date);
  // Zero gets no plus sign here. A missing best or worst day gives null, so the figure has no
  // value to show.
  const formatDayProfit = (day: typeof best) =>
    day ? `${day.profit > 0 ? "+" : ""}${formatMoney(day.profit)}` : null;
  // Keying the chart by period mounts a new one when the period changes, so no state inside it
  // carries over. In the figures, Number of a missing profit is NaN, which fails both comparisons
  // and leaves the value uncolored. The share counts posted days, not calendar days: 18 in profit
  // out of 24 posted gives 75%.
  return (
    <>
      <div className="flex flex-1 flex-col gap-2 text-ink-3 text-label">
        <div className="flex flex-wrap items-center justify-between gap-x-4">
          <ProfitChartKey />
          {unknown > 0 && <p>{formatCount(unknown, "day")} without a buy cost: no profit bar</p>}
        </div>
        <DailyProfitChart
          key={dashboard.period}
          days={currentDays}
          currency={dashboard.currency}
          label={`Net profit per day as bars and revenue as a line, last ${periodLabel}. Use the arrow keys to read each day.`}
        />
        {unpostedRange && (
          <p data-testid="chart-not-posted" className="flex items-center gap-1.5">
            <HomeSwatch color="bg-ink-3/25" />
            {dashboard.demo
              ? `Nothing posted yet in the sample data for ${unpostedRange}`
              : `Amazon hasn't posted ${unpostedRange} yet`}
          </p>
        )}
      </div>
      <HomeFigures aria-label="The period's days" className="border-rule border-t pt-3">
        <HomeFigure
          label="Best day"
          value={formatDayProfit(best)}
          detail={best?.label}
          colorClass={Number(best?.profit) > 0 && "text-positive"}
        />
        <HomeFigure
          label="Worst day"
          value={formatDayProfit(worst)}
          detail={worst?.label}
          colorClass={Number(worst?.profit) < 0 && "text-negative"}
        />
        <HomeFigure
          label="Days in profit"
          value={`${inProfit} / ${posted}`}
          detail={`${Math.round((inProfit / posted) * 100)}% of posted days`}
        />
      </HomeFigures>
    </>
  );
}

/**
 * The sine gives an uneven but repeatable outline, so the sketch looks the same on each render.
 * Heights stay between 10 and 57 of the 100 units, and the last bar runs from x 231 to 237, inside
 * the width of 240.
 */
const PLACEHOLDER_BARS = Array.from({ length: 24 }, (_, i) => ({
  x: 1 + i * 10,
  height: 22 + i + 12 * Math.sin(i * 1.7),
}));

/**
 * SVG measures y from the top, so each bar starts at 100 minus its height to stand on the bottom
 * edge. The drawing stretches to fill the tile, and the non-scaling stroke keeps the dashed lines
 * from being distorted with it.
 */
const EmptyChartSketch = ({ children }: { children: string }) => (
  <div className="relative grid min-h-75 flex-1 place-items-center">
    <svg
      aria-hidden="true"
      viewBox="0 0 240 100"
      preserveAspectRatio="none"
      className="absolute inset-0 size-full"
    >
      {PLACEHOLDER_BARS.map(({ x, height }) => (
        <rect key={x} x={x} y={100 - height} width={6} height={height} className="fill-well" />
      ))}
      <path
        d="M0,1H240 M0,26H240 M0,51H240 M0,76H240 M0,62 C40,40 60,58 100,42 S180,36 240,14"
        strokeDasharray="3 4"
        vectorEffect="non-scaling-stroke"
        className="fill-none stroke-line"
      />
    </svg>
    <p className="relative max-w-[44ch] rounded-card bg-raised px-4 py-3 text-center text-ink-2 shadow-card inset-ring inset-ring-float-edge">
      {children}
    </p>
  </div>
);
