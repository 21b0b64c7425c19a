/*
 * Shows Keepa's per-brand and per-category figures for a seller as two tables. Both tables share
 * the same three figure columns and differ only in the leading column that identifies the row.
 * Each panel reads its rows from the research record before rendering, because the panel's own
 * layout depends on whether there are any. KeepaPanel still decides whether the content function
 * runs at all.
 */
import type { KeepaSellerProfile, SellerResearch } from "#core/api/records/sellers.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { countOrUnknown, formatRankOrUnknown } from "../entity-format.ts";
import { createFigureColumn } from "../parts/cells.tsx";
import { KeepaPanel } from "./plane-panel.tsx";

type Brand = NonNullable<KeepaSellerProfile["brands"]>[number];
type Category = NonNullable<KeepaSellerProfile["categories"]>[number];

/**
 * Typed for either row kind, so the same columns can be spread into both tables; a cell may read
 * only fields that brands and categories share. A rank of 0 is turned into null before formatting,
 * so it isn't shown as a real rank.
 */
const FIGURE_COLUMNS: DataTableColumn<Brand | Category>[] = [
  createFigureColumn("Products", (row) => countOrUnknown(row.products)),
  createFigureColumn("Avg 30-day rank", (row) => formatRankOrUnknown(row.avg30_rank || null), "No rank"),
  createFigureColumn("With an Amazon offer", (row) => countOrUnknown(row.with_amazon)),
];

const BRAND_COLUMNS: DataTableColumn<Brand>[] = [
  {
    id: "brand",
    header: "Brand",
    cell: ({ brand }) => (
      <NameLink href={brandLink(brand)} className="wrap-anywhere whitespace-normal">
        {brand}
      </NameLink>
    ),
  },
  ...FIGURE_COLUMNS,
];

const CATEGORY_COLUMNS: DataTableColumn<Category>[] = [
  { id: "category", header: "Category ID", cell: ({ category_id }) => category_id },
  ...FIGURE_COLUMNS,
];

/**
 * The content function ignores the profile it is given, because the brands were already read above
 * to set flush. The brand name is the row key, so it must be unique in the list.
 */
export function KeepaBrandsPanel({ research }: { research: SellerResearch }) {
  const brands = research.keepa?.brands ?? [];
  return (
    <KeepaPanel research={research} title="Brands this seller carries" flush={brands.length > 0}>
      {() =>
        brands.length === 0 ? (
          <MutedParagraph>Keepa has no brand statistics for this seller.</MutedParagraph>
        ) : (
          <DataTable
            id="seller-brands"
            frame="none"
            caption="Keepa's figures by brand"
            rows={brands}
            rowKey={({ brand }) => brand}
            columns={BRAND_COLUMNS}
          />
        )
      }
    </KeepaPanel>
  );
}

/**
 * The description about category IDs is passed only when there are rows to explain; otherwise it
 * is false. Keys are the numeric IDs turned into strings.
 */
export function KeepaCategoriesPanel({ research }: { research: SellerResearch }) {
  const categories = research.keepa?.categories ?? [];
  return (
    <KeepaPanel
      research={research}
      title="Root categories"
      flush={categories.length > 0}
      description={
        categories.length > 0 &&
        "Keepa reports categories by Amazon category ID; names appear where your workspace observed products in them."
      }
    >
      {() =>
        categories.length === 0 ? (
          <MutedParagraph>Keepa has no category statistics for this seller.</MutedParagraph>
        ) : (
          <DataTable
            id="seller-categories"
            frame="none"
            caption="Keepa's figures by category"
            rows={categories}
            rowKey={({ category_id }) => String(category_id)}
            columns={CATEGORY_COLUMNS}
          />
        )
      }
    </KeepaPanel>
  );
}
