/*
 * Renders found catalog items as a table whose current row is tied to a details pane owned by the
 * parent. The component holds no selection itself: it reads `selectedAsin` and reports changes
 * through `onSelect`, where null clears the selection. One function builds the menu and buttons
 * for a row, and the actions column only marks where `RowButtons` places them. Column definitions
 * live at module level, so their identity stays the same between renders, and the estimate column
 * joins them only when an item needs it.
 */
import { PanelRight } from "lucide-react";
import type { CatalogItem } from "#core/api/records/research.ts";
import { SaveToFolderButton, SaveToFolderSubmenu } from "#features/sourcing/save-to-folder.tsx";
import { useCompareBasket } from "#frame/compare/compare-basket.ts";
import { formatInteger, joinWithDots } from "#shared/format.ts";
import { copyAsin } from "#ui/clipboard.ts";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { DataStatusBadge } from "#ui/product/provenance.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { type RowActionSet, RowButtons } from "#ui/table/row-actions.tsx";
import { findMainRank } from "../listing-identity.ts";
import { getProductLink, getProductName, toggleCompare, toSavedProduct } from "./catalog-item.ts";

interface ResultsTableProps {
  items: readonly CatalogItem[];
  /** The ASIN of the product in the details next to the table. */
  selectedAsin: string | null;
  onSelect: (asin: string | null) => void;
}

export function ResultsTable({ items, selectedAsin, onSelect }: ResultsTableProps) {
  const basket = useCompareBasket();
  // A single estimated item adds the Data column for the whole table, so the other rows then show
  // their badge too. An empty list gives false.
  const hasEstimates = items.some(({ provenance }) => provenance.status === "estimated");

  // Runs per item, so labels and pressed states follow the current selection and basket. The menu
  // and the buttons share the `openAction` and `detailsAction` objects, which keeps their targets
  // the same.
  function getRowActions(item: CatalogItem): RowActionSet {
    const { asin } = item;
    const isSelected = asin === selectedAsin;
    const isInBasket = basket.includes(asin);
    const openAction = { label: "Open product", href: getProductLink(asin) };
    // From the menu this selects the product in any case. The button below overrides `onSelect`
    // when the row is already selected, so a second press passes null. For other rows the spread
    // of `false` adds nothing.
    const detailsAction = { label: "Show details", onSelect: () => onSelect(asin) };
    return {
      heading: asin,
      menu: [
        openAction,
        detailsAction,
        "separator",
        {
          label: isInBasket ? "Remove from compare" : "Add to compare",
          // Gets the same `isInBasket` value that chose the label, so a click does what the label
          // says.
          onSelect: () => toggleCompare(asin, isInBasket),
        },
        { label: "Copy ASIN", onSelect: () => copyAsin(asin) },
        "separator",
        <SaveToFolderSubmenu key="save" item={toSavedProduct(item)} />,
      ],
      buttons: [
        {
          ...detailsAction,
          ...(isSelected && { onSelect: () => onSelect(null) }),
          name: `Show details for ${asin}`,
          icon: PanelRight,
          iconOnly: true,
          pressed: isSelected,
        },
        <SaveToFolderButton key="save" item={toSavedProduct(item)} variant="ghost" iconOnly />,
        {
          ...openAction,
          label: "Analyze",
          name: `Analyze ${getProductName(item)}`,
          className: "@max-xl/table:hidden",
        },
      ],
    };
  }

  // `aria-current` is undefined instead of false for the other rows, so React leaves the attribute
  // out.
  return (
    <DataTable
      id="research-results"
      caption="Search results"
      noun="product"
      rows={items}
      rowKey={({ asin }) => asin}
      rowLabel={getProductName}
      columns={[...COLUMNS, ...(hasEstimates ? [DATA_COLUMN] : []), ACTIONS_COLUMN]}
      rowProps={({ asin }) => ({ "aria-current": asin === selectedAsin || undefined })}
      rowActions={getRowActions}
      onRowOpen={({ asin }) => onSelect(asin)}
      // While the details are open, they show the product in the focused row.
      onRowFocus={({ asin }) => selectedAsin && onSelect(asin)}
    />
  );
}

const COLUMNS: DataTableColumn<CatalogItem>[] = [
  {
    id: "product",
    header: "Product",
    // Fills the width that the other columns leave.
    className: "w-full min-w-48 max-w-0 pl-panel",
    headerClassName: "pl-panel",
    // The `min-w-0` wrapper lets the flex child shrink below its text width; without it,
    // `truncate` couldn't cut long names. A missing package quantity counts as 0, so the badge
    // needs a quantity above 1: 1 shows nothing, 6 shows “6-pack”.
    cell: (item) => (
      <span className="flex items-center gap-3">
        <ProductThumbnail src={item.image_urls[0]} size="roomy" />
        <span className="min-w-0">
          <Link
            href={getProductLink(item.asin)}
            title={getProductName(item)}
            data-by-key
            className="block truncate font-medium text-ink hover:underline"
          >
            {getProductName(item)}
          </Link>
          <span className="flex items-center gap-2 text-ink-3 text-label">
            <span className="truncate">
              {joinWithDots(item.brand || "Unknown brand", item.asin, item.category)}
            </span>
            {(item.package_quantity ?? 0) > 1 && (
              <Badge variant="caution">{item.package_quantity}-pack</Badge>
            )}
          </span>
        </span>
      </span>
    ),
  },
  {
    id: "identifiers",
    header: "Identifiers",
    priority: "medium",
    className: "text-ink-2 text-label",
    // Treats a missing list like an empty one. The key joins type and value, so one type can be
    // listed with several values.
    cell: ({ identifiers }) =>
      !identifiers?.length
        ? "None listed"
        : identifiers.map(({ id_type, value }) => (
            <span key={`${id_type} ${value}`} className="block">
              {id_type} {value}
            </span>
          )),
  },
  {
    id: "rank",
    header: "Sales rank",
    numeric: true,
    // Tests the object that `findMainRank` returns, not the number in it.
    cell: (item) => {
      const rank = findMainRank(item);
      return rank ? `#${formatInteger(rank.rank)}` : <MutedText>Unknown: no rank</MutedText>;
    },
  },
];

/** Only shown if there are estimates. */
const DATA_COLUMN: DataTableColumn<CatalogItem> = {
  id: "data",
  header: "Data",
  priority: "medium",
  cell: ({ provenance }) => <DataStatusBadge provenance={provenance} compact />,
};

/**
 * The header is an element and not a string, so `label` carries the column's plain text name.
 */
const ACTIONS_COLUMN: DataTableColumn<CatalogItem> = {
  id: "actions",
  header: <span className="sr-only">Actions</span>,
  label: "Actions",
  hideable: false,
  className: "pr-panel",
  cell: () => <RowButtons />,
};
