import { MutationCache, QueryCache, QueryClient } from "@tanstack/react-query";
import { isApiError, isRecord } from "#core/api/api-error.ts";
import { qk } from "#core/api/query-keys.ts";
import { rememberSession } from "./session-store.ts";

/** A failed read is tried once more when another attempt may end differently. */
export function shouldRetryQuery(failures: number, error: unknown): boolean {
  if (failures > 0) return false;
  if (!isApiError(error)) return true;
  if (isRecord(error.detail) && error.detail.retryable === false) return false;
  return error.kind === "network" || error.kind === "server";
}

/**
 * Without a network reads and writes fail at once and say so. The library would keep them waiting, and send a
 * write when nobody expects it any more.
 */
export function createQueryClient(): QueryClient {
  const stillCurrent = new WeakMap<object, () => boolean>();
  /** Whoever is refused may have been removed from the workspace. Their own record tells. */
  const checkMembership = (error: unknown) => {
    if (!isApiError(error) || error.kind !== "forbidden") return;
    cache.refetchQueries({ queryKey: qk.me, type: "active" }, { cancelRefetch: false });
  };
  const cache = new QueryClient({
    defaultOptions: {
      queries: {
        networkMode: "always",
        staleTime: 30_000,
        // What was read in the morning can be read again where there is no network.
        gcTime: 86_400_000,
        refetchOnWindowFocus: false,
        refetchOnReconnect: false,
        retry: shouldRetryQuery,
      },
      mutations: { networkMode: "always", retry: false },
    },
    queryCache: new QueryCache({
      onError: (error, { queryKey }) => {
        if (queryKey[0] !== "me") checkMembership(error);
      },
    }),
    mutationCache: new MutationCache({
      onMutate: (_variables, mutation) => {
        stillCurrent.set(mutation, rememberSession());
      },
      onError: (error, _variables, _context, mutation) => {
        checkMembership(error);
        // What fails late in a workspace or session already left is no news here.
        if (mutation.options.onError || !stillCurrent.get(mutation)?.()) return;
        const message = isApiError(error) ? error.message : "Something went wrong";
        import("sonner").then(({ toast }) => toast.error(message, { id: `mutation-error:${message}` }));
      },
    }),
  });
  return cache;
}
