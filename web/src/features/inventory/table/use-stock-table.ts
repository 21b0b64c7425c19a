import { useMemo, useState } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { type InventorySort, sortInventoryRows } from "../data/rows.ts";

export type StockTableState = ReturnType<typeof useStockTable>;

/** What a page keeps of its table. All rows are sorted before any are filtered, so that typing sorts nothing. */
export function useStockTable(all: readonly InventoryRow[], firstSelected: string | null = null) {
  const [sort, setSort] = useState<InventorySort>({ key: "days_left", dir: "asc" });
  const [selected, select] = useState(firstSelected);
  const [checked, setChecked] = useState<ReadonlySet<string>>(new Set());
  const sorted = useMemo(() => sortInventoryRows(all, sort), [all, sort]);
  const selectedRow = all.find((row) => row.seller_sku === selected);
  return { sort, setSort, sorted, selected, select, selectedRow, checked, setChecked };
}
