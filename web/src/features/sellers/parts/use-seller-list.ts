import type { UseQueryOptions } from "@tanstack/react-query";
import type { ListPage } from "#core/api/records/common.ts";
import { type ListFilters, useListAnswer } from "#ui/hooks/use-list.ts";
import { useExistingPage } from "#ui/table/use-existing-page.ts";

export const SELLERS_PAGE_SIZE = 50;
export const TYPING_WAIT_MS = 250;

export type SellerList = ReturnType<typeof useSellerList>;

/** Loads a page of the sellers that the service stores for the workspace. */
export function useSellerList<Filters, Answer extends ListPage<unknown>>(
  { asked, setPage }: Pick<ListFilters<Filters>, "asked" | "setPage">,
  options: UseQueryOptions<Answer>,
) {
  const list = useListAnswer(asked, options);
  const total = list.answer?.total ?? 0;
  const count = list.answer?.items.length ?? 0;
  const { page } = asked;
  const isPastEnd = useExistingPage({ page, pageSize: SELLERS_PAGE_SIZE, total, count, onPage: setPage });
  const isOnItsWay = !list.answer || isPastEnd || (count === 0 && list.updating && list.fetching);
  return { ...list, loading: isOnItsWay, total, page, setPage };
}

/** Returns true if any filter is set, even one that the query leaves out. */
export const isFiltered = <Filters extends object>(values: NoInfer<Filters>, none: Filters) =>
  (Object.keys(none) as (keyof Filters)[]).some((name) => values[name] !== none[name]);
