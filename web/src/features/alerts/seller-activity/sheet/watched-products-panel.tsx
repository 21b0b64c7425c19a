/*
 * Shows the products that offer checks cover, and lets users who can edit add, confirm and remove
 * them. The panel loads the status for the counts in its header and the product list for the
 * table, which filters the list locally. Adding and confirming call the same endpoint, once with
 * all entered ASINs and once with a single one. No component edits the list itself: each change is
 * a write made through `useOfferWatchWrite`, and the rows follow the query data.
 */
import { useQuery } from "@tanstack/react-query";
import { X } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { endpoints } from "#core/api/endpoints.ts";
import type { MonitoredProduct } from "#core/api/records/alerts.ts";
import { parseAsinList } from "#features/seller-tracking/tracked-sellers.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { OFFER_WATCH_QUERIES, useOfferWatchPermissions, useOfferWatchWrite } from "../use-offer-watch.ts";
import { formatOrigins, isManual } from "../vocabulary.ts";
import { SECOND_LINE_STYLE } from "./parts.tsx";

/**
 * Limits one submission, counted after parsing. It is separate from `max_asins`, the limit on the
 * total that the panel header shows.
 */
const MAX_ASINS_AT_ONCE = 100;

/**
 * The status and the products load independently, so the header count falls back from
 * `monitored_asins` to the length of the product list, then to 0. The limit beside it has no
 * second source and reads 0 until the status arrives. `canEdit` decides here whether the add field
 * appears, and is passed on because the table's row buttons depend on it too.
 */
export function WatchedProductsPanel() {
  const { canEdit } = useOfferWatchPermissions();
  const { data: status } = useQuery(OFFER_WATCH_QUERIES.status);
  const productsQuery = useQuery(OFFER_WATCH_QUERIES.products);
  return (
    <Panel
      title="Watched products"
      titleId="monitored-heading"
      headingAs="h3"
      actions={
        <span className="text-ink-3 text-label">
          {formatInteger(status?.monitored_asins ?? productsQuery.data?.length ?? 0)} of{" "}
          {formatInteger(status?.max_asins ?? 0)}
        </span>
      }
      flush
    >
      <p className="px-panel pb-4 text-copy text-ink-2">
        Each product is checked with your Amazon account for all tracked sellers. Checks run only for products
        you added here, your FBA inventory and leads from supplier scans. Products seen in your research, or
        listed before this rule, aren't checked until you confirm them.
      </p>
      {canEdit && <AddProductsField />}
      <QueryContent
        query={productsQuery}
        dataName="the watched products"
        loading={<TableSkeleton rows={3} />}
      >
        {(products) =>
          products.length > 0 ? (
            <WatchedProductsTable products={products} canEdit={canEdit} />
          ) : (
            <EmptyState title="No products monitored yet">
              Add ASINs above, or save products to a watchlist or your leads. Offer watch checks only cover
              these products.
            </EmptyState>
          )
        }
      </QueryContent>
    </Panel>
  );
}

/**
 * Keeps the raw text in state and parses it again on each render, so the button's label and its
 * disabled state always match what is in the field. With 100 parsed entries the button works; with
 * 0 or 101 it is disabled.
 */
function AddProductsField() {
  const [text, setText] = useState("");
  const entries = parseAsinList(text);
  const add = useOfferWatchWrite({
    // The input is the raw text rather than the parsed list, because `onSuccess` gets the same
    // input back and compares it with the field.
    send: (input: string) => endpoints.addMonitoredAsins(parseAsinList(input)),
    onSuccess({ added, skipped_over_limit: overLimit, invalid }, input) {
      // Clears the field only if it still holds the submitted text. If the user typed more while
      // the request was running, that text stays. The updater form is needed to compare with the
      // current text and not with the text from the render that started the write.
      setText((current) => (current === input ? "" : current));
      // A list with no entries contributes the number 0, which `filter(Boolean)` drops below. Two
      // ASINs over the limit and none invalid give "2 over the limit"; if nothing was rejected,
      // the empty join becomes `undefined` and the toast has no description.
      const rejections = [
        overLimit.length && `${overLimit.length} over the limit`,
        invalid.length && `${invalid.length} not ASINs`,
      ];
      toast.success(`${formatCount(added.length, "product")} monitored`, {
        description: rejections.filter(Boolean).join(" · ") || undefined,
      });
    },
  });
  return (
    <FormField label="Add products" htmlFor="cm-add-asins" className="px-panel pb-4">
      <div className="flex items-start gap-2">
        <Textarea
          id="cm-add-asins"
          rows={2}
          placeholder={`ASINs, one per line or comma-separated (up to ${MAX_ASINS_AT_ONCE})`}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button
          type="button"
          variant="amazon"
          size="sm"
          loading={add.pending}
          disabled={add.pending || entries.length === 0 || entries.length > MAX_ASINS_AT_ONCE}
          onClick={() => add.run(text)}
        >
          Monitor {entries.length > 0 && `${formatInteger(entries.length)} `}on Amazon
        </Button>
      </div>
    </FormField>
  );
}

