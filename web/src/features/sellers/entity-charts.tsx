/*
 * Draws the area and bar charts for sellers and similar records, with one set of tones, a shared
 * tooltip and a common default height. Callers pass plain rows and the names of the fields to
 * plot, and Recharts reads the values by those names. Each chart hands its series name and tone to
 * the tooltip, which uses them in place of what Recharts supplies. The empty note takes up the
 * same default height as a chart.
 */
import type { ComponentProps, ReactNode } from "react";
import { Area, AreaChart, Bar, BarChart, CartesianGrid } from "recharts";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import {
  AreaGradient,
  BAR_RADIUS_END,
  BAR_RADIUS_TOP,
  CHART_COLORS,
  CHART_VERTICAL_GRID_PROPS,
  chartAreaProps,
  useChartId,
} from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { Plot } from "#ui/chart/plot.tsx";

/** Iris is for Amazon's figures and azure for Keepa's, in both layouts. */
export const ENTITY_CHART_TONES = {
  iris: CHART_COLORS.ink,
  apricot: CHART_COLORS.ink3,
  mint: CHART_COLORS.positive,
  azure: CHART_COLORS.ink2,
};
/**
 * Bars replace two of the tones with their own colours; apricot and mint stay the same as in area
 * charts.
 */
const BAR_TONES = { ...ENTITY_CHART_TONES, iris: CHART_COLORS.bar, azure: CHART_COLORS.bar2 };

const HEIGHT = 208;

interface SeriesOptions {
  name: string;
  tone?: keyof typeof ENTITY_CHART_TONES;
}

interface EntityChartProps extends SeriesOptions {
  /**
   * The rows are typed as plain objects and the keys as strings, so a misspelled key passes the
   * type check and leaves the chart without values.
   */
  data: readonly object[];
  xKey: string;
  height?: number;
  ariaLabel: string;
}

/**
 * Recharts fills in these three when it renders the tooltip content, which is why the charts below
 * pass only the name, tone and format.
 */
type TooltipProps = Pick<ComponentProps<typeof ChartTip>, "active" | "payload" | "label">;

/**
 * Gives every payload entry the same name and colour, which suits charts with one series. Without
 * fmt, as in the bar chart, no formatter is passed on to ChartTip.
 */
export const EntityChartTooltip = ({
  active,
  payload = [],
  label,
  name,
  fmt,
  tone = "iris",
}: TooltipProps & SeriesOptions & { fmt?: (value: number) => string }) => (
  <ChartTip
    active={active}
    label={label}
    payload={payload.map((entry) => ({ ...entry, name, color: ENTITY_CHART_TONES[tone] }))}
    format={fmt && ((value) => fmt(value))}
  />
);

interface EntityAreaChartProps extends EntityChartProps {
  yKey?: string;
  fmt: (value: number) => string;
  /** For ranks, where lower is better. */
  reversed?: boolean;
  /**
   * Off by default, so a null value leaves a gap in the line instead of being bridged.
   */
  connectNulls?: boolean;
}

/**
 * With reversed set, rank 1 sits at the top and the largest rank at the bottom. For ranks 5 to 90
 * the fill then runs from the line down to 90.
 */
export function EntityAreaChart({
  data,
  xKey,
  yKey = "value",
  name,
  fmt,
  tone = "iris",
  reversed = false,
  height = HEIGHT,
  ariaLabel,
  connectNulls = false,
}: EntityAreaChartProps) {
  // The area refers to its gradient by this ID, so both must get the same one, and two charts on a
  // page need different ones.
  const gradientId = useChartId("entity-area");
  const color = ENTITY_CHART_TONES[tone];
  return (
    <Plot label={ariaLabel} height={height}>
      <AreaChart data={data} accessibilityLayer={false} margin={{ top: 8, right: 8, bottom: 0, left: 0 }}>
        <AreaGradient id={gradientId} color={color} />
        <ChartGrid />
        <ChartXAxis dataKey={xKey} tickMargin={8} minTickGap={16} />
        <ChartYAxis width="auto" reversed={reversed} tickFormatter={(value) => fmt(value)} />
        <ChartTooltip content={<EntityChartTooltip name={name} fmt={fmt} tone={tone} />} />
        <Area
          {...chartAreaProps(gradientId, color)}
          type="monotone"
          dataKey={yKey}
          name={name}
          connectNulls={connectNulls}
          // On a reversed axis, the default would fill the area above the line instead of below.
          baseValue={reversed ? "dataMax" : undefined}
        />
      </AreaChart>
    </Plot>
  );
}

interface EntityBarChartProps extends EntityChartProps {
  yKey: string;
  /** Lists the categories on the vertical axis. */
  horizontal?: boolean;
  labelWidth?: number;
  /**
   * An upper limit rather than a fixed size: bars get thinner when many categories share the
   * space.
   */
  barSize?: number;
}

/**
 * Recharts names the layout after the direction of the categories, so horizontal bars need
 * "vertical", with numbers on the x axis and categories on the y axis. There interval 0 shows
 * every label. The default barSize depends on horizontal, which must therefore stay ahead of it in
 * the parameter list.
 */
export const EntityBarChart = ({
  data,
  xKey,
  yKey,
  name,
  tone = "iris",
  horizontal = false,
  height = HEIGHT,
  ariaLabel,
  labelWidth = 180,
  barSize = horizontal ? 18 : 40,
}: EntityBarChartProps) => (
  <Plot label={ariaLabel} height={height}>
    <BarChart
      data={data}
      accessibilityLayer={false}
      layout={horizontal ? "vertical" : "horizontal"}
      margin={{ top: horizontal ? 0 : 8, right: horizontal ? 16 : 4, bottom: 0, left: 0 }}
    >
      {horizontal ? (
        <>
          <CartesianGrid {...CHART_VERTICAL_GRID_PROPS} />
          <ChartXAxis type="number" allowDecimals={false} />
          <ChartYAxis type="category" dataKey={xKey} width={labelWidth} interval={0} />
        </>
      ) : (
        <>
          <ChartGrid />
          <ChartXAxis dataKey={xKey} tickMargin={8} interval="preserveStartEnd" />
          <ChartYAxis width={36} allowDecimals={false} />
        </>
      )}
      <ChartTooltip isBarChart filterNull content={<EntityChartTooltip name={name} tone={tone} />} />
      <Bar
        dataKey={yKey}
        name={name}
        fill={BAR_TONES[tone]}
        radius={horizontal ? BAR_RADIUS_END : BAR_RADIUS_TOP}
        maxBarSize={barSize}
        isAnimationActive={false}
      />
    </BarChart>
  </Plot>
);

/**
 * Uses the charts' default height, so swapping a chart for the note doesn't move the content
 * below. A chart with its own height needs the same value passed here.
 */
export const ChartEmptyNote = ({ height = HEIGHT, children }: { height?: number; children: ReactNode }) => (
  <div style={{ height }} className="grid place-items-center">
    <p className="max-w-[46ch] text-center text-copy text-ink-3">{children}</p>
  </div>
);
