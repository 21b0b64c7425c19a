/*
 * Draws the distributions and weekly trends of a level. Each kind of chart has two variants, and
 * `byLayout` picks between them, so the panels needn't know the layout. Both variants take the
 * same props, and a kind's charts and notes share one height, which keeps panels steady when data
 * is missing.
 */
import type { Bucket, WeeklyValue } from "#core/api/records/common.ts";
import type { SubcategoryResearch } from "#core/api/records/market.ts";
import { ChartEmptyNote, EntityAreaChart, EntityBarChart } from "#features/sellers/entity-charts.tsx";
import { formatDollarsOr } from "#features/sellers/entity-format.ts";
import { MiniBarChart, WeeklyTrendChart } from "#ui/chart/mini-bar-chart.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel, PanelGrid, PanelSubhead } from "#ui/page/panel.tsx";

const BARS_HEIGHT = 160;
const TREND_HEIGHT = 180;

/**
 * Each entry has the field in the research, the heading and the chart's label. `as const` keeps
 * the field names literal, so that `research[field]` is typed as buckets.
 */
const DISTRIBUTIONS = [
  ["price_distribution", "Price ($)", "Products by price"],
  ["offers_distribution", "Competing offers", "Products by offer count"],
  ["bsr_distribution", "Sales rank", "Products by sales rank"],
] as const;

/**
 * Only the second variant replaces an empty list with a note; the first passes it on to its chart.
 */
const BucketChart = byLayout(
  ({ buckets, label }: { buckets: Bucket[]; label: string }) => (
    <MiniBarChart slanted data={buckets} xKey="label" yKey="count" label={label} height={BARS_HEIGHT} />
  ),
  ({ buckets, label }) =>
    buckets.length === 0 ? (
      <ChartEmptyNote height={BARS_HEIGHT}>No observations yet.</ChartEmptyNote>
    ) : (
      <EntityBarChart
        data={buckets}
        xKey="label"
        yKey="count"
        name="Products"
        tone="azure"
        ariaLabel={label}
        height={BARS_HEIGHT}
      />
    ),
);

/**
 * The second variant needs two weeks, as a single point makes no line. The first one ignores
 * `format`, which is in its type only because the variants share their props.
 */
const TrendChart = byLayout(
  ({ weeks, series }: { weeks: WeeklyValue[]; series: string; format: (value: number) => string }) => (
    <WeeklyTrendChart data={weeks} label={series} height={TREND_HEIGHT} />
  ),
  ({ weeks, series, format }) =>
    weeks.length < 2 ? (
      <ChartEmptyNote height={TREND_HEIGHT}>Not enough weeks observed for a trend yet.</ChartEmptyNote>
    ) : (
      <EntityAreaChart
        data={weeks}
        xKey="week"
        name={series}
        fmt={format}
        tone="azure"
        ariaLabel={`${series} by week`}
        height={TREND_HEIGHT}
      />
    ),
);

/**
 * In a narrow container, the first chart takes a full row and the other two share the next one.
 */
export const Distributions = ({ research, name }: { research: SubcategoryResearch; name: string }) => (
  <Panel
    title={`Distributions · ${name}`}
    bodyClassName="grid grid-cols-2 gap-4 @5xl/main:grid-cols-3 @max-5xl/main:*:first:col-span-full"
  >
    {DISTRIBUTIONS.map(([field, heading, label]) => (
      <div key={field}>
        <PanelSubhead>{heading}</PanelSubhead>
        <BucketChart buckets={research[field]} label={label} />
      </div>
    ))}
  </Panel>
);

/**
 * One trend with data is enough to show both panels. With 3 weeks of prices and none of offers,
 * the offers panel still appears, with an empty chart or a note. Without any weeks, nothing is
 * rendered.
 */
export const WeeklyTrends = ({
  research: { price_trend: prices, offers_trend: offers },
}: {
  research: SubcategoryResearch;
}) =>
  prices.length + offers.length > 0 && (
    <PanelGrid cols={2} align="rows">
      <Panel title="Median Featured Offer price by week">
        <TrendChart weeks={prices} series="Median price" format={(price) => formatDollarsOr(price)} />
      </Panel>
      <Panel title="Median competing offers by week">
        <TrendChart weeks={offers} series="Median offers" format={String} />
      </Panel>
    </PanelGrid>
  );
