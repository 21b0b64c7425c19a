/*
 * Draws the analytics series as four daily charts that share one set of prepared rows. Dates
 * become short labels and money becomes numbers or null once, and then each chart picks its fields
 * by dataKey. A common wrapper supplies the panel, grid, axes and tooltip, and takes the lines,
 * area or bars as children. Options chosen by layout change the wording, tick format, legends and
 * colouring, while the rows stay the same.
 */
import type { ComponentProps, ReactNode } from "react";
import { Area, Bar, ComposedChart, Line } from "recharts";
import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { formatInteger, getCurrencySymbol, toNumberOrNull } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import {
  AreaGradient,
  BAR_RADIUS_TOP,
  CHART_COLORS,
  chartAreaProps,
  chartLineProps,
  useChartId,
  zeroSplitStroke,
} from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { Plot } from "#ui/chart/plot.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { formatMoneyTick, useCurrency } from "#ui/money/money-currency.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { repricerMoney } from "../parts/vocabulary.ts";

const LAYOUT_OPTIONS = byLayout(
  {
    // The minus goes before the currency symbol, so -5 with "$" gives "-$5" and not "$-5".
    formatTick: (value: number, sign: string) => `${value < 0 ? "-" : ""}${sign}${Math.abs(value)}`,
    movementTitle: "Price movement (average change of sent prices)",
    noShare: "No data",
    noChange: "No change sent",
    hasLegends: false,
    isTinted: true,
  },
  {
    formatTick: formatMoneyTick,
    movementTitle: "Price movement",
    noShare: "Unknown",
    noChange: "Unknown",
    hasLegends: true,
    isTinted: false,
  },
);

/** Reuse one formatter for all days, because creating one is slow. */
const DAY_FORMAT = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric", timeZone: "UTC" });

/**
 * Only the first ten characters count, so a full timestamp works too. The day is read as midnight
 * UTC and formatted in UTC, which keeps 2024-03-01 on March 1 for every user; in local time, zones
 * behind UTC would show February 29.
 */
function formatAnalyticsDay(day: string): string {
  const date = new Date(`${day.slice(0, 10)}T00:00Z`);
  // Formatting an invalid date throws a RangeError, so text that isn't a date is shown as it came.
  return Number.isNaN(date.getTime()) ? day : DAY_FORMAT.format(date);
}

const appendPercent = (value: number) => `${value}%`;
const { ink, positive, bar, bar2 } = CHART_COLORS;
/**
 * Spread into both bar series, so that they keep the same corners and width limit.
 */
const BAR_PROPS = { radius: BAR_RADIUS_TOP, maxBarSize: 14, isAnimationActive: false };

