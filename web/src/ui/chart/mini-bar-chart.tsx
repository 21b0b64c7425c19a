import type { ReactNode } from "react";
import { Area, AreaChart, Bar, BarChart, Tooltip } from "recharts";
import type { DataPlane } from "#core/api/plane.ts";
import { ChartGrid, ChartXAxis, ChartYAxis } from "./chart-parts.tsx";
import {
  AreaGradient,
  BAR_RADIUS_TOP,
  CHART_BAR_CURSOR_PROPS,
  CHART_COLORS,
  CHART_CURSOR_PROPS,
  CHART_TOOLTIP_PROPS,
  chartAreaProps,
  useChartId,
} from "./chart-style.tsx";
import { Plot } from "./plot.tsx";
import { formatAxisTick } from "./series-format.ts";

const MARGIN = { top: 8, right: 8, bottom: 0, left: -16 };
/** If there isn't enough room for all labels, shows evenly spaced ones, always including the last one. */
const EVEN_INTERVAL = "equidistantPreserveEnd";
const SLANTED_AXIS_PROPS = { interval: 0, angle: -18, textAnchor: "end", height: 48 } as const;
const formatTick = (value: number) => formatAxisTick(value);

const NoData = ({ children }: { children: ReactNode }) => <p className="text-copy text-ink-3">{children}</p>;

interface MiniBarChartProps<Row> {
  data: readonly Row[];
  xKey: keyof Row & string;
  yKey: keyof Row & string;
  /** The name of the chart and its series. */
  label: string;
  /** Slants the labels, so that every bar has one even in a narrow chart. */
  slanted?: boolean;
  height?: number;
  plane?: DataPlane;
}

/** A small bar chart with a single series. */
export function MiniBarChart<Row extends object>({
  data,
  xKey,
  yKey,
  label,
  slanted = false,
  height = 180,
  plane = "amazon",
}: MiniBarChartProps<Row>) {
  if (!data.length) return <NoData>No data yet.</NoData>;
  return (
    <Plot role="figure" label={label} height={height}>
      <BarChart data={data} margin={MARGIN} barCategoryGap="28%">
        <ChartGrid />
        <ChartXAxis
          dataKey={(row: Row) => row[xKey]}
          interval={EVEN_INTERVAL}
          {...(slanted && SLANTED_AXIS_PROPS)}
        />
        <ChartYAxis allowDecimals={false} tickFormatter={formatTick} />
        <Tooltip {...CHART_TOOLTIP_PROPS} cursor={CHART_BAR_CURSOR_PROPS} />
        <Bar
          dataKey={(row: Row) => row[yKey]}
          name={label}
          fill={plane === "keepa" ? CHART_COLORS.bar2 : CHART_COLORS.bar}
          radius={BAR_RADIUS_TOP}
          maxBarSize={22}
          isAnimationActive={false}
        />
      </BarChart>
    </Plot>
  );
}

interface WeeklyTrendChartProps {
  data: readonly { week: string; value: number | null }[];
  label: string;
  height?: number;
  plane?: DataPlane;
}

/** A small area chart with one value per week. */
export function WeeklyTrendChart({ data, label, height = 180, plane = "amazon" }: WeeklyTrendChartProps) {
  const gradientId = useChartId("trend");
  if (!data.length) return <NoData>Not enough observations yet.</NoData>;
  const color = plane === "keepa" ? CHART_COLORS.ink2 : CHART_COLORS.ink;
  return (
    <Plot role="figure" label={label} height={height}>
      <AreaChart data={data} margin={MARGIN}>
        <AreaGradient id={gradientId} color={color} />
        <ChartGrid />
        <ChartXAxis dataKey="week" interval={EVEN_INTERVAL} />
        <ChartYAxis tickFormatter={formatTick} />
        <Tooltip {...CHART_TOOLTIP_PROPS} cursor={CHART_CURSOR_PROPS} />
        <Area
          type="monotone"
          dataKey="value"
          name={label}
          {...chartAreaProps(gradientId, color)}
          // Draws a dot for a value between two gaps, because no line leads to it.
          dot={({ key, cx, cy, index }) => {
            const isAlone = data[index - 1]?.value == null && data[index + 1]?.value == null;
            return isAlone && cy !== null ? <circle key={key} cx={cx} cy={cy} r={2.5} fill={color} /> : null;
          }}
        />
      </AreaChart>
    </Plot>
  );
}
