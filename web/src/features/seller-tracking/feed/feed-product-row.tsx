/*
 * Renders one product of the feed: image, title, facts, figures, actions and, if wanted, its price
 * history chart. The row takes its eligibility from the shared `elig` handle, and opening the
 * details is left to `onOpen`. Products whose details haven't been fetched still get a full row,
 * with the ASIN in place of the title and an explained placeholder for each missing figure.
 */
import { Star } from "lucide-react";
import type { ReactNode } from "react";
import type { StorefrontFeedItem } from "#core/api/records/seller-tracking.ts";
import { EligibilityCell } from "#features/eligibility/eligibility-cell.tsx";
import type { EligibilityCellsHandle } from "#features/eligibility/use-eligibility-cells.ts";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { researchLink } from "#frame/navigation/page-links.ts";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { useLayout } from "#ui/layout/store.ts";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { OpenOnAmazonButton } from "#ui/product/product-links.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { TRACKING_SOURCE } from "../parts/seller-facts.ts";
import { formatCompactCount, formatOfferCounts, formatTopPercent } from "./feed-texts.ts";
import { KeepaHistoryChart } from "./keepa-history-chart.tsx";
import { SaveFeedLeadButton } from "./save-feed-lead-button.tsx";

/**
 * `elig` is one handle for the whole list, and rows are told apart in it by ASIN. `showSellerName`
 * is for lists that mix several sellers.
 */
interface FeedProductRowProps {
  rowProps: RowElementProps;
  item: StorefrontFeedItem;
  elig: EligibilityCellsHandle;
  showSellerName: boolean;
  showChart: boolean;
  onOpen: (asin: string) => void;
}

/**
 * The list item registers with `elig.observe(asin)`, and the cell further down reads
 * `elig.cell(asin)`, so both must use the same ASIN. The item also needs `rowProps` from the
 * surrounding list. The title and the "Details" button do the same thing. The chart component is
 * mounted only with `showChart`, so rows have no chart while it is off.
 */
export function FeedProductRow({
  rowProps,
  item,
  elig,
  showSellerName,
  showChart,
  onOpen,
}: FeedProductRowProps) {
  // `title` can be empty or missing. The heading then says that details aren't fetched yet, the
  // image gets an empty alternative text, and the chart is named by the ASIN.
  const { asin, title } = item;
  const isAura = useLayout().layout === "aura";
  return (
    <li
      {...rowProps}
      ref={elig.observe(asin)}
      className="flex flex-col gap-3 border-rule border-t px-panel py-2.5 @3xl:flex-row"
    >
      <div className="@container min-w-0 flex-1">
        <div className="grid grid-cols-[auto_minmax(0,1fr)] grid-rows-[auto_1fr] gap-x-3.5 gap-y-1.5 @3xl:grid-cols-[auto_minmax(0,1fr)_auto]">
          <span className="row-span-2 self-start rounded-tag bg-well">
            <ProductThumbnail src={item.image} alt={title ?? ""} size="lg" />
          </span>
          <div className="col-start-2 justify-self-start">
            <button
              type="button"
              className="line-clamp-3 @3xl:line-clamp-2 rounded-tag text-left font-medium text-copy text-ink hover:underline"
              onClick={() => onOpen(asin)}
            >
              {title || `Details not fetched yet · ${asin}`}
            </button>
          </div>
          <ProductFacts item={item} showSellerName={showSellerName} />
          <ProductFigures item={item}>
            <EligibilityCell cell={elig.cell(asin)} />
          </ProductFigures>
          <div className="col-span-full flex flex-wrap content-start gap-x-1 sleek:-ml-2 @3xl:col-span-1 @3xl:col-start-3 @3xl:row-start-1 @3xl:-mr-2">
            <Button variant={isAura ? "quiet" : "plain"} size="xs" onClick={() => onOpen(asin)}>
              Details
            </Button>
            <LinkButton
              href={researchLink(asin, TRACKING_SOURCE)}
              aria-label={`Research ${asin} with Keepa`}
              variant="ghost"
              size="xs"
            >
              Research
            </LinkButton>
            <OpenOnAmazonButton asin={asin} variant="ghost" size="xs" />
            <SaveFeedLeadButton item={item} />
            <AddToWatchlistPopover asin={asin} source={TRACKING_SOURCE} compact />
          </div>
        </div>
      </div>
      {showChart && <KeepaHistoryChart asin={asin} title={title || asin} />}
    </li>
  );
}

/** Looks like a badge in the aura layout, and like colored text in sleek. */
const BADGE_STYLE = "sleek:bg-transparent! sleek:px-0 sleek:text-label";

/**
 * Shows only the facts that are known, with the ASIN as the one part that is always there. The
 * rating is checked by type, so a rating of 0 would still be shown as 0.0, and the review count
 * appears only next to a rating.
 */
