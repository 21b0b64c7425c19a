/*
 * Shows a seller's observed offer prices in a table beside a list of recent price changes. Both
 * come from the same observed seller, but each has its own first-rows state, so expanding one
 * leaves the other as it is. The table also passes its visible rows through RowsInView, which
 * supplies the props for each table row.
 */
import type { ObservedSeller } from "#core/api/records/sellers.ts";
import { getKeepaProductLink } from "#frame/navigation/page-links.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { Dollars } from "../parts/cells.tsx";
import { formatPriceChange } from "./seller-profile.ts";

const INITIAL_ROW_COUNT = 10;
/**
 * Passed to RowsInView as its row limit. It is separate from the initial count: the table starts
 * with up to 10 rows, and this matters only once the list is expanded beyond 60.
 */
const MAX_RENDERED_ROWS = 60;

/**
 * Either list can be missing and is then treated as empty. The table keeps its header in that
 * case, while the changes side shows a sentence. Product rows are keyed by ASIN, but a product can
 * change price more than once, so the change items add the time to the key.
 */
export function ObservedPrices({ seller: { products, price_changes } }: { seller: ObservedSeller }) {
  const productList = useFirstRows(products ?? [], INITIAL_ROW_COUNT, "mx-panel my-3");
  const changeList = useFirstRows(price_changes ?? [], INITIAL_ROW_COUNT, "mt-3");
  return (
    <div className="grid items-start gap-4 xl:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
      <div>
        <Table aria-label="Offer prices">
          <TableHeader>
            <TableRow>
              <TableHead>Product</TableHead>
              <TableHead numeric>Price</TableHead>
              <TableHead>Last observed</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            <RowsInView
              as="tr"
              rows={productList.visibleRows}
              rowKey={({ asin }) => asin}
              maxRows={MAX_RENDERED_ROWS}
            >
              {({ asin, title, price, last_observed_at }, rowProps) => (
                <TableRow {...rowProps}>
                  <TableCell className="w-full max-w-0">
                    <NameLink href={getKeepaProductLink(asin)}>
                      <OneLineTitle>{title || asin}</OneLineTitle>
                    </NameLink>
                  </TableCell>
                  <TableCell numeric>
                    <Dollars value={price} reason="No price observed" />
                  </TableCell>
                  <TableCell className="text-ink-2">
                    <RelativeTime timestamp={last_observed_at} />
                  </TableCell>
                </TableRow>
              )}
            </RowsInView>
          </TableBody>
        </Table>
        {productList.toggleButton}
      </div>
      <div className="px-panel pb-panel">
        <PanelSubhead>Price changes</PanelSubhead>
        {changeList.visibleRows.length === 0 ? (
          <MutedParagraph>No price changes observed.</MutedParagraph>
        ) : (
          <ul>
            {changeList.visibleRows.map((change) => (
              <PriceChangeItem key={`${change.asin} ${change.at}`} change={change} />
            ))}
          </ul>
        )}
        {changeList.toggleButton}
      </div>
    </div>
  );
}

/**
 * Shows one change as old price, new price, difference and age. The coloured difference is hidden
 * from screen readers, which still get both prices from the text before it. If the product has no
 * title, its ASIN stands in.
 */
function PriceChangeItem({ change }: { change: NonNullable<ObservedSeller["price_changes"]>[number] }) {
  // May be empty, in which case the difference is left out and the two prices stand alone.
  const changeText = formatPriceChange(change.old, change.new);
  // Number makes this a numeric comparison: as text, "9.50" would rank above "10.00". A rise gets
  // the pass tone and anything else the fail tone, so going from 10 to 12 counts as a pass.
  const hasRisen = Number(change.new) > Number(change.old);
  return (
    <li className="border-rule border-t py-2 text-copy">
      <p className="truncate">{change.title || change.asin}</p>
      <p className="flex gap-2 text-ink-2 text-label tabular-nums">
        <span>
          <Dollars value={change.old} /> to <Dollars value={change.new} />
        </span>
        {changeText && (
          <StatusText aria-hidden="true" tone={hasRisen ? "pass" : "fail"} className="sleek:hidden">
            {changeText}
          </StatusText>
        )}
        <RelativeTime timestamp={change.at} className="ml-auto text-ink-3" />
      </p>
    </li>
  );
}
