/*
 * Builds the overview of one observed brand from a record that the parent has already loaded. It
 * prepares four sections as nodes and hands them to a layout component, which decides only where
 * they go. The score explanation, the unavailable figures and the coverage note follow in either
 * layout. The "View all" buttons report a tab name through onTabChange, so the parent has to own
 * the selected tab.
 */
import { ArrowRight } from "lucide-react";
import type { ReactNode } from "react";
import type { BrandRow, ObservedBrand } from "#core/api/records/brands.ts";
import type { WeeklyValue } from "#core/api/records/common.ts";
import { ChartEmptyNote, EntityAreaChart } from "#features/sellers/entity-charts.tsx";
import {
  formatCountOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
} from "#features/sellers/entity-format.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { FactorScore } from "#ui/money/score.tsx";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { formatDollarsOrUnknown, formatNumberOrUnknown, priceOrUnknown } from "../parts/brand-format.ts";
import { BRAND_HEADER, BrandScore } from "../parts/brand-score.tsx";
import { CHART_STYLE } from "./chart-tone.ts";
import { ObservedSubcategoriesTable } from "./observed-categories.tsx";
import { ObservedProductsList } from "./observed-products-list.tsx";
import { ObservedSellersTable } from "./observed-sellers.tsx";

/**
 * Looked up with the keys of record.unavailable. A key without an entry here is still listed under
 * its raw name, so the reason given for it isn't lost.
 */
const UNAVAILABLE_FIGURE_LABELS = new Map([
  ["estimated_sales", "Estimated sales"],
  ["estimated_revenue", "Estimated revenue"],
  ["reviews", "Reviews and ratings"],
  ["market_share", "Market share"],
]);

/**
 * The type makes the caller supply all four sections, but it can't make a layout render them. A
 * section added here has to be placed in both layouts by hand, or it goes missing from one without
 * a compile error.
 */
type OverviewSections = Record<"score" | "products" | "tables" | "trends", ReactNode>;

const OverviewLayout = byLayout(
  ({ score, products, tables, trends }: OverviewSections) => (
    <>
      <div className="@container">
        <div className="grid gap-4 @5xl:grid-cols-[18rem_minmax(0,1fr)]">
          {score}
          {products}
        </div>
      </div>
      {tables}
      <PanelGrid cols={2}>{trends}</PanelGrid>
    </>
  ),
  ({ score, products, tables, trends }: OverviewSections) => (
    <>
      {products}
      <PanelGrid cols={2}>
        {score}
        <div className="grid gap-4">{trends}</div>
      </PanelGrid>
      {tables}
    </>
  ),
);

/**
 * Compares with undefined instead of testing for a truthy count, so 0 still gives "View all 0".
 * The subcategories button passes no count and reads "View all".
 */
const ViewAllButton = ({ count, onClick }: { count?: number; onClick: () => void }) => (
  <Button variant="plain" size="sm" onClick={onClick}>
    {count === undefined ? "View all" : `View all ${formatInteger(count)}`}
    <ArrowRight aria-hidden="true" />
  </Button>
);

