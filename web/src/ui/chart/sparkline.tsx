import { clamp } from "#shared/arithmetic.ts";
import { mergeClasses } from "../merge-classes.ts";
import { extentOf, isFiniteNumber } from "./chart-series.ts";
import { CHART_COLORS, useChartId } from "./chart-style.tsx";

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
  const gradient = useChartId("spark");
  const points = place(data, strokeWidth);
  if (points.length < 2) return null;
  const line = curveThrough(points);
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
          <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
            <stop offset="0" stopColor={color} stopOpacity={topOpacity} />
            <stop offset="1" stopColor={color} stopOpacity="0" />
          </linearGradient>
          <path d={`${line} L${WIDTH},${HEIGHT} L0,${HEIGHT} Z`} fill={`url(#${gradient})`} />
        </>
      )}
      <path
        d={line}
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

function place(data: readonly unknown[], margin: number): Point[] {
  const known = data.flatMap((value, index) => (isFiniteNumber(value) ? [{ index, value }] : []));
  if (known.length < 2) return [];
  const [low, high] = extentOf(known.map(({ value }) => value));
  const first = known[0]!.index;
  const length = known.at(-1)!.index - first;
  return known.map(({ index, value }) => [
    ((index - first) / length) * WIDTH,
    high === low ? HEIGHT / 2 : margin + (1 - (value - low) / (high - low)) * (HEIGHT - 2 * margin),
  ]);
}

/** Returns a Catmull-Rom curve as Bézier segments that stay within the chart's height. */
function curveThrough(points: readonly Point[]): string {
  const write = ([x, y]: Point) => `${x.toFixed(2)},${clamp(y, 0, HEIGHT).toFixed(2)}`;
  const segments = points.slice(1).map((to, index) => {
    const from = points[index]!;
    const before = points[index - 1] ?? from;
    const after = points[index + 2] ?? to;
    const control1: Point = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6];
    const control2: Point = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6];
    return `C${write(control1)} ${write(control2)} ${write(to)}`;
  });
  return [`M${write(points[0]!)}`, ...segments].join(" ");
}
