/*
 * Defines the columns of the listings table for both layouts, along with the small cells that the
 * details reuse. LISTINGS_TABLE holds one caption and column list per layout. The columns from
 * price onwards come from createFigureColumns, which takes the texts that differ, while product,
 * SKU and condition share their settings and get layout-specific cells or texts. Values that
 * Amazon or the import left out are shown as not reported rather than as blanks.
 */
import type { ReactNode } from "react";
import type { Listing } from "#core/api/records/listings.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { conditionLabel } from "../../offer-terms.ts";
import { Code, ListingStatusBadge, NotReported } from "../../parts/badges.tsx";
import { ListingSourceLine } from "../../parts/facts.tsx";
import { formatLimits, moneyText } from "../../parts/format.ts";
import { Note } from "../../parts/notices.tsx";
import { SelectRowButton, type TableDefinition } from "../rows-with-detail.tsx";

type Column = DataTableColumn<Listing>;
type ListingProps = { listing: Listing };

/**
 * Prefers the stored fulfillment and otherwise derives it from the channel: "DEFAULT" gives "FBM"
 * and any other non-empty channel gives "FBA". If both are missing it returns null, so callers
 * must handle an unknown fulfillment.
 */
export function listingFulfillment({ fulfillment, fulfillment_channel: channel }: Listing) {
  if (fulfillment) return fulfillment;
  if (!channel) return null;
  return channel === "DEFAULT" ? "FBM" : "FBA";
}

/**
 * The first layout uses listingFulfillment, so a listing with only a channel can still be
 * recognized as FBA. The second looks at the stored fulfillment alone, and gives no reason if that
 * isn't "FBA".
 */
const renderNoQuantity = byLayout<(listing: Listing) => ReactNode>(
  (listing) =>
    listingFulfillment(listing) === "FBA" ? (
      <span title="Amazon holds FBA stock: see Inventory for quantities" className="font-normal text-ink-3">
        FBA
      </span>
    ) : (
      <NotReported why="Amazon didn't report a quantity" />
    ),
  ({ fulfillment }) => (
    <NotReported why={fulfillment === "FBA" ? "FBA stock is Amazon's; see Inventory" : undefined} />
  ),
);

/**
 * Relies on formatInteger returning null or undefined for a missing quantity; only then does the
 * fallback explain the gap.
 */
export const ListingQuantityCell = ({ listing }: ListingProps) =>
  formatInteger(listing.quantity) ?? renderNoQuantity(listing);

export const SyncLine = ({ listing }: ListingProps) => (
  <ListingSourceLine source={listing.source} operation={listing.synced_operation} at={listing.synced_at} />
);

/** Shows the SKU next to the ASIN if the table is too narrow for a SKU column. */
const AsinAndSku = ({ asin, sku }: { asin: string; sku: string }) => (
  <Note className="flex gap-1">
    {asin}
    <span data-fold="medium" className="truncate">
      · {sku}
    </span>
  </Note>
);

/**
 * The full width combined with a maximum width of 0 lets this column take the space that the
 * others leave, while a long title is cut off instead of widening the table. The minimum widths
 * keep it readable.
 */
const PRODUCT_COLUMN = {
  id: "product",
  header: "Product",
  className: "w-full min-w-52 max-w-0 in-data-snug:min-w-32",
};
/**
 * The const assertion keeps "medium" as a literal type; as a plain string it wouldn't fit the
 * column's priority after being spread.
 */
const SKU_COLUMN = { id: "sku", header: "SKU", priority: "medium" } as const;

/**
 * Without a reason, the cell still says that the condition wasn't reported, but doesn't explain
 * why.
 */
const createConditionColumn = (missingReason?: string): Column => ({
  id: "condition",
  header: "Condition",
  className: "whitespace-normal",
  priority: "medium",
  cell: ({ condition_type }) =>
    condition_type ? conditionLabel(condition_type) : <NotReported why={missingReason} />,
});

/** Hides the last column in a narrow table, before any other column. */
const HIDDEN_IF_NARROW = "@max-[66rem]/table:hidden";

