/*
 * Renders a table of seller offers, one row per seller and product, with a menu, a details button
 * and a selection mark on each row. The parent owns the selection: a click or menu choice hands
 * the product to onSelect, and the parent passes a key back through selectedKey. Both sides must
 * build that key with getOfferKey, or no row is marked. While something is selected the table
 * drops its less important columns.
 */
import type { OfferWatchProduct } from "#core/api/records/alerts.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { type RowActionSet, RowActions } from "#ui/table/row-actions.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { offerFulfillmentLabel, offerPriceText } from "../../offer-change-text.ts";
import { describeProduct, formatShipping } from "./offer-texts.ts";
import { ObservationSourceText, SECOND_LINE_STYLE, WatchedOfferStateText } from "./parts.tsx";

/** A product has one row per seller, so the key contains both. */
export const getOfferKey = ({ competitor_id, asin }: OfferWatchProduct) => `${competitor_id} ${asin}`;

interface ProductsTableProps {
  rows: OfferWatchProduct[];
  /**
   * Changes only the table's label and the last column: "new" shows when the offer was first
   * observed, "observed" when it was last observed. It doesn't filter, so the caller passes the
   * rows that belong to the mode.
   */
  mode: "new" | "observed";
  /**
   * A key in the form getOfferKey produces, such as "c1 B0SB000001" for competitor c1. Null means
   * nothing is selected and also switches on the wide layout.
   */
  selectedKey: string | null;
  onSelect: (product: OfferWatchProduct) => void;
}

export function ProductsTable({ rows, mode, selectedKey, onSelect }: ProductsTableProps) {
  // Fulfillment, New offers and the observed time appear only in the wide layout, giving eight
  // columns instead of five. Each of these header cells and its body cell test the same flag;
  // changing one without the other would shift the values under the wrong headings.
  const isWide = selectedKey === null;
  // Built per row because the links and the details entry need that row's product. "Show details"
  // calls the same onSelect as the title button and opening the row, so the three routes can't
  // drift apart.
  const getActions = (product: OfferWatchProduct): RowActionSet => ({
    heading: product.asin,
    menu: [
      { label: "Show details", onSelect: () => onSelect(product) },
      "separator",
      { label: "Open in Product Research", href: researchLink(product.asin, "amazon_research") },
      <OpenOnAmazonMenuItem key="amazon" asin={product.asin} />,
    ],
  });
  // An empty title falls back to the ASIN, so the button always has text to click when an ASIN
  // exists. The shipping tooltip is left out only for null or undefined; a shipping cost of 0
  // still gets one. For aria-current, false becomes undefined so that React omits the attribute
  // instead of writing "false". When the seller holds the Buy Box, "Theirs" replaces its price.
  return (
    <Table aria-label={mode === "new" ? "Newly observed products" : "Offers seen"}>
      <TableHeader>
        <TableRow className="*:whitespace-normal">
          <TableHead className="pl-panel">Product</TableHead>
          <TableHead>Seller</TableHead>
          <TableHead numeric>Their price</TableHead>
          {isWide && <TableHead>Fulfillment</TableHead>}
          <TableHead numeric>Buy Box</TableHead>
          {isWide && <TableHead numeric>New offers</TableHead>}
          <TableHead>Status</TableHead>
          {isWide && <TableHead>{mode === "new" ? "First" : "Last"} observed</TableHead>}
        </TableRow>
      </TableHeader>
      <TableRows rows={rows} rowKey={getOfferKey} onRowOpen={onSelect}>
        {(product, rowProps) => (
          <RowActions actions={getActions(product)}>
            <TableRow {...rowProps} aria-current={getOfferKey(product) === selectedKey || undefined}>
              <TableCell className="w-full min-w-32 max-w-0 pl-panel">
                <button
                  type="button"
                  data-by-key
                  className="line-clamp-2 whitespace-normal text-left font-medium text-ink"
                  onClick={() => onSelect(product)}
                >
                  {product.title || product.asin}
                </button>
                <span className={`${SECOND_LINE_STYLE} truncate`}>{describeProduct(product)}</span>
              </TableCell>
              <TableCell className={`*:truncate ${isWide ? "*:max-w-48" : "*:max-w-30"}`}>
                <span title={product.competitor_name} className="block max-w-name truncate">
                  {product.competitor_name}
                </span>
                <ObservationSourceText product={product} />
              </TableCell>
              <TableCell numeric title={product.shipping == null ? undefined : formatShipping(product)}>
                {offerPriceText(product.price)}
              </TableCell>
              {isWide && (
                <TableCell className="whitespace-normal">
                  {offerFulfillmentLabel(product.fulfillment)}
                </TableCell>
              )}
              <TableCell numeric>
                {product.is_buy_box ? (
                  <StatusText tone="pass">Theirs</StatusText>
                ) : (
                  offerPriceText(product.buy_box_price)
                )}
              </TableCell>
              {isWide && (
                <TableCell numeric>
                  <OfferCounts product={product} />
                </TableCell>
              )}
              <TableCell className="whitespace-normal">
                <WatchedOfferStateText state={product.state} />
              </TableCell>
              {isWide && (
                <TableCell className="text-ink-2">
                  <RelativeTime
                    timestamp={mode === "new" ? product.first_observed_at : product.last_observed_at}
                  />
                </TableCell>
              )}
            </TableRow>
          </RowActions>
        )}
      </TableRows>
    </Table>
  );
}

/**
 * Separates an unknown total from a real zero: null gives "Unknown", while 0 is formatted as a
 * number. Once the total is known, a missing part counts as 0, so a total of 5 with 3 FBA and a
 * null FBM count reads "5" above "3 FBA · 0 FBM". The parts therefore needn't add up to the total.
 */
const OfferCounts = ({
  product: { total_offers, fba_offers, fbm_offers },
}: {
  product: OfferWatchProduct;
}) =>
  total_offers == null ? (
    <MutedText>Unknown</MutedText>
  ) : (
    <>
      {formatInteger(total_offers)}
      <span className={SECOND_LINE_STYLE}>
        {formatInteger(fba_offers ?? 0)} FBA · {formatInteger(fbm_offers ?? 0)} FBM
      </span>
    </>
  );
