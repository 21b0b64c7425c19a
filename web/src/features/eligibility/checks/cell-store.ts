import type { EligibilityCheckResult, EligibilityItem } from "#core/api/records/eligibility.ts";
import { createStore } from "#core/page/store.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import type { EligibilityCellInfo, EligibilityCellStatus } from "../cell-status.ts";
import { eligibilityStateOf } from "../vocabulary.ts";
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

const createCell = (status: EligibilityCellStatus, reason: string | null = null): EligibilityCellInfo => ({
  status,
  reason,
  approvalUrl: null,
  checkedAt: null,
});
const LOADING_CELL = createCell("loading");
const CHECKING_CELL = createCell("checking");
const NOT_CONNECTED_CELL = createCell("unknown", "Amazon not connected");
const LOAD_FAILED_CELL = createCell("unknown", "Couldn't load eligibility; reload the page to try again");
const CHECK_FAILED_CELL = createCell("unknown", CHECK_FAILED_MESSAGE);

const toCell = (item: EligibilityItem): EligibilityCellInfo => ({
  status: eligibilityStateOf(item),
  reason: item.reason,
  approvalUrl: item.approval_url,
  checkedAt: item.checked_at,
});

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
  const cellByAsin = new Map<string, EligibilityCellInfo>();
  const requestedAsins = new Set<string>();
  const attemptedAsins = new Set<string>();
  const liveResultAsins = new Set<string>();
  const checkingAsins = new Set<string>();
  let connection: { connected: boolean | null; reason: string | null } = { connected: null, reason: null };
  let sweep: Sweep | null = null;
  let isClosed = false;

  const isSameSession = createSessionCheck();
  const isActive = () => !isClosed && isSameSession();
  const canRequest = () => connection.connected !== false && isSameSession();

  const version = createStore(0);
  const rerender = () => version.set(version.get() + 1);

  const timers = {
    stored: createDebounceTimer(STORED_DELAY_MS),
    rows: createDebounceTimer(CHECK_DELAY_MS),
    sweep: createDebounceTimer(CHECK_DELAY_MS),
  };
  const scheduleLoad = () => timers.stored.restart(loadStored);
  const scheduleSeenRowsCheck = () =>
    timers.rows.restart(() => void checkLive(getUncheckedAsins(rowWatcher.seenAsins)));
  const scheduleSweepCheck = () => timers.sweep.restart(checkSweep);

  const rowWatcher = createRowWatcher(() => {
    scheduleLoad();
    scheduleSeenRowsCheck();
  });

  const isUnchecked = (asin: string) => cellByAsin.get(asin)?.status === "not_checked";
  const hasResult = (asin: string) => cellByAsin.has(asin) && !isUnchecked(asin);
  const getUncheckedAsins = (asins: Iterable<string>) =>
    connection.connected ? [...asins].filter((asin) => isUnchecked(asin) && !attemptedAsins.has(asin)) : [];

  function applyResult(
    result: EligibilityCheckResult,
    applyItem: (asin: string, item: EligibilityItem) => void,
  ) {
    if (!isActive()) return;
    if (connection.connected === false && result.amazon_connected) scheduleLoad();
    connection = { connected: result.amazon_connected, reason: result.reason };
    for (const item of result.items) applyItem(item.asin.toUpperCase(), item);
    scheduleSeenRowsCheck();
    scheduleSweepCheck();
  }

  function applyStoredItem(asin: string, item: EligibilityItem): void {
    const cell = toCell(item);
    const isOutdated = liveResultAsins.has(asin) || (cell.status === "not_checked" && hasResult(asin));
    if (!isOutdated) cellByAsin.set(asin, cell);
  }

  function applyLiveItem(asin: string, item: EligibilityItem): void {
    requestedAsins.add(asin);
    attemptedAsins.add(asin);
    liveResultAsins.add(asin);
    cellByAsin.set(asin, toCell(item));
  }

  function applyError(asins: string[], error: unknown, errorCell: EligibilityCellInfo): void {
    if (isSameSession()) onError(error);
    if (!isActive()) return;
    for (const asin of asins) {
      attemptedAsins.add(asin);
      if (!hasResult(asin)) cellByAsin.set(asin, errorCell);
    }
  }

  function loadStored(): void {
    if (!canRequest()) return;
    const tableAsins = new Set([...rowWatcher.seenAsins, ...(sweep?.asins ?? [])]);
    const missingAsins = [...tableAsins].filter((asin) => !requestedAsins.has(asin));
    for (const asin of missingAsins) requestedAsins.add(asin);
    for (const chunk of chunkList(missingAsins, STORED_CHUNK_SIZE)) {
      api
        .stored(chunk)
        .then((result) => applyResult(result, applyStoredItem))
        .catch((error) => applyError(chunk, error, LOAD_FAILED_CELL))
        .finally(rerender);
    }
  }

  function checkSweep(): void {
    if (sweep) void checkLive(takeNextAsins(sweep, getUncheckedAsins(sweep.asins)));
  }

  /** `fresh` asks Amazon even if the service has a recent result. */
  async function checkLive(asins: string[], { fresh = false } = {}): Promise<void> {
    if (asins.length === 0) return;
    for (const asin of asins) {
      checkingAsins.add(asin);
      attemptedAsins.add(asin);
    }
    rerender();
    for (const chunk of chunkList(asins)) {
      try {
        if (canRequest()) applyResult(await api.check(chunk, fresh), applyLiveItem);
      } catch (error) {
        applyError(chunk, error, CHECK_FAILED_CELL);
        if (isClosed) return;
      }
      for (const asin of chunk) checkingAsins.delete(asin);
      rerender();
    }
  }

  function getCell(asin: string): EligibilityCellInfo {
    if (checkingAsins.has(asin)) return CHECKING_CELL;
    if (connection.connected === false && !hasResult(asin)) return NOT_CONNECTED_CELL;
    if (isUnchecked(asin) && !attemptedAsins.has(asin)) return CHECKING_CELL;
    return cellByAsin.get(asin) ?? LOADING_CELL;
  }

  /** Without a connection, nothing can be checked, so every product counts as answered. */
  function countCells(asins: readonly string[]) {
    const idleAsins = asins.filter((asin) => !checkingAsins.has(asin));
    const checking = asins.length - idleAsins.length;
    if (connection.connected === false) return { checking, answered: idleAsins.length, unchecked: 0 };
    return {
      checking,
      answered: idleAsins.filter(hasResult).length,
      unchecked: idleAsins.filter(isUnchecked).length,
    };
  }

  function getProgress(asins: readonly string[]): EligibilitySweepProgress {
    const { checking, answered, unchecked } = countCells(asins);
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
  }

  return {
    version,
    observe: rowWatcher.observe,
    getCell,
    getProgress,
    getStatus: () => ({
      connected: connection.connected,
      connectionReason: connection.reason,
      checking: checkingAsins.size > 0,
      checkingCount: checkingAsins.size,
    }),
    /** Leaves out products that were never checked, because those are checked automatically. */
    async recheck(asins: readonly string[]): Promise<void> {
      if (!canRequest()) return;
      const checkedAsins = asins.filter((asin) => !checkingAsins.has(asin) && !isUnchecked(asin));
      await checkLive(checkedAsins, { fresh: true });
    },
    /** If the list changes during a sweep, the products that were already checked still count toward the cap. */
    setSweep(asins: readonly string[] | null, cap: number): void {
      sweep = asins && { cap, sent: 0, ...sweep, asins };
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
