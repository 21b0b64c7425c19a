/*
 * Draws the chart components with generated histories and with hand-made data that contains typos,
 * gaps, losses and empty lists. The module-level constants are computed once at import, in order:
 * NOW comes from the year's history, WEEKS from its weekly averages, and SALES and PROFIT take
 * their week labels from WEEKS. Demo places those constants into panels. PriceAndRank is the only
 * part with state of its own, a number of days that cuts the history before three charts receive
 * it. ProfitChart assembles a chart directly from Recharts parts and the shared chart styles.
 */
import { useState } from "react";
import { Bar, ComposedChart, Line, ResponsiveContainer } from "recharts";
import { DAY_MS } from "#shared/durations.ts";
import { formatCurrency } from "#shared/format.ts";
import { ChartLegend } from "../chart/chart-legend.tsx";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis } from "../chart/chart-parts.tsx";
import type { SeriesPoint } from "../chart/chart-series.ts";
import {
  BAR_RADIUS_TOP,
  CHART_COLORS,
  chartLineProps,
  chartSeriesStyle,
  useChartId,
  zeroSplitStroke,
} from "../chart/chart-style.tsx";
import { ChartTip } from "../chart/chart-tip.tsx";
import { MiniBarChart, WeeklyTrendChart } from "../chart/mini-bar-chart.tsx";
import { SeriesSwatch } from "../chart/series-legend.tsx";
import { Sparkline } from "../chart/sparkline.tsx";
import { bucketLabel } from "../chart/time-axis.ts";
import { TimeSeriesChart } from "../chart/time-series-chart.tsx";
import { Tabs, TabsList, TabsTrigger } from "../controls/tabs.tsx";
import { formatCompactMoney } from "../money/money-currency.tsx";
import { Panel, PanelGrid } from "../page/panel.tsx";
import {
  averageByWeek,
  FULL_HISTORY,
  PRODUCT,
  QUARTER_HISTORY,
  toPoints,
  YEAR_HISTORY,
} from "./histories.ts";
import { Specimen } from "./specimen.tsx";

/**
 * These numbers serve as tab values, tab labels and slice lengths. Tabs work with strings, so
 * PriceAndRank converts with String on the way in and Number on the way back.
 */
const RANGES = [30, 90, 180, 365];

/**
 * Stacks three charts that read as one. They share a syncId, so Recharts links their hover
 * positions, and the same yAxisWidth, so equal dates sit at the same horizontal place. The upper
 * two switch off their x axis and leave the dates to the bottom chart. All three get their points
 * from the same cut history; giving one a different range would break the alignment.
 */
