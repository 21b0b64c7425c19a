import type { EligibilityCheckResult } from "#core/api/records/eligibility.ts";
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
  let sweep: { asins: readonly string[]; cap: number; sent: number } | null = null;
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
    timers.rows.restart(() => void checkLive(getUncheckedAsins(rowWatcher.seenAsins), false));
  const scheduleSweepCheck = () => timers.sweep.restart(checkSweep);

  const rowWatcher = createRowWatcher(() => {
    scheduleLoad();
    scheduleSeenRowsCheck();
  });

  const isUnchecked = (asin: string) => cellByAsin.get(asin)?.status === "not_checked";
  const hasResult = (asin: string) => cellByAsin.has(asin) && !isUnchecked(asin);
  const getUncheckedAsins = (asins: Iterable<string>) =>
    connection.connected ? [...asins].filter((asin) => isUnchecked(asin) && !attemptedAsins.has(asin)) : [];

  function applyResult({ items, amazon_connected, reason }: EligibilityCheckResult, isLive: boolean): void {
    if (!isActive()) return;
    if (connection.connected === false && amazon_connected) scheduleLoad();
    connection = { connected: amazon_connected, reason };
    for (const item of items) {
      const asin = item.asin.toUpperCase();
      const status = eligibilityStateOf(item);
      if (isLive) for (const set of [requestedAsins, attemptedAsins, liveResultAsins]) set.add(asin);
      else if (liveResultAsins.has(asin) || (status === "not_checked" && hasResult(asin))) continue;
      cellByAsin.set(asin, {
        status,
        reason: item.reason,
        approvalUrl: item.approval_url,
        checkedAt: item.checked_at,
      });
    }
    scheduleSeenRowsCheck();
    scheduleSweepCheck();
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
    const missingAsins = [...new Set([...rowWatcher.seenAsins, ...(sweep?.asins ?? [])])].filter(
      (asin) => !requestedAsins.has(asin),
    );
    for (const asin of missingAsins) requestedAsins.add(asin);
    for (const chunk of chunkList(missingAsins, STORED_CHUNK_SIZE)) {
      api
        .stored(chunk)
        .then((result) => applyResult(result, false))
        .catch((error) => applyError(chunk, error, LOAD_FAILED_CELL))
        .finally(rerender);
    }
  }

  function checkSweep(): void {
    if (!sweep) return;
    const asins = getUncheckedAsins(sweep.asins).slice(0, Math.max(0, sweep.cap - sweep.sent));
    sweep.sent += asins.length;
    void checkLive(asins, false);
  }

  async function checkLive(asins: string[], fresh: boolean): Promise<void> {
    if (asins.length === 0) return;
    for (const asin of asins) {
      checkingAsins.add(asin);
      attemptedAsins.add(asin);
    }
    rerender();
    for (const chunk of chunkList(asins)) {
      try {
        if (canRequest()) applyResult(await api.check(chunk, fresh), true);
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

  function getProgress(asins: readonly string[]): EligibilitySweepProgress {
    const idleAsins = asins.filter((asin) => !checkingAsins.has(asin));
    const isDisconnected = connection.connected === false;
    const answered = isDisconnected ? idleAsins.length : idleAsins.filter(hasResult).length;
    const unchecked = isDisconnected ? 0 : idleAsins.filter(isUnchecked).length;
    const isCapped = sweep !== null && sweep.sent >= sweep.cap && idleAsins.length === asins.length;
    return {
      total: asins.length,
      answered,
      remaining: isCapped ? unchecked : 0,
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
    recheck: (asins: readonly string[]) =>
      checkLive(
        canRequest() ? asins.filter((asin) => !checkingAsins.has(asin) && !isUnchecked(asin)) : [],
        true,
      ),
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
