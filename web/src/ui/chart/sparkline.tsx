/*
 * Draws a small trend line as an SVG, with an optional fade below it. The values first become
 * points in a fixed 100 by 32 box, and then one smooth path, which serves both as the line and as
 * the upper edge of the filled area. With fewer than two usable values, it draws nothing.
 */
import { clamp } from "#shared/arithmetic.ts";
import { mergeClasses } from "../merge-classes.ts";
import { getExtent, isFiniteNumber } from "./chart-series.ts";
import { CHART_COLORS, useChartId } from "./chart-style.tsx";

/**
 * In units of the view box, not pixels. The drawing stretches to the size of its element, and
 * `non-scaling-stroke` keeps the line's thickness even.
 */
const WIDTH = 100;
const HEIGHT = 32;

type Point = readonly [x: number, y: number];

const TONES = {
  positive: { color: CHART_COLORS.positive, topOpacity: 0.14 },
  negative: { color: CHART_COLORS.negative, topOpacity: 0.14 },
  neutral: { color: CHART_COLORS.ink, topOpacity: 0.16 },
};

interface SparklineProps {
  /** Values that aren't finite numbers are skipped. The line connects the values around them. */
  data: readonly unknown[];
  tone?: keyof typeof TONES;
  fill?: boolean;
  strokeWidth?: number;
  /** The line's name for screen readers. They skip a line without a name. */
  label?: string;
  className?: string;
}

/** A small line without axes that shows a trend beside a number. */
export function Sparkline({
  data,
  tone = "neutral",
  fill = true,
  strokeWidth = 1.5,
  label,
  className,
}: SparklineProps) {
  // Must stay above the early return, because React needs the same hooks on every render.
  const gradientId = useChartId("spark");
  // The stroke width is also the margin at the top and bottom, so that peaks don't lie right on
  // the edge.
  const points = toPoints(data, strokeWidth);
  if (points.length < 2) return null;
  const linePath = buildCurvePath(points);
  const { color, topOpacity } = TONES[tone];
  return (
    <svg
      data-slot="sparkline"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      role={label ? "img" : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : true}
      className={mergeClasses("block h-8 w-full overflow-visible", className)}
    >
      {fill && (
        <>
          <linearGradient id={gradientId} x1="0" y1="0" x2="0" y2="1">
            <stop offset="0" stopColor={color} stopOpacity={topOpacity} />
            <stop offset="1" stopColor={color} stopOpacity="0" />
          </linearGradient>
          <path d={`${linePath} L${WIDTH},${HEIGHT} L0,${HEIGHT} Z`} fill={`url(#${gradientId})`} />
        </>
      )}
      <path
        d={linePath}
        fill="none"
        stroke={color}
        strokeWidth={strokeWidth}
        strokeLinecap="round"
        strokeLinejoin="round"
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}

function toPoints(data: readonly unknown[], margin: number): Point[] {
  const knownValues: { index: number; value: number }[] = [];
  for (const [index, value] of data.entries()) {
    if (isFiniteNumber(value)) knownValues.push({ index, value });
  }
  if (knownValues.length < 2) return [];
  const [low, high] = getExtent(knownValues.map(({ value }) => value));
  const firstIndex = knownValues[0]!.index;
  // At least 1, because there are two or more different indexes, so `toX` can't divide by zero.
  const indexRange = knownValues.at(-1)!.index - firstIndex;
  // Values known at indexes 2, 3 and 6 get the x positions 0, 25 and 100: gaps at the ends are cut
  // off, and gaps inside keep their width.
  const toX = (index: number) => ((index - firstIndex) / indexRange) * WIDTH;
  const toY = (value: number) => {
    // Equal values would divide by zero, so they form a line at half height.
    if (high === low) return HEIGHT / 2;
    // SVG's y axis points down, hence the `1 -`. With a margin of 1.5 and values from 10 to 20, 20
    // lands at 1.5, 15 at 16 and 10 at 30.5.
    return margin + (1 - (value - low) / (high - low)) * (HEIGHT - 2 * margin);
  };
  return knownValues.map(({ index, value }) => [toX(index), toY(value)]);
}

/** Returns a Catmull-Rom curve as Bézier segments that stay within the chart's height. */
function buildCurvePath(points: readonly Point[]): string {
  // A Bézier curve stays within the hull of its control points, so clamping these is enough to
  // keep the whole curve inside.
  const formatPoint = ([x, y]: Point) => `${x.toFixed(2)},${clamp(y, 0, HEIGHT).toFixed(2)}`;
  const segments = points.slice(1).map((to, index) => {
    const from = points[index]!;
    // The first and last points have no outer neighbor, so they stand in for it themselves.
    const previous = points[index - 1] ?? from;
    const next = points[index + 2] ?? to;
    const control1: Point = [from[0] + (to[0] - previous[0]) / 6, from[1] + (to[1] - previous[1]) / 6];
    const control2: Point = [to[0] - (next[0] - from[0]) / 6, to[1] - (next[1] - from[1]) / 6];
    return `C${formatPoint(control1)} ${formatPoint(control2)} ${formatPoint(to)}`;
  });
  return [`M${formatPoint(points[0]!)}`, ...segments].join(" ");
}
