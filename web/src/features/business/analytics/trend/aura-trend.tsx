/*
 * Draws the trend as one chart that switches between money and units. AuraTrend runs the query and
 * TrendPanel turns the answer into points, which come back through the render callback. From those
 * points it works out which optional series are needed, and the legend, the series and the notes
 * below the chart all use that same result. MoneySeries and UnitSeries supply the axes and marks
 * inside TrendPlot, so only one of them is mounted at a time.
 */
import { type ComponentProps, useState } from "react";
import { Bar, Line } from "recharts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartTooltip, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { BAR_RADIUS_TOP, CHART_COLORS, chartLineProps, type SeriesStyle } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { SeriesSwatch } from "#ui/chart/series-legend.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { formatCompactMoney } from "#ui/money/money-currency.tsx";
import { createAlignedScales } from "../../parts/money-axis.tsx";
import { type FigureKind, formatFigure } from "../profit-format.ts";
import type { PeriodSelection } from "../profit-tabs.ts";
import { useProfitTrend } from "../use-profit-queries.ts";
import { TrendPanel, TrendPlot } from "./trend-parts.tsx";
import { describePoint, formatPercentTick, getAmounts, type TrendChartPoint } from "./trend-points.ts";

const { ink, ink3, positive, caution, revenue, axis, ring } = CHART_COLORS;

/** Styles for the thin, dashed lines. The legend uses them too. */
const MARGIN_LINE = { color: "var(--ink-2)", width: 1.25, dash: "1.5 2.5", opacity: 1 };
/**
 * Mixes the revenue colour with transparency, so the comparison reads as a fainter form of the
 * revenue line.
 */
const COMPARISON_LINE = {
  color: `color-mix(in srgb, ${revenue} 55%, transparent)`,
  width: 1.25,
  dash: "5 4",
  opacity: 1,
};

const MEASURE_OPTIONS = [
  { value: "money", label: "Revenue & profit" },
  { value: "units", label: "Units" },
] as const;

/**
 * A bucket counts only if it has units or revenue. With `costedOnly` set but units and revenue
 * both 0 or null, nothing was sold that could lack a cost, so the result is false.
 */
const isMissingCosts = ({ costedOnly, units, revenue }: TrendChartPoint) =>
  costedOnly !== null && Boolean(units || revenue);

/**
 * A partial bucket with missing costs gets its range followed by "(partial, costs missing)". A
 * bucket with neither note gets the range alone, without empty brackets.
 */
function formatHeading(_: string, point: TrendChartPoint): string {
  const notes = [point.partial && "partial", isMissingCosts(point) && "costs missing"].filter(Boolean);
  return notes.length > 0 ? `${point.range} (${notes.join(", ")})` : point.range;
}

/** Series that aren't listed here show amounts of money. */
const FIGURE_KINDS = new Map<string, FigureKind>([
  ["Margin %", "pct"],
  ["Units", "count"],
  ["Comparison units", "count"],
]);

/**
 * Worked out once in AuraTrend and passed on, so that the legend can't list an optional series
 * that the chart leaves out.
 */
interface VisibleSeries {
  isComparing: boolean;
  isCostMissing: boolean;
}

/**
 * An optional entry is `false` when its series is hidden, and the last step removes those entries
 * while keeping the order. Labels here are display text only and may differ from the series names,
 * as "Margin % (right axis)" does.
 */
function getLegendItems(isMoney: boolean, { isComparing, isCostMissing }: VisibleSeries) {
  const items: (ComponentProps<typeof ChartLegend>["items"][number] | false)[] = isMoney
    ? [
        { label: "Revenue", color: revenue },
        { label: "Net profit", color: positive },
        isCostMissing && { label: "Profit, costed units only", color: caution },
        { label: "Margin % (right axis)", swatch: <SeriesSwatch style={MARGIN_LINE} /> },
        isComparing && { label: "Comparison revenue", swatch: <SeriesSwatch style={COMPARISON_LINE} /> },
      ]
    : [
        { label: "Units", color: ink, shape: "bar" },
        isComparing && { label: "Comparison units", color: ink3, shape: "bar" },
      ];
  return items.filter((item) => item !== false);
}

