/*
 * Draws the trend as two charts, one above the other, from a single query. SleekTrend gets the
 * points from TrendPanel and gives the same list to both. MoneyChart shows revenue and profit with
 * keyboard reading and a full tooltip, while LowerChart shows either margin or units and keeps
 * that choice itself. Rings on the lines mark buckets that are partial or lack costs, and the
 * legend or a note explains them only when such buckets exist.
 */
import { useState } from "react";
import { Area, Bar, type DotItemDotProps, Line, ReferenceLine } from "recharts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartTooltip, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import {
  AreaGradient,
  BAR_RADIUS_TOP,
  CHART_COLORS,
  CHART_CURSOR_PROPS,
  chartAreaProps,
  chartLineProps,
  useChartId,
  zeroSplitStroke,
} from "#ui/chart/chart-style.tsx";
import { ChartTip, TooltipBody } from "#ui/chart/chart-tip.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { findOptionLabel } from "#ui/controls/select-options.ts";
import { CHART_STEPS, type ChartStep } from "#ui/money/profit-period.ts";
import { MoneyAxis } from "../../parts/money-axis.tsx";
import type { PeriodSelection } from "../profit-tabs.ts";
import { useProfitTrend } from "../use-profit-queries.ts";
import { BucketChart, TrendPanel, TrendPlot } from "./trend-parts.tsx";
import {
  describePoint,
  formatPercentTick,
  getAmounts,
  getCostedOnlySuffix,
  type TrendChartPoint,
} from "./trend-points.ts";

const { ink, ink2, ink3, ink4, positive, caution, ring, bar } = CHART_COLORS;

export function SleekTrend({ range, step, compare }: PeriodSelection) {
  const query = useProfitTrend(range, step, compare);
  const { period, comparison, comparison_points, provenance } = query.data ?? {};
  // Needs both a selected comparison and at least one comparison point. The legend entry, the
  // dashed line and the note in the description all depend on it.
  const isComparing = compare !== "none" && Boolean(comparison_points?.length);
  const stepLabel = findOptionLabel(CHART_STEPS, step)?.toLowerCase();
  // Starts with a comma because it is appended to the period and step. A comparison labelled "May"
  // would add ", dashed: May", and without a comparison nothing is added.
  const comparisonNote = isComparing && comparison ? `, dashed: ${comparison.label}` : "";
  return (
    <TrendPanel
      query={query}
      description={period ? `${period.label}, ${stepLabel}${comparisonNote}` : "Over the period"}
    >
      {(points) => (
        <>
          <MoneyChart points={points} step={step} currency={provenance?.currency} isComparing={isComparing} />
          <LowerChart points={points} />
        </>
      )}
    </TrendPanel>
  );
}

const formatPointLabel = ({ label, partial }: TrendChartPoint) => (partial ? `${label} (partial)` : label);

/**
 * Returns a dot renderer for a line. Points that fail the test return `false`, which React renders
 * as nothing, so the line stays plain there.
 */
const createRingDot =
  (hasRing: (point: TrendChartPoint) => boolean, color: string) =>
  ({ cx, cy, payload }: DotItemDotProps) =>
    hasRing(payload) && <circle cx={cx} cy={cy} r={3} fill={ring} stroke={color} strokeWidth={1.5} />;

/**
 * A partial bucket without revenue has no position on the revenue line, so it must not get a ring.
 */
const PARTIAL_RING = createRingDot(({ partial, revenue }) => partial && revenue !== null, ink);
/**
 * Marks profit values that count costed units only. The ring is needed because this chart draws
 * known and costed-only profit as one continuous line.
 */
const COSTED_RING = createRingDot(({ costedOnly }) => costedOnly !== null, caution);

interface MoneyChartProps {
  points: TrendChartPoint[];
  step: ChartStep;
  currency?: string;
  isComparing: boolean;
}

