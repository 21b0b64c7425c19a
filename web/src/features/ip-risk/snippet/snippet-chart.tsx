/*
 * Paints a precomputed geometry as an SVG, or a short message if the geometry is empty. Positions
 * come from the geometry, with small fixed offsets for text. SVG paints in document order, so grid
 * lines and shaded areas come first, then the data lines and strips, and the focus marker above
 * them. Line strokes come from the helper that also styles the legend, which keeps the two in
 * step.
 */
import type { Ref } from "react";
import { CHART_COLORS, CHART_TICK_STYLE, useChartId } from "#ui/chart/chart-style.tsx";
import type { SnippetGeometry } from "./geometry.ts";
import { getStrokeProps } from "./snippet-legend.tsx";

const { ink, ink2, grid, axis, ring } = CHART_COLORS;
/**
 * Horizontal nudge for the focus label, by text anchor. A label with anchor "start" at x = 100 is
 * placed at 98, so it begins slightly left of the marker line; "end" shifts it to 102, and a
 * centered label stays put.
 */
const LABEL_OFFSETS = { start: -2, middle: 0, end: 2 };

interface SnippetChartProps {
  geometry: SnippetGeometry;
  description: string;
  ref?: Ref<SVGSVGElement>;
}

/** The colors are attributes, because the classes are removed when the chart is saved as an image. */
export function SnippetChart({ geometry, description, ref }: SnippetChartProps) {
  // The bands refer to the pattern through `url(#…)`, and ids are shared by the whole page, where
  // several charts can be mounted at once. The hook must run before the early return below,
  // because React needs the same hooks on each render.
  const hatchId = useChartId("ipr-hatch");
  const { width, height, plot, span, bands, lines, strips, focus, xTicks, yTicks } = geometry;
  // No SVG is mounted in this case, so `ref` is never attached and callers must handle null.
  if (geometry.isEmpty)
    return (
      <p className="py-8 text-center text-ink-3 text-label">Keepa recorded no observations in this window.</p>
    );

  // Spans and bands only have a horizontal extent, so this stretches them over the full plot
  // height. SVG's y grows downward, which makes `y0` the top edge and `y1 - y0` the height.
  const getColumnRect = ({ x, w }: { x: number; w: number }) => ({
    x,
    width: w,
    y: plot.y0,
    height: plot.y1 - plot.y0,
  });
  const getHorizontalPath = (y: number) => `M${plot.x0} ${y}H${plot.x1}`;
  return (
    <svg
      ref={ref}
      role="img"
      aria-label={description}
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
      className="h-auto w-full"
      {...CHART_TICK_STYLE}
    >
      <defs>
        <pattern
          id={hatchId}
          width={6}
          height={6}
          patternUnits="userSpaceOnUse"
          patternTransform="rotate(45)"
        >
          <path d="M3 0V6" stroke={ink2} opacity={0.35} />
        </pattern>
      </defs>
      {yTicks.map(({ y, label }) => (
        <g key={label}>
          <path d={getHorizontalPath(y)} stroke={grid} />
          <text x={plot.x0 - 6} y={y + 3.5} textAnchor="end">
            {label}
          </text>
        </g>
      ))}
      {span && <rect {...getColumnRect(span)} fill={ink} opacity={0.06} />}
      {bands.map((band) =>
        band.kind === "stockout" ? (
          <rect key={`stockout ${band.x}`} {...getColumnRect(band)} fill={`url(#${hatchId})`} />
        ) : (
          <rect
            key={`gap ${band.x}`}
            {...getColumnRect(band)}
            fill={ink}
            fillOpacity={0.03}
            stroke={axis}
            strokeDasharray="3 2"
            strokeOpacity={0.7}
          />
        ),
      )}
      <path d={getHorizontalPath(plot.y1)} stroke={grid} />
      {lines.map(({ key, d, style }) => (
        <path
          key={key}
          d={d}
          fill="none"
          strokeLinejoin="round"
          strokeLinecap="round"
          {...getStrokeProps(style)}
        />
      ))}
      {strips.map(({ key, role, y, h, rects }) => (
        <g key={key} fill={role === "primary" ? ink : ink2}>
          <rect x={plot.x0} y={y} width={plot.x1 - plot.x0} height={h} rx={1} fill={grid} />
          {rects.map(({ x, w }) => (
            <rect key={x} x={x} y={y} width={w} height={h} rx={1} />
          ))}
        </g>
      ))}
      {focus && (
        <g fill={ink}>
          <path d={`M${focus.x} ${plot.y0 - 2}V${plot.y1}`} stroke={ink} strokeWidth={1.25} />
          {focus.y !== null && <circle cx={focus.x} cy={focus.y} r={3.75} stroke={ring} strokeWidth={2} />}
          <text
            x={focus.x + LABEL_OFFSETS[focus.anchor]}
            y={plot.y0 - 7}
            textAnchor={focus.anchor}
            fontWeight={500}
          >
            {focus.label}
          </text>
        </g>
      )}
      {xTicks.map(({ x, label, anchor }) => (
        <text key={anchor} x={x} y={height - 5} textAnchor={anchor}>
          {label}
        </text>
      ))}
    </svg>
  );
}
