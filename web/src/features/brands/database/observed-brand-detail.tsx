/*
 * Shows one observed brand in the detail pane: its identity, opportunity score, figures, actions
 * and time of last observation. It has no state of its own and draws what it shows from `row`,
 * passing values that may be missing through formatters that have a text for the unknown case.
 * Researching again is left to the parent through `onResearch`.
 */
import type { BrandRow } from "#core/api/records/brands.ts";
import {
  formatCountOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
} from "#features/sellers/entity-format.ts";
import { EntityImage } from "#features/sellers/entity-parts.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { getBrandReportUrl, toSavedBrand } from "../parts/brand-actions.ts";
import {
  formatCategories,
  formatCoverage,
  formatNumberOrUnknown,
  formatTimeAgo,
  priceOrUnknown,
} from "../parts/brand-format.ts";
import { BrandScore } from "../parts/brand-score.tsx";

export function ObservedBrandDetail({
  row,
  onResearch,
}: {
  /**
   * The tab looks this row up in the loaded list on each render, so the figures change when the
   * list is refreshed.
   */
  row: BrandRow;
  /**
   * Receives the brand name. The tab uses it to fill in the research dialog.
   */
  onResearch: (brand: string) => void;
}) {
  // `opportunity` may be missing. The footnote below tests for a number and not for a truthy
  // value, so a score of 0 still states how many of its factors had data.
  const { brand, opportunity } = row;
  // The time of the last observation is passed as a function, so its text can be worked out again
  // as time passes. The price variation uses `??`, so the note about needing 3 prices appears only
  // when there is no formatted value, not when the variation is zero.
  return (
    <>
      <div className="flex items-center gap-3">
        <EntityImage src={row.image} name={brand} size={44} />
        <div className="min-w-0">
          <h3 className="wrap-anywhere font-semibold text-ink text-subhead">{brand}</h3>
          <p className="text-ink-3 text-label">{formatCategories(row)}</p>
        </div>
      </div>
      <BrandScore
        flat
        title="Opportunity score"
        score={opportunity}
        unknownReason="Not enough observations to score this brand yet."
        figures={{
          "Known ASINs": formatCountOrUnknown(row.products),
          "Avg price": priceOrUnknown(row.avg_price),
          "Avg offers": formatNumberOrUnknown(row.avg_offers),
          "Amazon on listing": formatPercentOrUnknown(row.amazon_pct),
          "Median sales rank": formatRankOrUnknown(row.median_bsr),
          "Your eligibility": formatPercentOrUnknown(row.eligible_pct),
        }}
        footnote={
          typeof opportunity === "number"
            ? `${formatCoverage(row.opportunity_coverage)} of the score's factors had data. A ranking aid, not a profit prediction.`
            : "A ranking aid from observed data, not a profit prediction."
        }
      />
      <div className="flex flex-wrap gap-2">
        <LinkButton variant="primary" size="sm" href={brandLink(brand)}>
          Open brand dashboard
        </LinkButton>
        <SaveToFolderButton item={toSavedBrand(brand)} />
        <Button size="sm" onClick={() => onResearch(brand)}>
          Research again
        </Button>
        <LinkButton size="sm" href={getBrandReportUrl(brand)}>
          Report
        </LinkButton>
      </div>
      <p className="text-ink-3 text-label">
        Last observed <TimeDependentText getText={() => formatTimeAgo(row.last_observed_at)} />. Price
        variation over 90 days: {formatPercent(row.price_stability_pct) ?? "Unknown (needs 3+ prices)"}.
      </p>
    </>
  );
}
