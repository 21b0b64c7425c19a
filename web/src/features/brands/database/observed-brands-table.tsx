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
import { Muted } from "#ui/status/quiet-line.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { savedBrand } from "../parts/brand-actions.ts";
import { asSent, coveragePercent, priceRange } from "../parts/brand-format.ts";
import { headed, minor, PicturedName, twoLineFigureColumn } from "../parts/columns.tsx";

const COLUMNS: DataTableColumn<BrandRow>[] = [
  {
    ...headed(["Brand name", "Main category"]),
    className: "w-1/7 min-w-36 max-w-0",
    sticky: "start",
    cell: ({ brand, image, main_category }) => (
      <PicturedName
        name={brand}
        href={brandLink(brand)}
        image={image}
        sub={main_category ?? "Category unknown"}
      />
    ),
  },
  {
    ...headed(["Opportunity", "0–10, data coverage"]),
    numeric: true,
    cell: ({ opportunity, opportunity_coverage }) => (
      <TwoLineCell
        main={<OpportunityScoreBadge score={opportunity} />}
        sub={typeof opportunity === "number" && `${coveragePercent(opportunity_coverage)} data`}
      />
    ),
  },
  {
    ...headed("Primary subcategory"),
    className: "whitespace-normal",
    priority: "medium",
    cell: (row) => row.primary_subcategory ?? <Muted>Unclassified</Muted>,
  },
  minor(
    twoLineFigureColumn(
      ["Known ASINs", "With a price"],
      (row) => formatCountOrUnknown(row.products),
      undefined,
      (row) => formatCountOrUnknown(row.priced_products),
    ),
  ),
  twoLineFigureColumn(
    ["Avg price", "Range"],
    (row) => formatMoneyOrUnknown(row.avg_price),
    "No observed price",
    (row) => priceRange(row) ?? "No range",
  ),
  twoLineFigureColumn(
    ["Avg offers", "FBA share"],
    (row) => asSent(row.avg_offers),
    "No offers checked",
    (row) => `${formatPercentOrUnknown(row.fba_pct)} FBA`,
  ),
  twoLineFigureColumn(
    ["Amazon on listing", "Share of products"],
    (row) => formatPercentOrUnknown(row.amazon_pct),
    "No offers checked",
  ),
  twoLineFigureColumn(
    ["Median sales rank", "Category BSR"],
    (row) => formatRankOrUnknown(row.median_bsr),
    "No sales rank observed",
  ),
  minor(
    twoLineFigureColumn(
      ["Price variation", "Median, 90 days"],
      (row) => formatPercentOrUnknown(row.price_stability_pct, 1),
      "Needs 3+ observed prices",
    ),
  ),
  twoLineFigureColumn(
    ["Your eligibility", "Eligible share"],
    (row) => formatPercentOrUnknown(row.eligible_pct),
    "Eligibility not checked",
  ),
  {
    ...headed("Last observed"),
    className: "@max-5xl/table:hidden",
    headerClassName: "py-1 align-top @max-5xl/table:hidden",
    priority: "medium",
    cell: (row) => <RelativeTime at={row.last_observed_at} fallback={<Muted>Unknown</Muted>} />,
  },
  ACTIONS_COLUMN,
];

interface ObservedBrandsTableProps {
  rows: BrandRow[];
  updating: boolean;
  selected: string | null;
  onSelect: (brand: string) => void;
  onResearch: (brand: string) => void;
}

export function ObservedBrandsTable({
  rows,
  updating,
  selected,
  onSelect,
  onResearch,
}: ObservedBrandsTableProps) {
  function actionsOf({ brand }: BrandRow): RowActionSet {
    const details = { label: "Show details", onSelect: () => onSelect(brand) };
    return {
      heading: brand,
      menu: [
        details,
        { label: "Open brand dashboard", href: brandLink(brand) },
        "separator",
        { label: "Research again on Amazon", onSelect: () => onResearch(brand) },
      ],
      buttons: [
        <SaveToFolderButton key="save" iconOnly variant="plain" size="xs" item={savedBrand(brand)} />,
        {
          ...details,
          name: `Details for ${brand}`,
          title: "Show details beside the list",
          icon: PanelRight,
          iconOnly: true,
        },
      ],
    };
  }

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
      rowActions={actionsOf}
      rowProps={({ brand }) => ({ "aria-current": brand === selected || undefined })}
      onRowOpen={({ brand }) => onSelect(brand)}
      // While the details are open, they show the brand in the focused row.
      onRowFocus={({ brand }) => selected && onSelect(brand)}
    />
  );
}
