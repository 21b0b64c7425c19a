/*
 * Combines two sources into one `SearchState`: a query that reads stored results and a write that
 * runs the search on Amazon. Both use the same query key, so a finished run updates the entry that
 * the query reads. The state is derived on each render, so there is no separate copy to keep in
 * sync.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductSearchResult } from "#core/api/records/research.ts";
import { nullIfNotRun } from "#ui/hooks/use-amazon-research.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import type { ProductSearch } from "./lookup.ts";

export type SearchState =
  | { status: "loading" }
  | { status: "failed"; error: unknown; retry: () => void }
  | { status: "never" }
  | { status: "found"; result: ProductSearchResult };

/** Loads the stored results of a search. Only `run` searches Amazon. */
export function useProductSearch(search: ProductSearch): {
  state: SearchState;
  run: (search: ProductSearch, onFound?: (result: ProductSearchResult) => void) => void;
} {
  const query = useQuery({
    queryKey: qk.search(search.q, search.idType),
    // A null from this catch leaves `query.data` empty, so the state ends as “never” and not as
    // “failed”.
    queryFn: ({ signal }) => endpoints.searchProducts(search.q, search.idType, signal).catch(nullIfNotRun),
    enabled: search.q !== "",
  });
  const amazonSearch = useWrite({
    key: ["products", "search"],
    send: ({ q, idType }: ProductSearch) => endpoints.runSearch(q, idType),
    updatesQuery: (_result, { q, idType }) => qk.search(q, idType),
  });
  const run = ({ q, idType }: ProductSearch, onFound?: (result: ProductSearchResult) => void) =>
    amazonSearch.run({ q, idType }, { onSuccess: onFound });

  function getSearchState(): SearchState {
    const lastSearch = amazonSearch.getState({ q: search.q, idType: search.idType });
    // The order of these checks matters. A pending run hides older results, stored results win
    // over the error of a failed run, and that error wins over the query's own, because its retry
    // repeats the Amazon search.
    if (query.isLoading || lastSearch?.status === "pending") return { status: "loading" };
    if (query.data) return { status: "found", result: query.data };
    if (lastSearch?.status === "error")
      return { status: "failed", error: lastSearch.error, retry: () => run(search) };
    if (query.isError) return { status: "failed", error: query.error, retry: () => void query.refetch() };
    return { status: "never" };
  }
  return { state: getSearchState(), run };
}
