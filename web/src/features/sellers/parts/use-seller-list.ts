import type { UseQueryOptions } from "@tanstack/react-query";
import type { ListPage } from "#core/api/records/common.ts";
import { type ListFilters, useListQuery } from "#ui/hooks/use-list.ts";
import { useLastPageFallback } from "#ui/table/use-last-page-fallback.ts";

export const SELLERS_PAGE_SIZE = 50;
export const TYPING_DELAY_MS = 250;

export type SellerList = ReturnType<typeof useSellerList>;

/** Loads a page of the sellers that the service stores for the workspace. */
export function useSellerList<Filters, Data extends ListPage<unknown>>(
  { debouncedValues, setPage }: Pick<ListFilters<Filters>, "debouncedValues" | "setPage">,
  options: UseQueryOptions<Data>,
) {
  const list = useListQuery(debouncedValues, options);
  const total = list.data?.total ?? 0;
  const rowCount = list.data?.items.length ?? 0;
  const { page } = debouncedValues;
  const isPastEnd = useLastPageFallback({
    page,
    pageSize: SELLERS_PAGE_SIZE,
    total,
    rowCount,
    onPage: setPage,
  });
  // While new filters load, show a loading state instead of the old "no matches" message.
  const isReplacingEmptyList = rowCount === 0 && list.updating && list.fetching;
  const isLoading = !list.data || isPastEnd || isReplacingEmptyList;
  return { ...list, loading: isLoading, total, page, setPage };
}

/** Returns true if any filter is set, even one that the query leaves out. */
export const isFiltered = <Filters extends object>(values: NoInfer<Filters>, emptyFilters: Filters) =>
  (Object.keys(emptyFilters) as (keyof Filters)[]).some((name) => values[name] !== emptyFilters[name]);
