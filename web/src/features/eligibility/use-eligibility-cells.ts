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
  /** Told of every failed request; the store itself says nothing. */
  onError?: (error: unknown) => void;
  /** ASINs to answer whether in view or not, for a page that filters by eligibility. */
  sweep?: readonly string[] | null;
  /** How many of them Amazon is asked about before `checkRest`. */
  sweepCap?: number;
}

/** A new one whenever something in it has changed. */
export interface EligibilityCellsHandle {
  cell(asin: string): EligibilityCellInfo;
  /** The `ref` of a row, or of anything in it: only rows in view are asked for. */
  observe(asin: string): RefCallback<Element>;
  /** Asks Amazon again, for all that are shown unless some are named. */
  recheck(targets?: readonly string[]): Promise<void>;
  checking: boolean;
  checkingCount: number;
  /** Of the distinct ASINs shown. */
  count: number;
  /** Null until the first answer. */
  connected: boolean | null;
  connectionReason: string | null;
  sweep: EligibilitySweepProgress | null;
}

const SERVICE: EligibilityCellsApi = {
  stored: endpoints.eligibilityStored,
  check: endpoints.eligibilityCheck,
};

const distinct = (asins: readonly string[]) => [...new Set(asins.map((asin) => asin.toUpperCase()))];

/** Each ASIN once. The list stays the same object while its ASINs do, so that callers needn't keep theirs. */
function useDistinct(asins: readonly string[]): string[] {
  const text = asins.join();
  return useMemo(() => distinct(text.split(",").filter(Boolean)), [text]);
}

/** "May I sell it?" for the products of one table. The answers live as long as the table does. */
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
