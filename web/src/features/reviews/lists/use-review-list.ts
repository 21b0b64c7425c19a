import type { QueryKey } from "@tanstack/react-query";
import type { ListPage } from "#core/api/records/common.ts";
import type { DateRange } from "#ui/filter/date-range.ts";
import { useListAnswer, useListFilters } from "#ui/hooks/use-list.ts";
import { useExistingPage } from "#ui/table/use-existing-page.ts";

export const REVIEW_PAGE_SIZE = 50;

interface SharedFilters extends DateRange {
  q: string;
}

/** The search, date range and paging shared by orders and requests. `own` adds a tab's own filters to the query. */
export function useReviewList<
  Filters extends SharedFilters,
  Query extends object,
  Answer extends ListPage<unknown>,
>(
  defaults: Filters,
  own: (filters: Filters) => Query,
  keyOf: (query: Query) => QueryKey,
  read: (query: Query) => Promise<Answer>,
) {
  const filters = useListFilters(defaults, { typed: ["q"] });
  const { q, from, to, page } = filters.asked;
  const query = {
    ...own(filters.asked),
    q: q.trim() || undefined,
    date_from: from ? `${from}T00:00:00Z` : undefined,
    date_to: to ? `${to}T23:59:59Z` : undefined,
    limit: REVIEW_PAGE_SIZE,
    offset: page * REVIEW_PAGE_SIZE,
  };
  const list = useListAnswer(filters.asked, { queryKey: keyOf(query), queryFn: () => read(query) });
  const { items = [], total = 0 } = list.answer ?? {};
  const pastEnd = useExistingPage({
    page,
    pageSize: REVIEW_PAGE_SIZE,
    total,
    count: items.length,
    onPage: filters.setPage,
  });
  return { filters, ...list, total, count: items.length, loading: list.loading || pastEnd };
}
