import { type RefCallback, useEffect, useEffectEvent, useMemo, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import { sessionStore } from "#core/session/session-store.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import type { EligibilityCellInfo } from "./cell-status.ts";
import {
  createCellStore,
  type EligibilityCellsApi,
  type EligibilitySweepProgress,
} from "./checks/cell-store.ts";

export type { EligibilityCellsApi, EligibilitySweepProgress };

interface EligibilityCellsOptions {
  api?: EligibilityCellsApi;
  /** Called for every failed request, because nothing else reports these errors. */
  onError?: (error: unknown) => void;
  /** Products to load even if their rows aren't visible, for pages that filter by eligibility. */
  sweep?: readonly string[] | null;
  /** How many products of the sweep are checked automatically. `checkRest` checks the others. */
  sweepCap?: number;
}

/** `useEligibilityCells` returns a new object after every change. */
export interface EligibilityCellsHandle {
  cell(asin: string): EligibilityCellInfo;
  /** Returns the `ref` for a row, or for any element in it. Only visible rows are loaded. */
  observe(asin: string): RefCallback<Element>;
  /** Checks these products with Amazon again, or all products in the table by default. */
  recheck(targets?: readonly string[]): Promise<void>;
  checking: boolean;
  checkingCount: number;
  /** The number of products in the table, without duplicates. */
  count: number;
  /** Null until the first response. */
  connected: boolean | null;
  connectionReason: string | null;
  sweep: EligibilitySweepProgress | null;
}

const SERVICE_API: EligibilityCellsApi = {
  stored: endpoints.eligibilityStored,
  check: endpoints.eligibilityCheck,
};

const getDistinctAsins = (asins: readonly string[]) => [...new Set(asins.map((asin) => asin.toUpperCase()))];

/** Removes duplicates. Returns the same array until the ASINs change, so callers don't need to memoize theirs. */
function useDistinctAsins(asins: readonly string[]): string[] {
  const joinedAsins = asins.join();
  return useMemo(() => getDistinctAsins(joinedAsins.split(",").filter(Boolean)), [joinedAsins]);
}

/** Loads whether the account can sell the products in a table. The results are kept until the table closes. */
export function useEligibilityCells(
  asins: readonly string[],
  { api = SERVICE_API, onError, sweep, sweepCap = 250 }: EligibilityCellsOptions = {},
): EligibilityCellsHandle {
  const fetchStored = useLatestCallback((asins: string[]) => api.stored(asins));
  const checkLive = useLatestCallback((asins: string[], fresh: boolean) => api.check(asins, fresh));
  const reportError = useLatestCallback((error: unknown) => onError?.(error));

  const { generation } = sessionStore.use();
  const createStoreEntry = () => ({
    generation,
    store: createCellStore({ stored: fetchStored, check: checkLive }, reportError),
  });
  const [storeEntry, setStoreEntry] = useState(createStoreEntry);
  if (storeEntry.generation !== generation) setStoreEntry(createStoreEntry);
  const { store } = storeEntry;
  useEffect(() => store.open(), [store]);

  const tableAsins = useDistinctAsins(asins);
  const distinctSweepAsins = useDistinctAsins(sweep ?? []);
  const sweepAsins = sweep ? distinctSweepAsins : null;
  const getSweepCap = useEffectEvent(() => sweepCap);
  useEffect(() => store.setSweep(sweepAsins, getSweepCap()), [store, sweepAsins]);

  const version = store.version.use();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store changes in place, and counts its changes
  return useMemo(
    () => ({
      ...store.getStatus(),
      cell: (asin) => store.getCell(asin.toUpperCase()),
      observe: store.observe,
      recheck: (targets) => store.recheck(targets ? getDistinctAsins(targets) : tableAsins),
      count: tableAsins.length,
      sweep: sweepAsins && store.getProgress(sweepAsins),
    }),
    [store, version, tableAsins, sweepAsins],
  );
}
