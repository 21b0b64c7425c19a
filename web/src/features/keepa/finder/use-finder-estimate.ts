/*
 * Prices a search once its filters have stopped changing, and reports the price or the errors only
 * while they belong to the current filters.
 */
import { useQuery } from "@tanstack/react-query";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import type { FinderSearch } from "../finder-search.ts";

/** Checks whether Keepa accepts a search, and how many tokens it costs. Ignores responses for earlier filters. */
export function useFinderEstimate({ sel, perPage }: FinderSearch) {
  const selection = { ...sel, perPage };
  // Text compares by value, whereas `selection` is a new object on each render.
  const selectionText = JSON.stringify(selection);
  const hasFilters = Object.keys(sel).length > 0;
  const isSettled = useDebouncedValue(selectionText, 400) === selectionText;
  const { data, isFetching } = useQuery({
    queryKey: keepaKeys.finderEstimate(selectionText),
    queryFn: () => keepaApi.validate(selection),
    enabled: hasFilters && isSettled,
    staleTime: 60_000,
  });

  // The debounce wait counts as estimating too, so an old price never appears beside new filters.
  const isEstimating = hasFilters && (!isSettled || isFetching);
  const estimate = hasFilters && !isEstimating ? data : undefined;
  // A search estimated at 10 tokens with 5 for details costs 15.
  const searchTokens = estimate?.valid ? estimate.token_estimate : null;
  return {
    isEstimating,
    isCurrent: estimate !== undefined,
    errors: estimate?.valid === false ? (estimate.errors ?? []) : null,
    tokens: typeof searchTokens === "number" ? searchTokens + (estimate?.details_token_estimate ?? 0) : null,
  };
}