function ProductFacts({ item, showSellerName }: Pick<FeedProductRowProps, "item" | "showSellerName">) {
  // Removal takes precedence over "New": a product that was added after the baseline and then
  // removed shows only "No longer listed".
  const isRemoved = item.state === "removed";
  return (
    <p className="col-start-2 -mt-1 flex flex-wrap items-center gap-x-3 text-ink-3 text-label @3xl:col-span-2">
      {item.category && <span>{item.category}</span>}
      {typeof item.rating === "number" && (
        <span className="inline-flex items-center gap-1">
          <Star role="img" aria-label="Rating" className="size-3 fill-current" />
          {item.rating.toFixed(1)}
          {typeof item.review_count === "number" && ` (${formatCompactCount(item.review_count)})`}
        </span>
      )}
      <span className="font-mono">{item.asin}</span>
      {item.brand && <span>{item.brand}</span>}
      {showSellerName && item.seller_name && (
        <span className="font-medium text-ink-2">{item.seller_name}</span>
      )}
      {!item.in_baseline && !isRemoved && (
        <Badge variant="up" className={BADGE_STYLE}>
          New
        </Badge>
      )}
      {isRemoved && (
        <Badge variant="down" className={BADGE_STYLE}>
          No longer listed
        </Badge>
      )}
      {item.in_leads && <Badge className={BADGE_STYLE}>In leads</Badge>}
      {item.in_watchlist && <Badge className={BADGE_STYLE}>On a watchlist</Badge>}
    </p>
  );
}

/**
 * Lays out eight figures in a grid of three, four or eight columns, depending on the width. The
 * widest layout has one column per figure, so adding or removing a figure means changing that
 * column list too. `children` is the eligibility cell, which fills the last place.
 */
function ProductFigures({ item, children }: { item: StorefrontFeedItem; children: ReactNode }) {
  // Tells apart a value that may still arrive and one that Keepa doesn't have, so the placeholder
  // explains itself.
  const missingReason = item.details_stale
    ? "The details haven't been fetched yet"
    : "Keepa has no value for this";
  // Any falsy value becomes the placeholder: null, false, an empty string and also 0. The figures
  // below rely on this and simply pass on whatever their condition yields. It is called as a
  // function, because a component defined inside this one would be remounted on each render.
  const renderFigure = (label: string, value: ReactNode) => (
    <div className="min-w-0">
      <dt className="truncate text-ink-3 text-meta">{label}</dt>
      <dd className="text-ink text-label tabular-nums">
        {value || <PlainUnknownValue why={missingReason} />}
      </dd>
    </div>
  );
  // Prefers the time when Keepa last saw the product, and uses the last observation only if that
  // is null or undefined.
  const lastSeen = useAge(item.keepa_last_seen_at ?? item.last_observed_at);
  // Three outcomes: true shows Amazon's price, an exact false shows "Not selling", and null or
  // undefined shows the placeholder. Without the comparison to false, an unknown state would read
  // as "Not selling".
  const amazonOffer = item.amazon_on_listing ? (
    <span className="text-warning">Selling {formatCurrency(item.amazon_price)}</span>
  ) : (
    item.amazon_on_listing === false && "Not selling"
  );
  // A missing rank skips the whole element, so the "#" never stands alone. If only the percentage
  // is missing, `formatTopPercent` returns null and the rank is shown without it.
  const salesRank = item.sales_rank && (
    <>
      #{formatInteger(item.sales_rank)}{" "}
      <span className="whitespace-nowrap text-positive">{formatTopPercent(item.rank_pct)}</span>
    </>
  );
  // In a window that is 1366 px wide, typical values just fit into the eight columns.
  return (
    <dl className="col-span-full grid grid-cols-[1fr_1.15fr_1.15fr] gap-x-2.5 gap-y-1.5 @min-[490px]:grid-cols-[3.6fr_2.5fr_4fr_3.3fr] @3xl:grid-cols-[4.8fr_6.5fr_12.4fr_8.1fr_11.3fr_7.1fr_7.6fr_minmax(7.5rem,9fr)]">
      {renderFigure("Buy Box", formatCurrency(item.price))}
      {renderFigure("Avg 30 days", formatCurrency(item.avg_price_30d))}
      {renderFigure("Offers", formatOfferCounts(item))}
      {renderFigure("Amazon", amazonOffer)}
      {renderFigure("Sales rank", salesRank)}
      {renderFigure("Monthly sold", item.monthly_sold && `${formatCompactCount(item.monthly_sold)}+`)}
      {renderFigure("Seen", lastSeen)}
      {renderFigure("Eligible to sell", children)}
    </dl>
  );
}
