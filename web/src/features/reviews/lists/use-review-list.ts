/*
 * Turns a tab's filters into a paged query and returns the page along with the filter controls.
 * The debounced filters feed both the cache key and the fetch, so a page is stored under the query
 * that loaded it.
 */
import type { QueryKey } from "@tanstack/react-query";
import type { ListPage } from "#core/api/records/common.ts";
import type { DateRange } from "#ui/filter/date-range.ts";
import { useListFilters, useListQuery } from "#ui/hooks/use-list.ts";
import { useLastPageFallback } from "#ui/table/use-last-page-fallback.ts";

export const REVIEW_PAGE_SIZE = 50;

interface SharedFilters extends DateRange {
  q: string;
}

/** The search, date range and paging shared by orders and requests. `toQuery` adds a tab's own filters to the query. */
export function useReviewList<
  Filters extends SharedFilters,
  Query extends object,
  Data extends ListPage<unknown>,
>(
  defaults: Filters,
  toQuery: (filters: Filters) => Query,
  getQueryKey: (query: Query) => QueryKey,
  fetchPage: (query: Query) => Promise<Data>,
) {
  const filters = useListFilters(defaults, { typedFilters: ["q"] });
  const { q, from, to, page } = filters.debouncedValues;
  // The shared keys follow the spread, so they override equal keys from `toQuery`. Both dates are
  // inclusive UTC days: the same day twice covers 00:00:00 to 23:59:59. Pages count from 0, so
  // page 2 starts at offset 100.
  const query = {
    ...toQuery(filters.debouncedValues),
    q: q.trim() || undefined,
    date_from: from ? `${from}T00:00:00Z` : undefined,
    date_to: to ? `${to}T23:59:59Z` : undefined,
    limit: REVIEW_PAGE_SIZE,
    offset: page * REVIEW_PAGE_SIZE,
  };
  const list = useListQuery(filters.debouncedValues, {
    queryKey: getQueryKey(query),
    queryFn: () => fetchPage(query),
  });
  const { items = [], total = 0 } = list.data ?? {};
  const isPastEnd = useLastPageFallback({
    page,
    pageSize: REVIEW_PAGE_SIZE,
    total,
    rowCount: items.length,
    onPage: filters.setPage,
  });
  // Stays loading during the fallback from a page past the end, so its lack of rows isn't taken
  // for an empty list.
  return { filters, ...list, total, count: items.length, loading: list.loading || isPastEnd };
}
