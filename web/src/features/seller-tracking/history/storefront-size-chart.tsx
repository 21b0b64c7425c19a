/*
 * Plots the two sizes recorded at each storefront check as lines over time. LINES feeds both the
 * legend and the plotted lines, so that their labels and colours agree, while the checks are
 * reversed and given a formatted day for the horizontal axis.
 */
import { Line } from "recharts";
import type { StorefrontCheck } from "#core/api/records/seller-tracking.ts";
import { formatDate, formatInteger } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis, LineChart } from "#ui/chart/chart-parts.tsx";
import { CHART_COLORS, chartLineProps } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { Plot } from "#ui/chart/plot.tsx";
import { Panel } from "#ui/page/panel.tsx";

const TITLE = "Storefront size over time";

/**
 * Each key is also the dataKey of its line, so it must name a field of StorefrontCheck.
 */
const LINES = [
  {
    key: "asin_count",
    label: "Products in list",
    color: CHART_COLORS.ink,
    shape: "line",
    lineProps: { strokeWidth: 2 },
  },
  {
    key: "reported_total",
    label: "Keepa total",
    color: CHART_COLORS.ink2,
    shape: "dashed",
    lineProps: { strokeDasharray: "5 3" },
  },
] as const;

/**
 * One check gives no segment to draw, so dots are switched on for exactly one point. Checks
 * without a value are bridged by connectNulls.
 */
export function StorefrontSizeChart({ checks }: { checks: readonly StorefrontCheck[] }) {
  // Points are drawn from left to right in array order, so the last check in the list comes first.
  // The reversal makes a copy and leaves the caller's array as it was.
  const points = checks.toReversed().map((check) => ({ ...check, day: formatDate(check.observed_at) }));
  return (
    <Panel title={TITLE} actions={<ChartLegend items={LINES} />}>
      <Plot role="figure" label={TITLE} height={224}>
        <LineChart data={points}>
          <ChartGrid />
          <ChartXAxis dataKey="day" tickMargin={8} minTickGap={32} />
          <ChartYAxis width="auto" allowDecimals={false} domain={["auto", "auto"]} />
          <ChartTooltip content={<ChartTip format={formatInteger} />} />
          {LINES.map(({ key, label, color, lineProps }) => (
            <Line
              key={key}
              {...chartLineProps(color)}
              {...lineProps}
              type="monotone"
              dataKey={key}
              name={label}
              connectNulls
              dot={points.length === 1}
            />
          ))}
        </LineChart>
      </Plot>
    </Panel>
  );
}
