import { useMemo, useState } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { type InventorySort, sortInventoryRows } from "../data/rows.ts";

export type StockTableState = ReturnType<typeof useStockTable>;

/**
 * Holds the state of a page's table. Rows are sorted before they are filtered, so that typing in the search doesn't
 * sort them again.
 */
export function useStockTable(all: readonly InventoryRow[], firstSelected: string | null = null) {
  const [sort, setSort] = useState<InventorySort>({ key: "days_left", dir: "asc" });
  const [selected, select] = useState(firstSelected);
  const [checked, setChecked] = useState<ReadonlySet<string>>(new Set());
  const sorted = useMemo(() => sortInventoryRows(all, sort), [all, sort]);
  const selectedRow = all.find((row) => row.seller_sku === selected);
  return { sort, setSort, sorted, selected, select, selectedRow, checked, setChecked };
}
