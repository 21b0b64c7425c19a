/** Searches, counts, sorts and totals the service's rows. The service calculates the figures in them. */

import type { InventoryRow, StockStatus } from "#core/api/records/inventory.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";

export type StatusFilter = StockStatus | "all" | "reorder";

export interface InventoryFilters {
  search: string;
  channel: "all" | "FBA" | "FBM";
  status: StatusFilter;
  showHidden: boolean;
}

export const DEFAULT_INVENTORY_FILTERS: InventoryFilters = {
  search: "",
  channel: "all",
  status: "all",
  showHidden: false,
};

export interface Sort<Key> {
  key: Key;
  dir: "asc" | "desc";
}

export type InventorySort = Sort<keyof InventoryRow>;

export const NO_ROWS: readonly InventoryRow[] = [];

export const isPurchaseOnlyRow = (row: InventoryRow) =>
  row.stock_source === "cost_lots" || row.channel === "UNLISTED";

/**
 * Whether the quantity comes from the seller, not from Amazon's warehouses. These rows have no inbound, reserved or
 * unsellable units.
 */
export const isSellerQuantityRow = (row: InventoryRow) => row.channel === "FBM" || isPurchaseOnlyRow(row);

const normalizeCode = (text: string) => text.toLowerCase().replace(/[^a-z0-9]/g, "");

const searchTextCache = new WeakMap<InventoryRow, { title: string; codes: string }>();

/** Returns a row's searchable text. It is cached, because each keystroke searches thousands of rows. */
function getSearchTexts(row: InventoryRow) {
  const cachedTexts = searchTextCache.get(row);
  if (cachedTexts) return cachedTexts;
  const codes = [row.seller_sku, row.asin, row.fnsku, ...row.identifiers.map(({ value }) => value)];
  const texts = {
    title: (row.title ?? "").toLowerCase(),
    codes: codes.map((code) => normalizeCode(code ?? "")).join(" "),
  };
  searchTextCache.set(row, texts);
  return texts;
}

/** Returns a filter for a search. It ignores spaces and punctuation in codes, but not in titles. */
function matchesInventorySearch(query: string): (row: InventoryRow) => boolean {
  const searchText = query.trim().toLowerCase();
  if (!searchText) return () => true;
  const searchCode = normalizeCode(searchText);
  return (row) => {
    const { title, codes } = getSearchTexts(row);
    return title.includes(searchText) || (searchCode !== "" && codes.includes(searchCode));
  };
}

export const matchesStatusFilter = (row: InventoryRow, filter: StatusFilter) =>
  filter === "all" || (filter === "reorder" ? row.reorder_now : row.status === filter);

export function filterInventoryRows(
  rows: readonly InventoryRow[],
  { search, channel, status, showHidden }: InventoryFilters,
): InventoryRow[] {
  const matchesSearch = matchesInventorySearch(search);
  return rows.filter(
    (row) =>
      (showHidden || !row.hidden) &&
      (channel === "all" || row.channel === channel) &&
      matchesStatusFilter(row, status) &&
      matchesSearch(row),
  );
}

export function inventoryStatusCounts(rows: readonly InventoryRow[]): Record<StatusFilter, number> {
  const counts = { all: 0, reorder: 0, out_of_stock: 0, low: 0, healthy: 0, overstock: 0, no_sales: 0 };
  for (const { hidden, status, reorder_now } of rows) {
    if (hidden) continue;
    counts.all++;
    if (status !== "unknown" && status !== "deleted") counts[status]++;
    if (reorder_now) counts.reorder++;
  }
  return counts;
}

export function toggleSort<Key>(current: Sort<Key>, key: Key, descendingFirst = true): Sort<Key> {
  const isDescending = current.key === key ? current.dir === "asc" : descendingFirst;
  return { key, dir: isDescending ? "desc" : "asc" };
}

const naturalCollator = new Intl.Collator(undefined, { numeric: true });

/** Sorts the rows by one column. Amounts are strings, but are sorted as numbers. */
export function sortInventoryRows(rows: readonly InventoryRow[], { key, dir }: InventorySort) {
  const getText = (row: InventoryRow) => row[key]?.toString();
  const getAmount = (row: InventoryRow) => toNumberOrNull(getText(row));
  const isAmountColumn = rows.every((row) => getText(row) === undefined || getAmount(row) !== null);
  return sortMissingLast(rows, isAmountColumn ? getAmount : getText, dir, naturalCollator.compare);
}

/** Totals the SKUs to reorder, with their units and cost. One SKU's surplus doesn't reduce what the others need. */
export function reorderSummary(rows: readonly InventoryRow[]) {
  const rowsToReorder = rows.filter((row) => row.reorder_now && !row.hidden);
  let units = 0;
  let spend: number | null = 0;
  for (const row of rowsToReorder) {
    const quantity = Math.max(0, row.reorder_qty ?? 0);
    const cost = row.effective_source_cost ?? row.landed_unit_cost;
    units += quantity;
    spend = spend === null || cost === null ? null : spend + quantity * (toNumberOrNull(cost) ?? 0);
  }
  return { skus: rowsToReorder.length, units, spend };
}
