/*
 * Shows the subcategories in which a brand's products were observed, as a table and, on the full
 * tab, with a bar chart of product counts above it. The same table also serves as a short preview:
 * a limit cuts the rows and drops the detail columns. Preview and chart take the first rows in the
 * order of the record, so that order decides what they show.
 */
import { useMemo } from "react";
import type { ObservedBrand, ObservedBrandSubcategory } from "#core/api/records/brands.ts";
import { EntityBarChart } from "#features/sellers/entity-charts.tsx";
import {
  formatCountOrUnknown,
  formatMoneyOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
} from "#features/sellers/entity-format.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { formatNumberOrUnknown } from "../parts/brand-format.ts";
import {
  createFigureColumn,
  createHeading,
  OPPORTUNITY_COLUMN,
  PanelNote,
  TruncatedNameLink,
} from "../parts/columns.tsx";
import { CHART_STYLE } from "./chart-tone.ts";

type Row = ObservedBrandSubcategory;

/**
 * Shared by the table and the chart, so a row without a subcategory has the same name in both.
 */
const getSubcategoryName = ({ subcategory }: Row) => subcategory ?? "Unclassified";

/**
 * Missing parts are left out, because URLSearchParams would write null as the text "null". It also
 * escapes the values: the category "Home & Kitchen" with no subcategory and the brand "Sample"
 * gives /subcategories?category=Home+%26+Kitchen&brand=Sample.
 */
const subcategoryBrandLink = (brand: string, { category, subcategory }: Row) =>
  `/subcategories?${new URLSearchParams({ ...(category && { category }), ...(subcategory && { subcategory }), brand })}`;

const DETAIL_COLUMNS: DataTableColumn<Row>[] = [
  createFigureColumn("Avg offers", (row) => formatNumberOrUnknown(row.avg_offers), {
    unknownReason: "Offers not checked",
  }),
  createFigureColumn("Amazon %", (row) => formatPercentOrUnknown(row.amazon_pct), {
    unknownReason: "Offers not checked",
  }),
  createFigureColumn("Median rank", (row) => formatRankOrUnknown(row.median_bsr), {
    unknownReason: "No sales rank observed",
  }),
];

/**
 * The brand is a parameter because the link in the first column needs it beside the row. The
 * detail columns are slotted in before the opportunity column, which stays last in both forms.
 */
const createColumns = (brand: string, isFullTable: boolean): DataTableColumn<Row>[] => [
  {
    ...createHeading("Subcategory"),
    cell: (row) => (
      <TwoLineCell
        main={<TruncatedNameLink name={getSubcategoryName(row)} href={subcategoryBrandLink(brand, row)} />}
        sub={row.category ?? "Category unknown"}
      />
    ),
  },
  createFigureColumn("Products", (row) => formatCountOrUnknown(row.products)),
  createFigureColumn("Avg price", (row) => formatMoneyOrUnknown(row.avg_price), {
    unknownReason: "No observed price",
  }),
  ...(isFullTable ? DETAIL_COLUMNS : []),
  OPPORTUNITY_COLUMN,
];

export function ObservedSubcategoriesTable({
  record: { summary, subcategories },
  limit,
}: {
  record: ObservedBrand;
  /**
   * Leave it out for the full table: slice(0, undefined) returns all the rows. A preview passes a
   * positive number, such as 5.
   */
  limit?: number;
}) {
  // Keeps the same column array between renders until the brand or the limit changes.
  const columns = useMemo(() => createColumns(summary.brand, !limit), [summary.brand, limit]);
  // The preview and the full table use separate ids. Rows are keyed by category and subcategory
  // together, since a subcategory name alone could occur under two categories; a null part becomes
  // the text "null" in the key.
  return subcategories.length === 0 ? (
    <PanelNote>
      No category data observed. Categories appear once Amazon returns catalog details for the brand's
      products.
    </PanelNote>
  ) : (
    <DataTable
      id={limit ? "brand-top-subcategories" : "brand-subcategories"}
      caption="Subcategories"
      frame="none"
      rows={subcategories.slice(0, limit)}
      rowKey={({ category, subcategory }) => `${category} ${subcategory}`}
      columns={columns}
    />
  );
}

export function CategoriesTab({ record }: { record: ObservedBrand }) {
  // Stops at 12 bars, while the table below lists the rest as well. The chart's height grows with
  // the bars to keep their spacing steady: 3 bars give 40 + 28 × 3 = 124, and 12 give 376.
  const bars = record.subcategories
    .slice(0, 12)
    .map((row) => ({ name: getSubcategoryName(row), products: row.products }));
  return (
    <>
      {bars.length > 0 && (
        <Panel
          title="Products per subcategory"
          description="Counts of observed products, not category size or market share."
        >
          <EntityBarChart
            horizontal
            data={bars}
            xKey="name"
            yKey="products"
            name="Products"
            tone={CHART_STYLE.tone}
            height={40 + 28 * bars.length}
            ariaLabel="Observed products per subcategory"
          />
        </Panel>
      )}
      <Panel flush title="Subcategories">
        <ObservedSubcategoriesTable record={record} />
      </Panel>
    </>
  );
}
