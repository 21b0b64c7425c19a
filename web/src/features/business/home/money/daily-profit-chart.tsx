/*
 * Draws one bar of net profit and a stepped revenue line for each day of the period, with a
 * readout for the day under the pointer. Days that Amazon hasn't posted stay in the data without
 * values, so they keep their place on the axis and are covered by a band. The readout looks up the
 * original day by its date, because the points given to the chart have lost the values of those
 * days. A line at zero is added only if a day has a negative profit or revenue.
 */
import { useMemo } from "react";
import { Bar, ComposedChart, Line, Rectangle, ReferenceLine } from "recharts";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { ChartGrid, ChartTooltip, ChartXAxis } from "#ui/chart/chart-parts.tsx";
import { BAR_RADIUS_TOP, CHART_COLORS, CHART_TOOLTIP_STYLE, chartLineProps } from "#ui/chart/chart-style.tsx";
import { shortDayLabel } from "#ui/filter/date-range.ts";
import { useMotionAllowed } from "#ui/hooks/use-motion.ts";
import { MoneyAxis } from "../../parts/money-axis.tsx";
import { NotPostedBand } from "../../parts/not-posted-band.tsx";
import { getUnpostedDays, type HomeDay } from "../data/days.ts";
import { getProfitColor } from "../tile-kit.tsx";

export const REVENUE_COLOR = "var(--info)";

const { positive, negative, axis } = CHART_COLORS;

/**
 * Returns about six evenly spaced days for the axis labels. Always includes the last day, and leaves out any day too
 * close to it.
 */
function selectTickDays<Day>(days: readonly Day[]): Day[] {
  const lastIndex = days.length - 1;
  // For 14 days, the step is 3 and the last index is 13. Days 0, 3, 6 and 9 are kept, 12 is left
  // out because it isn't below 13 - 1.5, and 13 is added as the last day. An empty list gives no
  // ticks, and the minimum of 1 keeps the remainder valid.
  const step = Math.max(1, Math.ceil(days.length / 6));
  return days.filter((_, i) => i === lastIndex || (i % step === 0 && i < lastIndex - step / 2));
}

interface DailyProfitChartProps {
  days: readonly HomeDay[];
  currency?: string;
  label: string;
}

/** Grows with its tile, so there's no gap next to a long list. */
export function DailyProfitChart({ days, currency, label }: DailyProfitChartProps) {
  // Shared by the bars and the line, so they move together or, if motion isn't allowed, not at
  // all.
  const animation = { isAnimationActive: useMotionAllowed(), animationDuration: 600 };
  // Null means "no value" to the chart, while a 0 would be drawn as a real day without sales. The
  // memo keeps the same array between renders, so the chart doesn't get new data unless the days
  // change.
  const points = useMemo(
    () => days.map((day) => (day.isPosted ? day : { ...day, profit: null, revenue: null })),
    [days],
  );
  const getDates = (list: readonly HomeDay[]) => list.map(({ date }) => date);
  return (
    <div role="group" aria-label={label} className="relative min-h-62.5 flex-1">
      <ComposedChart
        responsive
        style={{ position: "absolute", inset: 0 }}
        data={points}
        aria-label="Days of the period"
        margin={{ top: 8, right: 6, bottom: 0, left: 0 }}
        barCategoryGap="14%"
        className="**:[svg]:overflow-visible"
      >
        <ChartGrid />
        <ChartXAxis
          dataKey="date"
          ticks={selectTickDays(getDates(days))}
          interval={0}
          tickMargin={8}
          tickFormatter={(date) => shortDayLabel(date)}
        />
        <MoneyAxis
          width={46}
          currency={currency}
          values={days.flatMap(({ profit, revenue }) => [profit, revenue])}
        />
        {days.some(({ profit, revenue }) => Math.min(profit ?? 0, revenue) < 0) && (
          <ReferenceLine y={0} stroke={axis} strokeOpacity={0.6} />
        )}
        <NotPostedBand labels={getDates(getUnpostedDays(days))} dayCount={days.length} />
        <ChartTooltip
          cursor={<DayCursor dayCount={days.length} />}
          content={({ active, label: date }) => {
            // Searches the days and not the points, so the readout still gets the complete day.
            // While the tooltip is inactive or no day has the date, nothing is rendered.
            const day = active && days.find((it) => it.date === date);
            return day && <ChartReadout day={day} currency={currency} />;
          }}
        />
        <Bar
          name="Net profit"
          dataKey="profit"
          maxBarSize={18}
          shape={(bar) => (
            <Rectangle {...bar} radius={BAR_RADIUS_TOP} fill={bar.payload.profit < 0 ? negative : positive} />
          )}
          {...animation}
        />
        <Line
          name="Revenue"
          dataKey="revenue"
          type="step"
          {...chartLineProps(REVENUE_COLOR)}
          {...animation}
        />
      </ComposedChart>
    </div>
  );
}

interface DayCursorProps {
  dayCount: number;
  /** The chart sets these: the plot area, and the position of its own cursor. */
  top?: number;
  width?: number;
  height?: number;
  points?: { x: number }[];
}

/**
 * The chart passes its measurements only when it draws the cursor, so width and position fall back
 * to 0 until then.
 */
function DayCursor({ dayCount, top, width = 0, height, points }: DayCursorProps) {
  // Gives each day an equal share of the plot area and centers the band on the pointer's day. With
  // 300 pixels for 30 days, a day is 10 wide, and a cursor at 45 covers 40 to 50.
  const dayWidth = width / dayCount;
  const x = (points?.[0]?.x ?? 0) - dayWidth / 2;
  return (
    <rect
      x={x}
      y={top}
      width={dayWidth}
      height={height}
      fill={axis}
      fillOpacity={0.08}
      pointerEvents="none"
    />
  );
}

/**
 * Distinguishes three cases: a day that isn't posted shows no figures, a posted day with an
 * unknown profit shows "Unknown" and the reason below the list, and any other day shows its
 * figures. Revenue and units are still shown when the profit is unknown.
 */
const ChartReadout = ({ day, currency }: { day: HomeDay; currency?: string }) => (
  <div data-testid="chart-readout" role="status" style={CHART_TOOLTIP_STYLE} className="w-45 leading-5">
    <p className="font-semibold">{day.label}</p>
    {day.isPosted ? (
      <dl className="grid grid-cols-[1fr_auto] *:odd:text-ink-2 *:even:text-right *:even:font-medium">
        <dt>Net profit</dt>
        <dd className={day.profit === null ? "text-ink-3" : getProfitColor(day.profit)}>
          {formatCurrency(day.profit, currency) ?? "Unknown"}
        </dd>
        <dt>Revenue</dt>
        <dd>{formatCurrency(day.revenue, currency)}</dd>
        <dt>Units</dt>
        <dd>{formatInteger(day.units)}</dd>
      </dl>
    ) : (
      <p className="text-ink-3">Not posted yet</p>
    )}
    {day.isPosted && day.profit === null && (
      <p className="text-caption text-ink-3">A unit sold without a buy cost</p>
    )}
  </div>
);
