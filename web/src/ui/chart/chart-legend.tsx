/*
 * Renders a chart's legend as a list, with a swatch, a label and an optional value per entry.
 * `ChartLegend` draws a `ChartSwatch` from the entry's colour and shape unless the entry brings
 * its own swatch.
 */
import type { ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";

type SwatchShape = "line" | "dashed" | "bar";

interface ChartSwatchProps {
  color?: string;
  shape?: SwatchShape;
}

const SHAPES: Record<SwatchShape, string> = {
  line: "h-0.5 w-2.5 rounded-pill bg-current",
  dashed: "w-2.5 border-current border-t-[1.5px] border-dashed",
  bar: "size-2 rounded-[2px] bg-current",
};

/**
 * Each shape paints with `currentColor`, so the inline `color` works for all of them. Without a
 * colour, the swatch takes that of the surrounding text.
 */
export const ChartSwatch = ({ color, shape = "line" }: ChartSwatchProps) => (
  <span
    aria-hidden="true"
    data-shape={shape}
    className={`inline-block shrink-0 forced-color-adjust-none ${SHAPES[shape]}`}
    style={{ color }}
  />
);

interface LegendItem extends ChartSwatchProps {
  /**
   * Needed when two entries have the same label, because the label is the default React key.
   */
  key?: string;
  label: string;
  /**
   * Hidden only if null or undefined, so 0 and an empty string still appear.
   */
  value?: ReactNode;
  /** Shown instead of the default swatch. */
  swatch?: ReactNode;
}

interface ChartLegendProps {
  items: readonly LegendItem[];
  label?: string;
  className?: string;
  /** More entries, as list items. */
  children?: ReactNode;
}

export const ChartLegend = ({ items, label = "Chart legend", className, children }: ChartLegendProps) => (
  <ul
    aria-label={label}
    className={mergeClasses("flex flex-wrap items-center gap-x-4 gap-y-1 text-label text-ink-2", className)}
  >
    {items.map(({ key, label, value, color, shape, swatch }) => (
      <li key={key ?? label} className="flex items-center gap-1.5">
        {swatch ?? <ChartSwatch color={color} shape={shape} />}
        {label}
        {value != null && (
          <span data-slot="legend-value" className="font-medium text-ink">
            {value}
          </span>
        )}
      </li>
    ))}
    {children}
  </ul>
);
