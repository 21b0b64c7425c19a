import type { ReactNode } from "react";
import { ChartSwatch } from "./chart-legend.tsx";
import { CHART_COLORS, CHART_TOOLTIP_STYLE } from "./chart-style.tsx";

interface TooltipRow {
  key: string;
  swatch: ReactNode;
  name: ReactNode;
  value: ReactNode;
  isMissing?: boolean;
}

/** The content of a chart's tooltip: a heading, and a line for each series. */
export const TooltipBody = ({ label, rows }: { label: ReactNode; rows: readonly TooltipRow[] }) => (
  <div data-slot="chart-tip" style={CHART_TOOLTIP_STYLE}>
    <p className="mb-1 text-caption text-ink-2">{label}</p>
    {rows.map(({ key, swatch, name, value, isMissing }) => (
      <p key={key} className="flex justify-between gap-3.5 leading-5">
        <span className="flex items-center gap-1.5">
          {swatch}
          {name}
        </span>
        <span className={isMissing ? "text-ink-2" : "font-medium"}>{value}</span>
      </p>
    ))}
  </div>
);

/** If a line changes its color at zero, returns the color for this value. */
function getSwatchColor(color: string | undefined, value: number) {
  const isGradient = color?.startsWith("url(");
  if (!isGradient) return color;
  return value < 0 ? CHART_COLORS.negative : CHART_COLORS.positive;
}

interface PayloadEntry {
  name?: string | number;
  dataKey?: unknown;
  value?: unknown;
  color?: string;
  payload?: unknown;
}

interface ChartTipProps<Row> {
  active?: boolean;
  payload?: readonly PayloadEntry[];
  label?: unknown;
  format?: (value: number, name: string) => ReactNode;
  /** The text for a missing value. */
  missingText?: string;
  /** Renders the heading, given its text and the row under the pointer. */
  renderHeading?: (label: string, row: Row) => ReactNode;
}

/** Use this as the `content` of a `ChartTooltip`. */
export function ChartTip<Row>({
  active,
  payload = [],
  label,
  format = String,
  missingText = "Unknown",
  renderHeading,
}: ChartTipProps<Row>) {
  if (!active || payload.length === 0) return null;
  const heading = String(label ?? "");
  const toRow = ({ name, dataKey, value, color }: PayloadEntry, index: number): TooltipRow => {
    const seriesName = String(name ?? dataKey ?? "");
    const numericValue = value === null || value === undefined ? Number.NaN : Number(value);
    const isMissing = !Number.isFinite(numericValue);
    return {
      key: `${seriesName}-${index}`,
      swatch: <ChartSwatch color={getSwatchColor(color, numericValue)} />,
      name: seriesName,
      value: isMissing ? missingText : format(numericValue, seriesName),
      isMissing,
    };
  };
  return (
    <TooltipBody
      label={renderHeading ? renderHeading(heading, payload[0]!.payload as Row) : heading}
      rows={payload.map(toRow)}
    />
  );
}