/**
 * The two writes are shared by all rows. While one confirmation is pending, every Confirm button
 * is disabled, and the same goes for removals, but a pending confirmation doesn't block a removal.
 */
function WatchedProductsTable({ products, canEdit }: { products: MonitoredProduct[]; canEdit: boolean }) {
  const [filter, setFilter] = useState("");
  const confirm = useOfferWatchWrite({
    // Confirming means adding the listed ASIN again through the endpoint that the add field uses.
    send: (asin: string) => endpoints.addMonitoredAsins([asin]),
    successMessage: "Amazon checks confirmed",
  });
  const removal = useOfferWatchWrite({
    // Takes a single ASIN, and is offered only on rows that `isManual` accepts.
    send: (asin: string) => endpoints.removeMonitoredAsin(asin),
    awaitsRefetch: true,
  });
  // The filter is upper-cased for ASINs and lower-cased for titles, so "b0" finds an ASIN
  // containing "B0" and "MUG" finds "Coffee mug". A product without a title can match only by its
  // ASIN. An empty filter keeps every row, because every string includes the empty string.
  const rows = products.filter(
    ({ asin, title }) =>
      asin.includes(filter.toUpperCase()) || title?.toLowerCase().includes(filter.toLowerCase()),
  );
  // If the filter matches nothing, the table header stays and the message appears below it. An
  // empty product list doesn't get this far, because the panel shows its own empty state instead.
  return (
    <>
      <div className="flex px-panel pb-3">
        <FilterSearch
          label="Filter monitored products"
          placeholder="Filter by ASIN or title"
          value={filter}
          onChange={setFilter}
        />
      </div>
      <Table aria-labelledby="monitored-heading">
        <TableHeader>
          <TableRow>
            <TableHead className="pl-panel">Product</TableHead>
            <TableHead>Why it's monitored</TableHead>
            <TableHead>Last checked</TableHead>
            <TableHead resizable={false} className="w-px">
              <span className="sr-only">Remove</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableRows rows={rows} rowKey={({ asin }) => asin}>
          {(product, rowProps) => {
            // Without a title, the ASIN moves up to the first line and the second line is left
            // out. `amazon_authorized` chooses between the time of the last check and the Confirm
            // button, while the notes for `last_status` don't depend on it and can appear below
            // either one. A product that is both added by hand and on a watchlist still gets the
            // remove button, since one manual origin is enough.
            const { asin, title, last_status } = product;
            return (
              <TableRow {...rowProps}>
                <TableCell className="w-full max-w-0 pl-panel">
                  <OneLineTitle>{title || asin}</OneLineTitle>
                  {title && <span className={SECOND_LINE_STYLE}>{asin}</span>}
                </TableCell>
                <TableCell className="text-ink-2">{formatOrigins(product.origins)}</TableCell>
                <TableCell>
                  {product.amazon_authorized ? (
                    <RelativeTime timestamp={product.last_checked_at} fallback="Not yet" />
                  ) : (
                    <span className="flex items-center gap-2">
                      <StatusText tone="unknown">Not checked</StatusText>
                      {canEdit && (
                        <Button
                          type="button"
                          variant="amazon"
                          size="xs"
                          aria-label={`Confirm Amazon checks for ${asin}`}
                          disabled={confirm.pending}
                          onClick={() => confirm.run(asin)}
                        >
                          Confirm
                        </Button>
                      )}
                    </span>
                  )}
                  {last_status === "partial" && <span className={SECOND_LINE_STYLE}>Over 20 offers</span>}
                  {last_status === "error" && (
                    <span className="block text-label text-negative">Check failed; retrying</span>
                  )}
                </TableCell>
                <TableCell>
                  {canEdit && isManual(product) && (
                    <Button
                      type="button"
                      variant="ghost"
                      size="icon-xs"
                      title="Stop monitoring"
                      aria-label={`Stop monitoring ${asin}`}
                      disabled={removal.pending}
                      onClick={() => removal.run(asin)}
                    >
                      <X aria-hidden="true" />
                    </Button>
                  )}
                </TableCell>
              </TableRow>
            );
          }}
        </TableRows>
      </Table>
      {rows.length === 0 && <NoMatches />}
    </>
  );
}
