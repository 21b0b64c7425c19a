/*
 * Lays out a finished competition check: header, summary, offer tables, seller map, charts and
 * past observations, with the score and notes in a side column. All of it is derived from the one
 * `result` prop, except the Keepa offers, which are kept in state here. `AllOffersPanel` hands
 * them up after loading, and they flow back down to the map as a second set of points.
 */
import { memo, useMemo, useState } from "react";
import type { KeepaOffer } from "#core/api/records/keepa.ts";
import type { CompetitionResult } from "#core/api/records/market.ts";
import { PastAnalysisNote } from "#features/profit/past-analysis.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { researchLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { FactorScore } from "#ui/money/score.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { SellerLocationMap } from "#ui/seller-map/seller-location-map.tsx";
import { offerLocationPoints, profileLocationPoints } from "#ui/seller-map/seller-locations.ts";
import { toSavedListing } from "../parts/listing-item.ts";
import { AllOffersPanel } from "./all-offers-panel.tsx";
import { CompetitionCharts } from "./competition-charts.tsx";
import { featuredShareBySeller, formatTrendPercent, getTruncatedTotal } from "./competition-format.ts";
import { CompetitionSummary } from "./competition-summary.tsx";
import { CurrentOffers } from "./current-offers.tsx";
import { FeaturedObservations } from "./featured-observations.tsx";

/**
 * One column until the main container is 68rem wide, then a flexible column beside a fixed one of
 * 20rem. The `minmax(0,1fr)` lets the flexible column get narrower than its content; with a plain
 * `1fr`, a wide table could push the side column out.
 */
export const RESULT_COLUMNS = "grid items-start gap-4 @min-[68rem]/main:grid-cols-[minmax(0,1fr)_20rem]";

/**
 * The tab unmounts this view during each check, so every result starts with fresh state. Memoized, because the tab
 * rerenders with every keystroke in its ASIN field.
 */
export const CompetitionResultView = memo(function CompetitionResultView({
  result,
}: {
  result: CompetitionResult;
}) {
  const { asin, offers, notes } = result;
  // Stays undefined until the full list has been loaded, so the map starts with Amazon's points
  // only.
  const [keepaOffers, setKeepaOffers] = useState<KeepaOffer[]>();
  // Both offer tables get the same map, so they agree on each seller's share and on whether the
  // share column exists.
  const shareBySeller = featuredShareBySeller(result.featured_share);
  // Zero stands for a list that isn't known to be truncated, which makes the comparison with
  // `offers.length` below false. With 20 offers of 137, 137 > 20 shows the panel, unless the
  // result is sample data.
  const totalOffers = getTruncatedTotal(result) ?? 0;
  // Memoized separately from the Keepa points, so that the arrival of the full list doesn't
  // recompute these.
  const amazonPoints = useMemo(() => offerLocationPoints(offers), [offers]);
  const keepaPoints = useMemo(() => profileLocationPoints(keepaOffers), [keepaOffers]);

  return (
    <div className="grid gap-4">
      <ResultHeader result={result} />
      <CompetitionSummary result={result} />
      <div className={RESULT_COLUMNS}>
        <div className="grid gap-4">
          <CurrentOffers result={result} shareBySeller={shareBySeller} />
          {totalOffers > offers.length && result.data_status !== "sample" && (
            <AllOffersPanel
              asin={asin}
              total={totalOffers}
              shareBySeller={shareBySeller}
              onOffers={setKeepaOffers}
            />
          )}
          {offers.length > 0 && (
            <Panel
              title="Seller locations"
              headingAs="h3"
              description="Where the sellers ship from, as far as the offers say."
            >
              <SellerLocationMap compact amazon={amazonPoints} keepa={keepaPoints} />
            </Panel>
          )}
          <CompetitionCharts result={result} />
          <FeaturedObservations result={result} />
        </div>
        <div className="grid gap-4">
          <ScorePanel result={result} />
          {notes.length > 0 && (
            <Panel title="About this data" headingAs="h3">
              <BulletList className="text-copy text-ink-2" items={notes} />
            </Panel>
          )}
        </div>
      </div>
    </div>
  );
});

/**
 * Without a title, the ASIN becomes the heading and is left out of the line below, so it appears
 * just once in either case.
 */
function ResultHeader({ result }: { result: CompetitionResult }) {
  const { asin, title, featured_history: observations } = result;
  // Relies on `featured_history` running from oldest to newest. An empty history gives undefined,
  // and the note about the age of the analysis is then omitted.
  const latestObservation = observations.at(-1);
  return (
    <div className="flex items-center gap-2">
      <div className="mr-2 min-w-0 flex-1">
        <h2 title={title ?? undefined} className="truncate font-semibold text-ink text-subhead">
          {title || asin}
        </h2>
        <p className="flex flex-wrap items-center gap-x-1.5 text-ink-3 text-label">
          {title && (
            <>
              <span className="font-mono">{asin}</span> <span>·</span>{" "}
            </>
          )}
          <span>{formatInteger(result.observations)} past observations</span>
          {result.data_status === "sample" && <Badge variant="caution">Sample data</Badge>}
        </p>
        {latestObservation && <PastAnalysisNote analysis={{ retrieved_at: latestObservation.observed_at }} />}
      </div>
      <LinkButton href={researchLink(asin, "amazon_research")} size="sm">
        Open in Product Research
      </LinkButton>
      <SaveToFolderButton item={toSavedListing(result)} />
    </div>
  );
}

/**
 * Fallback for both rows of the score panel when `formatTrendPercent` returns null.
 */
const TOO_FEW_OBSERVATIONS = <PlainUnknownValue why="Too few observations" />;

/**
 * The number itself is hidden here because the summary already shows it. Only the seller-count
 * trend asks for a plus sign, since it can go either way, while volatility has no direction.
 */
const ScorePanel = ({ result }: { result: CompetitionResult }) => (
  <Panel
    title={
      <>
        Competition score <span className="font-normal text-ink-3">(10 = hardest)</span>
      </>
    }
    headingAs="h3"
    description="From observed data only; it does not predict profit."
  >
    <FactorScore score={result.score} invert hideScore />
    <div className="mt-3 border-rule border-t pt-2">
      <KeyValueList>
        <KeyValueRow label="Price volatility, 90 days">
          {formatTrendPercent(result.volatility_pct) ?? TOO_FEW_OBSERVATIONS}
        </KeyValueRow>
        <KeyValueRow label="Seller-count trend, 90 days">
          {formatTrendPercent(result.seller_trend_pct, { showsPlus: true }) ?? TOO_FEW_OBSERVATIONS}
        </KeyValueRow>
      </KeyValueList>
    </div>
  </Panel>
);