function PriceAndRank() {
  // The starting value has to be one of RANGES, or no tab would look selected at first.
  const [days, setDays] = useState(365);
  // Counts entries from the end, not calendar days, so "30d" means the last 30 entries and matches
  // 30 days only while the history has one entry per day. A range longer than the history returns
  // all of it. Zero must not become a range, because slice(-0) also returns everything.
  const history = YEAR_HISTORY.slice(-days);
  return (
    <Panel
      title="Price, rank and offers"
      description={PRODUCT.title}
      className="w-full"
      bodyClassName="grid gap-3"
      actions={
        <Tabs mode="filter" value={String(days)} onValueChange={(value) => setDays(Number(value))}>
          <TabsList variant="segment" aria-label="History range">
            {RANGES.map((range) => (
              <TabsTrigger key={range} value={String(range)}>
                {range}d
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      }
    >
      <TimeSeriesChart
        ariaLabel="Buy Box price and Amazon's price"
        syncId="gallery"
        yAxisWidth={60}
        xAxis={false}
        series={[
          { key: "price", label: "Buy Box price", unit: "dollars", points: toPoints(history, "price") },
          { key: "amazon", label: "Amazon", unit: "dollars", points: toPoints(history, "amazonPrice") },
        ]}
      />
      <TimeSeriesChart
        ariaLabel="Sales rank, lower is better"
        syncId="gallery"
        yAxisWidth={60}
        xAxis={false}
        height={150}
        reverseLeft
        series={[{ key: "rank", label: "Sales rank", unit: "rank", points: toPoints(history, "rank") }]}
      />
      <TimeSeriesChart
        ariaLabel="Offers"
        syncId="gallery"
        yAxisWidth={60}
        height={130}
        series={[{ key: "offers", label: "Offers", unit: "count", points: toPoints(history, "offerCount") }]}
      />
    </Panel>
  );
}

/**
 * Takes the time of the newest entry instead of the clock, so marks and hand-made points stay in
 * line with the history. The history must not be empty, or reading "at" throws during import.
 * Offsets are in days: 12.01 and 11.93 days back are 0.08 days apart, which is 1.92 hours, the
 * length of the wrong price below.
 */
const NOW = YEAR_HISTORY.at(-1)!.at;

/** Several years of prices, with one obvious typo and a long period without offers. */
const PRICES_WITH_TYPO: SeriesPoint[] = FULL_HISTORY.map(({ at, price }, day) => {
  // Both bounds are exclusive, so entries 1101 to 1399 become null, 299 in a row. The points stay
  // in the list with their times, which marks the gap explicitly instead of leaving the dates out.
  if (day > 1100 && day < 1400) return [at, null];
  // Only entry 500 gets the typo. It lies well before the gap, so the two effects can be judged
  // separately.
  return [at, day === 500 ? 99_999 : price];
});

/** A month of prices, with a wrong price for two hours. */
const PRICES_WITH_SPIKE: SeriesPoint[] = [
  [NOW - 30 * DAY_MS, 19.99],
  [NOW - 18 * DAY_MS, 21.49],
  [NOW - 12.01 * DAY_MS, 27.99],
  [NOW - 11.93 * DAY_MS, 21.49],
  [NOW - 4 * DAY_MS, 20.49],
  [NOW, 20.49],
];

/**
 * Keeps the newest 12 weeks. PROFIT looks weeks up here by index, so this must hold at least as
 * many entries as REVENUE, which also has 12.
 */
const WEEKS = averageByWeek(YEAR_HISTORY, "monthlySales").slice(-12);
/** Returns text such as "Mar 4". */
const formatWeek = (at: number) => bucketLabel(at, DAY_MS).replace(/,.*/, "");
/**
 * A missing average passes through unchanged here, so the trend chart can show it as missing.
 * formatWeek cuts the label at its first comma to keep the axis text short.
 */
const SALES = WEEKS.map(({ at, value }) => ({ week: formatWeek(at), value }));
/**
 * Unlike SALES, a missing average turns into 0, and the rest are rounded because offers are whole
 * things: 7.6 becomes 8.
 */
const OFFERS = averageByWeek(YEAR_HISTORY, "offerCount")
  .slice(-12)
  .map(({ at, value }) => ({ date: formatWeek(at), offers: Math.round(value ?? 0) }));

/**
 * The fourth value is low on purpose: it is the only one that pushes the profit formula below
 * zero.
 */
const REVENUE = [2730, 2290, 1160, 240, 1920, 2010, 2230, 2250, 2220, 2600, 2780, 2590];
/**
 * Profit is 42% of revenue minus 340, so it turns negative below a revenue of about 810. The first
 * week gives 2730 * 0.42 - 340 = 806.60, and the fourth gives 240 * 0.42 - 340 = -239.20. Index 6
 * is null to leave a gap in the line. The "before" series swings between 460 and 580. A revenue
 * entry without a matching week would throw on "at".
 */
const PROFIT = REVENUE.map((revenue, index) => ({
  week: formatWeek(WEEKS[index]!.at),
  revenue,
  profit: index === 6 ? null : revenue * 0.42 - 340,
  before: 520 + 60 * Math.sin(index),
}));

/**
 * Combines bars for revenue with two lines, one dashed for the earlier profit. The profit values,
 * null included, go to zeroSplitStroke, which returns a stroke and the definitions to render
 * inside the chart. Both must be used together. On the profit line, stroke comes after the
 * chartLineProps spread, because a later prop wins and the spread could otherwise replace it.
 */
function ProfitChart() {
  const { stroke, defs } = zeroSplitStroke(
    useChartId("profit"),
    PROFIT.map(({ profit }) => profit),
  );
  // The legend totals are typed in, not computed, so they have to follow any change to REVENUE.
  // The 12 revenues add up to 25,020, shown as $25k. Profit skips the null week: 22,790 * 0.42 -
  // 11 * 340 = 5831.80, shown as $5.8k.
  return (
    <Panel title="Revenue and net profit" className="w-full">
      <ChartLegend
        items={[
          { label: "Revenue", color: CHART_COLORS.bar2, shape: "bar", value: "$25k" },
          { label: "Net profit", color: CHART_COLORS.positive, value: "$5.8k" },
          { label: "Net profit before", color: CHART_COLORS.ink3, shape: "dashed" },
        ]}
        className="mb-3"
      />
      <ResponsiveContainer width="100%" height={220}>
        <ComposedChart data={PROFIT} margin={{ top: 8, right: 8, bottom: 0, left: -8 }} barCategoryGap="28%">
          {defs}
          <ChartGrid />
          <ChartXAxis dataKey="week" interval="equidistantPreserveEnd" />
          <ChartYAxis tickFormatter={(value) => formatCompactMoney(value)} />
          <ChartTooltip content={<ChartTip format={(value) => formatCurrency(value)} />} />
          <Bar
            dataKey="revenue"
            name="Revenue"
            fill={CHART_COLORS.bar2}
            radius={BAR_RADIUS_TOP}
            maxBarSize={22}
            isAnimationActive={false}
          />
          <Line
            dataKey="before"
            name="Net profit before"
            type="monotone"
            {...chartLineProps(CHART_COLORS.ink3)}
            strokeDasharray="4 3"
          />
          <Line dataKey="profit" name="Net profit" type="monotone" {...chartLineProps()} stroke={stroke} />
        </ComposedChart>
      </ResponsiveContainer>
    </Panel>
  );
}

/**
 * Computed once and shared by the three tone sparklines, so tone is the only thing that differs
 * between their lines.
 */
const PRICES = QUARTER_HISTORY.map(({ price }) => price);

/**
 * Several specimens exist for edge cases. In "Keepa, a gap", indexes 5 and 7 are null, which
 * leaves index 6 as a lone value between two gaps. The small sparklines cover nulls inside the
 * data, a flat line with no spread between lowest and highest, and a single 1e9 that dwarfs its
 * neighbors. The two marks differ in shape: "a" starts 5 days before its moment, while "b" starts
 * exactly at it and is the active one.
 */
const Demo = () => (
  <>
    <Specimen name="History">
      <PriceAndRank />
    </Specimen>
    <Specimen name="Two axes and marks">
      <Panel title="What happened to the price" className="w-full">
        <TimeSeriesChart
          ariaLabel="Price and sales rank with two marked moments"
          reverseRight
          marks={[
            { id: "a", at: NOW - 200 * DAY_MS, start: NOW - 205 * DAY_MS, end: NOW - 180 * DAY_MS },
            {
              id: "b",
              at: NOW - 60 * DAY_MS,
              start: NOW - 60 * DAY_MS,
              end: NOW - 30 * DAY_MS,
              active: true,
            },
          ]}
          series={[
            {
              key: "price",
              label: "Buy Box price",
              unit: "dollars",
              points: toPoints(YEAR_HISTORY, "price"),
            },
            {
              key: "rank",
              label: "Sales rank (lower is better)",
              unit: "rank",
              axis: "right",
              points: toPoints(YEAR_HISTORY, "rank"),
            },
          ]}
        />
      </Panel>
    </Specimen>
    <Specimen name="Spikes and gaps">
      <div className="w-full">
        <PanelGrid cols={2}>
          <Panel title="A typo, and a year without offers">
            <TimeSeriesChart
              ariaLabel="Years of prices"
              height={180}
              series={[{ key: "price", label: "Price", unit: "dollars", points: PRICES_WITH_TYPO }]}
            />
          </Panel>
          <Panel title="A wrong price for two hours">
            <TimeSeriesChart
              ariaLabel="A month of prices"
              height={180}
              series={[{ key: "price", label: "Price", unit: "dollars", points: PRICES_WITH_SPIKE }]}
            />
          </Panel>
        </PanelGrid>
      </div>
    </Specimen>
    <Specimen name="Money">
      <ProfitChart />
    </Specimen>
    <Specimen name="Small charts">
      <div className="w-full">
        <PanelGrid cols={2}>
          <Panel title="Offers observed per week">
            <MiniBarChart data={OFFERS} xKey="date" yKey="offers" label="Offers" />
          </Panel>
          <Panel title="Sales per month">
            <WeeklyTrendChart data={SALES} label="Sales per month" />
          </Panel>
          <Panel title="Keepa, one value">
            <MiniBarChart
              data={OFFERS.slice(-1)}
              xKey="date"
              yKey="offers"
              label="Offers"
              plane="keepa"
              height={120}
            />
          </Panel>
          <Panel title="Keepa, a gap">
            <WeeklyTrendChart
              data={SALES.map((row, index) => (index === 5 || index === 7 ? { ...row, value: null } : row))}
              label="Sales per month"
              plane="keepa"
              height={120}
            />
          </Panel>
          <Panel title="No bars">
            <MiniBarChart data={[]} xKey="date" yKey="offers" label="Offers" />
          </Panel>
          <Panel title="No trend">
            <WeeklyTrendChart data={[]} label="Sales per month" />
          </Panel>
        </PanelGrid>
      </div>
    </Specimen>
    <Specimen name="Sparklines">
      {(["neutral", "positive", "negative"] as const).map((tone) => (
        <div key={tone} className="w-44">
          <Sparkline data={PRICES} tone={tone} label={`Price over 90 days, ${tone}`} />
        </div>
      ))}
      <div className="w-24">
        <Sparkline data={[3, null, null, 5, 4, 9]} fill={false} />
      </div>
      <div className="w-24">
        <Sparkline data={[5, 5, 5]} />
      </div>
      <div className="w-24">
        <Sparkline data={[1, 1, 1, 1e9, 1, 1]} />
      </div>
    </Specimen>
    <Specimen name="Series styles">
      {["First", "Second", "Third", "Fourth", "Fifth"].map((name, index) => (
        <span key={name} className="flex items-center gap-1.5 text-ink-2 text-label">
          <SeriesSwatch style={chartSeriesStyle(index)} />
          {name}
        </span>
      ))}
    </Specimen>
  </>
);

export default { title: "Charts", order: 110, Demo };
