/*
 * Turns a daily profit trend into a line chart of sales and fees and a bar chart of units. The
 * panel first counts the days that have any figure and draws the charts from two such days up;
 * below that it shows a message. Chart rows and totals take separate paths: rows are blanked after
 * the latest posted day and have their fees made positive, while totals are summed from the raw
 * trend points. Both charts share the same rows, so their days line up.
 */
import type { UseQueryResult } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { Bar, Line } from "recharts";
import type { LabelledPeriod, ProfitTrend } from "#core/api/records/business-analytics.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCurrency, formatInteger, toNumberOrNull } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartTooltip, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { BAR_RADIUS_TOP, CHART_COLORS, chartLineProps } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { formatDayRange } from "#ui/money/money.ts";
import { Panel } from "#ui/page/panel.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { NotEnoughData } from "#ui/status/states.tsx";
import { MoneyAxis } from "../../parts/money-axis.tsx";
import { isAfterLatestPostedDay, latestPostedDay } from "../provenance.ts";
import { BucketChart } from "../trend/trend-parts.tsx";

/**
 * The period is used just for the dates in the description; the points come from the query, which
 * loads on its own. The panel and its title therefore show while the query is still loading.
 */
export const DailyActivity = ({
  query,
  period,
}: {
  query: UseQueryResult<ProfitTrend>;
  period: LabelledPeriod;
}) => (
  <Panel
    title="Daily activity"
    description={`Sales, Amazon fees and units per day, ${formatDayRange(period.start, period.end)}.`}
  >
    <QueryContent query={query} dataName="daily activity" loading={<LoadingBlock className="h-64" />}>
      {(trend) => {
        // A day counts as soon as one of the three figures is a number other than zero. Null, zero
        // and text that isn't a number all turn out falsy after Number(), so a day with just a fee
        // of "-4.10" counts and a day with nothing but zeros doesn't.
        const activeDayCount = trend.points.filter(
          ({ revenue, fees, units }) => Number(revenue) || Number(fees) || Number(units),
        ).length;
        return activeDayCount >= 2 ? (
          <DailyActivityCharts trend={trend} />
        ) : (
          <NotEnoughData title="Not enough days to chart">
            {activeDayCount === 0
              ? "No day in this period has posted activity yet."
              : "Only one day has posted activity."}
          </NotEnoughData>
        );
      }}
    </QueryContent>
  </Panel>
);

/** Days that aren't posted yet have no figures, so the chart has a gap instead of days without sales. */
function trendExportRows({ points, provenance }: ProfitTrend) {
  // Looked up once for the whole trend, then compared with the day of each point.
  const latestDay = latestPostedDay(provenance);
  return points.map(({ bucket_start: day, label, revenue, fees, units }) => {
    // The day decides before the value does: after the latest posted day even a reported 0 becomes
    // null.
    const getPostedValue = (value: unknown) =>
      isAfterLatestPostedDay(day, latestDay) ? null : toNumberOrNull(value);
    return {
      day,
      label,
      revenue: getPostedValue(revenue),
      fees: getPostedValue(fees),
      units: getPostedValue(units),
    };
  });
}

/** Fees are negative, but drawn as positive amounts. */
const dailyActivityRows = (trend: ProfitTrend) =>
  trendExportRows(trend).map((row) => ({ ...row, fees: row.fees && Math.abs(row.fees) }));

/**
 * One layout shows the point's label as it is, the other builds a heading from the day. The
 * "T00:00" makes the date parse as local time. A bare "2026-03-11" is parsed as UTC and would show
 * as Mar 10 anywhere west of it.
 */
const formatHeading = byLayout<(label: string, row: { day: string }) => string>(
  (label) => label,
  (_, { day }) =>
    new Date(`${day}T00:00`).toLocaleDateString(undefined, {
      weekday: "short",
      month: "short",
      day: "numeric",
    }),
);

function DailyActivityCharts({ trend }: { trend: ProfitTrend }) {
  const { currency } = trend.provenance;
  // Null and 0 fees pass through the sign change untouched, so a gap stays a gap: -12.5 becomes
  // 12.5, null stays null.
  const rows = dailyActivityRows(trend);
  const formatMoney = (amount: number) => formatCurrency(amount, currency);
  // Sums the raw points, not the chart rows, so fees keep their sign here and missing figures add
  // 0. Fees of "-3", null and "-2" add up to -5.
  const getTotal = (field: "revenue" | "fees" | "units") =>
    sumBy(trend.points, (point) => Number(point[field] ?? 0));
  const sales = formatMoney(getTotal("revenue"));
  const fees = formatMoney(getTotal("fees"));
  const units = getTotal("units");
  // Counts the days of the trend, including those without posted figures. The text is read out on
  // its own and again as part of the first chart's label.
  const summary = `${rows.length} days. Sales ${sales}, Amazon fees ${fees}, ${units} units.`;
  return (
    <div className="grid gap-x-10 gap-y-6 @4xl:grid-cols-[3fr_2fr]">
      <p className="sr-only">{summary}</p>
      <DailyFigure
        caption="Sales and Amazon fees per day"
        label={`Daily sales and Amazon fees chart. ${summary}`}
        totals={
          <ChartLegend
            items={[
              { label: "Sales", color: CHART_COLORS.ink, value: sales },
              { label: "Amazon fees", color: CHART_COLORS.ink2, value: fees },
            ]}
          />
        }
      >
        <BucketChart points={rows} height={220}>
          <MoneyAxis width={48} currency={currency} values={rows.flatMap((row) => [row.revenue, row.fees])} />
          <ChartTooltip content={<ChartTip format={formatMoney} renderHeading={formatHeading} />} />
          <Line name="Sales" dataKey="revenue" type="monotone" {...chartLineProps()} strokeWidth={2} />
          <Line name="Amazon fees" dataKey="fees" type="monotone" {...chartLineProps(CHART_COLORS.ink2)} />
        </BucketChart>
      </DailyFigure>
      <DailyFigure
        caption="Units sold per day"
        label={`Units sold per day. ${formatInteger(units)} units over ${rows.length} days.`}
        totals={
          <span className="text-ink-2">
            Total <b className="font-medium text-ink">{formatInteger(units)}</b>
          </span>
        }
      >
        <BucketChart points={rows} height={220}>
          <ChartYAxis width={40} allowDecimals={false} />
          <ChartTooltip
            isBarChart
            content={<ChartTip format={formatInteger} renderHeading={formatHeading} />}
          />
          <Bar
            name="Units"
            dataKey="units"
            fill={CHART_COLORS.bar}
            radius={BAR_RADIUS_TOP}
            maxBarSize={18}
            isAnimationActive={false}
          />
        </BucketChart>
      </DailyFigure>
    </div>
  );
}

/**
 * The label has to say in words what the chart shows, because assistive technology treats the
 * content of an element with the role "img" as one picture.
 */
interface DailyFigureProps {
  caption: string;
  label: string;
  totals: ReactNode;
  children: ReactNode;
}

/**
 * The totals sit in the caption, outside the "img" element, so they remain readable as text.
 */
const DailyFigure = ({ caption, label, totals, children }: DailyFigureProps) => (
  <figure className="grid grid-cols-1 content-between">
    <figcaption className="mb-2 flex flex-wrap items-center justify-between gap-x-4 gap-y-1 text-label">
      <span className="font-medium">{caption}</span>
      {totals}
    </figcaption>
    <div role="img" aria-label={label}>
      {children}
    </div>
  </figure>
);
