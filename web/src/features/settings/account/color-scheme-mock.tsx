/*
 * Draws a miniature app window, with a sidebar, a panel and a chart, in the colors of one palette,
 * theme and layout. The shapes are fixed except for the sidebar, which floats with rounded corners
 * when the colors ask for glass and otherwise runs past the edges. The drawing is hidden from
 * screen readers, so the caller must name it.
 */
import { useMemo } from "react";
import type { LayoutName, ResolvedTheme } from "#ui/layout/layouts.ts";
import type { SchemeId } from "#ui/palette/schemes.ts";
import { layoutPreviewColors } from "#ui/palette/tokens.ts";

/**
 * Points are x,y pairs in a box 100 wide and 40 high. As y grows downward, going from 30 to 6
 * draws a rising line. Scaled by 0.89 and moved to x 59, the chart ends at 148, level with the
 * accent button's right edge (126 + 22).
 */
const FIRST_SERIES = "0,30 14,26 28,28 42,18 56,21 70,12 84,15 100,6";
/**
 * Every y is larger than its partner above, so this line stays below the first and they never
 * cross.
 */
const SECOND_SERIES = "0,34 14,31 28,33 42,28 56,30 70,24 84,27 100,22";
/**
 * The non-scaling stroke keeps both lines equally thick although the chart is squeezed sideways
 * and the whole image scales with its card.
 */
const LINE_PROPS = {
  fill: "none",
  strokeWidth: 1.25,
  strokeLinejoin: "round",
  vectorEffect: "non-scaling-stroke",
} as const;

interface ColorSchemeMockProps {
  palette: SchemeId;
  theme: ResolvedTheme;
  layout: LayoutName;
}

/** A small preview of the window in a color scheme. */
export function ColorSchemeMock({ palette, theme, layout }: ColorSchemeMockProps) {
  // The colors are worked out again only if one of the three inputs changes, so selecting another
  // card doesn't recompute them for the whole grid.
  const colors = useMemo(() => layoutPreviewColors(palette, theme, layout), [palette, theme, layout]);
  const { canvas, ambient, line, ink, ink2, series1, series2 } = colors;
  // Fades from the ambient color at a corner to transparent, so the canvas color listed last shows
  // through.
  const createGlow = (corner: string) => `radial-gradient(70% 80% at ${corner}, ${ambient}, transparent)`;
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 160 100"
      className="w-full rounded-ctl outline -outline-offset-1"
      style={{
        background: `${createGlow("0 0")}, ${createGlow("100% 100%")}, ${canvas}`,
        outlineColor: line,
      }}
    >
      <rect
        {...(colors.glass
          ? { x: 4, y: 4, width: 42, height: 92, rx: 6 }
          : { x: -1, y: -1, width: 44, height: 102 })}
        fill={colors.sidebar}
        stroke={colors.sidebarEdge}
      />
      <rect x={9} y={11} width={20} height={4} rx={2} fill={ink} />
      <rect x={7} y={21} width={32} height={9} rx={3} fill={colors.soft} />
      {[24, 18, 22].map((width, row) => (
        <rect
          key={width}
          x={9}
          y={36 + row * 8}
          width={width}
          height={3}
          rx={1.5}
          fill={ink2}
          opacity={0.6}
        />
      ))}

      <rect x={53} y={6} width={101} height={88} rx={5} fill={colors.panel} stroke={line} />
      <rect x={59} y={14} width={36} height={5} rx={2.5} fill={ink} />
      <rect x={126} y={12} width={22} height={9} rx={3} fill={colors.accent} />
      <rect x={131} y={15.5} width={12} height={2} rx={1} fill={colors.onAccent} />
      <rect x={59} y={25} width={50} height={3} rx={1.5} fill={ink2} />
      <g transform="translate(59 48) scale(0.89 1)">
        <polygon points={`${FIRST_SERIES} 100,40 0,40`} fill={series1} opacity={0.14} />
        <polyline points={SECOND_SERIES} stroke={series2} {...LINE_PROPS} />
        <polyline points={FIRST_SERIES} stroke={series1} {...LINE_PROPS} />
      </g>
    </svg>
  );
}
