import { useMemo, useState } from "react";
import type { BreakdownDimension, ProfitBreakdownRow } from "#core/api/records/business-analytics.ts";
import { filterByText } from "#ui/controls/typed-text.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import type { ProfitPeriod } from "#ui/money/profit-period.ts";
import { nextSort } from "../../parts/row-order.ts";
import { useProfitBreakdown } from "../use-profit-queries.ts";
import {
  BREAKDOWN_DIMENSIONS,
  type BreakdownSort,
  MAX_COMPARE_ROWS,
  sortBreakdownRows,
} from "./breakdown-rows.ts";

/** Sleek loads all rows, and then searches and sorts them itself. Aura lets the service do that. */
const LAYOUT_OPTIONS = byLayout(
  { usesServerSearch: false, ascendingFirst: ["label"] },
  { usesServerSearch: true, ascendingFirst: ["label", "refund_rate_pct"] },
);

const getDimension = (key: BreakdownDimension) => BREAKDOWN_DIMENSIONS.find(({ value }) => value === key)!;

const searchRows = (rows: readonly ProfitBreakdownRow[], searchText: string) =>
  filterByText(rows, searchText, ({ label, sku, asin, title, brand, category }) => [
    label,
    sku,
    asin,
    title,
    brand,
    category,
  ]);

export type Breakdown = ReturnType<typeof useBreakdown>;

export function useBreakdown(range: ProfitPeriod) {
  const { usesServerSearch, ascendingFirst } = LAYOUT_OPTIONS;
  const [dimension, setDimension] = useState(getDimension("sku"));
  const [sort, setSort] = useState<BreakdownSort>({ key: "revenue", order: "desc" });
  const [searchText, setSearchText] = useState("");
  const [selectedKeys, setSelectedKeys] = useState<readonly string[]>([]);
  const serverSearch = useDebouncedValue(usesServerSearch ? searchText.trim() : "", 300);

  const query = useProfitBreakdown(
    range,
    dimension.value,
    usesServerSearch ? { sort: sort.key, order: sort.order, q: serverSearch || undefined, limit: 500 } : {},
  );
  const [shownDimension, setShownDimension] = useState(dimension);
  if (query.isSuccess && !query.isPlaceholderData && shownDimension !== dimension)
    setShownDimension(dimension);
  const loadedRows = query.data?.rows;
  const localSearch = usesServerSearch ? "" : searchText;
  const rows = useMemo(
    () => sortBreakdownRows(searchRows(loadedRows ?? [], localSearch), sort),
    [loadedRows, localSearch, sort],
  );

  return {
    query,
    rows,
    dimension,
    /** The dimension of the rows on screen. While the rows for a new dimension load, this is still the previous one. */
    shownDimension,
    chooseDimension(next: BreakdownDimension) {
      setDimension(getDimension(next));
      setSelectedKeys([]);
    },
    sort,
    sortBy: (key: BreakdownSort["key"]) =>
      setSort(nextSort(sort, key, ascendingFirst.includes(key) ? "asc" : "desc")),
    searchText,
    setSearchText,
    /** The text that the service searches for. */
    serverSearch,
    /** The keys of the selected rows, in the order in which the user selected them. */
    selectedKeys,
    toggleRow: (key: string) =>
      setSelectedKeys((current) =>
        current.includes(key)
          ? current.filter((it) => it !== key)
          : [...current, key].slice(0, MAX_COMPARE_ROWS),
      ),
    clearSelection: () => setSelectedKeys([]),
  };
}
