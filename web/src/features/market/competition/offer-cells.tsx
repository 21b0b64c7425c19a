/** Cells shared by the tables of Amazon's and Keepa's offers. */

import type { Decimal } from "#core/api/records/common.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { NOT_GIVEN, type ShareMap } from "./competition-words.ts";

export const SELLER_LINK = "rounded-tag text-ink underline-offset-3 hover:underline";

export const priceOrUnknown = (price: Decimal | null, why = NOT_GIVEN) =>
  formatCurrency(price) ?? <PlainUnknownValue why={why} />;

export const primeWord = (isPrime: boolean | null) => (isPrime ? "Prime" : <Muted>No</Muted>);

interface FeedbackCellProps {
  percent: number | null;
  count: number | null;
  unknown: string;
}

export const FeedbackCell = ({ percent, count, unknown }: FeedbackCellProps) => (
  <TableCell numeric>
    <TwoLineCell
      main={percent == null ? <PlainUnknownValue why={unknown} /> : `${percent}%`}
      sub={count != null && `${formatInteger(count)} ratings`}
    />
  </TableCell>
);

/** The last column is only shown if any seller has been seen with the Buy Box. */
export const OffersHeader = ({ share, withStock }: { share: ShareMap; withStock?: boolean }) => (
  <TableHeader>
    <TableRow>
      <TableHead>Seller</TableHead>
      <TableHead>Condition</TableHead>
      <TableHead>Fulfilment</TableHead>
      <TableHead numeric>Price</TableHead>
      <TableHead>Prime</TableHead>
      {withStock && (
        <TableHead numeric priority="low">
          Stock
        </TableHead>
      )}
      <TableHead numeric>Feedback</TableHead>
      {share.size > 0 && (
        <TableHead numeric className="min-w-20 whitespace-normal py-1">
          Buy Box share
        </TableHead>
      )}
    </TableRow>
  </TableHeader>
);

export const ShareCell = ({ share, sellerId }: { share: ShareMap; sellerId: string | null }) =>
  share.size > 0 && (
    <TableCell numeric>
      <BuyBoxShareBar share={share.get(sellerId)?.share ?? 0} observed={share.has(sellerId)} />
    </TableCell>
  );

const BuyBoxShareBar = ({ share, observed }: { share: number; observed: boolean }) => (
  <span
    role="img"
    aria-label={`Buy Box share ${share}%`}
    className="flex items-center justify-end gap-x-2 gap-y-1 @max-[46rem]/table:flex-col-reverse @max-[46rem]/table:items-end"
  >
    <PercentTrack percent={share} fill={observed ? undefined : "bg-transparent"} className="w-10" />
    <span className={`w-[5.5ch] ${share === 0 ? "text-ink-3" : ""}`}>{share}%</span>
  </span>
);
