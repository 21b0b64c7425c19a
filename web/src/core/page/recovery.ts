import { focusManager, type Query, QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { isApiError } from "#core/api/api-error.ts";

declare module "@tanstack/react-query" {
  interface Register {
    queryMeta: {
      /** Asking spends something, such as Keepa tokens: only the person asks again. */
      costs?: boolean;
      /** Several people work on it at once, each looking for what the others have done. */
      isShared?: boolean;
    };
  }
}

export const ASK_AGAIN_MS = 10_000;

export const isOutage = (error: unknown) =>
  !isApiError(error) || error.kind === "network" || error.kind === "server";
/** Whether the same write may well be taken later: the service hasn't refused what it says. */
export const mayPass = (error: unknown) =>
  isOutage(error) || (isApiError(error) && ["unauthorized", "rate_limited"].includes(error.kind));
const isFree = (query: Query) => !query.meta?.costs;
/** Asks its readers, since one whose `select` throws on an odd answer fails alone. */
const hasFailed = ({ observers }: Query) =>
  observers.map((it) => it.getCurrentResult()).some(({ isError, error }) => isError && isOutage(error));

const OLD_MS = 600_000;
const SHARED_OLD_MS = 30_000;
/** Old reads wait for hands that rest: rows may move under the pointer, and a long list takes a moment. */
const REST_MS = 5_000;
const INPUTS = ["pointermove", "keydown", "wheel"];

/** Prices move and checks run behind an open page. What never goes out of date stays. */
function isOld(query: Query, answeredAt = 0): boolean {
  const { data, dataUpdatedAt, errorUpdatedAt } = query.state;
  const triedAt = Math.max(dataUpdatedAt, errorUpdatedAt, answeredAt);
  const oldAfter = query.meta?.isShared ? SHARED_OLD_MS : OLD_MS;
  return data !== undefined && Date.now() - triedAt > oldAfter && query.isStale();
}

/** Every read on screen that an outage has failed comes back by itself once the service answers, as does an old one. */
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
 * Unseen by the page. The cache's own way would show each attempt, and put a skeleton or a failure in place of what
 * is on screen, which takes the focus with it. Answers false in an outage; a refusal is an answer.
 */
async function askAgain(cache: QueryClient, query: Query): Promise<boolean> {
  const { state, options, queryKey } = query;
  const again = { ...options, queryKey, initialData: state.data, staleTime: 0, gcTime: 0, retry: false };
  try {
    const answer = await new QueryClient().fetchQuery(again);
    if (query.state === state) query.setData(answer);
    return true;
  } catch (error) {
    // Whoever is refused may have been removed from the workspace.
    cache.getQueryCache().config.onError?.(error as Error, query as never);
    if (query.state === state && hasFailed(query) && !isOutage(error))
      query.setState({ status: "error", error: error as Error, errorUpdatedAt: Date.now() });
    return !isOutage(error);
  }
}

/** For a part that couldn't draw what it was given. Nobody knows which answer it was, so all are read anew. */
export async function distrustAnswers(cache: QueryClient): Promise<void> {
  cache.removeQueries({ predicate: (query) => isFree(query) && query.getObserversCount() === 0 });
  await cache.refetchQueries({ type: "active", predicate: isFree }, { cancelRefetch: false });
}
