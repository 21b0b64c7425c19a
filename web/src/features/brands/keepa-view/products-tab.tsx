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
import { keepaProductLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn, TableSort } from "#ui/table/model.ts";
import { dollars, oneDecimal } from "../parts/brand-format.ts";
import { headed, minor, NAME_COLUMN, PicturedName, twoLineFigureColumn } from "../parts/columns.tsx";
import type { ProfileProps } from "./keepa-stat.tsx";
import { listedText, nextProductSort, sortKeepaBrandProducts } from "./products.ts";

/** Returns the columns, by the key that sorts them. */
const columnsOf = (elig: EligibilityCellsHandle): Record<string, DataTableColumn<KeepaBrandProduct>> => ({
  title: {
    ...headed("Product"),
    ...NAME_COLUMN,
    cell: ({ asin, title, image, category }) => (
      <PicturedName
        name={title || asin}
        lines={2}
        href={keepaProductLink(asin)}
        image={productImageUrl(image)}
        sub={category ? `${asin} · ${category}` : asin}
      />
    ),
  },
  eligibility: {
    ...headed(["Eligible to sell", "your Amazon account"]),
    cell: ({ asin }) => <EligibilityCell ref={elig.observe(asin)} cell={elig.cell(asin)} />,
  },
  buy_box: twoLineFigureColumn(["Buy Box", "now"], (row) => dollars(row.buy_box), "No current Buy Box"),
  bsr: twoLineFigureColumn("Sales rank", (row) => formatRankOrUnknown(row.bsr), "No sales rank"),
  offers: twoLineFigureColumn(["Offers", "new"], (row) => formatCountOrUnknown(row.offers), "No offer count"),
  rating: minor(twoLineFigureColumn("Rating", (row) => oneDecimal(row.rating), "No rating")),
  reviews: minor(
    twoLineFigureColumn("Reviews", (row) => formatCountOrUnknown(row.reviews), "No review count"),
  ),
  monthly_sold: twoLineFigureColumn(
    ["Bought past month", "Amazon's figure"],
    (row) => countOrUnknown(row.monthly_sold, "+"),
    "Amazon shows no figure for this product",
  ),
  amazon_presence_90d_pct: twoLineFigureColumn(
    ["Amazon", "on listing, 90d"],
    (row) => formatPercentOrUnknown(row.amazon_presence_90d_pct),
    "No offer history",
  ),
  listed_since: minor(twoLineFigureColumn("Listed", (row) => listedText(row.listed_since) ?? UNKNOWN_TEXT)),
});

function KeepaBrandProductsTable({
  rows,
  elig,
}: {
  rows: KeepaBrandProduct[];
  elig: EligibilityCellsHandle;
}) {
  const [sort, setSort] = useState<TableSort | null>(null);
  const columns = useMemo(
    () => Object.entries(columnsOf(elig)).map(([id, column]) => ({ ...column, id, sortable: true })),
    [elig],
  );
  const sorted = useMemo(() => sortKeepaBrandProducts(rows, sort, elig.cell), [rows, sort, elig]);
  return (
    <DataTable
      id="brand-keepa-products"
      caption="Sampled products"
      noun="product"
      frame="none"
      manualSort
      sort={sort}
      onSortChange={(next) => next && setSort(nextProductSort(sort, next.id))}
      rows={sorted}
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

export function ProductsTab({
  profile: { products, sample_note },
  elig,
  onExport,
}: ProfileProps & { elig: EligibilityCellsHandle; onExport: () => void }) {
  const hasProducts = products.length > 0;
  return (
    <Panel
      flush
      title={hasProducts ? `Products · ${formatInteger(products.length)} best-ranked` : "Products"}
      description={sample_note}
      actions={
        <>
          {hasProducts && <EligibilityRecheckBar elig={elig} />}
          <Button size="sm" disabled={!hasProducts} onClick={onExport}>
            <Download aria-hidden="true" />
            Export CSV
          </Button>
        </>
      }
    >
      {hasProducts ? (
        <KeepaBrandProductsTable rows={products} elig={elig} />
      ) : (
        <EmptyState title="Keepa returned no products">
          Keepa had no sampled products for this brand. Research it again later, or check the spelling of the
          brand name.
        </EmptyState>
      )}
    </Panel>
  );
}
