/*
 * Keeps the chart's line styles and builds its legend in two forms: React swatches for the page
 * and plain descriptions for the saved image. Both read the same entries and format labels the
 * same way, so a new entry kind needs a case in both switches.
 */
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { CHART_COLORS, type SeriesStyle } from "#ui/chart/chart-style.tsx";
import type { ChartImageLegendItem } from "../image/legend.ts";
import type { LineStyle, SnippetGeometry, SnippetLegendEntry } from "./geometry.ts";

const { ink, ink2, axis, ring } = CHART_COLORS;

/**
 * A style without `dash` is solid. Changing a style here affects the drawn lines, the page legend
 * and the image legend together.
 */
const SNIPPET_LINE_STYLES: Record<LineStyle, SeriesStyle> = {
  primary: { color: ink, width: 2, opacity: 1 },
  primary2: { color: ink2, width: 1.75, dash: "6 3", opacity: 0.9 },
  context: { color: ink2, width: 1.25, dash: "2 3", opacity: 0.55 },
};

/**
 * Renames the style's fields to SVG attributes, ready to spread on a path. An undefined `dash`
 * leaves the attribute out.
 */
export function getStrokeProps(style: LineStyle) {
  const { color, width, dash, opacity } = SNIPPET_LINE_STYLES[style];
  return { stroke: color, strokeWidth: width, strokeDasharray: dash, opacity };
}

const formatLegendEntry = ({ label, note }: SnippetLegendEntry) => (note ? `${label} (${note})` : label);

/**
 * Shapes are drawn for the 22 by 10 swatch in `SnippetLegend`. That SVG sets `fill="none"`, so
 * filled shapes must set their own fill.
 */
function Glyph({ entry }: { entry: SnippetLegendEntry }) {
  switch (entry.kind) {
    case "line":
      return <path d="M1 5H21" {...getStrokeProps(entry.style)} />;
    case "strip":
      return <rect x={1} y={2.5} width={20} height={5} rx={1} fill={ink2} />;
    case "focus":
      return (
        <>
          <path d="M11 0V10" stroke={ink} strokeWidth={1.25} />
          <circle cx={11} cy={5} r={3} fill={ink} stroke={ring} strokeWidth={1.5} />
        </>
      );
    case "span":
      return <rect x={4} width={14} height={10} fill={ink} opacity={0.1} />;
    case "band":
      // The hatching is three slanted strokes inside the outline rather than a pattern, so the
      // swatch needs no id.
      return entry.band === "stockout" ? (
        <path d="M4.5 .5h13v9h-13zM5 9.5l4-9M9 9.5l4-9M13 9.5l4-9" stroke={ink2} opacity={0.6} />
      ) : (
        <path d="M4.5 .5h13v9h-13z" stroke={axis} strokeDasharray="3 2" />
      );
  }
}

export const SnippetLegend = ({ entries }: { entries: readonly SnippetLegendEntry[] }) => (
  <ChartLegend
    label="Chart key"
    className="gap-x-3 gap-y-0.5 text-meta"
    items={entries.map((entry) => ({
      key: entry.key,
      label: formatLegendEntry(entry),
      swatch: (
        <svg width={22} height={10} fill="none" aria-hidden="true" className="shrink-0">
          <Glyph entry={entry} />
        </svg>
      ),
    }))}
  />
);

/**
 * Describes the swatch as data, without the label, which `snippetImageLegend` adds. Lines pass on
 * their whole style, including width and dash.
 */
function toImageGlyph(entry: SnippetLegendEntry): Omit<ChartImageLegendItem, "label"> {
  switch (entry.kind) {
    case "line":
      return { kind: "line", ...SNIPPET_LINE_STYLES[entry.style] };
    case "strip":
      return { kind: "box", color: ink2 };
    case "focus":
      return { kind: "marker", color: ink };
    case "span":
      return { kind: "box", color: ink, opacity: 0.14 };
    case "band":
      return entry.band === "stockout" ? { kind: "hatch", color: ink2 } : { kind: "outline", color: axis };
  }
}

export const snippetImageLegend = ({ legend }: SnippetGeometry): ChartImageLegendItem[] =>
  legend.map((entry) => ({ label: formatLegendEntry(entry), ...toImageGlyph(entry) }));
