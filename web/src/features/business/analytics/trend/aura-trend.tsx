import { type ComponentProps, useState } from "react";
import { Bar, Line } from "recharts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartTooltip, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { BAR_RADIUS_TOP, CHART_COLORS, chartLineProps, type SeriesStyle } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { SeriesSwatch } from "#ui/chart/series-legend.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { formatCompactMoney } from "#ui/money/money-currency.tsx";
import { scalesOnOneZero } from "../../parts/money-axis.tsx";
import { formatFigure } from "../profit-format.ts";
import type { ProfitChoice } from "../profit-tabs.ts";
import { useProfitTrend } from "../use-profit-queries.ts";
import { TrendPanel, TrendPlot } from "./trend-parts.tsx";
import { amountsOf, percentTick, readoutOf, type TrendChartPoint } from "./trend-points.ts";

const { ink, ink3, positive, caution, revenue, axis, ring } = CHART_COLORS;

/** Styles for the thin, dashed lines. The legend uses them too. */
const MARGIN = { color: "var(--ink-2)", width: 1.25, dash: "1.5 2.5", opacity: 1 };
const COMPARISON = {
  color: `color-mix(in srgb, ${revenue} 55%, transparent)`,
  width: 1.25,
  dash: "5 4",
  opacity: 1,
};

const MEASURES = [
  { value: "money", label: "Revenue & profit" },
  { value: "units", label: "Units" },
] as const;

const lacksCosts = ({ costedOnly, units, revenue }: TrendChartPoint) =>
  costedOnly !== null && Boolean(units || revenue);

function headingOf(_: string, point: TrendChartPoint): string {
  const notes = [point.partial && "partial", lacksCosts(point) && "costs missing"].filter(Boolean);
  return notes.length > 0 ? `${point.range} (${notes.join(", ")})` : point.range;
}

const kindOf = (series: string) =>
  series.includes("Margin") ? "pct" : /^Units$|n units$/.test(series) ? "count" : "money";

interface Shown {
  isComparing: boolean;
  isCostMissing: boolean;
}

function legendOf(isMoney: boolean, { isComparing, isCostMissing }: Shown) {
  const items: (ComponentProps<typeof ChartLegend>["items"][number] | false)[] = isMoney
    ? [
        { label: "Revenue", color: revenue },
        { label: "Net profit", color: positive },
        isCostMissing && { label: "Profit, costed units only", color: caution },
        { label: "Margin % (right axis)", swatch: <SeriesSwatch style={MARGIN} /> },
        isComparing && { label: "Comparison revenue", swatch: <SeriesSwatch style={COMPARISON} /> },
      ]
    : [
        { label: "Units", color: ink, shape: "bar" },
        isComparing && { label: "Comparison units", color: ink3, shape: "bar" },
      ];
  return items.filter((item) => item !== false);
}

export function AuraTrend({ range, step, compare }: ProfitChoice) {
  const query = useProfitTrend(range, step, compare);
  const [measure, setMeasure] = useState<"money" | "units">("money");
  const { period, comparison, comparison_points, provenance } = query.data ?? {};
  const currency = provenance?.currency;
  const isMoney = measure === "money";
  const periodText = period?.label ?? "Revenue, profit, margin and units over the period";
  return (
    <TrendPanel
      query={query}
      partialMark=" *"
      description={comparison ? `${periodText} · ${comparison.label}` : periodText}
      actions={<SegmentSwitch label="Measure" options={MEASURES} value={measure} onChange={setMeasure} />}
    >
      {(points) => {
        const shown = {
          isComparing: Boolean(comparison_points?.length),
          isCostMissing: points.some(lacksCosts),
        };
        return (
          <>
            <ChartLegend items={legendOf(isMoney, shown)} />
            <TrendPlot
              key={measure}
              points={points}
              height={380}
              tickGap={24}
              label={`${isMoney ? "Revenue and profit" : "Units"} by ${step}, ${points.length} points.`}
              readout={(point) => readoutOf(point.range, point, currency)}
              marker={{ stroke: axis, strokeDasharray: "3 4" }}
            >
              <ChartTooltip
                bars={!isMoney}
                content={
                  <ChartTip
                    chip={headingOf}
                    format={(value, name) => formatFigure(kindOf(name), value, currency)}
                  />
                }
              />
              {isMoney ? (
                <MoneySeries points={points} currency={currency} {...shown} />
              ) : (
                <UnitSeries {...shown} />
              )}
            </TrendPlot>
            <ul className="grid gap-1 text-ink-3 text-label empty:hidden">
              {shown.isCostMissing && (
                <li>
                  <b className="font-medium text-warning">Honey dots</b>: some units sold in that {step} have
                  no cost, so net profit is unknown; the dot counts costed units only (overstated).
                </li>
              )}
              {points.some(({ partial }) => partial) && (
                <li>* The first or last {step} covers only part of it.</li>
              )}
              {shown.isComparing && <li>Comparison points are aligned by position (first against first).</li>}
            </ul>
          </>
        );
      }}
    </TrendPanel>
  );
}

const line = (color: string, strokeDasharray?: string) => ({
  ...chartLineProps(color),
  type: "monotone" as const,
  strokeDasharray,
  ...(strokeDasharray && { activeDot: false }),
});

const styledLine = ({ color, width, dash }: SeriesStyle) => ({
  ...line(color, dash),
  strokeWidth: width,
});

interface MoneySeriesProps extends Shown {
  points: readonly TrendChartPoint[];
  currency?: string;
}

function MoneySeries({ points, currency, isComparing, isCostMissing }: MoneySeriesProps) {
  const [money, percent] = scalesOnOneZero([points.flatMap(amountsOf), points.map(({ margin }) => margin)]);
  return (
    <>
      <ChartYAxis width={56} tickFormatter={(value) => formatCompactMoney(value, currency)} {...money} />
      <ChartYAxis
        yAxisId="percent"
        orientation="right"
        width={44}
        tickFormatter={percentTick}
        allowDataOverflow
        {...percent}
      />
      {isComparing && (
        <Line name="Comparison revenue" dataKey="prevRevenue" {...styledLine(COMPARISON)} connectNulls />
      )}
      <Line name="Revenue" dataKey="revenue" {...line(revenue)} strokeWidth={2} />
      {isCostMissing && (
        <>
          <Line name="Profit, costed units only" dataKey="profitAll" {...line(caution, "2 4")} />
          <Line
            name="Profit (costs missing)"
            dataKey="costedOnly"
            {...line(caution)}
            strokeWidth={0}
            dot={{ r: 3.5, fill: caution, stroke: ring, strokeWidth: 1.5 }}
            activeDot={false}
          />
        </>
      )}
      <Line name="Net profit" dataKey="profit" {...line(positive)} />
      <Line name="Margin %" dataKey="margin" yAxisId="percent" {...styledLine(MARGIN)} />
    </>
  );
}

const BARS = { radius: BAR_RADIUS_TOP, maxBarSize: 28, isAnimationActive: false };

const UnitSeries = ({ isComparing }: Shown) => (
  <>
    <ChartYAxis width={44} allowDecimals={false} />
    <Bar name="Units" dataKey="units" fill={ink} {...BARS} />
    {isComparing && <Bar name="Comparison units" dataKey="prevUnits" fill={ink3} {...BARS} />}
  </>
);