export function AuraTrend({ range, step, compare }: PeriodSelection) {
  const query = useProfitTrend(range, step, compare);
  const [measure, setMeasure] = useState<"money" | "units">("money");
  // The empty object allows destructuring before the data arrives. All four values are then
  // undefined, and the description falls back to its general text.
  const { period, comparison, comparison_points, provenance } = query.data ?? {};
  const currency = provenance?.currency;
  const isMoney = measure === "money";
  const periodText = period?.label ?? "Revenue, profit, margin and units over the period";
  return (
    <TrendPanel
      query={query}
      partialMark=" *"
      description={comparison ? `${periodText} · ${comparison.label}` : periodText}
      actions={
        <SegmentSwitch label="Measure" options={MEASURE_OPTIONS} value={measure} onChange={setMeasure} />
      }
    >
      {(points) => {
        // An empty comparison list counts as no comparison, just like a missing one. A single
        // bucket with missing costs is enough to turn on the costed-only series and its note.
        const visibleSeries = {
          isComparing: Boolean(comparison_points?.length),
          isCostMissing: points.some(isMissingCosts),
        };
        // Keying TrendPlot by the measure remounts it on a switch. That discards the point
        // selected by keyboard and avoids carrying chart state from the money axes to the unit
        // axis.
        return (
          <>
            <ChartLegend items={getLegendItems(isMoney, visibleSeries)} />
            <TrendPlot
              key={measure}
              points={points}
              height={380}
              tickGap={24}
              label={`${isMoney ? "Revenue and profit" : "Units"} by ${step}, ${points.length} points.`}
              formatReadout={(point) => describePoint(point.range, point, currency)}
              marker={{ stroke: axis, strokeDasharray: "3 4" }}
            >
              <ChartTooltip
                isBarChart={!isMoney}
                content={
                  <ChartTip
                    renderHeading={formatHeading}
                    format={(value, name) => formatFigure(FIGURE_KINDS.get(name) ?? "money", value, currency)}
                  />
                }
              />
              {isMoney ? (
                <MoneySeries points={points} currency={currency} {...visibleSeries} />
              ) : (
                <UnitSeries {...visibleSeries} />
              )}
            </TrendPlot>
            <ul className="grid gap-1 text-ink-3 text-label empty:hidden">
              {visibleSeries.isCostMissing && (
                <li>
                  <b className="font-medium text-warning">Honey dots</b>: some units sold in that {step} have
                  no cost, so net profit is unknown; the dot counts costed units only (overstated).
                </li>
              )}
              {points.some(({ partial }) => partial) && (
                <li>* The first or last {step} covers only part of it.</li>
              )}
              {visibleSeries.isComparing && (
                <li>Comparison points are aligned by position (first against first).</li>
              )}
            </ul>
          </>
        );
      }}
    </TrendPanel>
  );
}

/**
 * Passing a dash pattern also turns off the active dot, so dashed lines get no highlight on hover.
 * Without a pattern the spread adds nothing and the setting from chartLineProps stays.
 */
const createLineProps = (color: string, strokeDasharray?: string) => ({
  ...chartLineProps(color),
  type: "monotone" as const,
  strokeDasharray,
  ...(strokeDasharray && { activeDot: false }),
});

/**
 * The width comes after the spread so that it wins over a stroke width from the shared line props.
 */
const createStyledLineProps = ({ color, width, dash }: SeriesStyle) => ({
  ...createLineProps(color, dash),
  strokeWidth: width,
});

interface MoneySeriesProps extends VisibleSeries {
  points: readonly TrendChartPoint[];
  currency?: string;
}

/**
 * Series without a `yAxisId` use the default money axis; margin must name "percent" or it would be
 * plotted as money. The `name` of a series is also the key that the tooltip looks up in
 * FIGURE_KINDS, so renaming "Margin %" here alone would format margins as money.
 */
function MoneySeries({ points, currency, isComparing, isCostMissing }: MoneySeriesProps) {
  // The order of the two lists matters: the first result drives the money axis and the second the
  // percent axis. Both are made in one call because the scales depend on each other.
  const [moneyScale, percentScale] = createAlignedScales([
    points.flatMap(getAmounts),
    points.map(({ margin }) => margin),
  ]);
  // The dashed `profitAll` line is placed before the solid net profit line, which covers it where
  // the values agree. The `costedOnly` line has a stroke width of 0, so only its dots show.
  // `connectNulls` lets the comparison line run across buckets without a value, whereas the other
  // lines break there.
  return (
    <>
      <ChartYAxis width={56} tickFormatter={(value) => formatCompactMoney(value, currency)} {...moneyScale} />
      <ChartYAxis
        yAxisId="percent"
        orientation="right"
        width={44}
        tickFormatter={formatPercentTick}
        allowDataOverflow
        {...percentScale}
      />
      {isComparing && (
        <Line
          name="Comparison revenue"
          dataKey="prevRevenue"
          {...createStyledLineProps(COMPARISON_LINE)}
          connectNulls
        />
      )}
      <Line name="Revenue" dataKey="revenue" {...createLineProps(revenue)} strokeWidth={2} />
      {isCostMissing && (
        <>
          <Line name="Profit, costed units only" dataKey="profitAll" {...createLineProps(caution, "2 4")} />
          <Line
            name="Profit (costs missing)"
            dataKey="costedOnly"
            {...createLineProps(caution)}
            strokeWidth={0}
            dot={{ r: 3.5, fill: caution, stroke: ring, strokeWidth: 1.5 }}
            activeDot={false}
          />
        </>
      )}
      <Line name="Net profit" dataKey="profit" {...createLineProps(positive)} />
      <Line name="Margin %" dataKey="margin" yAxisId="percent" {...createStyledLineProps(MARGIN_LINE)} />
    </>
  );
}

/**
 * Shared by both bar series so that units and comparison units keep the same shape and maximum
 * width.
 */
const BAR_PROPS = { radius: BAR_RADIUS_TOP, maxBarSize: 28, isAnimationActive: false };

/**
 * The axis allows whole numbers only, since units can't be split. "Units" and "Comparison units"
 * must match the keys in FIGURE_KINDS, or the tooltip would show the counts as money.
 */
const UnitSeries = ({ isComparing }: VisibleSeries) => (
  <>
    <ChartYAxis width={44} allowDecimals={false} />
    <Bar name="Units" dataKey="units" fill={ink} {...BAR_PROPS} />
    {isComparing && <Bar name="Comparison units" dataKey="prevUnits" fill={ink3} {...BAR_PROPS} />}
  </>
);
