/*
 * Draws several series over time as step lines on up to two value axes, with a legend, numbered
 * marks and a tooltip. The series with points become shared rows and buckets, which feed the
 * lines, the axes, the tooltip and the lines for extremes. The state is the user's choices in the
 * legend and the highlighted key; what is shown, the styles and the paint order are worked out
 * again on each render. Every hook runs before the early return for absent chart data.
 */
import { type ComponentProps, useMemo, useState } from "react";
import { ComposedChart, Line, ReferenceArea, ReferenceLine, usePlotArea, useXAxisScale } from "recharts";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis } from "./chart-parts.tsx";
import { type BucketRow, toEpochMs } from "./chart-series.ts";
import { CHART_COLORS, chartSeriesStyle, type SeriesStyle } from "./chart-style.tsx";
import { TooltipBody } from "./chart-tip.tsx";
import { createMarkLabels } from "./event-marks.ts";
import { ExtremeLines } from "./extremes.tsx";
import { Plot } from "./plot.tsx";
import { formatAxisTick, formatSeriesValue } from "./series-format.ts";
import { SeriesSwatch, SeriesToggleLegend } from "./series-legend.tsx";
import { bucketLabel, timeAxisTicks } from "./time-axis.ts";
import { type ChartSeries, createChartData, createValueAxes, findExtremes } from "./time-series-model.ts";

export type { ChartSeries };

/**
 * `toEpochMs` turns both forms into milliseconds before they are compared or drawn.
 */
type Time = number | string;

/** A marked time, with an optional range around it. */
export interface ChartMark {
  /**
   * Serves as the React key of the mark's line, and with a suffix as that of its range, so it must
   * be unique in the chart.
   */
  id: string;
  at: Time;
  /**
   * The range is drawn if both ends are given and `start` is before `end`. The line at `at`
   * doesn't depend on it.
   */
  start?: Time;
  end?: Time;
  /**
   * Gives the mark a solid line in the caution color, and its range a stronger fill.
   */
  active?: boolean;
}

interface TimeSeriesChartProps {
  series: readonly ChartSeries[];
  /** The default is the range from the first point to the last. */
  start?: Time;
  end?: Time;
  /** The key of the most prominent series. The default is the first one. */
  primary?: string;
  /**
   * A mark's number is its position in this list, starting at 1, so the order matters.
   */
  marks?: readonly ChartMark[];
  /** Turns an axis upside down, for example for ranks. */
  reverseLeft?: boolean;
  reverseRight?: boolean;
  /** By default, there is a legend if there are several series. */
  legend?: boolean;
  /** Charts with the same id show their tooltips together. */
  syncId?: string;
  /** Whether the time axis has labels. */
  xAxis?: boolean;
  /**
   * Replaces the default width of both axes, also that of a rank axis.
   */
  yAxisWidth?: number;
  /** The currency of the amounts. The default is US dollars. */
  currency?: string;
  height?: number;
  ariaLabel: string;
}

const AXIS_WIDTHS = { left: 52, right: 48 };
const RANK_AXIS_WIDTH = 58;
/**
 * More than 2, the largest normal width, so that highlighting is visible on the primary series
 * too.
 */
const HIGHLIGHTED_WIDTH = 2.5;

/**
 * A chart of values over time, such as prices and ranks. Each value lasts until the next one. Missing data
 * leaves a gap, and outliers are marked at the edge.
 */
