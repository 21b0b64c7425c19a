/*
 * Shows who held the Featured Offer at the times the listing was observed: a list with each
 * holder's share next to a table of the single observations. Both parts come from the same result
 * but from separate fields, so the shares are displayed as received and not recalculated from the
 * table. Observations without a Featured Offer are included in both.
 */
import type { CompetitionResult, FeaturedObservation, FeaturedShare } from "#core/api/records/market.ts";
import { formatDateTime } from "#shared/format.ts";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel, PanelSubhead } from "#ui/page/panel.tsx";
import { MutedParagraph, MutedText } from "#ui/status/muted-text.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { MarketTable, TableScrollBox } from "../parts/market-table.tsx";
import { fulfillmentWord, NOT_GIVEN_REASON } from "./competition-format.ts";
import { priceOrUnknown } from "./offer-cells.tsx";

/**
 * Names the panel, the scroll box and the table alike.
 */
const TITLE = "Featured Offer observations";

/**
 * The history alone decides whether there is anything to show; with an empty one, the shares
 * aren't rendered either.
 */
export const FeaturedObservations = ({ result }: { result: CompetitionResult }) => (
  <Panel
    title={TITLE}
    headingAs="h3"
    description="Only the times Zanquill looked at this listing; not a complete record of who held the Buy Box."
    bodyClassName="@container"
  >
    {result.featured_history.length === 0 ? (
      <MutedParagraph>No earlier observations.</MutedParagraph>
    ) : (
      <div className="grid items-start gap-x-6 gap-y-4 @2xl:grid-cols-[14rem_minmax(0,1fr)]">
        <ShareList shares={result.featured_share} />
        <ObservationTable history={result.featured_history} />
      </div>
    )}
  </Panel>
);

/**
 * A missing ID means that no seller held the Featured Offer at that time, not that the seller is
 * unknown.
 */
const FeaturedSeller = ({ id }: { id: string | null }) =>
  id ? <span className="font-mono">{id}</span> : <MutedText>No Featured Offer</MutedText>;

/**
 * Unlike the map from `featuredShareBySeller`, this keeps the entry without a seller. Its key is
 * "none", so there may be at most one such entry. The number in brackets is the count behind the
 * share, as in "75% (3)".
 */
const ShareList = ({ shares }: { shares: FeaturedShare[] }) => (
  <div>
    <PanelSubhead as="h4">Share of observations</PanelSubhead>
    <ul aria-label="Share of observations" className="mt-1 grid gap-3 text-copy">
      {shares.map(({ seller_id, share_pct, observations }) => (
        <li key={seller_id ?? "none"} className="flex flex-wrap justify-between gap-x-2 gap-y-1">
          <FeaturedSeller id={seller_id} />
          <span className="text-ink-2 tabular-nums">
            {share_pct}% ({observations})
          </span>
          <PercentTrack percent={share_pct} className="w-full" />
        </li>
      ))}
    </ul>
  </div>
);

/**
 * Puts the newest observation first. `toReversed` makes a copy; reversing in place would change
 * the shared `result`, whose last entry `ResultHeader` reads as the latest. The time is the row
 * key, so no two observations may have the same one.
 */
const ObservationTable = ({ history }: { history: FeaturedObservation[] }) => (
  <TableScrollBox label={TITLE} className="max-h-80">
    <MarketTable aria-label={TITLE} stickyHeader>
      <TableHeader>
        <TableRow>
          <TableHead>Observed</TableHead>
          <TableHead>Seller</TableHead>
          <TableHead numeric>Price</TableHead>
          <TableHead>Fulfilment</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {history.toReversed().map(({ observed_at, seller_id, price, fulfillment }) => (
          <TableRow key={observed_at}>
            <TableCell>{formatDateTime(observed_at)}</TableCell>
            <TableCell>
              <FeaturedSeller id={seller_id} />
            </TableCell>
            <TableCell numeric>{priceOrUnknown(price)}</TableCell>
            <TableCell>
              {fulfillment ? fulfillmentWord(fulfillment) : <PlainUnknownValue why={NOT_GIVEN_REASON} />}
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
    </MarketTable>
  </TableScrollBox>
);
