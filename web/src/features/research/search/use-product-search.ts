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
  const stored = useQuery({
    queryKey: qk.search(search.q, search.idType),
    queryFn: ({ signal }) => endpoints.searchProducts(search.q, search.idType, signal).catch(nullIfNotRun),
    enabled: search.q !== "",
  });
  const searching = useWrite({
    key: ["products", "search"],
    send: ({ q, idType }: ProductSearch) => endpoints.runSearch(q, idType),
    stores: (_result, { q, idType }) => qk.search(q, idType),
  });
  const run = ({ q, idType }: ProductSearch, onFound?: (result: ProductSearchResult) => void) =>
    searching.run({ q, idType }, { onSuccess: onFound });

  function stateNow(): SearchState {
    const last = searching.stateOf({ q: search.q, idType: search.idType });
    if (stored.isLoading || last?.status === "pending") return { status: "loading" };
    if (stored.data) return { status: "found", result: stored.data };
    if (last?.status === "error") return { status: "failed", error: last.error, retry: () => run(search) };
    if (stored.isError) return { status: "failed", error: stored.error, retry: () => void stored.refetch() };
    return { status: "never" };
  }
  return { state: stateNow(), run };
}
