import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { isNotRun } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductSearchResult } from "#core/api/records/research.ts";
import { rememberSession } from "#core/session/session-store.ts";
import type { ProductSearch } from "./lookup.ts";

export type SearchState =
  | { status: "loading" }
  | { status: "failed"; error: unknown; retry: () => void }
  | { status: "never" }
  | { status: "found"; result: ProductSearchResult };

/** The stored result of the page's search. Only `run` asks Amazon, for whatever search it is given. */
export function useProductSearch(search: ProductSearch): {
  state: SearchState;
  run: (search: ProductSearch) => void;
} {
  const cache = useQueryClient();
  const stored = useQuery({
    queryKey: qk.search(search.q, search.idType),
    queryFn: ({ signal }) => readStored(search, signal),
    enabled: search.q !== "",
  });
  const running = useMutation({
    mutationFn: ({ q, idType }: ProductSearch) => endpoints.runSearch(q, idType),
    onMutate: rememberSession,
    onSuccess: async (result, { q, idType }, isCurrent) => {
      if (!isCurrent()) return;
      const queryKey = qk.search(q, idType);
      // The page has moved to this search meanwhile and reads what was stored before it.
      await cache.cancelQueries({ queryKey });
      cache.setQueryData(queryKey, result);
    },
  });

  const isLast = ({ q, idType }: ProductSearch) =>
    running.variables?.q === q && running.variables.idType === idType;
  const isOurs = isLast(search);

  /** Enter pressed twice is one search. */
  function run(asked: ProductSearch): void {
    if (!(running.isPending && isLast(asked))) running.mutate(asked);
  }

  function stateNow(): SearchState {
    if (stored.isLoading || (isOurs && running.isPending)) return { status: "loading" };
    if (stored.data) return { status: "found", result: stored.data };
    if (isOurs && running.isError)
      return { status: "failed", error: running.error, retry: () => run(search) };
    if (stored.isError) return { status: "failed", error: stored.error, retry: () => void stored.refetch() };
    return { status: "never" };
  }
  return { state: stateNow(), run };
}

/** Null when nobody has made this search yet. */
async function readStored({ q, idType }: ProductSearch, signal: AbortSignal) {
  try {
    return await endpoints.searchProducts(q, idType, signal);
  } catch (error) {
    if (isNotRun(error)) return null;
    throw error;
  }
}