export function TimeSeriesChart({
  series,
  start,
  end,
  primary,
  marks = [],
  reverseLeft = false,
  reverseRight = false,
  legend,
  currency,
  syncId,
  xAxis = true,
  yAxisWidth,
  height = 256,
  ariaLabel,
}: TimeSeriesChartProps) {
  // Null while no legend entry has the pointer or focus.
  const [highlightedKey, setHighlightedKey] = useState<string | null>(null);
  // Series without points are left out everywhere, including the legend. The result is kept
  // between renders, so that `chartData` isn't computed again when only the highlight or the
  // visibility changes. This works as long as the caller passes the same `series` array.
  const seriesWithData = useMemo(() => series.filter(({ points }) => points.length > 0), [series]);
  const chartData = useMemo(() => createChartData(seriesWithData, start, end), [seriesWithData, start, end]);
  // An unknown `primary` key falls back to the first series that has points. If no series has any,
  // this is undefined despite the `!`, which the hook below accepts because it doesn't read any of
  // its fields.
  const primarySeries = seriesWithData.find(({ key }) => key === primary) ?? seriesWithData[0]!;
  const { isShown, toggleSeries } = useShownSeries(seriesWithData, primarySeries);
  if (!chartData) return null;

  // The position in this list decides the style, so the primary series gets the thickest line.
  // With series A, B and C and C as primary, the order is C, A, B. Hidden series keep their
  // position, so toggling one doesn't change how the others look.
  const orderedSeries = [primarySeries, ...seriesWithData.filter((item) => item !== primarySeries)];
  const getStyle = (item: ChartSeries) => {
    const style = chartSeriesStyle(orderedSeries.indexOf(item));
    // A series with its own color is dashed, so that a line with the same values stays visible underneath.
    return item.color ? { ...style, color: item.color, width: 2, dash: "6 4" } : style;
  };
  const shownSeries = orderedSeries.filter(isShown);
  // SVG paints later elements over earlier ones. Reversing puts the primary series after the
  // others in its group, and the dashed series with their own color come last, where the lines
  // below show through their gaps.
  const reversedSeries = shownSeries.toReversed();
  const seriesInPaintOrder = [
    ...reversedSeries.filter(({ color }) => !color),
    ...reversedSeries.filter(({ color }) => color),
  ];

  // Pointing at a series in the legend highlights its line, because line styles repeat after five series.
  const isHighlighting = shownSeries.length > 1 && shownSeries.some(({ key }) => key === highlightedKey);

  // The first axis also carries the grid and the marks. Each shown series later looks up the axis
  // of its side with `!`, so this list must contain every side that a shown series uses.
  const axes = createValueAxes(seriesWithData, isShown, chartData.rows);
  const isReversed = { left: reverseLeft, right: reverseRight };
  const timeTicks = timeAxisTicks(chartData.start, chartData.end);
  // A right axis takes up its own space, so the extra margin on that side is needed only without
  // it.
  const hasRightAxis = axes.some(({ side }) => side === "right");

  return (
    <div className="min-w-0">
      {(legend ?? seriesWithData.length > 1) && (
        <SeriesToggleLegend
          items={seriesWithData.map((item) => ({
            key: item.key,
            label: item.label,
            style: getStyle(item),
            isVisible: isShown(item),
          }))}
          onToggle={toggleSeries}
          onHighlight={setHighlightedKey}
        />
      )}
      <Plot label={ariaLabel} height={height}>
        <ComposedChart
          data={chartData.rows}
          syncId={syncId}
          syncMethod="value"
          accessibilityLayer={false}
          margin={{
            top: marks.length ? 18 : 8,
            right: hasRightAxis ? 0 : 8,
            bottom: xAxis ? 0 : 8,
            left: 0,
          }}
        >
          <ChartGrid yAxisId={axes[0]!.side} />
          <ChartXAxis
            dataKey="t"
            type="number"
            scale="time"
            domain={[chartData.start, chartData.end]}
            allowDataOverflow
            ticks={timeTicks.ticks}
            tickFormatter={timeTicks.format}
            interval="preserveStartEnd"
            minTickGap={18}
            tickMargin={6}
            height={xAxis ? 26 : 1}
            {...(!xAxis && { tick: false })}
          />
          {axes.map(({ side, unit, domain }) => (
            <ChartYAxis
              key={side}
              yAxisId={side}
              orientation={side}
              reversed={isReversed[side]}
              width={yAxisWidth ?? (unit === "rank" ? RANK_AXIS_WIDTH : AXIS_WIDTHS[side])}
              tickFormatter={(value) => formatAxisTick(value, unit, currency)}
              interval={0}
              {...(domain && {
                domain: [domain.min, domain.max],
                ticks: domain.ticks,
                allowDataOverflow: true,
              })}
            />
          ))}
          {marks.map((mark) => renderMark(mark, axes[0]!.side))}
          <MarkNumbers marks={marks} start={chartData.start} end={chartData.end} />
          <ChartTooltip
            content={({ active, payload }) => {
              // Takes just the row from the payload. The lines of the tooltip come from
              // `shownSeries`, so a series without a value here is still listed, with the primary
              // one first.
              const row = payload[0]?.payload as BucketRow | undefined;
              if (!active || !row) return null;
              return (
                <TooltipBody
                  label={bucketLabel(chartData.getBucketStart(row.t), chartData.bucketMs)}
                  rows={shownSeries.map((item) => createTooltipRow(item, row, getStyle(item), currency))}
                />
              );
            }}
          />
          {seriesInPaintOrder.map((item) => {
            // A series that names no axis belongs to the left one. The default has to match the
            // side that `createValueAxes` uses.
            const { key, axis: side = "left" } = item;
            const { domain } = axes.find((axis) => axis.side === side)!;
            return (
              <SeriesLine
                key={key}
                seriesKey={key}
                side={side}
                extremes={findExtremes(chartData.buckets, key, domain)}
                isReversed={isReversed[side]}
                start={chartData.start}
                style={getStyle(item)}
                isPrimary={item === primarySeries}
                isHighlighted={key === highlightedKey}
                isFaded={isHighlighting && key !== highlightedKey}
              />
            );
          })}
        </ComposedChart>
      </Plot>
    </div>
  );
}

