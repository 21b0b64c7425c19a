/*
 * Defines the table of products on which the workspace observed a seller: its columns, the buttons
 * in each row and the row's action menu. Columns and menu are built once at module level and take
 * everything from the row they are given, so the component itself only connects them to the data.
 * Links to research pages use "amazon_research" as their source, matching the origin passed to the
 * row buttons.
 */
import { ScanSearch, ShoppingCart, Tag } from "lucide-react";
import type { ObservedSeller } from "#core/api/records/sellers.ts";
import { brandLink, getCompetitionLink, researchLink } from "#frame/navigation/page-links.ts";
import { formatInteger, joinWithDots } from "#shared/format.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { fulfillmentLabel } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";
import { createFigureColumn, Dollars, SecondLine } from "../parts/cells.tsx";
import { ProductRowActions } from "../product-row-actions.tsx";

type ObservedProduct = NonNullable<ObservedSeller["products"]>[number];

const MUTED_NO = <MutedText>No</MutedText>;

/**
 * Columns appear in this order, and the ids must stay unique within the table. The two marked with
 * medium priority are the brand and the first observation.
 */
const COLUMNS: DataTableColumn<ObservedProduct>[] = [
  {
    id: "product",
    header: "Product",
    className: "w-full min-w-64 max-w-0 *:truncate in-data-snug:w-1/4 in-data-snug:min-w-40",
    sticky: "start",
    // An empty title falls back to the ASIN, so the link always has text. The second line prefers
    // the subcategory and uses the category only when there is none.
    cell: ({ asin, title, category, subcategory }) => (
      <>
        <NameLink href={researchLink(asin, "amazon_research")} className="block">
          <OneLineTitle>{title || asin}</OneLineTitle>
        </NameLink>
        <SecondLine>{joinWithDots(asin, subcategory || category)}</SecondLine>
      </>
    ),
  },
  {
    id: "brand",
    header: "Brand",
    priority: "medium",
    // Brand can be missing, and a link built from nothing would lead nowhere, so the cell explains
    // the gap instead.
    cell: ({ brand }) =>
      brand ? (
        <NameLink href={brandLink(brand)} className="block w-fit max-w-name truncate font-normal">
          {brand}
        </NameLink>
      ) : (
        <PlainUnknownValue why="Amazon returned no brand" />
      ),
  },
  {
    id: "fulfillment",
    header: "Fulfillment",
    cell: (row) => <UnknownOr reason="No fulfillment seen">{fulfillmentLabel(row.fulfillment)}</UnknownOr>,
  },
  createFigureColumn("Price", ({ price }) => <Dollars value={price} reason="No price observed" />),
  {
    id: "featured",
    header: "Featured Offer",
    // Only a truthy flag shows as held; false and a missing flag both read as "No".
    cell: (row) => (row.is_featured_offer ? <StatusText tone="pass">Held</StatusText> : MUTED_NO),
  },
  {
    id: "inventory",
    header: "In your inventory",
    cell: (row) => (row.in_your_inventory ? <StatusText>Yes</StatusText> : MUTED_NO),
  },
  {
    id: "first",
    header: "First observed",
    priority: "medium",
    cell: (row) => <RelativeTime timestamp={row.first_observed_at} />,
  },
  {
    id: "last",
    header: "Last observed",
    // Pairs the latest time with the number of observations behind it, so a single sighting can be
    // told from a steady presence.
    cell: (row) => (
      <>
        <RelativeTime timestamp={row.last_observed_at} />
        <SecondLine>{formatInteger(row.observations)} observations</SecondLine>
      </>
    ),
  },
  {
    ...ACTIONS_COLUMN,
    // Sits after the spread so that this cell is the one used with the shared column settings. The
    // explicit origin is needed because the component defaults to the Keepa source, which would
    // link to Keepa research and save leads without analysis.
    cell: ({ asin, title, brand }) => (
      <ProductRowActions asin={asin} title={title} brand={brand} origin="amazon_research" />
    ),
  },
];

/**
 * Repeats the row's destinations as a menu. The brand entry becomes a falsy value when the product
 * has no brand, and so adds no link.
 */
const getRowActions = ({ asin, title, brand }: ObservedProduct): RowActionSet => ({
  heading: title || asin,
  menu: [
    { label: "Open product research", icon: ScanSearch, href: researchLink(asin, "amazon_research") },
    { label: "Buy Box analysis", icon: ShoppingCart, href: getCompetitionLink(asin) },
    brand && { label: `Open brand ${brand}`, icon: Tag, href: brandLink(brand) },
  ],
});

/**
 * The ASIN identifies a row, so each product may appear only once in the list.
 */
export const ObservedProductsTable = ({ products }: { products: ObservedProduct[] }) => (
  <DataTable
    id="seller-observed-products"
    frame="none"
    caption="Observed products"
    noun="product"
    rows={products}
    rowKey={({ asin }) => asin}
    columns={COLUMNS}
    rowActions={getRowActions}
  />
);