function MoneyChart({ points, step, currency, isComparing }: MoneyChartProps) {
  // Unknown revenue counts as 0 in the total: buckets of 100, null and 50 add up to 150. The
  // result serves both the legend and the accessible label.
  const total = formatCurrency(
    sumBy(points, ({ revenue }) => revenue ?? 0),
    currency,
  );
  // Chooses the stroke of the profit line from its values. The result has two parts that belong
  // together: `defs` must be rendered inside the chart, and `stroke` must follow the spread of
  // chartLineProps to replace the plain colour.
  const profitLine = zeroSplitStroke(
    useChartId("profit"),
    points.map(({ profitAll }) => profitAll),
  );
  // The tooltip reads only the first payload entry, because the series at one position share the
  // same point and TrendTooltip takes all its values from that point. The comparison line comes
  // first so that revenue and profit are drawn over it.
  return (
    <>
      <ChartLegend
        items={[
          { label: "Revenue", color: ink, value: total },
          { label: "Net profit", color: positive },
          ...(isComparing ? [{ label: "Comparison revenue", color: ink3, shape: "dashed" as const }] : []),
          ...(points.some(({ costedOnly }) => costedOnly !== null)
            ? [{ label: "Profit, costed units only (ringed)", color: caution }]
            : []),
        ]}
      />
      <TrendPlot
        points={points}
        height={360}
        label={`Revenue and net profit per ${step}, ${points.length} points, revenue ${total} in total.`}
        formatReadout={(point) => describePoint(formatPointLabel(point), point, currency)}
        marker={CHART_CURSOR_PROPS}
      >
        {profitLine.defs}
        <MoneyAxis width={52} currency={currency} values={points.flatMap(getAmounts)} />
        <ReferenceLine y={0} stroke={ink4} />
        <ChartTooltip
          content={({ active, payload: [first] }) =>
            active && first && <TrendTooltip point={first.payload} currency={currency} />
          }
        />
        {isComparing && (
          <Line
            name="Comparison revenue"
            dataKey="prevRevenue"
            type="monotone"
            {...chartLineProps(ink3)}
            strokeDasharray="4 4"
            activeDot={false}
          />
        )}
        <Line
          name="Revenue"
          dataKey="revenue"
          type="monotone"
          {...chartLineProps(ink)}
          strokeWidth={2}
          dot={PARTIAL_RING}
        />
        <Line
          name="Net profit"
          dataKey="profitAll"
          type="monotone"
          {...chartLineProps(positive)}
          stroke={profitLine.stroke}
          dot={COSTED_RING}
        />
      </TrendPlot>
    </>
  );
}

function TrendTooltip({ point, currency }: { point: TrendChartPoint; currency?: string }) {
  // Only null becomes "Unknown" and is flagged as missing, so a formatted zero still shows as a
  // value. The name is also the key, which means that the names of the rows in one tooltip must
  // differ.
  const createRow = (name: string, text: string | null) => ({
    key: name,
    swatch: null,
    name,
    value: text ?? "Unknown",
    isMissing: text === null,
  });
  // The profit row takes a suffix from the point, so a costed-only figure isn't presented as the
  // full profit. The comparison row is left out for a point without a `prevLabel`.
  return (
    <TooltipBody
      label={formatPointLabel(point)}
      rows={[
        createRow("Revenue", formatCurrency(point.revenue, currency)),
        createRow(`Profit${getCostedOnlySuffix(point)}`, formatCurrency(point.profitAll, currency)),
        createRow("Margin", formatPercent(point.margin)),
        createRow("Units", formatInteger(point.units)),
        ...(point.prevLabel
          ? [createRow(`${point.prevLabel} revenue`, formatCurrency(point.prevRevenue, currency))]
          : []),
      ]}
    />
  );
}

const LOWER_CHARTS = [
  { value: "margin", label: "Margin" },
  { value: "units", label: "Units" },
] as const;

/**
 * The choice between margin and units stays local, so changing it leaves the money chart and its
 * keyboard selection alone.
 */
function LowerChart({ points }: { points: TrendChartPoint[] }) {
  const [metric, setMetric] = useState<"margin" | "units">("margin");
  // The same id must reach AreaGradient and chartAreaProps, since the area finds its fill through
  // it.
  const gradientId = useChartId("margin");
  const isMargin = metric === "margin";
  // A null margin needs explaining only where there was revenue. With revenue 80 and a null margin
  // the note appears, but with revenue 0 the gap just means that there is nothing to divide by.
  const hasMarginGaps = points.some(({ margin, revenue }) => margin === null && revenue);
  // BucketChart has no keyboard reading, so the wrapper presents it as an image with a label. The
  // key remounts the chart when the metric changes, because the percentage area and the unit bars
  // share neither scale nor series.
  return (
    <>
      <div className="mt-2 flex flex-wrap items-center gap-x-4 gap-y-2 text-ink-3 text-label">
        <SegmentSwitch label="Lower chart" options={LOWER_CHARTS} value={metric} onChange={setMetric} />
        {points.some(({ partial }) => partial) && (
          <p>Ringed points on the revenue line cover only part of a week or month.</p>
        )}
      </div>
      <div role="img" aria-label={isMargin ? "Margin per bucket" : "Units sold per bucket"}>
        <BucketChart key={metric} points={points} height={170}>
          <ChartYAxis
            width={52}
            tickCount={4}
            interval={0}
            allowDecimals={false}
            tickFormatter={isMargin ? formatPercentTick : undefined}
          />
          <ChartTooltip
            isBarChart={!isMargin}
            content={
              <ChartTip format={(value) => (isMargin ? formatPercent(value) : formatInteger(value))} />
            }
          />
          {isMargin ? (
            <>
              <AreaGradient id={gradientId} color={ink2} />
              <ReferenceLine y={0} stroke={ink4} />
              <Area name="Margin" dataKey="margin" type="monotone" {...chartAreaProps(gradientId, ink2)} />
            </>
          ) : (
            <Bar
              name="Units"
              dataKey="units"
              fill={bar}
              radius={BAR_RADIUS_TOP}
              maxBarSize={18}
              isAnimationActive={false}
            />
          )}
        </BucketChart>
      </div>
      {isMargin && hasMarginGaps && (
        <p className="text-ink-3 text-label">
          Gaps in the margin line are buckets with a sold unit that has no cost: their margin is unknown.
        </p>
      )}
    </>
  );
}
