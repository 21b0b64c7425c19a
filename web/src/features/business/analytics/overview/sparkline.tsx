import { getExtent } from "#ui/chart/chart-series.ts";
import { AreaGradient, CHART_COLORS, useChartId } from "#ui/chart/chart-style.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";

const [WIDTH, HEIGHT] = [120, 32];
/** The space above the highest and below the lowest point. */
const PADDING = 2;

/** In aura, the scale always includes zero, and the area under the line is filled. */
const LAYOUT_OPTIONS = byLayout({ includesZero: false }, { includesZero: true });

type Run = { x: string; y: string }[];

/**
 * Returns the parts of the line between gaps. `zero` is the y-coordinate of zero if the line crosses it, and null
 * otherwise.
 */
export function calculateSparkline(values: readonly (number | null)[], includesZero: boolean) {
  const knownValues = values.filter((value) => value !== null);
  const [low, high] = getExtent(includesZero ? [0, ...knownValues] : knownValues);
  const firstIndex = values.findIndex((value) => value !== null);
  const lastIndex = values.findLastIndex((value) => value !== null);
  const stepCount = Math.max(1, lastIndex - firstIndex);
  const getY = (value: number) => {
    const share = (value - low) / (high - low || 1);
    return (HEIGHT - PADDING - share * (HEIGHT - 2 * PADDING)).toFixed(1);
  };
  const runs: Run[] = [];
  values.forEach((value, index) => {
    if (value === null) return;
    const isAfterGap = values[index - 1] == null;
    if (isAfterGap) runs.push([]);
    runs.at(-1)!.push({ x: (((index - firstIndex) / stepCount) * WIDTH).toFixed(1), y: getY(value) });
  });
  return { runs, count: knownValues.length, zero: low < 0 && high > 0 ? getY(0) : null };
}

const toPath = (run: Run) => `M${run.map(({ x, y }) => `${x},${y}`).join(" L")}`;

interface ProfitSparklineProps {
  values: readonly (number | null)[];
  label: string;
  /** Must set a text color, because the line is drawn in that color. */
  className: string;
}

/** Unlike the sparkline of the UI kit, this one breaks at gaps and marks zero. */
export function ProfitSparkline({ values, label, className }: ProfitSparklineProps) {
  const gradientId = useChartId("spark");
  const { includesZero } = LAYOUT_OPTIONS;
  const { runs, count, zero } = calculateSparkline(values, includesZero);
  const minCount = includesZero ? 1 : 2;
  if (count < minCount) return <div className="h-8" />;
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      className={`block h-8 w-full overflow-visible **:[vector-effect:non-scaling-stroke] ${className}`}
    >
      {includesZero && <AreaGradient id={gradientId} color="currentColor" />}
      {zero && (
        <path
          d={`M0,${zero} H${WIDTH}`}
          stroke={includesZero ? CHART_COLORS.grid : CHART_COLORS.ink4}
          strokeDasharray={includesZero ? undefined : "2 3"}
        />
      )}
      {runs.map((run) => (
        <g key={run[0]!.x}>
          {includesZero && (
            <path d={`${toPath(run)} V${HEIGHT} H${run[0]!.x} Z`} fill={`url(#${gradientId})`} />
          )}
          {/* Draws a single value as a zero-length line. It appears as a round dot, even though the SVG is stretched. */}
          <path
            d={`${toPath(run)}${count === 1 ? "h0" : ""}`}
            stroke="currentColor"
            strokeWidth={count === 1 ? 5 : 1.5}
          />
        </g>
      ))}
    </svg>
  );
}