/** The price column and all columns after it. */
const createFigureColumns = (texts: {
  noPriceReason: string;
  /**
   * Goes between the error and warning texts when a listing has both. The price limits don't use
   * it; they have their own fixed dash.
   */
  separator: string;
  sourceHeader: string;
}): Column[] => [
  {
    id: "price",
    header: "Price",
    numeric: true,
    // Only null counts as a missing price. The limits below the price disappear in a narrow table,
    // and they aren't shown at all without a price.
    cell: (listing) =>
      listing.price === null ? (
        <NotReported why={texts.noPriceReason} />
      ) : (
        <>
          {moneyText(listing.price, listing.currency)}
          <Note className="@max-lg/table:hidden">{formatLimits(listing, " – ")}</Note>
        </>
      ),
  },
  {
    id: "quantity",
    header: "Qty",
    numeric: true,
    priority: "medium",
    cell: (listing) => <ListingQuantityCell listing={listing} />,
  },
  { id: "status", header: "Status", cell: (listing) => <ListingStatusBadge listing={listing} /> },
  {
    id: "issues",
    header: "Issues",
    numeric: true,
    // A single error is enough for the "fail" tone, however many warnings there are. A count of 0
    // yields false, which the filter removes before joining: 2 errors and 0 warnings give just the
    // error text, without a separator.
    cell: ({ error_count: errors, warning_count: warnings }) =>
      errors + warnings > 0 ? (
        <StatusText tone={errors > 0 ? "fail" : "warn"}>
          {[errors > 0 && formatCount(errors, "error"), warnings > 0 && formatCount(warnings, "warning")]
            .filter(Boolean)
            .join(texts.separator)}
        </StatusText>
      ) : (
        <MutedText>None</MutedText>
      ),
  },
  {
    id: "synced",
    header: texts.sourceHeader,
    priority: "medium",
    className: `${HIDDEN_IF_NARROW} min-w-34 whitespace-normal`,
    headerClassName: HIDDEN_IF_NARROW,
    cell: (listing) => <SyncLine listing={listing} />,
  },
];

/**
 * The order of the columns here is the order in the table. Both layouts use the same ids for the
 * columns they share, although some headers differ, such as "Channel" and "Fulfillment".
 * RowsWithDetail looks for the id "issues" to make that column hideable, so renaming it would have
 * an effect there.
 */
export const LISTINGS_TABLE = byLayout<TableDefinition<Listing>>(
  {
    caption: "Your listings. Choose one for its issues and details.",
    columns: [
      {
        ...PRODUCT_COLUMN,
        // SelectRowButton passes its click on to the table row, which gives keyboard users a
        // focusable control for opening the details. It needs to stay inside the row for that to
        // work.
        cell: ({ image_url, item_name, sku, asin }) => (
          <div className="flex items-center gap-2.5">
            <ProductThumbnail src={image_url} />
            <div className="min-w-0">
              <SelectRowButton>
                <OneLineTitle>{item_name ?? sku}</OneLineTitle>
              </SelectRowButton>
              <AsinAndSku asin={asin ?? "ASIN unknown"} sku={sku} />
            </div>
          </div>
        ),
      },
      {
        ...SKU_COLUMN,
        cell: ({ sku }) => (
          <span title={sku} className="block max-w-name truncate">
            {sku}
          </span>
        ),
      },
      createConditionColumn("Amazon didn't report a condition"),
      {
        id: "channel",
        header: "Channel",
        priority: "medium",
        // Uses the derived value, so the reason appears only if both the fulfillment and the
        // channel are missing.
        cell: (listing) => listingFulfillment(listing) ?? <NotReported why="Not reported yet" />,
      },
      ...createFigureColumns({ noPriceReason: "No price stored", separator: ", ", sourceHeader: "Synced" }),
    ],
  },
  {
    caption: "Listings. Choose one for its detail and issues.",
    columns: [
      {
        id: "image",
        header: <span className="sr-only">Image</span>,
        label: "Image",
        className: "w-px pr-0",
        cell: ({ image_url }) => <ProductThumbnail src={image_url} />,
      },
      {
        ...PRODUCT_COLUMN,
        // Has no SelectRowButton, because in this layout RowsWithDetail selects the focused row
        // with the space bar.
        cell: ({ item_name, asin, sku }) => (
          <>
            <p className="font-medium text-ink">
              <OneLineTitle>{item_name ?? "Title not reported"}</OneLineTitle>
            </p>
            <AsinAndSku asin={asin ?? "No ASIN"} sku={sku} />
          </>
        ),
      },
      {
        ...SKU_COLUMN,
        // The title holds the full SKU, since the visible text may be cut off.
        cell: ({ sku }) => (
          <Code title={sku} className="block max-w-name truncate">
            {sku}
          </Code>
        ),
      },
      createConditionColumn(),
      {
        id: "channel",
        header: "Fulfillment",
        priority: "medium",
        // Shows the stored fulfillment only; a channel without one still counts as not reported.
        cell: ({ fulfillment }) => fulfillment ?? <NotReported />,
      },
      ...createFigureColumns({
        noPriceReason: "Amazon reported no price",
        separator: " · ",
        sourceHeader: "Source",
      }),
    ],
  },
);
