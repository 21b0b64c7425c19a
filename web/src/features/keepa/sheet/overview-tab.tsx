/*
 * Renders the overview of one Keepa analysis as a stack of panels, all fed from the same
 * `analysis` prop. Current figures come first, then at-a-glance facts, two history charts and the
 * profit simulator. Nothing is fetched or stored in this code: each section destructures the part
 * it needs and formats it while rendering. Figures Keepa lacks stay in place with a reason instead
 * of being dropped, so the layout doesn't depend on how complete the data is.
 */
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { formatCurrency } from "#shared/format.ts";
import { Metric, SummaryBand } from "#ui/display/figure.tsx";
import { OpenOnAmazonButton } from "#ui/product/product-links.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { KeepaTokenLine } from "../keepa-notices.tsx";
import { KeepaFactsGrid, KeepaValue } from "../rows/keepa-facts.tsx";
import { formatKeepaFigure, formatScore, KEEPA_FIGURES } from "../rows/keepa-figures.ts";
import { KeepaPanel } from "./keepa-panel.tsx";
import { KeepaTimeRangePanel } from "./keepa-time-range-panel.tsx";
import { ProductRiskBadge } from "./product-risk-badge.tsx";
import { HistoricalProfitSimulator } from "./profit-simulator.tsx";

type Props = { analysis: KeepaProductAnalysis };

/**
 * The two charts share `analysis.series` and differ only in `keys`. Sales rank has its own chart
 * because its values are positions in a ranking, not dollars, and would not fit a price axis.
 */
export const OverviewTab = ({ analysis }: Props) => (
  <>
    <ProductSummary analysis={analysis} />
    <AtAGlancePanel analysis={analysis} />
    <KeepaTimeRangePanel
      title="Price history"
      series={analysis.series}
      keys={["BUY_BOX_SHIPPING", "AMAZON", "NEW", "NEW_FBA", "USED"]}
    />
    <KeepaTimeRangePanel title="Sales rank history" series={analysis.series} keys={["SALES"]} />
    <HistoricalProfitSimulator analysis={analysis} />
  </>
);

function ProductSummary({ analysis: { summary, demand } }: Props) {
  // Formatted once and used twice. When there is no price, the section's `aria-label` says
  // "unknown" while the visible metric gives `unknownReason`, so both need the missing value to
  // stay nullish here and not become a placeholder text.
  const price = formatCurrency(summary.buy_box);
  return (
    <section aria-label={`Buy Box now (incl. shipping): ${price ?? "unknown"}`} className="grid gap-2">
      <SummaryBand label="Buy Box and demand">
        <Metric
          hero
          label="Buy Box now"
          hint="Including shipping, at Keepa's latest observation."
          value={<KeepaValue value={price} unknownReason="Keepa observed no Buy Box offer" />}
        />
        <Metric
          label="90-day average"
          hint="The Buy Box price averaged over the past 90 days of Keepa's history."
          value={<KeepaValue {...formatKeepaFigure("buy_box_avg_90d", summary.buy_box_avg_90d)} />}
        />
        <Metric
          label="Sales rank"
          hint="Amazon's relative ranking in the category; a lower number means more recent sales, not a sales count."
          value={<KeepaValue {...formatKeepaFigure("bsr", summary.bsr)} />}
        />
        <Metric
          label="Bought / month"
          hint="Amazon's bracketed “bought in past month” figure (for example 1K+), not an exact count."
          value={<KeepaValue {...formatKeepaFigure("monthly_sold", demand.monthly_sold)} />}
        />
      </SummaryBand>
      <p className="text-ink-3 text-label">
        Averages are historical; sales rank and bought / month are not counts of sales.
      </p>
    </section>
  );
}

/**
 * `fba_fee` is in cents, so 350 becomes 3.5 before formatting. The `fba_fee &&` guard matters
 * because `null / 100` is 0 in JavaScript, which would show a missing fee as a free one; a real 0
 * still passes through as 0. The competition score takes its `unknownReason` from `KEEPA_FIGURES`
 * by hand, since `formatScore` is used for the value alone.
 */
function AtAGlancePanel({ analysis: { asin, competition, risk, fba_fee, prices_now, meta } }: Props) {
  // Falsy when `prices_now` is missing, when the offer isn't active, or when it is active without
  // a price that can be formatted. The callout tests only this value, so it covers all three
  // cases.
  const primePrice = prices_now?.prime_exclusive_active && formatCurrency(prices_now.prime_exclusive);
  // Read from `prices_now`, not from `summary.buy_box` as in `ProductSummary`. It is used only
  // inside the Prime callout, where its clause is left out if there is no regular price.
  const regularPrice = formatCurrency(prices_now?.buy_box);
  return (
    <KeepaPanel
      id="at-a-glance-title"
      title="At a glance"
      description="Offers, competition, Amazon's presence, risk and the FBA fee."
      footer={
        <div className="-my-1 flex flex-wrap items-center justify-between gap-x-4">
          <KeepaTokenLine meta={meta} />
          <OpenOnAmazonButton asin={asin} variant="plain" />
        </div>
      }
    >
      <KeepaFactsGrid
        columns={2}
        facts={[
          { label: "New offers now", ...formatKeepaFigure("offers", competition.offers_now) },
          {
            label: "Competition",
            value: formatScore(competition.score),
            unknownReason: KEEPA_FIGURES.competition_score.unknownReason,
          },
          {
            label: "Amazon present, 90 days",
            ...formatKeepaFigure("amazon_presence_90d_pct", competition.amazon_presence_90d_pct),
          },
          { label: "Product risk", value: <ProductRiskBadge {...risk} /> },
          {
            label: "FBA fee",
            value: formatCurrency(fba_fee && fba_fee / 100),
            unknownReason: "Keepa has no FBA fee for this product",
            hint: "Keepa's FBA pick & pack fee",
          },
        ]}
      />
      {primePrice && (
        <Callout role="status">
          <p>
            <strong className="font-semibold">Prime-exclusive price active</strong>, {primePrice}
            {regularPrice && `; regular Buy Box ${regularPrice}`}. Prime members pay it on the featured offer;
            Amazon's offer data reports only the regular price.
          </p>
        </Callout>
      )}
    </KeepaPanel>
  );
}
