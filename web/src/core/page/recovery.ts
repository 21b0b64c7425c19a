import { focusManager, type Query, QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { isApiError } from "#core/api/api-error.ts";

declare module "@tanstack/react-query" {
  interface Register {
    queryMeta: {
      /** Whether a request spends something, such as Keepa tokens. If so, it is never repeated automatically. */
      costs?: boolean;
      /** Whether several people work on this data and need to see each other's changes. */
      isShared?: boolean;
    };
  }
}

export const ASK_AGAIN_MS = 10_000;

export const isOutage = (error: unknown) =>
  !isApiError(error) || error.kind === "network" || error.kind === "server";
/** Whether the same write may succeed later. This is true unless the service has rejected the write's contents. */
export const mayPass = (error: unknown) =>
  isOutage(error) || (isApiError(error) && ["unauthorized", "rate_limited"].includes(error.kind));
const isFree = (query: Query) => !query.meta?.costs;
/** Checks the observers instead of the query, because an error in a `select` only affects its own observer. */
const hasFailed = ({ observers }: Query) =>
  observers.map((it) => it.getCurrentResult()).some(({ isError, error }) => isError && isOutage(error));

const OLD_MS = 600_000;
const SHARED_OLD_MS = 30_000;
/**
 * How long the user must pause before data is refetched. Otherwise, rows could move under the pointer, or a long list
 * could block the page.
 */
const REST_MS = 5_000;
const INPUTS = ["pointermove", "keydown", "wheel"];

/**
 * Whether a query on an open page should be refetched, for example because prices change. Data that never goes stale
 * isn't refetched.
 */
function isOld(query: Query, answeredAt = 0): boolean {
  const { data, dataUpdatedAt, errorUpdatedAt } = query.state;
  const triedAt = Math.max(dataUpdatedAt, errorUpdatedAt, answeredAt);
  const oldAfter = query.meta?.isShared ? SHARED_OLD_MS : OLD_MS;
  return data !== undefined && Date.now() - triedAt > oldAfter && query.isStale();
}

/** Refetches the data on screen when it is old, and also after an outage if it couldn't be loaded. */
export function useRecovery(): void {
  const cache = useQueryClient();
  useEffect(() => {
    const asking = new Set<Query>();
    const answeredAt = new WeakMap<Query, number>();
    const ended = new AbortController();
    let touchedAt = 0;
    const touch = () => {
      touchedAt = Date.now();
    };
    for (const input of INPUTS)
      addEventListener(input, touch, { capture: true, passive: true, signal: ended.signal });
    const timer = setInterval(() => {
      if (!focusManager.isFocused()) return;
      const isResting = Date.now() - touchedAt > REST_MS;
      for (const query of cache.getQueryCache().findAll({ type: "active", fetchStatus: "idle" })) {
        const isDue = hasFailed(query) || (isResting && isOld(query, answeredAt.get(query)));
        if (!isDue || !isFree(query) || asking.has(query)) continue;
        asking.add(query);
        askAgain(cache, query)
          .then((isAnswered) => isAnswered && answeredAt.set(query, Date.now()))
          .finally(() => asking.delete(query));
      }
    }, ASK_AGAIN_MS);
    return () => {
      clearInterval(timer);
      ended.abort();
    };
  }, [cache]);
}

/**
 * Refetches a query in the background. React Query itself would show each attempt and replace the content with a
 * placeholder or an error, so the focus would be lost. Returns false during an outage, but true if the service
 * responded with any other error.
 */
async function askAgain(cache: QueryClient, query: Query): Promise<boolean> {
  const { state, options, queryKey } = query;
  const again = { ...options, queryKey, initialData: state.data, staleTime: 0, gcTime: 0, retry: false };
  try {
    const answer = await new QueryClient().fetchQuery(again);
    if (query.state === state) query.setData(answer);
    return true;
  } catch (error) {
    // Report the error, because the user may have been removed from the workspace.
    cache.getQueryCache().config.onError?.(error as Error, query as never);
    if (query.state === state && hasFailed(query) && !isOutage(error))
      query.setState({ status: "error", error: error as Error, errorUpdatedAt: Date.now() });
    return !isOutage(error);
  }
}

/** Refetches all data after a component couldn't render, because any of the responses may be the cause. */
export async function distrustAnswers(cache: QueryClient): Promise<void> {
  cache.removeQueries({ predicate: (query) => isFree(query) && query.getObserversCount() === 0 });
  await cache.refetchQueries({ type: "active", predicate: isFree }, { cancelRefetch: false });
}