/** Tracks which series the user has chosen in the legend. */
function useShownSeries(series: readonly ChartSeries[], primarySeries: ChartSeries) {
  // Holds only the choices made by clicking. A key that isn't here follows the defaults, also when
  // a series arrives later.
  const [visibilityByKey, setVisibilityByKey] = useState<Record<string, boolean>>({});
  // The user's choice comes first, then the series' own default, and then its position: the first
  // three are on. A stored `false` counts as a choice, because `??` passes over only null and
  // undefined.
  const isSelected = (item: ChartSeries) =>
    visibilityByKey[item.key] ?? item.defaultOn ?? series.indexOf(item) < 3;
  const hasSelection = series.some(isSelected);
  // If the selected series have no values, shows the most prominent one.
  const isShown = (item: ChartSeries) => (hasSelection ? isSelected(item) : item === primarySeries);

  // Flips what is on screen rather than the stored choice, so the first click on a series that is
  // on by default stores `false`. The key must belong to a series with points, which holds for the
  // legend's entries because they come from the same list.
  function toggleSeries(key: string): void {
    const item = series.find((other) => other.key === key)!;
    setVisibilityByKey({ ...visibilityByKey, [key]: !isShown(item) });
  }
  return { isShown, toggleSeries };
}

function createTooltipRow(
  { key, label, unit }: ChartSeries,
  row: BucketRow,
  style: SeriesStyle,
  currency: string | undefined,
) {
  // A key that is absent from the row counts as missing, just like null. A value of 0 is kept and
  // formatted.
  const value = row[key] ?? null;
  const missingText = unit === "dollars" ? "No offer" : "No data";
  return {
    key,
    swatch: <SeriesSwatch style={style} />,
    name: label,
    value: value === null ? missingText : formatSeriesValue(value, unit, currency),
    isMissing: value === null,
  };
}

/**
 * Everything that `ExtremeLines` needs passes through unchanged, except the color, which comes
 * from `style` so that both drawings match.
 */
interface SeriesLineProps extends Omit<ComponentProps<typeof ExtremeLines>, "color"> {
  seriesKey: string;
  style: SeriesStyle;
  /**
   * Gives the series a larger dot under the pointer.
   */
  isPrimary: boolean;
  isHighlighted: boolean;
  /** Whether another series is highlighted. */
  isFaded: boolean;
}

/**
 * Draws one series: first the lines for its extremes, then the step line over them. `stepAfter`
 * holds each value until the next row, and null values leave a gap because `connectNulls` isn't
 * set. Highlighting changes only the width and opacity of the step line.
 */
function SeriesLine({
  seriesKey,
  style: { color, width, dash },
  isPrimary,
  isHighlighted,
  isFaded,
  ...extremeProps
}: SeriesLineProps) {
  return (
    <>
      <ExtremeLines {...extremeProps} color={color} />
      <Line
        yAxisId={extremeProps.side}
        type="stepAfter"
        isAnimationActive={false}
        dataKey={seriesKey}
        stroke={color}
        strokeWidth={isHighlighted ? HIGHLIGHTED_WIDTH : width}
        strokeOpacity={isFaded ? 0.25 : 1}
        strokeDasharray={dash}
        strokeLinejoin="round"
        dot={false}
        activeDot={{
          r: isPrimary ? 3.5 : 2.5,
          fill: color,
          stroke: CHART_COLORS.ring,
          strokeWidth: 1.5,
        }}
      />
    </>
  );
}

/** The numbers of the marks, above the plot. Marks that are close together share a label. */
function MarkNumbers({ marks, start, end }: { marks: readonly ChartMark[]; start: number; end: number }) {
  const toX = useXAxisScale();
  const plotArea = usePlotArea();
  if (!toX || !plotArea) return null;
  // Numbers the marks before filtering, so that they keep their numbers when others are out of
  // range. If the first of three marks is before `start`, the labels are 2 and 3.
  const numberedMarks = marks
    .map(({ at }, index) => ({ number: index + 1, time: toEpochMs(at) }))
    .filter(({ time }) => time >= start && time <= end);
  // Marks 2, 3 and 4 at 100, 110 and 125 pixels share the label "2–4", placed at the first of
  // them, because each is less than 30 pixels from it.
  return createMarkLabels(numberedMarks, (time) => toX(time)!).map(({ time, text }) => (
    <text
      key={text}
      x={toX(time)}
      y={plotArea.y - 5}
      textAnchor="middle"
      fontSize={10}
      fill={CHART_COLORS.axis}
    >
      {text}
    </text>
  ));
}

/**
 * Called as a plain function, so the chart receives the area and the line themselves. The side
 * must be that of an existing axis, even though a mark has no value, because the chart can have
 * only a right axis.
 */
function renderMark({ id, at, start, end, active }: ChartMark, side: "left" | "right") {
  // Equal or reversed ends give no area, and one missing end is enough to leave it out.
  const hasRange = start !== undefined && end !== undefined && toEpochMs(start) < toEpochMs(end);
  return [
    hasRange && (
      <ReferenceArea
        key={`${id} span`}
        yAxisId={side}
        x1={toEpochMs(start)}
        x2={toEpochMs(end)}
        fill={CHART_COLORS.caution}
        fillOpacity={active ? 0.16 : 0.07}
        stroke="none"
        ifOverflow="hidden"
      />
    ),
    <ReferenceLine
      key={id}
      yAxisId={side}
      x={toEpochMs(at)}
      stroke={active ? CHART_COLORS.caution : CHART_COLORS.axis}
      strokeDasharray={active ? undefined : "3 3"}
    />,
  ];
}
