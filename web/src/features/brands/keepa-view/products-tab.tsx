/*
 * Shows the sampled products of a Keepa brand profile as a sortable table with an eligibility
 * column, a recheck bar and a CSV export button. The tab chooses between the table and an empty
 * state, and the table component holds the sort order. A header click changes that order, the rows
 * are sorted again by helpers from `products.ts`, and the result goes to `DataTable` ready to
 * display. Eligibility isn't part of a product row: cells and sorting look it up by ASIN in the
 * handle that the parent passes down.
 */
import { Download } from "lucide-react";
import { useMemo, useState } from "react";
import type { KeepaBrandProduct } from "#core/api/records/brands.ts";
import { EligibilityCell, EligibilityRecheckBar } from "#features/eligibility/eligibility-cell.tsx";
import type { EligibilityCellsHandle } from "#features/eligibility/use-eligibility-cells.ts";
import { openKeepaSheet } from "#features/keepa/keepa-sheet-store.ts";
import {
  countOrUnknown,
  formatCountOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
  productImageUrl,
  UNKNOWN_TEXT,
} from "#features/sellers/entity-format.ts";
import { getKeepaProductLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn, TableSort } from "#ui/table/model.ts";
import { formatDecimalOrUnknown, formatDollarsOrUnknown } from "../parts/brand-format.ts";
import {
  createFigureColumn,
  createHeading,
  hideInNarrowTable,
  NAME_COLUMN,
  NameWithImage,
} from "../parts/columns.tsx";
import type { ProfileProps } from "./keepa-stat.tsx";
import { formatListedDate, getNextSort, sortKeepaBrandProducts } from "./products.ts";

/** Returns the columns, by the key that sorts them. */
const createColumns = (
  eligibilityCells: EligibilityCellsHandle,
): Record<string, DataTableColumn<KeepaBrandProduct>> => ({
  title: {
    ...createHeading("Product"),
    ...NAME_COLUMN,
    // `||` makes an empty title fall back to the ASIN as well as a null one. The line below the
    // name starts with the ASIN in either case and adds the category only if there is one.
    cell: ({ asin, title, image, category }) => (
      <NameWithImage
        name={title || asin}
        lines={2}
        href={getKeepaProductLink(asin)}
        image={productImageUrl(image)}
        sub={category ? `${asin} · ${category}` : asin}
      />
    ),
  },
  eligibility: {
    ...createHeading(["Eligible to sell", "your Amazon account"]),
    // `observe` supplies the ref for the rendered cell and `cell` supplies what it shows. Both
    // must get the same ASIN, or a cell would be tied to one product and display another.
    cell: ({ asin }) => (
      <EligibilityCell ref={eligibilityCells.observe(asin)} cell={eligibilityCells.cell(asin)} />
    ),
  },
  buy_box: createFigureColumn(["Buy Box", "now"], (row) => formatDollarsOrUnknown(row.buy_box), {
    unknownReason: "No current Buy Box",
  }),
  bsr: createFigureColumn("Sales rank", (row) => formatRankOrUnknown(row.bsr), {
    unknownReason: "No sales rank",
  }),
  offers: createFigureColumn(["Offers", "new"], (row) => formatCountOrUnknown(row.offers), {
    unknownReason: "No offer count",
  }),
  rating: hideInNarrowTable(
    createFigureColumn("Rating", (row) => formatDecimalOrUnknown(row.rating), { unknownReason: "No rating" }),
  ),
  reviews: hideInNarrowTable(
    createFigureColumn("Reviews", (row) => formatCountOrUnknown(row.reviews), {
      unknownReason: "No review count",
    }),
  ),
  monthly_sold: createFigureColumn(
    ["Bought past month", "Amazon's figure"],
    (row) => countOrUnknown(row.monthly_sold, "+"),
    { unknownReason: "Amazon shows no figure for this product" },
  ),
  amazon_presence_90d_pct: createFigureColumn(
    ["Amazon", "on listing, 90d"],
    (row) => formatPercentOrUnknown(row.amazon_presence_90d_pct),
    { unknownReason: "No offer history" },
  ),
  listed_since: hideInNarrowTable(
    createFigureColumn("Listed", (row) => formatListedDate(row.listed_since) ?? UNKNOWN_TEXT),
  ),
});

