import { focusManager, type Query, QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { isApiError } from "#core/api/api-error.ts";

declare module "@tanstack/react-query" {
  interface Register {
    queryMeta: {
      /** Whether a request spends something, such as Keepa tokens. If so, it is never repeated automatically. */
      hasCost?: boolean;
      /** Whether several people work on this data and need to see each other's changes. */
      isShared?: boolean;
    };
  }
}

export const RETRY_INTERVAL_MS = 10_000;

/** Whether the service is unreachable or has a problem. Errors that don't come from the API client count too. */
export const isOutage = (error: unknown) =>
  !isApiError(error) || error.kind === "network" || error.kind === "server";
/** Whether the same write may succeed later. This is true unless the service has rejected the write's contents. */
export const isTemporaryError = (error: unknown) =>
  isOutage(error) || (isApiError(error) && ["unauthorized", "rate_limited"].includes(error.kind));
const isFreeToRefetch = (query: Query) => !query.meta?.hasCost;
/** Checks the observers instead of the query, because an error in a `select` only affects its own observer. */
const hasOutageError = ({ observers }: Query) =>
  observers.map((it) => it.getCurrentResult()).some(({ isError, error }) => isError && isOutage(error));

const REFETCH_AFTER_MS = 600_000;
const SHARED_REFETCH_AFTER_MS = 30_000;
/**
 * How long the user must pause before data is refetched. Otherwise, rows could move under the pointer, or a long list
 * could block the page.
 */
const MIN_IDLE_MS = 5_000;
const INPUT_EVENTS = ["pointermove", "keydown", "wheel"];

/**
 * Whether a query on an open page should be refetched, for example because prices change. Data that never goes stale
 * isn't refetched.
 */
function isOutdated(query: Query, respondedAt = 0): boolean {
  const { data, dataUpdatedAt, errorUpdatedAt } = query.state;
  const lastTriedAt = Math.max(dataUpdatedAt, errorUpdatedAt, respondedAt);
  const maxAge = query.meta?.isShared ? SHARED_REFETCH_AFTER_MS : REFETCH_AFTER_MS;
  return data !== undefined && Date.now() - lastTriedAt > maxAge && query.isStale();
}

/** Refetches the data on screen when it is old, and also after an outage if it couldn't be loaded. */
export function useAutoRefetch(): void {
  const queryClient = useQueryClient();
  useEffect(() => {
    const pendingQueries = new Set<Query>();
    const responseTimes = new WeakMap<Query, number>();
    const abortController = new AbortController();
    let lastInputAt = 0;
    const recordInput = () => {
      lastInputAt = Date.now();
    };
    for (const event of INPUT_EVENTS)
      addEventListener(event, recordInput, { capture: true, passive: true, signal: abortController.signal });
    const timer = setInterval(() => {
      if (!focusManager.isFocused()) return;
      const isIdle = Date.now() - lastInputAt > MIN_IDLE_MS;
      for (const query of queryClient.getQueryCache().findAll({ type: "active", fetchStatus: "idle" })) {
        const isDue = hasOutageError(query) || (isIdle && isOutdated(query, responseTimes.get(query)));
        if (!isDue || !isFreeToRefetch(query) || pendingQueries.has(query)) continue;
        pendingQueries.add(query);
        refetchInBackground(queryClient, query)
          .then((hasResponded) => hasResponded && responseTimes.set(query, Date.now()))
          .finally(() => pendingQueries.delete(query));
      }
    }, RETRY_INTERVAL_MS);
    return () => {
      clearInterval(timer);
      abortController.abort();
    };
  }, [queryClient]);
}

/**
 * Refetches a query in the background. React Query itself would show each attempt and replace the content with a
 * placeholder or an error, so the focus would be lost. Returns false during an outage, but true if the service
 * responded with any other error.
 */
async function refetchInBackground(queryClient: QueryClient, query: Query): Promise<boolean> {
  const { state, options, queryKey } = query;
  const fetchOptions = {
    ...options,
    queryKey,
    initialData: state.data,
    staleTime: 0,
    gcTime: 0,
    retry: false,
  };
  const isUnchanged = () => query.state === state;
  try {
    const data = await new QueryClient().fetchQuery(fetchOptions);
    if (isUnchanged()) query.setData(data);
    return true;
  } catch (error) {
    // Report the error, because the user may have been removed from the workspace.
    queryClient.getQueryCache().config.onError?.(error as Error, query as never);
    if (isUnchanged() && hasOutageError(query) && !isOutage(error))
      query.setState({ status: "error", error: error as Error, errorUpdatedAt: Date.now() });
    return !isOutage(error);
  }
}

/** Refetches all data after a component couldn't render, because any of the responses may be the cause. */
export async function refetchAllQueries(queryClient: QueryClient): Promise<void> {
  queryClient.removeQueries({
    predicate: (query) => isFreeToRefetch(query) && query.getObserversCount() === 0,
  });
  await queryClient.refetchQueries({ type: "active", predicate: isFreeToRefetch }, { cancelRefetch: false });
}
