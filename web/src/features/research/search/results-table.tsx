import { PanelRight } from "lucide-react";
import type { ReactElement } from "react";
import type { CatalogItem } from "#core/api/records/research.ts";
import { useAppNavigate } from "#core/session/router-hooks.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { useCompareBasket } from "#frame/compare/compare-basket.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from "#ui/context-menu.tsx";
import { formatInteger } from "#ui/format.ts";
import { Link } from "#ui/link.tsx";
import { DataStatusBadge } from "#ui/provenance.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { ProductImage } from "../product-image.tsx";
import { copyAsin, nameOf, productPage, salesRankOf, savedProduct, toggleCompare } from "./catalog-item.ts";

interface ResultsTableProps {
  items: readonly CatalogItem[];
  /** The ASIN of the product shown beside the table. */
  selected: string | null;
  onSelect: (asin: string | null) => void;
}

export const ResultsTable = ({ items, selected, onSelect }: ResultsTableProps) => (
  <DataTable
    id="research-results"
    caption="Search results"
    noun="product"
    rows={items}
    rowKey={({ asin }) => asin}
    rowLabel={nameOf}
    columns={[
      ...COLUMNS,
      ...(items.some(({ provenance }) => provenance.status === "estimated") ? [DATA_COLUMN] : []),
      actionsColumn(selected, onSelect),
    ]}
    rowProps={({ asin }) => ({ "aria-current": asin === selected || undefined })}
    rowWrapper={(item, row) => <RowMenu item={item} row={row} onShowDetails={() => onSelect(item.asin)} />}
    onRowOpen={({ asin }) => onSelect(asin)}
    // An open inspector follows the keyboard.
    onRowFocus={({ asin }) => selected && onSelect(asin)}
  />
);

const COLUMNS: DataTableColumn<CatalogItem>[] = [
  {
    id: "product",
    header: "Product",
    // Takes the width that the others leave.
    className: "w-full min-w-48 max-w-0 pl-panel",
    headerClassName: "pl-panel",
    cell: (item) => (
      <span className="flex items-center gap-3">
        <ProductImage src={item.image_urls[0]} />
        <span className="min-w-0">
          <Link
            href={productPage(item.asin)}
            title={nameOf(item)}
            className="block truncate font-medium text-ink hover:underline"
          >
            {nameOf(item)}
          </Link>
          <span className="flex items-center gap-2 text-ink-3 text-label">
            <span className="truncate">
              {[item.brand || "Unknown brand", item.asin, item.category].filter(Boolean).join(" · ")}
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
    cell: ({ identifiers = [] }) =>
      identifiers.length === 0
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
    cell: (item) => {
      const rank = salesRankOf(item);
      return rank ? `#${formatInteger(rank.rank)}` : <span className="text-ink-3">Unknown: no rank</span>;
    },
  },
];

/** Says something about estimates only. */
const DATA_COLUMN: DataTableColumn<CatalogItem> = {
  id: "data",
  header: "Data",
  priority: "medium",
  cell: ({ provenance }) => <DataStatusBadge provenance={provenance} compact />,
};

const actionsColumn = (
  selected: string | null,
  onSelect: ResultsTableProps["onSelect"],
): DataTableColumn<CatalogItem> => ({
  id: "actions",
  header: <span className="sr-only">Actions</span>,
  label: "Actions",
  hideable: false,
  className: "pr-panel",
  cell: (item) => {
    const isSelected = item.asin === selected;
    return (
      <span className="flex items-center justify-end gap-1">
        <Button
          type="button"
          variant="ghost"
          size="icon-xs"
          title="Show details"
          aria-label={`Show details for ${item.asin}`}
          aria-pressed={isSelected}
          onClick={() => onSelect(isSelected ? null : item.asin)}
        >
          <PanelRight aria-hidden="true" />
        </Button>
        <SaveToFolderButton item={savedProduct(item)} variant="ghost" iconOnly />
        <Button asChild size="xs" className="@max-xl/table:hidden">
          <Link href={productPage(item.asin)} aria-label={`Analyze ${nameOf(item)}`}>
            Analyze
          </Link>
        </Button>
      </span>
    );
  },
});

interface RowMenuProps {
  item: CatalogItem;
  row: ReactElement;
  onShowDetails: () => void;
}

function RowMenu({ item: { asin }, row, onShowDetails }: RowMenuProps) {
  const push = useAppNavigate();
  const isInBasket = useCompareBasket().includes(asin);
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>{row}</ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuLabel>{asin}</ContextMenuLabel>
        <ContextMenuItem onSelect={() => push(productPage(asin))}>Open product</ContextMenuItem>
        <ContextMenuItem onSelect={onShowDetails}>Show details</ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={() => toggleCompare(asin, isInBasket)}>
          {isInBasket ? "Remove from compare" : "Add to compare"}
        </ContextMenuItem>
        <ContextMenuItem onSelect={() => copyAsin(asin)}>Copy ASIN</ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}
