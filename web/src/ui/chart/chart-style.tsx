import "./chart.css";
import { type CSSProperties, type ReactNode, useId } from "react";
import { getExtent, isFiniteNumber } from "./chart-series.ts";

export const CHART_COLORS = {
  ink: "var(--chart-ink)",
  ink2: "var(--chart-ink-2)",
  /** For comparison values. */
  ink3: "var(--chart-ink-3)",
  /** For zero lines and faint marks. */
  ink4: "var(--chart-ink-4)",
  /** For bars with Amazon data. `bar2` is for Keepa data. */
  bar: "var(--chart-bar)",
  bar2: "var(--chart-bar-2)",
  grid: "var(--chart-grid)",
  axis: "var(--chart-axis)",
  cursor: "var(--chart-cursor)",
  cursorFill: "var(--chart-cursor-fill)",
  positive: "var(--chart-positive)",
  negative: "var(--chart-negative)",
  caution: "var(--chart-caution)",
  revenue: "var(--chart-revenue)",
  ring: "var(--chart-ring)",
} as const;

export const CHART_INKS = [CHART_COLORS.ink, CHART_COLORS.ink2, CHART_COLORS.ink3, CHART_COLORS.ink4];

export interface SeriesStyle {
  color: string;
  width: number;
  dash?: string;
  opacity: number;
}

/** The dash pattern of each series. The first two lines are solid. */
const SERIES_DASHES = [undefined, undefined, "5 3", "1.5 2.5", "7 3 1.5 3"];
const [FIRST_SERIES_STYLE, ...OTHER_SERIES_STYLES] = SERIES_DASHES.map(
  (dash, index): SeriesStyle => ({
    color: `var(--chart-series-${index + 1})`,
    width: index === 0 ? 2 : 1.25,
    dash,
    opacity: 1,
  }),
);

/**
 * Returns the line style of the series at this index. Series differ in width and dashes, not only in color. The first
 * one is the thickest.
 */
export const chartSeriesStyle = (index: number): SeriesStyle =>
  index === 0 ? FIRST_SERIES_STYLE! : OTHER_SERIES_STYLES[(index - 1) % OTHER_SERIES_STYLES.length]!;

export const CHART_STROKE_WIDTH = 1.5;
export const AREA_GRADIENT_TOP_OPACITY = 0.2;

export const CHART_TICK_STYLE = { fontSize: 11, fill: CHART_COLORS.axis, fontFamily: "var(--chart-font)" };
export const CHART_AXIS_PROPS = {
  tick: CHART_TICK_STYLE,
  tickLine: false,
  axisLine: false,
  niceTicks: "snap125",
} as const;
export const CHART_GRID_PROPS = { vertical: false, stroke: CHART_COLORS.grid, strokeDasharray: "" } as const;
export const CHART_VERTICAL_GRID_PROPS = {
  horizontal: false,
  stroke: CHART_COLORS.grid,
  strokeDasharray: "",
} as const;

export const CHART_CURSOR_PROPS = {
  stroke: CHART_COLORS.cursor,
  strokeWidth: 1,
  shapeRendering: "crispEdges",
} as const;
export const CHART_BAR_CURSOR_PROPS = { fill: CHART_COLORS.cursorFill, stroke: "none" } as const;

export const BAR_RADIUS_TOP: [number, number, number, number] = [3, 3, 0, 0];
export const BAR_RADIUS_END: [number, number, number, number] = [0, 3, 3, 0];

export const CHART_TOOLTIP_STYLE: CSSProperties = {
  minWidth: "9rem",
  padding: "8px 10px",
  border: "1px solid var(--chart-tip-edge)",
  borderRadius: 10,
  background: "var(--chart-tip-bg)",
  backdropFilter: "blur(14px) saturate(140%)",
  boxShadow: "var(--chart-tip-shadow)",
  color: "var(--chart-tip-ink)",
  fontFamily: "var(--chart-font)",
  fontSize: 12,
};

/** The styles for the chart library's built-in tooltip. */
export const CHART_TOOLTIP_PROPS = {
  contentStyle: CHART_TOOLTIP_STYLE,
  labelStyle: { color: "var(--chart-tip-ink-2)", fontSize: 11, fontWeight: 400, marginBottom: 4 },
  itemStyle: {
    display: "flex",
    justifyContent: "space-between",
    gap: 14,
    padding: 0,
    color: "var(--chart-tip-ink)",
  },
  separator: "",
  isAnimationActive: false,
} as const;

export const chartActiveDot = (color: string = CHART_COLORS.ink) => ({
  r: 3.5,
  fill: color,
  stroke: CHART_COLORS.ring,
  strokeWidth: 2,
});
export const DEFAULT_ACTIVE_DOT = chartActiveDot();

export const chartLineProps = (color: string = CHART_COLORS.ink) => ({
  stroke: color,
  strokeWidth: CHART_STROKE_WIDTH,
  dot: false,
  activeDot: chartActiveDot(color),
  isAnimationActive: false,
});

/** `gradientId` is the id of an `AreaGradient` in the same chart. */
export const chartAreaProps = (gradientId: string, color: string = CHART_COLORS.ink) => ({
  ...chartLineProps(color),
  fill: `url(#${gradientId})`,
  fillOpacity: 1,
});

/** Returns a stable id for SVG definitions such as gradients. */
export const useChartId = (prefix = "chart") => `${prefix}-${useId().replace(/[^\w-]/g, "")}`;

interface AreaGradientProps {
  id: string;
  color?: string;
  topOpacity?: number;
}

export const AreaGradient = ({
  id,
  color = CHART_COLORS.ink,
  topOpacity = AREA_GRADIENT_TOP_OPACITY,
}: AreaGradientProps) => (
  <defs>
    <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
      <stop offset="0%" stopColor={color} stopOpacity={topOpacity} />
      <stop offset="100%" stopColor={color} stopOpacity={0} />
    </linearGradient>
  </defs>
);

/**
 * Returns the stroke for a line that changes its color at zero. Render `defs` inside the chart. The gradient
 * covers the line's bounding box, so it doesn't depend on the axis.
 */
export function zeroSplitStroke(
  id: string,
  values: readonly unknown[],
  positive: string = CHART_COLORS.positive,
  negative: string = CHART_COLORS.negative,
): { stroke: string; defs: ReactNode } {
  const [low, high] = getExtent(values.filter(isFiniteNumber));
  if (low >= 0 || high <= 0) return { stroke: low < 0 ? negative : positive, defs: null };
  const zeroOffset = `${((high / (high - low)) * 100).toFixed(2)}%`;
  return {
    stroke: `url(#${id})`,
    defs: (
      <defs>
        <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0%" stopColor={positive} />
          <stop offset={zeroOffset} stopColor={positive} />
          <stop offset={zeroOffset} stopColor={negative} />
          <stop offset="100%" stopColor={negative} />
        </linearGradient>
      </defs>
    ),
  };
}
