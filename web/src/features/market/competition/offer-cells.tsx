/** Cells shared by the tables of Amazon's and Keepa's offers. */

import type { Decimal } from "#core/api/records/common.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { NOT_GIVEN_REASON, type ShareMap } from "./competition-format.ts";

export const SELLER_LINK_STYLE = "rounded-tag text-ink underline-offset-3 hover:underline";

/**
 * The default reason speaks of Amazon, so a table with offers from another source should pass its
 * own.
 */
export const priceOrUnknown = (price: Decimal | null, why = NOT_GIVEN_REASON) =>
  formatCurrency(price) ?? <PlainUnknownValue why={why} />;

/**
 * Null also gives "No". Callers that want to show it as unknown have to check for it first, as
 * `OfferRow` does.
 */
export const renderPrime = (isPrime: boolean | null) => (isPrime ? "Prime" : <MutedText>No</MutedText>);

interface FeedbackCellProps {
  percent: number | null;
  count: number | null;
  /**
   * Has no default, so each table must say why its own source lacks the figure.
   */
  unknownReason: string;
}

/**
 * The comparisons with null keep zeros visible: 0 and 0 give "0%" and "0 ratings". The two values
 * are independent, so a rating count can appear below an unknown percentage.
 */
export const FeedbackCell = ({ percent, count, unknownReason }: FeedbackCellProps) => (
  <TableCell numeric>
    <TwoLineCell
      main={percent == null ? <PlainUnknownValue why={unknownReason} /> : `${percent}%`}
      sub={count != null && `${formatInteger(count)} ratings`}
    />
  </TableCell>
);

/** The last column is only shown if any seller has been seen with the Buy Box. */
export const OffersHeader = ({
  shareBySeller,
  showsStock,
}: {
  shareBySeller: ShareMap;
  /**
   * Adds a column between Prime and Feedback. Rows below such a header need a cell in the same
   * place.
   */
  showsStock?: boolean;
}) => (
  <TableHeader>
    <TableRow>
      <TableHead>Seller</TableHead>
      <TableHead>Condition</TableHead>
      <TableHead>Fulfilment</TableHead>
      <TableHead numeric>Price</TableHead>
      <TableHead>Prime</TableHead>
      {showsStock && (
        <TableHead numeric priority="low">
          Stock
        </TableHead>
      )}
      <TableHead numeric>Feedback</TableHead>
      {shareBySeller.size > 0 && (
        <TableHead numeric className="min-w-20 whitespace-normal py-1">
          Buy Box share
        </TableHead>
      )}
    </TableRow>
  </TableHeader>
);

/**
 * Uses the same size check as `OffersHeader`; if only one of them changed, rows and header would
 * have different numbers of columns. A seller missing from the map, or a null ID, gets a share of
 * 0 and counts as not observed.
 */
export const ShareCell = ({
  shareBySeller,
  sellerId,
}: {
  shareBySeller: ShareMap;
  sellerId: string | null;
}) =>
  shareBySeller.size > 0 && (
    <TableCell numeric>
      <BuyBoxShareBar
        share={shareBySeller.get(sellerId)?.share ?? 0}
        observed={shareBySeller.has(sellerId)}
      />
    </TableCell>
  );

/**
 * `observed` tells a seller who was never seen with the Buy Box from one whose share is merely 0;
 * only the former gets a transparent fill. The label on the outer element lets screen readers
 * announce bar and number as one image.
 */
const BuyBoxShareBar = ({ share, observed }: { share: number; observed: boolean }) => (
  <span
    role="img"
    aria-label={`Buy Box share ${share}%`}
    className="flex items-center justify-end gap-x-2 gap-y-1 @max-[46rem]/table:flex-col-reverse @max-[46rem]/table:items-end"
  >
    <PercentTrack percent={share} fillClassName={observed ? undefined : "bg-transparent"} className="w-10" />
    <span className={`w-[5.5ch] ${share === 0 ? "text-ink-3" : ""}`}>{share}%</span>
  </span>
);
