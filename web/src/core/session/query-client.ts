import { MutationCache, QueryClient } from "@tanstack/react-query";
import { isApiError, isRecord } from "../api/api-error.ts";
import { sessionStore } from "./session-store.ts";

/** A failed read is tried once more when another attempt may end differently. */
export function shouldRetryQuery(failures: number, error: unknown): boolean {
  if (failures > 0) return false;
  if (!isApiError(error)) return true;
  if (isRecord(error.detail) && error.detail.retryable === false) return false;
  return error.kind === "network" || error.kind === "server";
}

export function createQueryClient(): QueryClient {
  const startedIn = new WeakMap<object, number>();
  return new QueryClient({
    defaultOptions: {
      queries: {
        staleTime: 30_000,
        refetchOnWindowFocus: false,
        refetchOnReconnect: false,
        retry: shouldRetryQuery,
      },
      mutations: { retry: false },
    },
    mutationCache: new MutationCache({
      onMutate: (_variables, mutation) => {
        startedIn.set(mutation, sessionStore.get().generation);
      },
      onError: (error, _variables, _context, mutation) => {
        // What fails late in a workspace or session already left is no news here.
        if (mutation.options.onError || startedIn.get(mutation) !== sessionStore.get().generation) return;
        const message = isApiError(error) ? error.message : "Something went wrong";
        import("sonner").then(({ toast }) => toast.error(message, { id: `mutation-error:${message}` }));
      },
    }),
  });
}
