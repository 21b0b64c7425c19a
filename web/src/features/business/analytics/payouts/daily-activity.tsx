import type { UseQueryResult } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { Bar, Line } from "recharts";
import type { LabelledDays, ProfitTrend } from "#core/api/records/business-analytics.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { formatCurrency, formatInteger, toNumberOrNull } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartTooltip, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { BAR_RADIUS_TOP, CHART_COLORS, chartLineProps } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { formatDayRange } from "#ui/money/money.ts";
import { Panel } from "#ui/page/panel.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { NotEnoughData } from "#ui/status/states.tsx";
import { MoneyAxis } from "../../parts/money-axis.tsx";
import { isAfterLatestPostedDay, latestPostedDay } from "../provenance.ts";
import { BucketChart } from "../trend/trend-parts.tsx";

export const DailyActivity = ({
  query,
  days,
}: {
  query: UseQueryResult<ProfitTrend>;
  days: LabelledDays;
}) => (
  <Panel
    title="Daily activity"
    description={`Sales, Amazon fees and units per day, ${formatDayRange(days.start, days.end)}.`}
  >
    <Answered query={query} thing="daily activity" loading={<LoadingBlock className="h-64" />}>
      {(trend) => {
        const posted = trend.points.filter(({ revenue, fees, units }) =>
          [revenue, fees, units].some(Number),
        ).length;
        return posted >= 2 ? (
          <DailyActivityCharts trend={trend} />
        ) : (
          <NotEnoughData title="Not enough days to chart">
            {posted === 0
              ? "No day in this period has posted activity yet."
              : "Only one day has posted activity."}
          </NotEnoughData>
        );
      }}
    </Answered>
  </Panel>
);

/** Days that aren't posted yet have no figures, so the chart has a gap instead of days without sales. */
function trendExportRows({ points, provenance }: ProfitTrend) {
  const latest = latestPostedDay(provenance);
  return points.map(({ bucket_start: day, label, revenue, fees, units }) => {
    const posted = (value: unknown) => (isAfterLatestPostedDay(day, latest) ? null : toNumberOrNull(value));
    return { day, label, revenue: posted(revenue), fees: posted(fees), units: posted(units) };
  });
}

/** Fees are negative, but drawn as positive amounts. */
const dailyActivityRows = (trend: ProfitTrend) =>
  trendExportRows(trend).map((row) => ({ ...row, fees: row.fees && Math.abs(row.fees) }));

const headingOf = byLayout<(label: string, row: { day: string }) => string>(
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
  const rows = dailyActivityRows(trend);
  const money = (amount: number) => formatCurrency(amount, currency);
  const total = (field: "revenue" | "fees" | "units") =>
    sumOf(trend.points, (point) => Number(point[field] ?? 0));
  const [sales, fees, units] = [money(total("revenue")), money(total("fees")), total("units")];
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
          <ChartTooltip content={<ChartTip format={money} chip={headingOf} />} />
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
          <ChartTooltip bars content={<ChartTip format={formatInteger} chip={headingOf} />} />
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

interface DailyFigureProps {
  caption: string;
  label: string;
  totals: ReactNode;
  children: ReactNode;
}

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
