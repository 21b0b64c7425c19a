/*
 * Draws the seller rows with ratings, weekly counts and the state of the last check. Filtering,
 * sorting and the actions come from the parent; this code only lays them out and reports a click
 * on a name with the seller's id. RowActions wraps each row with that seller's actions, and the
 * buttons in the last cell sit inside it. Unknown figures are shown differently from zero.
 */
import type { OfferWatchSeller } from "#core/api/records/alerts.ts";
import { formatInteger, joinWithDots } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { type RowActionSet, RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { SECOND_LINE_STYLE } from "./parts.tsx";

interface SellersTableProps {
  rows: OfferWatchSeller[];
  /**
   * Used only in the message for an empty result. The rows must already be filtered by it.
   */
  search: string;
  getActions: (seller: OfferWatchSeller) => RowActionSet;
  onOpen: (id: string) => void;
}

/**
 * A single element used in both weekly headings. It doesn't wrap, so the brackets and the words
 * stay on one line in a narrow column.
 */
const SEVEN_DAYS = <span className="whitespace-nowrap">(7 days)</span>;

/**
 * The header has nine columns, and both the colSpan of the empty message and the cells from
 * SellerCells must match that number. With no rows the header stays in place, so the table keeps
 * its shape while the user edits the search.
 */
export const SellersTable = ({ rows, search, getActions, onOpen }: SellersTableProps) => (
  <Table density="compact" aria-label="Sellers in the alert">
    <TableHeader>
      <TableRow className="*:whitespace-normal">
        <TableHead className="pl-panel">Seller</TableHead>
        <TableHead numeric>Rating</TableHead>
        <TableHead numeric title="Lifetime seller ratings, from the seller's latest offer">
          Reviews
        </TableHead>
        <TableHead numeric>Observed</TableHead>
        <TableHead numeric>New {SEVEN_DAYS}</TableHead>
        <TableHead numeric>No longer observed {SEVEN_DAYS}</TableHead>
        <TableHead>Last successful check</TableHead>
        <TableHead>Data</TableHead>
        <TableHead sticky="end" resizable={false}>
          <span className="sr-only">Actions</span>
        </TableHead>
      </TableRow>
    </TableHeader>
    {rows.length === 0 ? (
      <TableBody>
        <TableRow>
          <TableCell colSpan={9} className="py-8 text-center text-ink-2">
            No sellers match “{search}”.
          </TableCell>
        </TableRow>
      </TableBody>
    ) : (
      <TableRows rows={rows} rowKey={({ id }) => id}>
        {(seller, rowProps) => (
          <RowActions actions={getActions(seller)}>
            <TableRow {...rowProps}>
              <SellerCells seller={seller} onOpen={() => onOpen(seller.id)} />
            </TableRow>
          </RowActions>
        )}
      </TableRows>
    )}
  </Table>
);

/**
 * Returns the cells without a row around them, because the row needs the props supplied by
 * TableRows. Their order has to follow the header in SellersTable.
 */
function SellerCells({ seller, onOpen }: { seller: OfferWatchSeller; onOpen: () => void }) {
  const { display_name, feedback_pct, confirming, last_error } = seller;
  // The marketplace ID stands in when the marketplace name is missing or empty. The third entry is
  // false unless the seller is paused. Any validation other than "observed" is described as a
  // format check only, which claims less than having seen the seller in offers.
  const facts = [
    seller.seller_id,
    seller.marketplace || seller.marketplace_id,
    seller.status === "paused" && "Paused",
    seller.validation === "observed" ? "Seen in offers" : "ID format checked",
  ];
  // A null rating shows the unknown marker, while 0 shows "0%". The comparison with 0 before the
  // confirming count matters: React would print a bare 0, so without it a seller with nothing to
  // confirm would show a stray digit. The last error appears below the time of the last success,
  // so a failed check doesn't hide when the data was last good.
  return (
    <>
      <TableCell className="wrap-anywhere min-w-74 max-w-74 pl-panel">
        <button
          type="button"
          className={`text-left hover:underline ${display_name ? "font-medium text-ink" : "text-ink-3"}`}
          onClick={onOpen}
        >
          {display_name || "Name not available from Amazon"}
        </button>
        <span title={joinWithDots(...facts)} className="block truncate text-ink-3 text-meta">
          {joinWithDots(...facts)}
        </span>
      </TableCell>
      <TableCell numeric>{feedback_pct == null ? <UnknownValue /> : `${feedback_pct}%`}</TableCell>
      <TableCell numeric>{formatInteger(seller.feedback_count) ?? <UnknownValue />}</TableCell>
      <TableCell numeric>
        {formatInteger(seller.observed)}
        {confirming > 0 && <span className="block text-label text-warning">{confirming} confirming</span>}
      </TableCell>
      <TableCell numeric>{formatInteger(seller.new_7d)}</TableCell>
      <TableCell numeric>{formatInteger(seller.removed_7d)}</TableCell>
      <TableCell>
        <RelativeTime timestamp={seller.last_success_at} fallback="Never" />
        {last_error && (
          <span title={last_error} className="block max-w-28 truncate text-label text-negative">
            {last_error}
          </span>
        )}
      </TableCell>
      <TableCell>
        <SellerFreshnessText freshness={seller.freshness} />
        <span className={SECOND_LINE_STYLE}>Seller activity check</span>
      </TableCell>
      <TableCell sticky="end" className="py-0">
        <RowButtons />
      </TableCell>
    </>
  );
}

/**
 * Anything other than "fresh" or "stale" reads as "Not checked yet", so a new freshness value
 * needs its own branch here.
 */
function SellerFreshnessText({ freshness }: Pick<OfferWatchSeller, "freshness">) {
  if (freshness === "fresh") return <StatusText tone="pass">Up to date</StatusText>;
  if (freshness === "stale") return <StatusText tone="warn">Out of date</StatusText>;
  return <StatusText tone="unknown">Not checked yet</StatusText>;
}
