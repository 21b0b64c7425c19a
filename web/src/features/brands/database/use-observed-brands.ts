/*
 * Loads one page of the brand list for the current search text, filters and sorting, and derives
 * what the view needs to show it. The debounced control values become the request, and the answer
 * comes back with `shownFilters`, which the page number, the filtered flag and the export name
 * rely on.
 */
import { endpoints, qk } from "#core/api/endpoints.ts";
import { buildBrandsCsv } from "#features/sellers/brands-csv.ts";
import { useListFilters, useListQuery } from "#ui/hooks/use-list.ts";
import { useLastPageFallback } from "#ui/table/use-last-page-fallback.ts";
import { saveCsvText } from "../parts/brand-actions.ts";
import {
  BRAND_PAGE_SIZE,
  type BrandListState,
  brandFiltersToQuery,
  countActiveBrandFilters,
  hasInvalidBrandFilter,
} from "./brand-filters.ts";

export type ObservedBrandList = ReturnType<typeof useObservedBrands>;

export function useObservedBrands(initial: BrandListState) {
  const controls = useListFilters(initial, { typedFilters: ["q"] });
  const { q, filters, sort, desc, page } = controls.debouncedValues;
  const isInvalid = hasInvalidBrandFilter(filters);
  // The controls count pages from 0 and the request from 1, so page 0 is sent as 1. A search text
  // of just spaces becomes undefined.
  const query = {
    q: q.trim() || undefined,
    ...brandFiltersToQuery(filters),
    sort,
    desc,
    page: page + 1,
    page_size: BRAND_PAGE_SIZE,
  };
  const list = useListQuery(controls.debouncedValues, {
    // If a filter is invalid, this query is disabled, so the previous results stay on screen.
    queryKey: qk.brands(isInvalid ? { isInvalid } : query),
    queryFn: () => endpoints.brands(query),
    enabled: !isInvalid,
  });
  const { data, shownFilters } = list;
  const rows = data?.items ?? [];
  const isPastEnd = useLastPageFallback({
    page,
    pageSize: BRAND_PAGE_SIZE,
    total: data?.total ?? 0,
    rowCount: rows.length,
    onPage: controls.setPage,
  });
  // With an invalid filter no request runs for the new values, so the view must not look busy.
  const updating = list.updating && !isInvalid;

  return {
    controls,
    list,
    rows,
    isInvalid,
    updating,
    loading: list.loading || isPastEnd,
    page: isInvalid ? shownFilters.page : page,
    isFiltered: shownFilters.q !== "" || countActiveBrandFilters(shownFilters.filters) > 0,
    canExport: rows.length > 0 && !updating,
    // Exports the loaded page, not the whole result. It checks just that data exists; `canExport`
    // also covers empty and updating lists.
    exportPage: () =>
      data &&
      saveCsvText(
        `zanquill-brands-page-${shownFilters.page + 1}.csv`,
        buildBrandsCsv(rows, data.coverage_note),
      ),
  };
}