export function ObservedBrandOverview({
  record,
  onTabChange,
}: {
  record: ObservedBrand;
  /**
   * Expects a key of the parent's tab list, such as "products" or "sellers". As the type is a
   * plain string, the compiler won't notice when a key is renamed there.
   */
  onTabChange: (tab: string) => void;
}) {
  // The button counts come from the full arrays, while the two tables are passed a limit of 5.
  // With 23 sellers, the button reads "View all 23" above the shortened table.
  const { summary, products, sellers } = record;
  return (
    <>
      <OverviewLayout
        score={<OpportunityScore summary={summary} />}
        products={
          <ObservedProductsList
            compact
            title="Product opportunities"
            brand={summary.brand}
            products={products}
            actions={<ViewAllButton count={products.length} onClick={() => onTabChange("products")} />}
          />
        }
        tables={
          <PanelGrid cols={2}>
            <Panel
              flush
              title="Subcategories"
              actions={<ViewAllButton onClick={() => onTabChange("subcategories")} />}
            >
              <ObservedSubcategoriesTable record={record} limit={5} />
            </Panel>
            <Panel
              flush
              title="Top sellers observed"
              description={record.sellers_note}
              actions={<ViewAllButton count={sellers.length} onClick={() => onTabChange("sellers")} />}
            >
              <ObservedSellersTable record={record} limit={5} />
            </Panel>
          </PanelGrid>
        }
        trends={
          <>
            <Panel
              title="Featured Offer price trend"
              description="Weekly median of prices Zanquill observed (last 90 days)."
            >
              <ObservedTrendChart money data={record.price_trend} label="Median Featured Offer price" />
            </Panel>
            <Panel
              title="Competing offers trend"
              description="Weekly median of offer counts Zanquill observed (last 90 days)."
            >
              <ObservedTrendChart data={record.offers_trend} label="Median competing offers" />
            </Panel>
          </>
        }
      />
      <PanelGrid cols={2}>
        <Panel title="How the score is calculated">
          <FactorScore score={record.score} />
        </Panel>
        <div className="grid gap-4">
          <Panel title="Not available for this brand">
            <KeyValueList>
              {Object.entries(record.unavailable).map(([key, reason]) => (
                <KeyValueRow key={key} label={UNAVAILABLE_FIGURE_LABELS.get(key) ?? key} hint={reason}>
                  <MutedText>Unavailable</MutedText>
                </KeyValueRow>
              ))}
            </KeyValueList>
          </Panel>
          <Panel title="Coverage">
            <p className="text-copy text-ink-2">{record.coverage_note}</p>
          </Panel>
        </div>
      </PanelGrid>
    </>
  );
}

/**
 * The two conditional spreads complement each other. When the page header shows the product count,
 * average price and offers, this card leaves them out and adds the price variation instead.
 * Spreading false adds no keys, which is what allows a condition inside the object. The figures
 * are written in their display order, so a new one belongs where it should appear.
 */
const OpportunityScore = ({ summary }: { summary: BrandRow }) => (
  <BrandScore
    title="Opportunity score"
    score={summary.opportunity}
    unknownReason="Not enough observations to score this brand yet. Research it to observe more listings."
    figures={{
      ...(!BRAND_HEADER.hasFigures && {
        "Products observed": formatCountOrUnknown(summary.products),
        "Average price": priceOrUnknown(summary.avg_price),
        "Avg competing offers": formatNumberOrUnknown(summary.avg_offers),
      }),
      "Amazon on listings": formatPercentOrUnknown(summary.amazon_pct),
      "Median sales rank": formatRankOrUnknown(summary.median_bsr),
      "Your eligibility": formatPercentOrUnknown(summary.eligible_pct),
      ...(BRAND_HEADER.hasFigures && {
        "Price variation, 90d": formatPercentOrUnknown(summary.price_stability_pct, 1),
      }),
    }}
    footnote="A ranking aid built from observed competition, Amazon presence, demand indicator, price stability, offer concentration and your eligibility. Not a profit prediction."
  />
);

/**
 * Shared by the chart and the note that stands in for it, so the panel keeps its height when a
 * trend becomes available.
 */
const CHART_HEIGHT = 160;

/**
 * A line needs two points, so a single weekly entry gives the note and two give the chart. The
 * test counts entries and doesn't look at their values.
 */
const ObservedTrendChart = ({
  data,
  label,
  money,
}: {
  data: WeeklyValue[];
  label: string;
  /**
   * Formats the chart's values as dollars. When left out, they become plain text, which suits
   * offer counts.
   */
  money?: boolean;
}) =>
  data.length < 2 ? (
    <ChartEmptyNote height={CHART_HEIGHT}>
      Not enough observations yet for a trend (needs two weeks). Research the brand again next week to start
      one.
    </ChartEmptyNote>
  ) : (
    <EntityAreaChart
      data={data}
      xKey="week"
      name={label}
      tone={CHART_STYLE.tone}
      fmt={money ? formatDollarsOrUnknown : String}
      height={CHART_HEIGHT}
      ariaLabel={`${label}, weekly median of Zanquill observations`}
    />
  );