/**
 * Holds the sort state, so the order is lost when this component unmounts, for example when the
 * product list becomes empty and the tab shows its empty state.
 */
function KeepaBrandProductsTable({
  rows,
  eligibilityCells,
}: {
  /**
   * Expected in the service's order, which is what the table shows until a header is clicked. The
   * ASINs must be unique, because they serve as row keys.
   */
  rows: KeepaBrandProduct[];
  /**
   * Its identity matters: both memos below depend on it, so a new handle rebuilds the columns and
   * sorts the rows again.
   */
  eligibilityCells: EligibilityCellsHandle;
}) {
  // Null means the service's own order. Once a header has been clicked, the state doesn't return
  // to null, because the change handler ignores an empty `next`.
  const [sort, setSort] = useState<TableSort | null>(null);
  // Each key of `createColumns` becomes the column id, set after the spread so that it wins over
  // an id from the heading. The sort helper receives this id and, except for title, eligibility
  // and listed_since, reads the row field of that name. Renaming a key without its field would
  // therefore leave that column with nothing to sort by.
  const columns = useMemo(
    () =>
      Object.entries(createColumns(eligibilityCells)).map(([id, column]) => ({
        ...column,
        id,
        sortable: true,
      })),
    [eligibilityCells],
  );
  // The handle is a dependency because sorting by eligibility reads `cell` for each row. Without
  // it, the order could stay as it was after eligibility results changed.
  const sortedRows = useMemo(
    () => sortKeepaBrandProducts(rows, sort, eligibilityCells.cell),
    [rows, sort, eligibilityCells],
  );
  // With `manualSort` the rows must arrive already sorted. Only `next.id` is used from the table's
  // request; `getNextSort` picks the direction. A first click on "bsr" gives ascending and a
  // second gives descending, while a first click on "rating" gives descending.
  return (
    <DataTable
      id="brand-keepa-products"
      caption="Sampled products"
      noun="product"
      frame="none"
      manualSort
      sort={sort}
      onSortChange={(next) => next && setSort(getNextSort(sort, next.id))}
      rows={sortedRows}
      rowKey={({ asin }) => asin}
      columns={columns}
      rowActions={({ asin, title }) => ({
        heading: title || asin,
        menu: [
          { label: "Open in Keepa research", onSelect: () => openKeepaSheet(asin) },
          <OpenOnAmazonMenuItem key="amazon" asin={asin} />,
        ],
      })}
    />
  );
}

/**
 * Calls `onExport` without arguments, so the export doesn't get the table's sort order from here.
 */
export function ProductsTab({
  profile: { products, sample_note },
  eligibilityCells,
  onExport,
}: ProfileProps & { eligibilityCells: EligibilityCellsHandle; onExport: () => void }) {
  // One flag controls the count in the title, the recheck bar, the export button and the body,
  // which keeps them consistent when the sample is empty.
  const hasProducts = products.length > 0;
  return (
    <Panel
      flush
      title={hasProducts ? `Products · ${formatInteger(products.length)} best-ranked` : "Products"}
      description={sample_note}
      actions={
        <>
          {hasProducts && <EligibilityRecheckBar elig={eligibilityCells} />}
          <Button size="sm" disabled={!hasProducts} onClick={onExport}>
            <Download aria-hidden="true" />
            Export CSV
          </Button>
        </>
      }
    >
      {hasProducts ? (
        <KeepaBrandProductsTable rows={products} eligibilityCells={eligibilityCells} />
      ) : (
        <EmptyState title="Keepa returned no products">
          Keepa had no sampled products for this brand. Research it again later, or check the spelling of the
          brand name.
        </EmptyState>
      )}
    </Panel>
  );
}
