/*
 * Turns brand records into a table with one row per brand and leaves the state to the parent. A
 * fixed column list formats the figures, and the component adds the row menu, the inline buttons
 * and the mark on the selected row. Opening a row or choosing its details action reports the brand
 * name through `onSelect`, and the row is marked once the parent passes that name back as
 * `selectedBrand`. Research requests go up through `onResearch` in the same way, while the
 * dashboard entry is a plain link.
 */
import { PanelRight } from "lucide-react";
import type { BrandRow } from "#core/api/records/brands.ts";
import {
  formatCountOrUnknown,
  formatMoneyOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
} from "#features/sellers/entity-format.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { toSavedBrand } from "../parts/brand-actions.ts";
import { formatCoverage, formatNumberOrUnknown, formatPriceRange } from "../parts/brand-format.ts";
import { createFigureColumn, createHeading, hideInNarrowTable, NameWithImage } from "../parts/columns.tsx";

/**
 * Defined outside the component because no cell depends on props or state, so the array keeps its
 * identity between renders. "Last observed" carries the hidden class on both the cell and the
 * header; with it on just one of them, header and body would have different numbers of cells in a
 * narrow table.
 */
const COLUMNS: DataTableColumn<BrandRow>[] = [
  {
    ...createHeading(["Brand name", "Main category"]),
    className: "w-1/7 min-w-36 max-w-0",
    sticky: "start",
    cell: ({ brand, image, main_category }) => (
      <NameWithImage
        name={brand}
        href={brandLink(brand)}
        image={image}
        sub={main_category ?? "Category unknown"}
      />
    ),
  },
  {
    ...createHeading(["Opportunity", "0–10, data coverage"]),
    numeric: true,
    // A score of 0 is a real score and keeps its coverage line, which a plain truthiness test
    // would drop. Without a numeric score, `sub` is false, because coverage means nothing without
    // a score.
    cell: ({ opportunity, opportunity_coverage }) => (
      <TwoLineCell
        main={<OpportunityScoreBadge score={opportunity} />}
        sub={typeof opportunity === "number" && `${formatCoverage(opportunity_coverage)} data`}
      />
    ),
  },
  {
    ...createHeading("Primary subcategory"),
    className: "whitespace-normal",
    priority: "medium",
    cell: (row) => row.primary_subcategory ?? <MutedText>Unclassified</MutedText>,
  },
  hideInNarrowTable(
    createFigureColumn(["Known ASINs", "With a price"], (row) => formatCountOrUnknown(row.products), {
      getSecondLine: (row) => formatCountOrUnknown(row.priced_products),
    }),
  ),
  createFigureColumn(["Avg price", "Range"], (row) => formatMoneyOrUnknown(row.avg_price), {
    unknownReason: "No observed price",
    // The range can be missing on its own, so it has its own fallback text, separate from the
    // `unknownReason` of the average.
    getSecondLine: (row) => formatPriceRange(row) ?? "No range",
  }),
  createFigureColumn(["Avg offers", "FBA share"], (row) => formatNumberOrUnknown(row.avg_offers), {
    unknownReason: "No offers checked",
    // The suffix is added after formatting, so it also follows whatever text the formatter gives
    // for an unknown share.
    getSecondLine: (row) => `${formatPercentOrUnknown(row.fba_pct)} FBA`,
  }),
  createFigureColumn(
    ["Amazon on listing", "Share of products"],
    (row) => formatPercentOrUnknown(row.amazon_pct),
    { unknownReason: "No offers checked" },
  ),
  createFigureColumn(["Median sales rank", "Category BSR"], (row) => formatRankOrUnknown(row.median_bsr), {
    unknownReason: "No sales rank observed",
  }),
  hideInNarrowTable(
    createFigureColumn(
      ["Price variation", "Median, 90 days"],
      (row) => formatPercentOrUnknown(row.price_stability_pct, 1),
      { unknownReason: "Needs 3+ observed prices" },
    ),
  ),
  createFigureColumn(
    ["Your eligibility", "Eligible share"],
    (row) => formatPercentOrUnknown(row.eligible_pct),
    { unknownReason: "Eligibility not checked" },
  ),
  {
    ...createHeading("Last observed"),
    className: "@max-5xl/table:hidden",
    headerClassName: "py-1 align-top @max-5xl/table:hidden",
    priority: "medium",
    cell: (row) => (
      <RelativeTime timestamp={row.last_observed_at} fallback={<MutedText>Unknown</MutedText>} />
    ),
  },
  ACTIONS_COLUMN,
];

interface ObservedBrandsTableProps {
  rows: BrandRow[];
  updating: boolean;
  /**
   * Null while no details are open. No row is marked then, and moving the focus between rows
   * selects nothing.
   */
  selectedBrand: string | null;
  /**
   * Can be called repeatedly with the same brand, because opening a row, the details actions and,
   * during a selection, row focus lead here.
   */
  onSelect: (brand: string) => void;
  onResearch: (brand: string) => void;
}

export function ObservedBrandsTable({
  rows,
  updating,
  selectedBrand,
  onSelect,
  onResearch,
}: ObservedBrandsTableProps) {
  // The brand name identifies the row in each callback and link, so the actions need no index and
  // stay right when the rows are reordered.
  function getRowActions({ brand }: BrandRow): RowActionSet {
    // Shared by the menu and the icon button, so both do the same thing. The button adds a `name`
    // that includes the brand, since the same icon is repeated in each row.
    const detailsAction = { label: "Show details", onSelect: () => onSelect(brand) };
    return {
      heading: brand,
      menu: [
        detailsAction,
        { label: "Open brand dashboard", href: brandLink(brand) },
        "separator",
        { label: "Research again on Amazon", onSelect: () => onResearch(brand) },
      ],
      buttons: [
        <SaveToFolderButton key="save" iconOnly variant="plain" size="xs" item={toSavedBrand(brand)} />,
        {
          ...detailsAction,
          name: `Details for ${brand}`,
          title: "Show details beside the list",
          icon: PanelRight,
          iconOnly: true,
        },
      ],
    };
  }

  // `rowKey` uses the brand name, so a name may occur just once in `rows`. For unselected rows,
  // `aria-current` becomes undefined instead of false, because React would write false out as the
  // text "false".
  return (
    <DataTable
      id="brands-database"
      caption="Observed brands"
      noun="brand"
      frame="none"
      rows={rows}
      rowKey={({ brand }) => brand}
      columns={COLUMNS}
      refetching={updating}
      rowActions={getRowActions}
      rowProps={({ brand }) => ({ "aria-current": brand === selectedBrand || undefined })}
      onRowOpen={({ brand }) => onSelect(brand)}
      // While the details are open, they show the brand in the focused row.
      onRowFocus={({ brand }) => selectedBrand && onSelect(brand)}
    />
  );
}
