/*
 * Draws two panels from a competition result: a bar chart with the number of offers in each price
 * bucket, and weekly trends of the Featured Offer price and the offer count. The buckets and
 * weekly values arrive ready to plot in `result`, so nothing is computed here. A panel with
 * nothing to plot shows a sentence instead.
 */
import type { WeeklyValue } from "#core/api/records/common.ts";
import type { CompetitionResult } from "#core/api/records/market.ts";
import { EntityAreaChart } from "#features/sellers/entity-charts.tsx";
import { formatMoneyOrUnknown } from "#features/sellers/entity-format.ts";
import { MiniBarChart } from "#ui/chart/mini-bar-chart.tsx";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";

export function CompetitionCharts({ result }: { result: CompetitionResult }) {
  // The two trends share one empty state, which needs both lists to be empty. With 0 price weeks
  // and 5 offer weeks, both charts are rendered and the price chart gets an empty array.
  const { price_distribution: buckets, price_trend: prices, offers_trend: offers } = result;
  return (
    <PanelGrid cols={2} align="rows">
      <Panel
        title="Offer price distribution"
        headingAs="h3"
        description="How the current offers price against the Featured Offer."
      >
        {buckets.length === 0 ? (
          <MutedParagraph>No prices to chart.</MutedParagraph>
        ) : (
          <MiniBarChart slanted data={buckets} xKey="label" yKey="count" label="Offers" height={200} />
        )}
      </Panel>
      <Panel
        title="Observed trends"
        headingAs="h3"
        description="Weekly medians from the times Zanquill looked at this listing."
      >
        {prices.length + offers.length === 0 ? (
          <MutedParagraph>Trends appear after Zanquill has observed this listing over time.</MutedParagraph>
        ) : (
          <div className="grid grid-cols-2 gap-4">
            <ObservedTrendChart title="Featured Offer price" weeks={prices} format={formatMoneyOrUnknown} />
            <ObservedTrendChart title="Offers" weeks={offers} format={String} />
          </div>
        )}
      </Panel>
    </PanelGrid>
  );
}

interface ObservedTrendChartProps {
  title: string;
  weeks: WeeklyValue[];
  /**
   * Turns a plotted number into text: a money formatter for prices, plain `String` for counts.
   */
  format: (value: number) => string;
}

const ObservedTrendChart = ({ title, weeks, format }: ObservedTrendChartProps) => (
  <figure>
    <figcaption className="mb-1 text-ink-2 text-label">{title}</figcaption>
    <EntityAreaChart
      data={weeks}
      xKey="week"
      name={title}
      ariaLabel={`${title} by week`}
      fmt={format}
      height={176}
    />
  </figure>
);