export function RepricerAnalyticsCharts({ series }: Pick<RepricerAnalytics, "series">) {
  // A missing amount becomes null and not 0, so that an unknown profit isn't plotted as a day that
  // broke even.
  const rows = series.map((it) => ({
    ...it,
    day: formatAnalyticsDay(it.day),
    revenue: toNumberOrNull(it.revenue),
    profit: toNumberOrNull(it.profit),
  }));
  const currency = useCurrency();
  const id = useChartId();
  // The suffix keeps this definition's ID apart from that of the area gradient, which uses the
  // bare ID on the same page.
  const profitStroke = zeroSplitStroke(
    `${id}-profit`,
    rows.map(({ profit }) => profit),
  );
  // Shared by the area and the line, so that both layouts plot the same field. With connectNulls,
  // days of 40, null and 60 are joined into one line instead of breaking at the null.
  const buyBoxShareProps = { dataKey: "buy_box_pct", name: "Buy Box share", connectNulls: true };
  return (
    <div className="grid gap-4 @4xl/main:grid-cols-3">
      <DailyChart
        rows={rows}
        wide
        title="Sales and estimated profit per day"
        description="Daily sales and estimated profit of the repriced SKUs; profit is missing on days with a sold unit that has no cost."
        legend={[
          { label: "Sales", color: ink },
          { label: "Estimated profit", color: positive },
        ]}
        axis={{ tickFormatter: (value) => LAYOUT_OPTIONS.formatTick(value, getCurrencySymbol(currency)) }}
        format={(value) => repricerMoney(value, currency)}
      >
        {profitStroke.defs}
        <Line dataKey="revenue" name="Sales" {...chartLineProps()} strokeWidth={2} />
        <Line
          dataKey="profit"
          name="Estimated profit"
          {...chartLineProps(positive)}
          stroke={LAYOUT_OPTIONS.isTinted ? profitStroke.stroke : positive}
        />
      </DailyChart>
      <DailyChart
        rows={rows}
        title="Buy Box ownership"
        description="Share of stored competitor observations per day in which you held the Buy Box."
        legend={[{ label: "Share of observations you held it", color: ink }]}
        axis={{ domain: [0, 100], ticks: [0, 25, 50, 75, 100], tickFormatter: appendPercent }}
        format={appendPercent}
        missingLabel={LAYOUT_OPTIONS.noShare}
      >
        <AreaGradient id={id} />
        {LAYOUT_OPTIONS.isTinted ? (
          <Area {...buyBoxShareProps} {...chartAreaProps(id)} />
        ) : (
          <Line {...buyBoxShareProps} {...chartLineProps()} />
        )}
      </DailyChart>
      <DailyChart
        rows={rows}
        bars
        title="Repricing activity"
        description="Decisions and price updates sent per day."
        legend={[
          { label: "Decisions", color: bar2, shape: "bar" },
          { label: "Price updates sent", color: bar, shape: "bar" },
        ]}
        axis={{ allowDecimals: false }}
        format={formatInteger}
      >
        <Bar dataKey="decisions" name="Decisions" fill={bar2} {...BAR_PROPS} />
        <Bar dataKey="price_updates" name="Price updates sent" fill={bar} {...BAR_PROPS} />
      </DailyChart>
      <DailyChart
        rows={rows}
        title={LAYOUT_OPTIONS.movementTitle}
        description="Average percentage change of the prices sent each day."
        legend={[{ label: "Average change of sent prices", color: ink }]}
        axis={{ tickFormatter: appendPercent }}
        format={appendPercent}
        missingLabel={LAYOUT_OPTIONS.noChange}
      >
        <Line
          dataKey="avg_price_change_pct"
          name="Average change"
          {...chartLineProps()}
          dot={{ r: 2, fill: ink, strokeWidth: 0 }}
        />
      </DailyChart>
    </div>
  );
}

interface DailyChartProps {
  /**
   * Only the day is required here. The plotted fields are named by dataKey in the children, so
   * this type doesn't catch a misspelt one.
   */
  rows: { day: string }[];
  title: string;
  description: string;
  /**
   * Appears only in the layout that has legends: among the panel's actions if the chart is wide,
   * otherwise above the plot.
   */
  legend: ComponentProps<typeof ChartLegend>["items"];
  /**
   * Spread after the wrapper's automatic width, so a width given here would replace it.
   */
  axis: ComponentProps<typeof ChartYAxis>;
  /**
   * Formats tooltip values. Axis ticks have their own formatter, so the two can differ, as they do
   * for sales.
   */
  format: (value: number) => ReactNode;
  /**
   * Tooltip text for a day without a value.
   */
  missingLabel?: string;
  /**
   * Makes the chart span all grid columns and raises its height from 176 to 256.
   */
  wide?: boolean;
  /**
   * Affects the tooltip only; the bars themselves come from the children.
   */
  bars?: boolean;
  /**
   * The series and any SVG definitions they use, placed inside the chart so that they read its
   * rows and axes.
   */
  children: ReactNode;
}

const DailyChart = ({
  rows,
  title,
  description,
  legend,
  axis,
  format,
  missingLabel,
  wide,
  bars,
  children,
}: DailyChartProps) => (
  <Panel
    as="figure"
    title={title}
    actions={LAYOUT_OPTIONS.hasLegends && wide && <ChartLegend items={legend} />}
    bodyClassName="grid content-end gap-1"
    className={wide ? "col-span-full" : undefined}
  >
    {LAYOUT_OPTIONS.hasLegends && !wide && <ChartLegend items={legend} />}
    <Plot label={description} height={wide ? 256 : 176}>
      <ComposedChart
        data={rows}
        accessibilityLayer={false}
        barGap={0}
        margin={{ top: 8, right: 8, bottom: 0, left: 0 }}
      >
        <ChartGrid />
        <ChartXAxis dataKey="day" minTickGap={32} />
        <ChartYAxis width="auto" {...axis} />
        <ChartTooltip isBarChart={bars} content={<ChartTip format={format} missingText={missingLabel} />} />
        {children}
      </ComposedChart>
    </Plot>
  </Panel>
);
