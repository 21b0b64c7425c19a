import { useState } from "react";
import { Area, Bar, type DotItemDotProps, Line, ReferenceLine } from "recharts";
import { sumOf } from "#shared/arithmetic.ts";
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
import { ChartTip, TipBody } from "#ui/chart/chart-tip.tsx";
import { labelIn } from "#ui/controls/choices.ts";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { CHART_STEPS, type ChartStep } from "#ui/money/profit-period.ts";
import { MoneyAxis } from "../../parts/money-axis.tsx";
import type { ProfitChoice } from "../profit-tabs.ts";
import { useProfitTrend } from "../use-profit-queries.ts";
import { BucketChart, TrendPanel, TrendPlot } from "./trend-parts.tsx";
import { amountsOf, costedOnlyMark, percentTick, readoutOf, type TrendChartPoint } from "./trend-points.ts";

const { ink, ink2, ink3, ink4, positive, caution, ring, bar } = CHART_COLORS;

export function SleekTrend({ range, step, compare }: ProfitChoice) {
  const query = useProfitTrend(range, step, compare);
  const { period, comparison, comparison_points, provenance } = query.data ?? {};
  const isComparing = compare !== "none" && Boolean(comparison_points?.length);
  const stepWord = labelIn(CHART_STEPS, step)?.toLowerCase();
  const dashed = isComparing && comparison ? `, dashed: ${comparison.label}` : "";
  return (
    <TrendPanel
      query={query}
      description={period ? `${period.label}, ${stepWord}${dashed}` : "Over the period"}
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

const nameOf = ({ label, partial }: TrendChartPoint) => (partial ? `${label} (partial)` : label);

const ringWhere =
  (isRinged: (point: TrendChartPoint) => boolean, color: string) =>
  ({ cx, cy, payload }: DotItemDotProps) =>
    isRinged(payload) && <circle cx={cx} cy={cy} r={3} fill={ring} stroke={color} strokeWidth={1.5} />;

const PARTIAL_RING = ringWhere(({ partial, revenue }) => partial && revenue !== null, ink);
const COSTED_RING = ringWhere(({ costedOnly }) => costedOnly !== null, caution);

interface MoneyChartProps {
  points: TrendChartPoint[];
  step: ChartStep;
  currency?: string;
  isComparing: boolean;
}

function MoneyChart({ points, step, currency, isComparing }: MoneyChartProps) {
  const total = formatCurrency(
    sumOf(points, ({ revenue }) => revenue ?? 0),
    currency,
  );
  const profitLine = zeroSplitStroke(
    useChartId("profit"),
    points.map(({ profitAll }) => profitAll),
  );
  return (
    <>
      <ChartLegend
        items={[
          { label: "Revenue", color: ink, value: total },
          { label: "Net profit", color: positive },
          ...(isComparing ? [{ label: "Comparison revenue", color: ink3, shape: "dashed" as const }] : []),
          ...(points.some(costedOnlyMark)
            ? [{ label: "Profit, costed units only (ringed)", color: caution }]
            : []),
        ]}
      />
      <TrendPlot
        points={points}
        height={360}
        label={`Revenue and net profit per ${step}, ${points.length} points, revenue ${total} in total.`}
        readout={(point) => readoutOf(nameOf(point), point, currency)}
        marker={CHART_CURSOR_PROPS}
      >
        {profitLine.defs}
        <MoneyAxis width={52} currency={currency} values={points.flatMap(amountsOf)} />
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
  const row = (name: string, text: string | null) => ({
    key: name,
    swatch: null,
    name,
    value: text ?? "Unknown",
    isMissing: text === null,
  });
  return (
    <TipBody
      label={nameOf(point)}
      rows={[
        row("Revenue", formatCurrency(point.revenue, currency)),
        row(`Profit${costedOnlyMark(point)}`, formatCurrency(point.profitAll, currency)),
        row("Margin", formatPercent(point.margin)),
        row("Units", formatInteger(point.units)),
        ...(point.prevLabel
          ? [row(`${point.prevLabel} revenue`, formatCurrency(point.prevRevenue, currency))]
          : []),
      ]}
    />
  );
}

const LOWER_CHARTS = [
  { value: "margin", label: "Margin" },
  { value: "units", label: "Units" },
] as const;

function LowerChart({ points }: { points: TrendChartPoint[] }) {
  const [shown, show] = useState<"margin" | "units">("margin");
  const gradient = useChartId("margin");
  const isMargin = shown === "margin";
  return (
    <>
      <div className="mt-2 flex flex-wrap items-center gap-x-4 gap-y-2 text-ink-3 text-label">
        <SegmentSwitch label="Lower chart" options={LOWER_CHARTS} value={shown} onChange={show} />
        {points.some(({ partial }) => partial) && (
          <p>Ringed points on the revenue line cover only part of a week or month.</p>
        )}
      </div>
      <div role="img" aria-label={isMargin ? "Margin per bucket" : "Units sold per bucket"}>
        <BucketChart key={shown} points={points} height={170}>
          <ChartYAxis
            width={52}
            tickCount={4}
            interval={0}
            allowDecimals={false}
            tickFormatter={isMargin ? percentTick : undefined}
          />
          <ChartTooltip
            bars={!isMargin}
            content={
              <ChartTip format={(value) => (isMargin ? formatPercent(value) : formatInteger(value))} />
            }
          />
          {isMargin ? (
            <>
              <AreaGradient id={gradient} color={ink2} />
              <ReferenceLine y={0} stroke={ink4} />
              <Area name="Margin" dataKey="margin" type="monotone" {...chartAreaProps(gradient, ink2)} />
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
      {isMargin && points.some(({ margin, revenue }) => margin === null && revenue) && (
        <p className="text-ink-3 text-label">
          Gaps in the margin line are buckets with a sold unit that has no cost: their margin is unknown.
        </p>
      )}
    </>
  );
}
