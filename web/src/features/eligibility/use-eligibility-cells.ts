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

const SERVICE: EligibilityCellsApi = {
  stored: endpoints.eligibilityStored,
  check: endpoints.eligibilityCheck,
};

const distinct = (asins: readonly string[]) => [...new Set(asins.map((asin) => asin.toUpperCase()))];

/** Removes duplicates. Returns the same array until the ASINs change, so callers don't need to memoize theirs. */
function useDistinct(asins: readonly string[]): string[] {
  const text = asins.join();
  return useMemo(() => distinct(text.split(",").filter(Boolean)), [text]);
}

/** Loads whether the account can sell the products in a table. The results are kept until the table closes. */
export function useEligibilityCells(
  asins: readonly string[],
  { api = SERVICE, onError, sweep, sweepCap = 250 }: EligibilityCellsOptions = {},
): EligibilityCellsHandle {
  const stored = useLatestCallback((asins: string[]) => api.stored(asins));
  const check = useLatestCallback((asins: string[], fresh: boolean) => api.check(asins, fresh));
  const tell = useLatestCallback((error: unknown) => onError?.(error));

  const { generation } = sessionStore.use();
  const create = () => ({ generation, store: createCellStore({ stored, check }, tell) });
  const [held, setHeld] = useState(create);
  if (held.generation !== generation) setHeld(create);
  const { store } = held;
  useEffect(() => store.open(), [store]);

  const shown = useDistinct(asins);
  const listed = useDistinct(sweep ?? []);
  const swept = sweep ? listed : null;
  const capNow = useEffectEvent(() => sweepCap);
  useEffect(() => store.setSweep(swept, capNow()), [store, swept]);

  const version = store.version.use();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store changes in place, and counts its changes
  return useMemo(
    () => ({
      ...store.status(),
      cell: (asin) => store.cell(asin.toUpperCase()),
      observe: store.observe,
      recheck: (targets) => store.recheck(targets ? distinct(targets) : shown),
      count: shown.length,
      sweep: swept && store.progressOf(swept),
    }),
    [store, version, shown, swept],
  );
}
