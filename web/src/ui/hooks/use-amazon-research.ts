import { hashKey, type QueryKey, useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { isNotRun } from "#core/api/api-error.ts";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

export interface AmazonResearchOptions<Kept, Vars> {
  queryKey: QueryKey;
  /** Reads the stored record from the service, without a request to Amazon. */
  read: () => Promise<Kept>;
  run: (vars: Vars) => Promise<Kept>;
  /** Returns the query key under which the result of a run is cached. By default, this is `queryKey`. */
  keyFor?: (vars: Vars) => QueryKey;
  onRun?: (record: Kept, vars: Vars) => void;
  refreshes?: WriteOptions<Vars, Kept>["refreshes"];
  /** Identifies the runs of this record, so that all views share their state. */
  runKey?: QueryKey;
  /** Starts a run automatically if there is no stored record. */
  runOnOpen?: { vars: Vars } | false;
  /** Whether to keep showing the record with the previous key until the new one has loaded. */
  keepPrevious?: (previous: QueryKey) => boolean;
  enabled?: boolean;
}

export interface AmazonResearchState<Kept, Vars> {
  /** Null if the research has never been run. */
  data: Kept | null | undefined;
  notRun: boolean;
  loading: boolean;
  fetching: boolean;
  error: unknown;
  refetchStored(): void;
  run(vars: Vars): void;
  running: boolean;
  runError: unknown;
  /** The latest run with this input, for views that research several records at the same time. */
  runOf: Write<Vars, Kept>["stateOf"];
  /** Whether a run was started, here or in another view. */
  autoRan: boolean;
}

/**
 * Loads the stored result of research, without a request to Amazon. `run` carries out the research, which sends
 * requests to Amazon, and creates or updates the stored result.
 */
export function useAmazonResearch<Kept, Vars = void>(
  options: AmazonResearchOptions<Kept, Vars>,
): AmazonResearchState<Kept, Vars> {
  const { queryKey, read, run, keyFor, onRun, refreshes, runKey, runOnOpen, keepPrevious, enabled } = options;
  const cache = useQueryClient();
  const stored = useQuery({ queryKey, queryFn: () => read().catch(nullIfNotRun), enabled });
  const write = useWrite({
    key: runKey,
    send: run,
    stores: (_record, vars) => keyFor?.(vars) ?? queryKey,
    refreshes,
    onSuccess: onRun,
  });

  // Keep the last data here, because the query's own placeholder disappears if the request fails.
  const [last, setLast] = useState({ queryKey, data: stored.data });
  if (
    stored.data !== undefined &&
    (stored.data !== last.data || hashKey(queryKey) !== hashKey(last.queryKey))
  )
    setLast({ queryKey, data: stored.data });
  const data = stored.data === undefined && keepPrevious?.(last.queryKey) ? last.data : stored.data;

  const hasTried = useRef(false);
  const isDue = stored.data === null && !stored.isFetching && Boolean(runOnOpen);
  const runByItself = useEffectEvent(() => {
    if (hasTried.current || !runOnOpen) return;
    hasTried.current = true;
    if (!runKey || !cache.isMutating({ mutationKey: runKey, exact: true })) write.run(runOnOpen.vars);
  });
  useLayoutEffect(() => {
    if (isDue) runByItself();
  }, [isDue]);

  return {
    data,
    notRun: data === null,
    loading: data === undefined && stored.isLoading,
    fetching: stored.isFetching,
    error: stored.error,
    refetchStored: () => void stored.refetch(),
    run: write.run,
    running: write.pending,
    runError: write.last?.error ?? null,
    runOf: write.stateOf,
    autoRan: write.last !== undefined,
  };
}

export function nullIfNotRun(error: unknown): null {
  if (isNotRun(error)) return null;
  throw error;
}
