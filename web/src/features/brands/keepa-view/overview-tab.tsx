/*
 * Presents a brand profile's main figures and opportunity score, both in the page header and on
 * the Overview tab. BRAND_HEADER.hasFigures decides where the main figures go: ResearchedBrand
 * puts them in the header when it is set, and OverviewTab adds them to its own grid when it isn't.
 * Values that Keepa didn't supply are turned into text by the formatters, so a partly filled
 * profile still renders.
 */
import {
  formatCountOrUnknown,
  formatPercentOrUnknown,
  UNKNOWN_TEXT,
} from "#features/sellers/entity-format.ts";
import { OpportunityVerdict } from "#features/sellers/opportunity-score.tsx";
import { StatGrid } from "#ui/display/stat-grid.tsx";
import { FactorScore } from "#ui/money/score.tsx";
import { Panel } from "#ui/page/panel.tsx";
import {
  describePriceChange,
  formatCoverage,
  formatDecimalOrUnknown,
  formatDollarsOrUnknown,
} from "../parts/brand-format.ts";
import { BRAND_HEADER, BrandScore } from "../parts/brand-score.tsx";
import { KeepaStat, type ProfileProps } from "./keepa-stat.tsx";

/**
 * Shared by the header figure and the score card, so both explain a missing score in the same
 * words.
 */
const UNKNOWN_SCORE_REASON = "Keepa returned too little data to score this brand.";
/**
 * The sign runs against intuition: a positive number means prices fell. The figures go to
 * describePriceChange unchanged, so its wording has to follow the same convention as this hint.
 */
const PRICE_CHANGE_HINT =
  "Keepa's average per-product Buy Box change. Keepa reports a positive value when the typical product became cheaper.";

/**
 * Returns a fragment, so its three figures become direct items of whichever container they are
 * placed in. Each average is formatted separately, so a missing 90-day value doesn't hide the
 * 365-day one.
 */
const MainFigures = ({ profile: { asin_total, insights } }: ProfileProps) => (
  <>
    <KeepaStat label="Products Keepa tracks" value={formatCountOrUnknown(asin_total)} />
    <KeepaStat
      label="Average Buy Box"
      value={formatDollarsOrUnknown(insights.avg_buy_box)}
      note={`90 days ${formatDollarsOrUnknown(insights.avg_buy_box_90d)} · 365 days ${formatDollarsOrUnknown(insights.avg_buy_box_365d)}`}
    />
    <KeepaStat
      label="Average rating"
      value={formatDecimalOrUnknown(insights.avg_rating, " / 5")}
      note={`${formatCountOrUnknown(insights.avg_review_count)} reviews per product`}
    />
  </>
);

/**
 * Passes its own reason to KeepaStat, since a missing score comes from too little data and not
 * from one absent Keepa value.
 */
export const HeaderFigures = ({ profile }: ProfileProps) => (
  <>
    <KeepaStat
      label="Brand opportunity"
      value={formatDecimalOrUnknown(profile.score.score, " / 10")}
      reason={UNKNOWN_SCORE_REASON}
      note={<OpportunityVerdict score={profile.score.score} />}
    />
    <MainFigures profile={profile} />
  </>
);

/**
 * The header and this tab test the same flag in opposite ways, so the main figures appear in one
 * place and not twice. Change both tests together, or the figures will be doubled or lost.
 */
export function OverviewTab({ profile }: ProfileProps) {
  // Here score is the whole record and score.score the number within it. BrandScore gets the
  // number with its coverage and note, while FactorScore gets the full record.
  const { score, insights } = profile;
  return (
    <>
      <div className="grid gap-4 xl:grid-cols-[1fr_2fr]">
        <BrandScore
          title="Brand opportunity score"
          score={score.score}
          unknownReason={UNKNOWN_SCORE_REASON}
          figures={{
            "Factors with data": formatCoverage(score.coverage),
            "Main category": profile.main_category ?? UNKNOWN_TEXT,
          }}
          footnote={score.note}
        />
        <Panel title="Brand at a glance">
          <StatGrid cols={3}>
            {!BRAND_HEADER.hasFigures && <MainFigures profile={profile} />}
            <KeepaStat label="Sellers with offers" value={formatCountOrUnknown(insights.seller_count)} />
            <KeepaStat
              label="Buy Box fulfilled by Amazon"
              value={formatPercentOrUnknown(insights.fba_pct, 1)}
              hint="Share of the brand's products whose current Buy Box offer is FBA."
            />
            <KeepaStat
              label="Sold by Amazon"
              value={formatPercentOrUnknown(insights.sold_by_amazon_pct, 1)}
              hint="Share of the brand's products that Amazon itself sells now."
            />
            <KeepaStat
              label="Price change, 30 days"
              value={describePriceChange(insights.price_change_30d_pct)}
              hint={PRICE_CHANGE_HINT}
            />
            <KeepaStat
              label="Price change, 90 days"
              value={describePriceChange(insights.price_change_90d_pct)}
              hint={PRICE_CHANGE_HINT}
            />
          </StatGrid>
          <p className="text-ink-3 text-label">
            Not available: sales, revenue and market share (no licensed source provides them). “Bought in past
            month” is Amazon's own bracketed figure for a product (for example 1,000+), not a sales estimate.
          </p>
        </Panel>
      </div>
      <Panel as="div" title="Brand Opportunity Score">
        <FactorScore score={score} />
      </Panel>
    </>
  );
}
