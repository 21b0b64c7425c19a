/*
 * Builds two tabs of a Keepa brand profile, one for Buy Box prices and one for offer competition.
 * Both hand their figures, a summary sentence and a details body to one shared two-panel layout,
 * which alone decides where the summary goes. Values pass through the "OrUnknown" formatters
 * before display, so the tabs don't test single figures for null themselves. The data comes in
 * through the profile prop, and nothing here fetches or keeps state.
 */
import type { ReactNode } from "react";
import { ChartEmptyNote, EntityBarChart } from "#features/sellers/entity-charts.tsx";
import { formatPercentOrUnknown, formatRankOrUnknown } from "#features/sellers/entity-format.ts";
import { ValueOrUnknown } from "#features/sellers/entity-parts.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { StatGrid } from "#ui/display/stat-grid.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { formatDecimalOrUnknown, formatDollarsOrUnknown } from "../parts/brand-format.ts";
import { KeepaStat, type ProfileProps } from "./keepa-stat.tsx";

/**
 * Evaluated once when the module loads, so both tabs put the summary in the same place and a later
 * render doesn't reconsider it.
 */
const SUMMARY_POSITION = byLayout({ isInFirstPanel: true }, { isInFirstPanel: false });
/**
 * Matched against the `key` of each score factor. The list only selects: rows appear in the order
 * of `score.factors`, and a name here that matches no factor adds no row.
 */
const COMPETITION_FACTORS = ["competition", "amazon", "reviews"];

interface FiguresAndDetailsProps {
  figuresTitle: string;
  detailsTitle: string;
  /**
   * Rendered inside a four-column `StatGrid`, so pass the stats in a fragment without a grid of
   * their own.
   */
  figures: ReactNode;
  /**
   * Shown between the figures and the details: at the end of the first panel or the start of the second, depending on
   * the layout.
   */
  summary: string;
  children: ReactNode;
}

/**
 * The two tests of `isInFirstPanel` are opposites, so the summary appears exactly once. When it is
 * true, the paragraph renders and the second panel's description is `false`; when it is false, the
 * reverse holds. Change both together.
 */
const FiguresAndDetails = ({
  figuresTitle,
  detailsTitle,
  figures,
  summary,
  children,
}: FiguresAndDetailsProps) => (
  <>
    <Panel title={figuresTitle}>
      <StatGrid cols={4} className="@2xl:@max-3xl:grid-cols-2">
        {figures}
      </StatGrid>
      {SUMMARY_POSITION.isInFirstPanel && <p className="text-ink-3 text-label">{summary}</p>}
    </Panel>
    <Panel title={detailsTitle} description={!SUMMARY_POSITION.isInFirstPanel && summary}>
      {children}
    </Panel>
  </>
);

/**
 * Labels separate sampled prices from figures for all products, because `range` holds both:
 * `avg_all_products` sits beside the sample's min, median and max. Missing buckets and an empty
 * list both fail the `?.length` test and show the note instead of an empty chart.
 */
export const PricingTab = ({ profile: { price_range: range, insights } }: ProfileProps) => (
  <FiguresAndDetails
    figuresTitle="Buy Box prices"
    detailsTitle="Price distribution (sample)"
    summary={`Average Buy Box deviation over 30 days: ${formatDollarsOrUnknown(insights.avg_buy_box_deviation)} (Keepa, all products).`}
    figures={
      <>
        <KeepaStat label="Lowest Buy Box (sample)" value={formatDollarsOrUnknown(range.min)} />
        <KeepaStat label="Median Buy Box (sample)" value={formatDollarsOrUnknown(range.median)} />
        <KeepaStat label="Highest Buy Box (sample)" value={formatDollarsOrUnknown(range.max)} />
        <KeepaStat
          label="Average, all products"
          value={formatDollarsOrUnknown(range.avg_all_products)}
          hint="Keepa's average current Buy Box across every product it tracks for the brand."
        />
      </>
    }
  >
    {range.buckets?.length ? (
      <EntityBarChart
        data={range.buckets}
        xKey="label"
        yKey="count"
        name="Products"
        tone="azure"
        ariaLabel="Products per price range"
      />
    ) : (
      <ChartEmptyNote>No current prices in the sample.</ChartEmptyNote>
    )}
  </FiguresAndDetails>
);

/**
 * Inside the `map`, `score` is the single factor's score and hides the profile's `score` object of
 * the same name. The `??` replaces only a null or undefined factor value with "missing", so a
 * value of 0 is still shown as 0.
 */
export const CompetitionTab = ({ profile: { insights, score } }: ProfileProps) => (
  <FiguresAndDetails
    figuresTitle="Offers"
    detailsTitle="Competition factors"
    summary={`Sales rank range across the brand: best ${formatRankOrUnknown(insights.best_rank)}, worst ${formatRankOrUnknown(insights.worst_rank)}.`}
    figures={
      <>
        <KeepaStat label="New offers per product" value={formatDecimalOrUnknown(insights.avg_offers_new)} />
        <KeepaStat label="FBA offers per product" value={formatDecimalOrUnknown(insights.avg_offers_fba)} />
        <KeepaStat label="FBM offers per product" value={formatDecimalOrUnknown(insights.avg_offers_fbm)} />
        <KeepaStat label="Sold by Amazon" value={formatPercentOrUnknown(insights.sold_by_amazon_pct, 1)} />
      </>
    }
  >
    <KeyValueList>
      {score.factors
        .filter(({ key }) => COMPETITION_FACTORS.includes(key))
        .map(({ key, label, explanation, score, value }) => (
          <KeyValueRow key={key} label={label} hint={explanation} detail={value ?? "missing"}>
            <ValueOrUnknown v={formatDecimalOrUnknown(score)} />
          </KeyValueRow>
        ))}
    </KeyValueList>
  </FiguresAndDetails>
);
