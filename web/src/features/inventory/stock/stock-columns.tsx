/*
 * Describes the stock table's columns as data, which the table reads to build its headers, cells
 * and folded text. A figure that is missing renders as an unknown cell and not as zero, and one
 * that doesn't apply to the row has its own display.
 */
import { formatInteger, formatPercent, toNumberOrNull } from "#shared/format.ts";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import { INVENTORY_COLUMN_HELP, STOCK_AT_COST_LABEL } from "../data/inventory-texts.ts";
import { isSellerQuantityRow } from "../data/rows.ts";
import { InventoryStatusPill, NotApplicable } from "../table/cells.tsx";
import { REORDER_COLUMNS, type StockColumn } from "../table/columns.tsx";
import { RowEligibilityCell } from "./eligibility-cell.tsx";

/**
 * In percent, and inclusive: an ROI of exactly 30 already counts as good.
 */
const GOOD_ROI_PERCENT = 30;

/**
 * An ROI of -5 is negative, 0 to just under 30 keeps the normal text color, and 30 or more is
 * positive.
 */
function getRoiColor(roi: number): string | undefined {
  if (roi < 0) return "text-negative";
  return roi >= GOOD_ROI_PERCENT ? "text-positive" : undefined;
}

/**
 * The array order is the column order. The table also uses `key` as the React key, so no two
 * columns may share a field.
 */
export const stockTableColumns: StockColumn[] = [
  {
    key: "status",
    label: "Status",
    info: INVENTORY_COLUMN_HELP.status,
    render: (row) => <InventoryStatusPill row={row} />,
  },
  { key: "asin", label: "Eligibility", sortable: false, render: (row) => <RowEligibilityCell row={row} /> },
  ...REORDER_COLUMNS,
  {
    key: "value_at_cost",
    // Keep "at cost" together, so that a narrow header takes two lines instead of three.
    label: STOCK_AT_COST_LABEL.replace("at cost", "at\u00a0cost"),
    info: INVENTORY_COLUMN_HELP.stock_at_cost,
    numeric: true,
    // The asterisk is the mark that the inventory notes explain. Comparing with `> 0` matters,
    // because React would print a bare 0.
    render: ({ value_at_cost, value_estimated_units: estimatedUnits }) => (
      <span
        title={
          estimatedUnits ? `${formatInteger(estimatedUnits)} units valued at the latest cost` : undefined
        }
      >
        <MoneyAmount v={value_at_cost} fallback={<UnknownCell reason="Add a buy cost" />} />
        {estimatedUnits > 0 && "*"}
      </span>
    ),
  },
  {
    key: "available",
    label: "Available",
    info: INVENTORY_COLUMN_HELP.available,
    numeric: true,
    // `??` keeps a formatted "0" on screen and replaces only a missing figure.
    render: ({ available }) => formatInteger(available) ?? <UnknownCell />,
    compact: ({ available }) => `${formatInteger(available) ?? "Unknown"} available`,
  },
  {
    key: "inbound",
    label: "Inbound",
    info: INVENTORY_COLUMN_HELP.inbound,
    numeric: true,
    // The seller-quantity check comes first, so that such a row shows "None" and not an unknown
    // figure.
    render: (row) =>
      isSellerQuantityRow(row) ? <NotApplicable /> : (formatInteger(row.inbound) ?? <UnknownCell />),
    // Null leaves inbound out of the folded text for rows it doesn't apply to.
    compact: (row) =>
      isSellerQuantityRow(row) ? null : `${formatInteger(row.inbound) ?? "Unknown"} inbound`,
  },
  {
    key: "roi_pct",
    label: "ROI",
    info: INVENTORY_COLUMN_HELP.roi,
    numeric: true,
    render({ roi_pct }) {
      // Converted to a number first, because the color depends on comparisons. An ROI of 0 isn't
      // null, so it is shown as a figure.
      const roi = toNumberOrNull(roi_pct);
      if (roi === null) return <UnknownCell reason="Needs a price, settled fees and a buy cost" />;
      return <span className={getRoiColor(roi)}>{formatPercent(roi, 0)}</span>;
    },
    compact: ({ roi_pct }) => `ROI ${formatPercent(roi_pct, 0) ?? "unknown"}`,
  },
];
