/*
 * Holds the listings table's state and turns it into the query that loads its rows. Edits go to
 * the current `values`, which the controls show at once, while the query is built from
 * `debouncedValues`, so typing in the search box doesn't send a request per key. A saved view
 * writes filters, sort and columns together and marks itself active, and a later filter, search or
 * sort change clears that mark.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { RepricerFilters, RepricerSort, RepricerView } from "#core/api/records/repricer.ts";
import { useListFilters } from "#ui/hooks/use-list.ts";
import { useRepricerDashboard, useRepricerViews } from "../parts/queries.ts";
import {
  buildListingQuery,
  DEFAULT_REPRICER_COLUMNS,
  DEFAULT_REPRICER_FILTERS,
  DEFAULT_REPRICER_SORT,
  normalizeViewConfig,
  REPRICER_PAGE_SIZE,
  visibleRepricerColumns,
} from "./table-model.ts";

export type RepricerTable = ReturnType<typeof useRepricerTable>;

/** The table's filters, sort order, columns and rows. They reset when the user leaves the page. */
export function useRepricerTable() {
  const { values, debouncedValues, set, setPage } = useListFilters(
    { q: "", filters: DEFAULT_REPRICER_FILTERS, sort: DEFAULT_REPRICER_SORT },
    { typedFilters: ["q"] },
  );
  const [columns, setColumns] = useState<string[]>(DEFAULT_REPRICER_COLUMNS);
  const [activeViewId, setActiveViewId] = useState<string | null>(null);
  const views = useRepricerViews();

  // The page counts from zero, so page 0 starts at offset 0 and page 2 skips two full pages.
  const query = buildListingQuery(
    { ...debouncedValues.filters, q: debouncedValues.q },
    debouncedValues.sort,
    REPRICER_PAGE_SIZE,
    debouncedValues.page * REPRICER_PAGE_SIZE,
  );
  const list = useRepricerDashboard(debouncedValues, query);

  function updateFilters(changes: Parameters<typeof set>[0]) {
    set(changes);
    setActiveViewId(null);
  }

  function applyView(view: RepricerView | undefined) {
    // Accepts undefined because the lookup for a default view may find none.
    if (!view) return;
    const { filters, sort, columns } = normalizeViewConfig(view.config);
    set({ q: filters.q, filters, sort });
    setColumns(columns);
    setActiveViewId(view.id);
  }

  const hasAppliedDefault = useRef(false);
  useLayoutEffect(() => {
    // The effect runs after every render, so the ref is what limits it to once. It is set even
    // when no view is the default, and a later refetch of the views can't overwrite the user's
    // filters.
    if (hasAppliedDefault.current || !views.data) return;
    hasAppliedDefault.current = true;
    applyView(views.data.find((view) => view.is_default));
  });

  return {
    list,
    filters: { ...values.filters, q: values.q },
    setSearch: (q: string) => updateFilters({ q }),
    // The search text is stored in `q` as well as in the filters, so both are written together.
    setFilters: (filters: RepricerFilters) => updateFilters({ q: filters.q, filters }),
    sort: values.sort,
    setSort: (sort: RepricerSort) => updateFilters({ sort }),
    page: values.page,
    setPage,
    columns,
    setColumns: (keys: string[]) => setColumns(visibleRepricerColumns(keys)),
    views,
    activeViewId,
    setActiveViewId,
    applyView,
  };
}
