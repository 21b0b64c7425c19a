import { countOf } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { dayRangeLabel, dayStatsOf, pendingRun } from "../data/days.ts";
import { HomeFigure, HomeFigures, HomeSwatch, HomeTile, type TileProps } from "../tile-kit.tsx";
import { DailyProfitChart, REVENUE_COLOR } from "./daily-profit-chart.tsx";

export const ProfitOverTimeTile = ({ d, className }: TileProps) => (
  <HomeTile
    title="Profit over time"
    description={`Net profit per day as bars, revenue as a line, for the last ${d.words}.`}
    action={d.posted && { href: "/profit-analytics", label: "Profit Analytics" }}
    data-testid="ov-chart"
    className={className}
  >
    <Body d={d} />
  </HomeTile>
);

function Body({ d }: TileProps) {
  const { business, trend } = d.queries;
  const missing = [business, ...(d.posted ? [trend] : [])].filter(({ data }) => data === undefined);
  const failed = missing.filter(({ isError }) => isError);
  if (failed.length > 0) {
    const retry = () => Promise.all(failed.map(({ refetch }) => refetch()));
    return <ErrorState error={failed[0]!.error} thing="your sales and profit" onRetry={retry} />;
  }
  if (missing.length > 0) return <LoadingBlock className="min-h-99 flex-1" />;
  if (d.hasTrend && d.current.length >= 2) return <Days d={d} />;
  if (d.posted) return <EmptyChartSketch>Not enough days with sales yet to draw a trend.</EmptyChartSketch>;
  return (
    <EmptyChartSketch>
      {d.hasBusiness
        ? `${NOTHING_POSTED_IN_PERIOD}. Daily net profit and revenue draw here once Amazon posts a sale.`
        : "Your daily net profit and revenue appear here once your Amazon seller account is connected."}
    </EmptyChartSketch>
  );
}

const BARS_GLYPH = (
  <span aria-hidden="true" className="flex h-2.5 items-end gap-px *:w-0.75 *:rounded-[1px]">
    <span className="h-1.5 bg-positive" />
    <span className="h-2.5 bg-positive" />
    <span className="h-1 bg-negative" />
  </span>
);

const ProfitChartKey = () => (
  <ChartLegend
    label="Chart key"
    items={[
      { label: "Net profit", swatch: BARS_GLYPH },
      { label: "Revenue", color: REVENUE_COLOR },
    ]}
  />
);

function Days({ d }: TileProps) {
  const { current, money, words } = d;
  const { best, worst, inProfit, posted, unknown } = dayStatsOf(current);
  const pending = pendingRun(current);
  const pendingDays = pending[0] && dayRangeLabel(pending[0].date, pending.at(-1)!.date);
  const signed = (day: typeof best) => (day ? `${day.profit > 0 ? "+" : ""}${money(day.profit)}` : null);
  return (
    <>
      <div className="flex flex-1 flex-col gap-2 text-ink-3 text-label">
        <div className="flex flex-wrap items-center justify-between gap-x-4">
          <ProfitChartKey />
          {unknown > 0 && <p>{countOf(unknown, "day")} without a buy cost: no profit bar</p>}
        </div>
        <DailyProfitChart
          key={d.period}
          days={current}
          currency={d.currency}
          label={`Net profit per day as bars and revenue as a line, last ${words}. Use the arrow keys to read each day.`}
        />
        {pendingDays && (
          <p data-testid="chart-not-posted" className="flex items-center gap-1.5">
            <HomeSwatch color="bg-ink-3/25" />
            {d.demo
              ? `Nothing posted yet in the sample data for ${pendingDays}`
              : `Amazon hasn't posted ${pendingDays} yet`}
          </p>
        )}
      </div>
      <HomeFigures aria-label="The period's days" className="border-rule border-t pt-3">
        <HomeFigure
          label="Best day"
          value={signed(best)}
          sub={best?.label}
          tone={Number(best?.profit) > 0 && "text-positive"}
        />
        <HomeFigure
          label="Worst day"
          value={signed(worst)}
          sub={worst?.label}
          tone={Number(worst?.profit) < 0 && "text-negative"}
        />
        <HomeFigure
          label="Days in profit"
          value={`${inProfit} / ${posted}`}
          sub={`${Math.round((inProfit / posted) * 100)}% of posted days`}
        />
      </HomeFigures>
    </>
  );
}

const GHOST_BARS = Array.from({ length: 24 }, (_, i) => ({
  x: 1 + i * 10,
  height: 22 + i + 12 * Math.sin(i * 1.7),
}));

const EmptyChartSketch = ({ children }: { children: string }) => (
  <div className="relative grid min-h-75 flex-1 place-items-center">
    <svg
      aria-hidden="true"
      viewBox="0 0 240 100"
      preserveAspectRatio="none"
      className="absolute inset-0 size-full"
    >
      {GHOST_BARS.map(({ x, height }) => (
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
