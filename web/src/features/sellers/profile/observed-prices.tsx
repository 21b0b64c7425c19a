import type { ObservedSeller } from "#core/api/records/sellers.ts";
import { keepaProductLink } from "#frame/navigation/page-links.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { Dollars } from "../parts/cells.tsx";
import { priceChangeMark } from "./seller-profile.ts";

const FIRST_ROWS = 10;
const ROWS_AT_ONCE = 60;

export function ObservedPrices({ seller: { products, price_changes } }: { seller: ObservedSeller }) {
  const prices = useFirstRows(products ?? [], FIRST_ROWS, "mx-panel my-3");
  const changes = useFirstRows(price_changes ?? [], FIRST_ROWS, "mt-3");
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
            <RowsInView as="tr" rows={prices.shown} rowKey={({ asin }) => asin} most={ROWS_AT_ONCE}>
              {({ asin, title, price, last_observed_at }, marks) => (
                <TableRow {...marks}>
                  <TableCell className="w-full max-w-0">
                    <NameLink href={keepaProductLink(asin)}>
                      <OneLineTitle>{title || asin}</OneLineTitle>
                    </NameLink>
                  </TableCell>
                  <TableCell numeric>
                    <Dollars value={price} reason="No price observed" />
                  </TableCell>
                  <TableCell className="text-ink-2">
                    <RelativeTime at={last_observed_at} />
                  </TableCell>
                </TableRow>
              )}
            </RowsInView>
          </TableBody>
        </Table>
        {prices.toggle}
      </div>
      <div className="px-panel pb-panel">
        <PanelSubhead>Price changes</PanelSubhead>
        {changes.shown.length === 0 ? (
          <QuietLine>No price changes observed.</QuietLine>
        ) : (
          <ul>
            {changes.shown.map((change) => (
              <PriceChange key={`${change.asin} ${change.at}`} change={change} />
            ))}
          </ul>
        )}
        {changes.toggle}
      </div>
    </div>
  );
}

function PriceChange({ change }: { change: NonNullable<ObservedSeller["price_changes"]>[number] }) {
  const mark = priceChangeMark(change.old, change.new);
  return (
    <li className="border-rule border-t py-2 text-copy">
      <p className="truncate">{change.title || change.asin}</p>
      <p className="flex gap-2 text-ink-2 text-label tabular-nums">
        <span>
          <Dollars value={change.old} /> to <Dollars value={change.new} />
        </span>
        {mark && (
          <StatusText
            aria-hidden="true"
            tone={mark.startsWith("+") ? "pass" : "fail"}
            className="sleek:hidden"
          >
            {mark}
          </StatusText>
        )}
        <RelativeTime at={change.at} className="ml-auto text-ink-3" />
      </p>
    </li>
  );
}
