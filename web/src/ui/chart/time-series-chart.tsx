import { useMemo, useState } from "react";
import { ComposedChart, Line, ReferenceArea, ReferenceLine, usePlotArea, useXAxisScale } from "recharts";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis } from "./chart-parts.tsx";
import { type BucketRow, toEpochMs } from "./chart-series.ts";
import { CHART_COLORS, chartSeriesStyle } from "./chart-style.tsx";
import { TipBody } from "./chart-tip.tsx";
import { groupedNumbers } from "./event-marks.ts";
import { Extremes } from "./extremes.tsx";
import { Plot } from "./plot.tsx";
import { formatAxisTick, formatSeriesValue } from "./series-format.ts";
import { SeriesSwatch, SeriesToggleLegend } from "./series-legend.tsx";
import { bucketLabel, timeAxisTicks } from "./time-axis.ts";
import { type ChartSeries, extremesOf, timeWindow, valueAxes } from "./time-series-model.ts";

export type { ChartSeries };

type Time = number | string;

/** A marked time, with an optional range around it. */
export interface ChartMark {
  id: string;
  at: Time;
  start?: Time;
  end?: Time;
  active?: boolean;
}

interface TimeSeriesChartProps {
  series: readonly ChartSeries[];
  /** The default is the range from the first point to the last. */
  start?: Time;
  end?: Time;
  /** The key of the most prominent series. The default is the first one. */
  primary?: string;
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
  yAxisWidth?: number;
  /** The currency of the amounts. The default is US dollars. */
  currency?: string;
  height?: number;
  ariaLabel: string;
}

const AXIS_WIDTHS = { left: 52, right: 48 };
const RANK_AXIS_WIDTH = 58;
const LIFTED_WIDTH = 2.5;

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
  const [toggled, setToggled] = useState<Record<string, boolean>>({});
  const [lifted, setLifted] = useState<string | null>(null);
  const kept = useMemo(() => series.filter(({ points }) => points.length > 0), [series]);
  const time = useMemo(() => timeWindow(kept, start, end), [kept, start, end]);
  if (!time) return null;

  const leader = kept.find(({ key }) => key === primary) ?? kept[0]!;
  const ordered = [leader, ...kept.filter((one) => one !== leader)];
  const styleOf = (one: ChartSeries) => {
    const style = chartSeriesStyle(ordered.indexOf(one));
    // A highlighted series is dashed, so that a line with the same values stays visible underneath.
    return one.color ? { ...style, color: one.color, width: 2, dash: "6 4" } : style;
  };
  const isChosen = (one: ChartSeries) => toggled[one.key] ?? one.defaultOn ?? kept.indexOf(one) < 3;
  // If the selected series have no values, shows the most prominent one.
  const isShown = kept.some(isChosen) ? isChosen : (one: ChartSeries) => one === leader;
  const shown = ordered.filter(isShown);
  const lowestFirst = shown.toReversed().toSorted((a, b) => Number(!!a.color) - Number(!!b.color));

  // Pointing at a series in the legend highlights its line, because line styles repeat after five series.
  const isLifting = shown.length > 1 && shown.some(({ key }) => key === lifted);

  const axes = valueAxes(kept, isShown, time.rows);
  const isReversed = { left: reverseLeft, right: reverseRight };
  const timeTicks = timeAxisTicks(time.start, time.end);
  const hasRightAxis = axes.some(({ side }) => side === "right");

  return (
    <div className="min-w-0">
      {(legend ?? kept.length > 1) && (
        <SeriesToggleLegend
          items={kept.map((one) => ({
            key: one.key,
            label: one.label,
            style: styleOf(one),
            on: isShown(one),
          }))}
          onToggle={(key) =>
            setToggled({ ...toggled, [key]: !isShown(kept.find((one) => one.key === key)!) })
          }
          onPoint={setLifted}
        />
      )}
      <Plot label={ariaLabel} height={height}>
        <ComposedChart
          data={time.rows}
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
            domain={[time.start, time.end]}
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
          {marks.map((mark) => markOf(mark, axes[0]!.side))}
          <MarkNumbers marks={marks} start={time.start} end={time.end} />
          <ChartTooltip
            content={({ active, payload }) => {
              const row = payload[0]?.payload as BucketRow | undefined;
              if (!active || !row) return null;
              return (
                <TipBody
                  label={bucketLabel(time.bucketOf(row.t), time.bucketMs)}
                  rows={shown.map((one) => {
                    const value = row[one.key] ?? null;
                    const absent = one.unit === "dollars" ? "No offer" : "No data";
                    return {
                      key: one.key,
                      swatch: <SeriesSwatch style={styleOf(one)} />,
                      name: one.label,
                      value: value === null ? absent : formatSeriesValue(value, one.unit, currency),
                      isMissing: value === null,
                    };
                  })}
                />
              );
            }}
          />
          {lowestFirst.flatMap((one) => {
            const { color, width, dash } = styleOf(one);
            const { key, axis: side = "left" } = one;
            return [
              <Extremes
                key={`${key} extremes`}
                extremes={extremesOf(time.buckets, key, axes.find((axis) => axis.side === side)!.domain)}
                side={side}
                isReversed={isReversed[side]}
                start={time.start}
                color={color}
              />,
              <Line
                key={key}
                yAxisId={side}
                type="stepAfter"
                isAnimationActive={false}
                dataKey={key}
                stroke={color}
                strokeWidth={key === lifted ? LIFTED_WIDTH : width}
                strokeOpacity={isLifting && key !== lifted ? 0.25 : 1}
                strokeDasharray={dash}
                strokeLinejoin="round"
                dot={false}
                activeDot={{
                  r: one === leader ? 3.5 : 2.5,
                  fill: color,
                  stroke: CHART_COLORS.ring,
                  strokeWidth: 1.5,
                }}
              />,
            ];
          })}
        </ComposedChart>
      </Plot>
    </div>
  );
}

/** The numbers of the marks, above the plot. Marks that are close together share a label. */
function MarkNumbers({ marks, start, end }: { marks: readonly ChartMark[]; start: number; end: number }) {
  const toX = useXAxisScale();
  const plot = usePlotArea();
  if (!toX || !plot) return null;
  const numbered = marks
    .map(({ at }, index) => ({ number: index + 1, time: toEpochMs(at) }))
    .filter(({ time }) => time >= start && time <= end);
  return groupedNumbers(numbered, (time) => toX(time)!).map(({ time, text }) => (
    <text key={text} x={toX(time)} y={plot.y - 5} textAnchor="middle" fontSize={10} fill={CHART_COLORS.axis}>
      {text}
    </text>
  ));
}

function markOf({ id, at, start, end, active }: ChartMark, side: "left" | "right") {
  const span = start !== undefined && end !== undefined && [toEpochMs(start), toEpochMs(end)];
  return [
    span && span[1]! > span[0]! && (
      <ReferenceArea
        key={`${id} span`}
        yAxisId={side}
        x1={span[0]}
        x2={span[1]}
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
