import { MutationCache, QueryCache, QueryClient } from "@tanstack/react-query";
import { isApiError, isRecord } from "#core/api/api-error.ts";
import { qk } from "#core/api/query-keys.ts";
import { createSessionCheck } from "./session-store.ts";

/** Retries a failed query once, if the second attempt may succeed. */
export function shouldRetryQuery(failureCount: number, error: unknown): boolean {
  if (failureCount > 0) return false;
  if (!isApiError(error)) return true;
  if (isRecord(error.detail) && error.detail.retryable === false) return false;
  return error.kind === "network" || error.kind === "server";
}

/**
 * Makes requests fail immediately and show an error if there is no network. React Query would pause them instead, and
 * send a write when the user no longer expects it.
 */
export function createQueryClient(): QueryClient {
  const sessionChecks = new WeakMap<object, () => boolean>();
  /**
   * Refetches the user's record after a "forbidden" error, because the user may have been removed from the workspace.
   */
  const checkMembership = (error: unknown) => {
    if (!isApiError(error) || error.kind !== "forbidden") return;
    queryClient.refetchQueries({ queryKey: qk.me, type: "active" }, { cancelRefetch: false });
  };
  const queryClient = new QueryClient({
    defaultOptions: {
      queries: {
        networkMode: "always",
        staleTime: 30_000,
        // Keep responses for a day, so that users can still read them without a network.
        gcTime: 86_400_000,
        refetchOnWindowFocus: false,
        refetchOnReconnect: false,
        retry: shouldRetryQuery,
      },
      mutations: { networkMode: "always", retry: false },
    },
    queryCache: new QueryCache({
      onError: (error, { queryKey }) => {
        // If the user's record itself fails, refetching it right away wouldn't help.
        const isUserRecord = queryKey[0] === "me";
        if (!isUserRecord) checkMembership(error);
      },
    }),
    mutationCache: new MutationCache({
      onMutate: (_variables, mutation) => {
        sessionChecks.set(mutation, createSessionCheck());
      },
      onError: (error, _variables, _context, mutation) => {
        checkMembership(error);
        // Ignore errors from a workspace or session that the user has already left.
        if (mutation.options.onError || !sessionChecks.get(mutation)?.()) return;
        const message = isApiError(error) ? error.message : "Something went wrong";
        import("sonner").then(({ toast }) => toast.error(message, { id: `mutation-error:${message}` }));
      },
    }),
  });
  return queryClient;
}
