/*
 * Draws monthly trend charts for a Keepa brand profile. A fixed table describes the charts, and
 * the tab joins each described series with the shared list of months before handing it to a chart
 * panel. Panels with too few values show a note in place of the chart.
 */
import { ChartEmptyNote, EntityAreaChart } from "#features/sellers/entity-charts.tsx";
import { formatCountOrUnknown, formatRankOrUnknown } from "#features/sellers/entity-format.ts";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { formatDecimalOrUnknown, formatDollarsOrUnknown } from "../parts/brand-format.ts";
import type { ProfileProps } from "./keepa-stat.tsx";

/**
 * `as const` keeps the series names as literal types, so `trends[series]` is checked against the
 * profile's fields.
 */
const TRENDS = [
  { series: "buy_box_median", label: "Buy Box price (monthly median)", format: formatDollarsOrUnknown },
  {
    series: "sales_rank_median",
    label: "Sales rank (monthly median, lower is better)",
    format: formatRankOrUnknown,
    reversed: true,
  },
  { series: "offers_median", label: "New offers (monthly median)", format: formatDecimalOrUnknown },
  {
    series: "bought_past_month_sum",
    label: "Bought in past month (sum over sample)",
    format: formatCountOrUnknown,
  },
] as const;

/**
 * A null value marks a month without a figure. It stays in the data, so the month isn't lost.
 */
interface KeepaBrandTrendChartProps {
  data: { month: string; value: number | null }[];
  label: string;
  format: (value: number) => string;
  reversed?: boolean;
}

/**
 * Counts months with a value, where 0 counts and null doesn't. Values of null, 5, null show the
 * note; 4, null, 6 draw a chart, and `connectNulls` carries the line across the gap.
 */
const KeepaBrandTrendChart = ({ data, label, format, reversed }: KeepaBrandTrendChartProps) => (
  <Panel title={label}>
    {data.filter(({ value }) => value !== null).length < 2 ? (
      <ChartEmptyNote>
        Not enough history for a trend. Keepa needs at least two months with a value.
      </ChartEmptyNote>
    ) : (
      <EntityAreaChart
        connectNulls
        data={data}
        xKey="month"
        name={label}
        fmt={format}
        reversed={reversed}
        tone="azure"
        ariaLabel={`${label}, monthly`}
      />
    )}
  </Panel>
);

/**
 * Months and values are matched by position, so each series must follow the order of
 * `trends.months`. A missing or shorter series is filled with null, and missing months give an
 * empty list, which leads to the note.
 */
export const TrendsTab = ({ profile: { trends } }: ProfileProps) => (
  <>
    <PanelGrid cols={2}>
      {TRENDS.map(({ series, ...chartProps }) => (
        <KeepaBrandTrendChart
          key={series}
          {...chartProps}
          data={(trends.months ?? []).map((month, i) => ({ month, value: trends[series]?.[i] ?? null }))}
        />
      ))}
    </PanelGrid>
    {trends.note && (
      <Panel title="About these trends">
        <p className="text-copy text-ink-2">{trends.note}</p>
      </Panel>
    )}
  </>
);
