import { useMemo, useState } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { type InventorySort, sortInventoryRows } from "../data/rows.ts";

export type StockTableState = ReturnType<typeof useStockTable>;

/**
 * Holds the state of a page's table. Rows are sorted before they are filtered, so that typing in the search doesn't
 * sort them again.
 */
export function useStockTable(rows: readonly InventoryRow[], initialSku: string | null = null) {
  const [sort, setSort] = useState<InventorySort>({ key: "days_left", dir: "asc" });
  const [selectedSku, selectSku] = useState(initialSku);
  const [checkedSkus, setCheckedSkus] = useState<ReadonlySet<string>>(new Set());
  const sortedRows = useMemo(() => sortInventoryRows(rows, sort), [rows, sort]);
  const selectedRow = rows.find((row) => row.seller_sku === selectedSku);
  return { sort, setSort, sortedRows, selectedSku, selectSku, selectedRow, checkedSkus, setCheckedSkus };
}
