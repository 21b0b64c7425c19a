/*
 * Renders the seller and category tabs of a Keepa brand profile. Sellers go into a table that sets
 * brand-wide Buy Box counts beside counts from the sample, and categories become two lists of
 * proportional bars. Each part has its own text for empty data, except related categories, whose
 * panel is left out. Everything is derived from the profile on each render, with no state or
 * requests.
 */
import type { KeepaBrandProfile } from "#core/api/records/brands.ts";
import { formatCountOrUnknown } from "#features/sellers/entity-format.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { createFigureColumn, createHeading, TruncatedNameLink } from "../parts/columns.tsx";
import type { ProfileProps } from "./keepa-stat.tsx";

/**
 * The brand-wide count can be unknown for a seller that appears only through the sampled products,
 * so that column gives a reason. Defined outside the component, the array keeps the same identity
 * between renders.
 */
const SELLER_COLUMNS: DataTableColumn<KeepaBrandProfile["sellers"][number]>[] = [
  {
    ...createHeading("Seller"),
    // The seller ID is both the link text and the link target.
    cell: ({ seller_id }) => <TruncatedNameLink name={seller_id} href={sellerLink(seller_id)} />,
  },
  createFigureColumn(
    ["Buy Box products", "whole brand (Keepa)"],
    (row) => formatCountOrUnknown(row.buy_box_products_brand),
    { unknownReason: "Not in Keepa's top five for the brand" },
  ),
  createFigureColumn(["Buy Box products", "in sample"], (row) =>
    formatCountOrUnknown(row.buy_box_products_sample),
  ),
];

/**
 * The empty check comes first, so the table and its description only render with at least one
 * seller. `seller_id` is the row key and must be unique in the list.
 */
export const SellersTab = ({ profile: { sellers, insights } }: ProfileProps) =>
  sellers.length === 0 ? (
    <Panel title="Buy Box holders">
      <EmptyState title="Keepa returned no Buy Box sellers">
        No seller held the Buy Box on the brand's products in Keepa's data. Research again later to refresh
        it.
      </EmptyState>
    </Panel>
  ) : (
    <Panel
      flush
      title="Buy Box holders"
      description={`Sellers that hold the Buy Box most often across the brand's products (Keepa's top five), and Buy Box holders on the sampled products. Keepa counts ${formatCountOrUnknown(insights.seller_count)} sellers with live offers in total.`}
    >
      <DataTable
        id="brand-buy-box-holders"
        caption="Buy Box holders"
        noun="seller"
        frame="none"
        rows={sellers}
        rowKey={({ seller_id }) => seller_id}
        columns={SELLER_COLUMNS}
      />
    </Panel>
  );

/**
 * Category names serve as React keys, so a name may occur only once in `entries`. The entries are
 * shown in the order given, without sorting by count.
 */
function CategoryCounts({ title, entries }: { title: string; entries: KeepaBrandProfile["categories"] }) {
  // The longest bar sets the scale: counts of 12 and 3 give widths of 100% and 25%. The 1 keeps
  // the divisor above zero, because a list of zero counts would otherwise compute 0 / 0, and an
  // empty list would give -Infinity.
  const maxCount = Math.max(1, ...entries.map(({ products }) => products));
  return (
    <Panel title={title} bodyClassName="text-copy">
      {entries.length === 0 ? (
        <p className="text-ink-3">None in the sample.</p>
      ) : (
        <ul className="grid gap-2.5">
          {entries.map(({ category, products }) => (
            <li key={category} className="grid grid-cols-[1fr_auto] gap-x-4 gap-y-1">
              <span className="text-ink">{category}</span>
              <span className="text-ink-3 tabular-nums">{formatInteger(products)} products</span>
              <span
                style={{ width: `${(100 * products) / maxCount}%` }}
                className="col-span-2 h-1.5 rounded-pill bg-chart-2 sleek:hidden"
              />
            </li>
          ))}
        </ul>
      )}
    </Panel>
  );
}

/**
 * Splits one category list by `level`. An entry whose level is neither "root" nor "leaf" appears
 * in neither panel. Each panel scales its bars to its own largest count, so bar lengths can't be
 * compared between the two.
 */
export function CategoriesTab({ profile: { categories, insights } }: ProfileProps) {
  // A missing list is treated like an empty one, and the related categories panel is then omitted.
  const relatedCategories = insights.related_categories ?? [];
  return (
    <>
      <PanelGrid cols={2}>
        <CategoryCounts
          title="Main categories (sample)"
          entries={categories.filter(({ level }) => level === "root")}
        />
        <CategoryCounts
          title="Subcategories (sample)"
          entries={categories.filter(({ level }) => level === "leaf")}
        />
      </PanelGrid>
      {relatedCategories.length > 0 && (
        <Panel title="Related categories" description="Keepa's related categories, by category id.">
          <p className="text-copy text-ink-2 tabular-nums">{relatedCategories.join(", ")}</p>
        </Panel>
      )}
    </>
  );
}
