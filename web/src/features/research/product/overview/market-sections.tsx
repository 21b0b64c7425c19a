/*
 * Summarizes the market side of a product analysis: its price over time and its current offers.
 * The headline price comes from the analysis itself, while the 90-day figures and the sparkline
 * need a separate history request, so the price can appear before them. When the analysis is of a
 * past day, `usePastDate` supplies the wording that replaces "now" in the labels. Missing values
 * are passed on as null or undefined together with a reason to show in their place.
 */
import { useQuery } from "@tanstack/react-query";
import { historyQuery } from "#core/api/queries.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { usePastDate } from "#features/profit/past-analysis.tsx";
import { provenanceNoteText } from "#features/profit/product-helpers.ts";
import { formatCurrency, formatInteger, yesNo } from "#shared/format.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import {
  formatPriceRange,
  type SeriesStats,
  seriesStats,
  stepSparklinePath,
} from "../history/history-stats.ts";
import { featuredOfferHolder, formatOfferChannels } from "../product-format.ts";
import { FigureRows, HeadlineFigure, type OpenTabProps, OverviewSection } from "./overview-parts.tsx";

type SectionProps = OpenTabProps & { analysis: ProductAnalysis };

const describeNoFeaturedOffer = (pastDay: string | null) => `No featured offer ${pastDay ?? "right now"}`;

export function PriceAndRankSection({ analysis, onOpen }: SectionProps) {
  const pastDay = usePastDate(analysis);
  const { asin, offers, quick_info, sales_estimate: estimate } = analysis;
  const hasSource = estimate.method !== "unavailable";
  // Without a source for the estimate no history is requested, and the reason shown for the
  // missing figures starts from the estimate's own note.
  const { data, error, isLoading } = useQuery({ ...historyQuery(asin, 90), enabled: hasSource });
  // Undefined until the data arrives, and null if it has no Buy Box values. Both lead to
  // `unknownReason` in the rows below.
  const buyBoxStats = data && seriesStats(data, "buy_box_price");
  // The error counts only if there is no data. After a failed refetch the earlier figures remain
  // usable.
  const noHistoryReason = error && !data ? getServiceMessage(error) : "No price history for the past 90 days";
  const unknownReason = provenanceNoteText(
    hasSource ? null : estimate.provenance.note,
    isLoading ? "Loading the price history…" : noHistoryReason,
  );
  // If there are offers, their featured price is used even when it is missing. The sale price from
  // `quick_info` steps in only when there are no offers at all, so it can't hide that a listing
  // has no featured offer.
  return (
    <OverviewSection
      title="Price and rank"
      description={`The Buy Box ${pastDay ?? "now"} and over 90 days.`}
      tab="history"
      onOpen={onOpen}
    >
      <HeadlineFigure
        label={`Buy Box ${pastDay ?? "now"}`}
        value={formatCurrency(offers ? offers.featured_offer_price : quick_info.sale_price)}
        unknownReason={describeNoFeaturedOffer(pastDay)}
        aside={buyBoxStats && <PriceSparkline {...buyBoxStats} />}
      />
      <FigureRows
        rows={[
          { label: "90-day average", value: formatCurrency(buyBoxStats?.average), unknownReason },
          { label: "90-day range", value: buyBoxStats ? formatPriceRange(buyBoxStats) : null, unknownReason },
        ]}
      />
    </OverviewSection>
  );
}

const [WIDTH, HEIGHT] = [120, 28];

/**
 * Draws nothing for fewer than two values, because the path is then null. Values are spaced evenly
 * by position and not by time: 1, 3, 2 change at x = 60 and x = 119 of 120. The drawing stretches
 * to fit its box, and the non-scaling stroke keeps the line equally thick in both directions.
 */
function PriceSparkline({ values, latest }: SeriesStats) {
  const path = stepSparklinePath(values, WIDTH, HEIGHT);
  return (
    path && (
      <svg
        role="img"
        aria-label={`Buy Box price over 90 days, from ${formatCurrency(values[0])} to ${formatCurrency(latest)}`}
        viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
        preserveAspectRatio="none"
        className="mb-1 h-9 w-2/5 max-w-48"
      >
        <path
          d={path}
          fill="none"
          strokeWidth={1.5}
          vectorEffect="non-scaling-stroke"
          className="stroke-chart-1"
        />
      </svg>
    )
  );
}

/**
 * Shows `offers_error` only when there are no offers. In the Amazon row an unknown answer stays
 * neutral; only a confirmed yes gets the warning tone.
 */
export function OffersSummarySection({ analysis, onOpen }: SectionProps) {
  const pastDay = usePastDate(analysis);
  const { offers, offers_error } = analysis;
  return (
    <OverviewSection
      title="Offers"
      description={`Who ${pastDay ? `sold it ${pastDay}` : "sells it now"}, and at what price.`}
      tab="offers"
      onOpen={onOpen}
    >
      {offers ? (
        <>
          <HeadlineFigure
            label="New offers"
            value={formatInteger(offers.new_offer_count)}
            unknownReason="Amazon returned no offer count"
            caption={formatOfferChannels(offers)}
          />
          <FigureRows
            rows={[
              {
                label: "Buy Box held by",
                value: featuredOfferHolder(offers),
                unknownReason: describeNoFeaturedOffer(pastDay),
              },
              {
                label: "Lowest FBA",
                value: formatCurrency(offers.lowest_fba_price),
                unknownReason: "No FBA offer",
              },
              {
                label: "Lowest FBM",
                value: formatCurrency(offers.lowest_fbm_price),
                unknownReason: "No FBM offer",
              },
              {
                label: "Amazon on the listing",
                value: yesNo(offers.amazon_is_seller),
                unknownReason: "Not reported",
                tone: offers.amazon_is_seller ? "warn" : "neutral",
              },
            ]}
          />
        </>
      ) : (
        <p className="text-copy text-ink-3">
          {offers_error ?? "No connected source returned offers for this listing."}
        </p>
      )}
    </OverviewSection>
  );
}
