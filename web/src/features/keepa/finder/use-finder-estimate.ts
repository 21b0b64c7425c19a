import { useQuery } from "@tanstack/react-query";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import type { FinderSearch } from "../finder-search.ts";

/** Checks whether Keepa accepts a search, and how many tokens it costs. Ignores responses for earlier filters. */
export function useFinderEstimate({ sel, perPage }: FinderSearch) {
  const selection = { ...sel, perPage };
  const text = JSON.stringify(selection);
  const hasFilters = Object.keys(sel).length > 0;
  const isSettled = useDebouncedValue(text, 400) === text;
  const { data, isFetching } = useQuery({
    queryKey: keepaKeys.finderEstimate(text),
    queryFn: () => keepaApi.validate(selection),
    enabled: hasFilters && isSettled,
    staleTime: 60_000,
  });

  const pricing = hasFilters && (!isSettled || isFetching);
  const answer = hasFilters && !pricing ? data : undefined;
  const searchTokens = answer?.valid ? answer.token_estimate : null;
  return {
    pricing,
    isCurrent: answer !== undefined,
    errors: answer?.valid === false ? (answer.errors ?? []) : null,
    tokens: typeof searchTokens === "number" ? searchTokens + (answer?.details_token_estimate ?? 0) : null,
  };
}
