import { useMemo, useState } from "react";
import type { BreakdownDimension } from "#core/api/records/business-analytics.ts";
import { matching } from "#ui/controls/typed-text.ts";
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
const MANNER = byLayout(
  { asksService: false, risingFirst: ["label"] },
  { asksService: true, risingFirst: ["label", "refund_rate_pct"] },
);

const dimensionOf = (key: BreakdownDimension) => BREAKDOWN_DIMENSIONS.find(({ value }) => value === key)!;

export type Breakdown = ReturnType<typeof useBreakdown>;

export function useBreakdown(range: ProfitPeriod) {
  const { asksService, risingFirst } = MANNER;
  const [dimension, setDimension] = useState(dimensionOf("sku"));
  const [sort, setSort] = useState<BreakdownSort>({ key: "revenue", order: "desc" });
  const [typed, setTyped] = useState("");
  const [picked, setPicked] = useState<readonly string[]>([]);
  const settled = useDebouncedValue(asksService ? typed.trim() : "", 300);

  const query = useProfitBreakdown(
    range,
    dimension.value,
    asksService ? { sort: sort.key, order: sort.order, q: settled || undefined, limit: 500 } : {},
  );
  const [shownDimension, setShownDimension] = useState(dimension);
  if (query.isSuccess && !query.isPlaceholderData && shownDimension !== dimension)
    setShownDimension(dimension);
  const sent = query.data?.rows;
  const needle = asksService ? "" : typed;
  const rows = useMemo(() => {
    const found = matching(sent ?? [], needle, (it) => [
      it.label,
      it.sku,
      it.asin,
      it.title,
      it.brand,
      it.category,
    ]);
    return sortBreakdownRows(found, sort);
  }, [sent, needle, sort]);

  return {
    query,
    rows,
    dimension,
    /** The dimension of the rows on screen. While the rows for a new dimension load, this is still the previous one. */
    shownDimension,
    chooseDimension(next: BreakdownDimension) {
      setDimension(dimensionOf(next));
      setPicked([]);
    },
    sort,
    sortBy: (key: BreakdownSort["key"]) =>
      setSort(nextSort(sort, key, risingFirst.includes(key) ? "asc" : "desc")),
    typed,
    setTyped,
    /** The text that the service searches for. */
    settled,
    /** The keys of the selected rows, in the order in which the user selected them. */
    picked,
    togglePick: (key: string) =>
      setPicked((now) =>
        now.includes(key) ? now.filter((it) => it !== key) : [...now, key].slice(0, MAX_COMPARE_ROWS),
      ),
    clearPicks: () => setPicked([]),
  };
}
