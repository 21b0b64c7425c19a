import { hashKey, type QueryKey, useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { isNotRun } from "#core/api/api-error.ts";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

export interface AmazonResearchOptions<Stored, Vars> {
  queryKey: QueryKey;
  /** Reads the stored record from the service, without a request to Amazon. */
  read: () => Promise<Stored>;
  run: (vars: Vars) => Promise<Stored>;
  /** Returns the query key under which the result of a run is cached. By default, this is `queryKey`. */
  keyFor?: (vars: Vars) => QueryKey;
  onRun?: (record: Stored, vars: Vars) => void;
  invalidates?: WriteOptions<Vars, Stored>["invalidates"];
  /** Identifies the runs of this record, so that all views share their state. */
  runKey?: QueryKey;
  /** Starts a run automatically if there is no stored record. */
  runOnOpen?: { vars: Vars } | false;
  /** Whether to keep showing the record with the previous key until the new one has loaded. */
  keepPrevious?: (previous: QueryKey) => boolean;
  enabled?: boolean;
}

export interface AmazonResearchState<Stored, Vars> {
  /** Null if the research has never been run. */
  data: Stored | null | undefined;
  notRun: boolean;
  loading: boolean;
  fetching: boolean;
  error: unknown;
  refetchStored(): void;
  run(vars: Vars): void;
  running: boolean;
  runError: unknown;
  /** The latest run with this input, for views that research several records at the same time. */
  getRunState: Write<Vars, Stored>["getState"];
  /** Whether a run was started, here or in another view. */
  autoRan: boolean;
}

/**
 * Loads the stored result of research, without a request to Amazon. `run` carries out the research, which sends
 * requests to Amazon, and creates or updates the stored result.
 */
export function useAmazonResearch<Stored, Vars = void>(
  options: AmazonResearchOptions<Stored, Vars>,
): AmazonResearchState<Stored, Vars> {
  const { queryKey, read, run, keyFor, onRun, invalidates, runKey, runOnOpen, keepPrevious, enabled } =
    options;
  const cache = useQueryClient();
  const query = useQuery({ queryKey, queryFn: () => read().catch(nullIfNotRun), enabled });
  const write = useWrite({
    key: runKey,
    send: run,
    updatesQuery: (_record, vars) => keyFor?.(vars) ?? queryKey,
    invalidates,
    onSuccess: onRun,
  });

  // Keep the last data here, because the query's own placeholder disappears if the request fails.
  const [lastLoaded, setLastLoaded] = useState({ queryKey, data: query.data });
  if (
    query.data !== undefined &&
    (query.data !== lastLoaded.data || hashKey(queryKey) !== hashKey(lastLoaded.queryKey))
  )
    setLastLoaded({ queryKey, data: query.data });
  const data = query.data === undefined && keepPrevious?.(lastLoaded.queryKey) ? lastLoaded.data : query.data;

  const hasTried = useRef(false);
  const shouldAutoRun = query.data === null && !query.isFetching && Boolean(runOnOpen);
  const autoRun = useEffectEvent(() => {
    if (hasTried.current || !runOnOpen) return;
    hasTried.current = true;
    if (!runKey || !cache.isMutating({ mutationKey: runKey, exact: true })) write.run(runOnOpen.vars);
  });
  useLayoutEffect(() => {
    if (shouldAutoRun) autoRun();
  }, [shouldAutoRun]);

  return {
    data,
    notRun: data === null,
    loading: data === undefined && query.isLoading,
    fetching: query.isFetching,
    error: query.error,
    refetchStored: () => void query.refetch(),
    run: write.run,
    running: write.pending,
    runError: write.lastState?.error ?? null,
    getRunState: write.getState,
    autoRan: write.lastState !== undefined,
  };
}

export function nullIfNotRun(error: unknown): null {
  if (isNotRun(error)) return null;
  throw error;
}
