import type { ReactNode } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { INVENTORY_COLUMN_HELP } from "../data/inventory-texts.ts";
import { ReorderCell } from "./cells.tsx";
import { DaysLeftBar } from "./days-left-bar.tsx";

export interface StockColumn {
  /** The field that the column shows and sorts by. */
  key: keyof InventoryRow;
  label: string;
  info?: string;
  numeric?: boolean;
  sortable?: false;
  render: (row: InventoryRow) => ReactNode;
  /** If set, a narrow table hides the column and shows this text in the product cell instead. */
  compact?: (row: InventoryRow, formatMoney: (amount: unknown) => string | null) => string | null;
}

/** The stock and restock tables share these columns. */
export const REORDER_COLUMNS: StockColumn[] = [
  {
    key: "days_left",
    label: "Days left",
    info: INVENTORY_COLUMN_HELP.days_left,
    render: (row) => <DaysLeftBar row={row} />,
  },
  {
    key: "reorder_qty",
    label: "Reorder",
    info: INVENTORY_COLUMN_HELP.reorder,
    numeric: true,
    render: (row) => <ReorderCell row={row} />,
  },
];
