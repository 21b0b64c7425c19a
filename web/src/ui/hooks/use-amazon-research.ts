import { hashKey, type QueryKey, useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { isNotRun } from "#core/api/api-error.ts";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

export interface AmazonResearchOptions<Kept, Vars> {
  queryKey: QueryKey;
  /** Reads the record that the service keeps. It never asks Amazon. */
  read: () => Promise<Kept>;
  run: (vars: Vars) => Promise<Kept>;
  /** Where a run's answer belongs, if not under the key that was shown when it began. */
  keyFor?: (vars: Vars) => QueryKey;
  onRun?: (record: Kept, vars: Vars) => void;
  refreshes?: WriteOptions<Vars, Kept>["refreshes"];
  /** Names the runs of this record, so that a view knows of those started elsewhere. */
  runKey?: QueryKey;
  /** Runs once by itself when the record was never made. */
  runOnOpen?: { vars: Vars } | false;
  /** Whether the record of that key stays on screen until the one asked for is there. */
  keepPrevious?: (previous: QueryKey) => boolean;
  enabled?: boolean;
}

export interface AmazonResearchState<Kept, Vars> {
  /** Null when it was never run. */
  data: Kept | null | undefined;
  notRun: boolean;
  loading: boolean;
  fetching: boolean;
  error: unknown;
  refetchStored(): void;
  run(vars: Vars): void;
  running: boolean;
  runError: unknown;
  /** The latest run of just these, for a view whose runs of different records overlap. */
  runOf: Write<Vars, Kept>["stateOf"];
  /** A run was started, here or elsewhere. */
  autoRan: boolean;
}

/** A record that the service keeps once it has asked Amazon: reads it, and runs the research that makes it. */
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

  // The cache's own placeholder goes away when the read fails.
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
