import type { EligibilityCheckResult } from "#core/api/records/eligibility.ts";
import { createStore } from "#core/page/store.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import type { EligibilityCellInfo } from "../cell-status.ts";
import { createCell, createCellResults } from "./cell-results.ts";
import { CHECK_DELAY_MS, CHECK_FAILED_MESSAGE, chunkList, createDebounceTimer } from "./pacing.ts";
import { createRowWatcher } from "./row-watcher.ts";

export interface EligibilityCellsApi {
  stored(asins: string[]): Promise<EligibilityCheckResult>;
  check(asins: string[], fresh: boolean): Promise<EligibilityCheckResult>;
}

export interface EligibilitySweepProgress {
  total: number;
  answered: number;
  /** How many products weren't checked because of the cap. This is 0 until the automatic checks have ended. */
  remaining: number;
  done: boolean;
  checkRest(): void;
}

/** The products to load even if their rows aren't visible. Only the first `cap` of them are checked automatically. */
interface Sweep {
  asins: readonly string[];
  cap: number;
  /** How many products were already checked automatically. */
  sent: number;
}

const STORED_CHUNK_SIZE = 100;
const STORED_DELAY_MS = 120;

const LOAD_FAILED_CELL = createCell("unknown", "Couldn't load eligibility; reload the page to try again");
const CHECK_FAILED_CELL = createCell("unknown", CHECK_FAILED_MESSAGE);

/** Returns the next products of a sweep to check, and counts them toward the cap. */
function takeNextAsins(sweep: Sweep, uncheckedAsins: readonly string[]): string[] {
  const nextAsins = uncheckedAsins.slice(0, Math.max(0, sweep.cap - sweep.sent));
  sweep.sent += nextAsins.length;
  return nextAsins;
}

/**
 * Loads the eligibility of a table's products. Each one is checked automatically only once. ASINs must be uppercase.
 */
export function createCellStore(api: EligibilityCellsApi, onError: (error: unknown) => void) {
  const results = createCellResults();
  const requestedAsins = new Set<string>();
  let sweep: Sweep | null = null;
  let isClosed = false;

  const isSameSession = createSessionCheck();
  const isActive = () => !isClosed && isSameSession();
  const canRequest = () => results.getConnection().connected !== false && isSameSession();

  const version = createStore(0);
  const rerender = () => version.set(version.get() + 1);

  const timers = {
    stored: createDebounceTimer(STORED_DELAY_MS),
    rows: createDebounceTimer(CHECK_DELAY_MS),
    sweep: createDebounceTimer(CHECK_DELAY_MS),
  };
  const scheduleLoad = () => timers.stored.restart(loadStored);
  const scheduleSeenRowsCheck = () =>
    timers.rows.restart(() => void checkLive(results.getUncheckedAsins(rowWatcher.seenAsins)));
  const scheduleSweepCheck = () => timers.sweep.restart(checkSweep);

  const rowWatcher = createRowWatcher(() => {
    scheduleLoad();
    scheduleSeenRowsCheck();
  });

  function handleResult(result: EligibilityCheckResult, addResult: typeof results.addLiveResult): void {
    if (!isActive()) return;
    const isReconnected = results.getConnection().connected === false && result.amazon_connected;
    addResult(result);
    if (isReconnected) scheduleLoad();
    scheduleSeenRowsCheck();
    scheduleSweepCheck();
  }

  function handleError(asins: string[], error: unknown, errorCell: EligibilityCellInfo): void {
    if (isSameSession()) onError(error);
    if (isActive()) results.addError(asins, errorCell);
  }

  function loadStored(): void {
    if (!canRequest()) return;
    const tableAsins = new Set([...rowWatcher.seenAsins, ...(sweep?.asins ?? [])]);
    const missingAsins = [...tableAsins].filter(
      (asin) => !requestedAsins.has(asin) && !results.hasLiveResult(asin),
    );
    for (const asin of missingAsins) requestedAsins.add(asin);
    for (const chunk of chunkList(missingAsins, STORED_CHUNK_SIZE)) {
      api
        .stored(chunk)
        .then((result) => handleResult(result, results.addStoredResult))
        .catch((error) => handleError(chunk, error, LOAD_FAILED_CELL))
        .finally(rerender);
    }
  }

  function checkSweep(): void {
    if (sweep) void checkLive(takeNextAsins(sweep, results.getUncheckedAsins(sweep.asins)));
  }

  /** `fresh` asks Amazon even if the service has a recent result. */
  async function checkLive(asins: string[], { fresh = false } = {}): Promise<void> {
    if (asins.length === 0) return;
    results.startCheck(asins);
    rerender();
    for (const chunk of chunkList(asins)) {
      try {
        if (canRequest()) handleResult(await api.check(chunk, fresh), results.addLiveResult);
      } catch (error) {
        handleError(chunk, error, CHECK_FAILED_CELL);
        if (isClosed) return;
      }
      results.endCheck(chunk);
      rerender();
    }
  }

  return {
    version,
    observe: rowWatcher.observe,
    getCell: results.getCell,
    getProgress(asins: readonly string[]): EligibilitySweepProgress {
      const { checking, answered, unchecked } = results.countCells(asins);
      const isCapReached = sweep !== null && sweep.sent >= sweep.cap;
      return {
        total: asins.length,
        answered,
        remaining: isCapReached && checking === 0 ? unchecked : 0,
        done: answered === asins.length,
        checkRest() {
          if (sweep) sweep.cap += unchecked;
          scheduleSweepCheck();
          rerender();
        },
      };
    },
    getStatus() {
      const { connected, reason } = results.getConnection();
      const checkingCount = results.countChecking();
      return { connected, connectionReason: reason, checking: checkingCount > 0, checkingCount };
    },
    /** Leaves out products that were never checked, because those are checked automatically. */
    async recheck(asins: readonly string[]): Promise<void> {
      if (!canRequest()) return;
      const checkedAsins = asins.filter((asin) => !results.isChecking(asin) && !results.isUnchecked(asin));
      await checkLive(checkedAsins, { fresh: true });
    },
    /** If the list changes during a sweep, the products that were already checked still count toward the cap. */
    setSweep(asins: readonly string[] | null, cap: number): void {
      const currentSweep = sweep ?? { cap, sent: 0 };
      sweep = asins && { ...currentSweep, asins };
      scheduleLoad();
      scheduleSweepCheck();
    },
    /**
     * Call this when the table mounts, and the returned function when it unmounts. In development, React mounts it
     * twice.
     */
    open(): () => void {
      isClosed = false;
      scheduleLoad();
      return () => {
        isClosed = true;
        rowWatcher.disconnect();
        for (const timer of Object.values(timers)) timer.cancel();
      };
    },
  };
}
