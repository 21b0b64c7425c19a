import type { EligibilityCheckResult } from "#core/api/records/eligibility.ts";
import { createStore } from "#core/page/store.ts";
import { rememberSession } from "#core/session/session-store.ts";
import type { EligibilityCellInfo, EligibilityCellStatus } from "../cell-status.ts";
import { eligibilityStateOf } from "../vocabulary.ts";
import { CHECK_DELAY_MS, CHECK_FAILED, chunkList, createPause } from "./pacing.ts";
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

const STORED_CHUNK = 100;
const STORED_DELAY_MS = 120;

const bare = (status: EligibilityCellStatus, reason: string | null = null): EligibilityCellInfo => ({
  status,
  reason,
  approvalUrl: null,
  checkedAt: null,
});
const LOADING = bare("loading");
const CHECKING = bare("checking");
const NOT_CONNECTED = bare("unknown", "Amazon not connected");
const NOT_LOADED = bare("unknown", "Couldn't load eligibility; reload the page to try again");
const NOT_ANSWERED = bare("unknown", CHECK_FAILED);

/**
 * Loads the eligibility of a table's products. Each one is checked automatically only once. ASINs must be uppercase.
 */
export function createCellStore(api: EligibilityCellsApi, onError: (error: unknown) => void) {
  const answers = new Map<string, EligibilityCellInfo>();
  const storedAsked = new Set<string>();
  const liveTried = new Set<string>();
  const liveAnswered = new Set<string>();
  const inFlight = new Set<string>();
  let connection: { connected: boolean | null; reason: string | null } = { connected: null, reason: null };
  let sweep: { asins: readonly string[]; cap: number; sent: number } | null = null;
  let isGone = false;

  const isSameSession = rememberSession();
  const isShown = () => !isGone && isSameSession();
  const mayAsk = () => connection.connected !== false && isSameSession();

  const version = createStore(0);
  const redraw = () => version.set(version.get() + 1);

  const pauses = {
    stored: createPause(STORED_DELAY_MS),
    rows: createPause(CHECK_DELAY_MS),
    sweep: createPause(CHECK_DELAY_MS),
  };
  const planStored = () => pauses.stored.restart(readStored);
  const planRows = () => pauses.rows.restart(() => void checkLive(stillToCheck(rows.seen), false));
  const planSweep = () => pauses.sweep.restart(checkSweep);

  const rows = createRowWatcher(() => {
    planStored();
    planRows();
  });

  const isUnchecked = (asin: string) => answers.get(asin)?.status === "not_checked";
  const isKnown = (asin: string) => answers.has(asin) && !isUnchecked(asin);
  const stillToCheck = (asins: Iterable<string>) =>
    connection.connected ? [...asins].filter((asin) => isUnchecked(asin) && !liveTried.has(asin)) : [];

  function apply({ items, amazon_connected, reason }: EligibilityCheckResult, isLive: boolean): void {
    if (!isShown()) return;
    if (connection.connected === false && amazon_connected) planStored();
    connection = { connected: amazon_connected, reason };
    for (const item of items) {
      const asin = item.asin.toUpperCase();
      const status = eligibilityStateOf(item);
      if (isLive) for (const set of [storedAsked, liveTried, liveAnswered]) set.add(asin);
      else if (liveAnswered.has(asin) || (status === "not_checked" && isKnown(asin))) continue;
      answers.set(asin, {
        status,
        reason: item.reason,
        approvalUrl: item.approval_url,
        checkedAt: item.checked_at,
      });
    }
    planRows();
    planSweep();
  }

  function fail(asins: string[], error: unknown, shown: EligibilityCellInfo): void {
    if (isSameSession()) onError(error);
    if (!isShown()) return;
    for (const asin of asins) {
      liveTried.add(asin);
      if (!isKnown(asin)) answers.set(asin, shown);
    }
  }

  function readStored(): void {
    if (!mayAsk()) return;
    const wanted = [...new Set([...rows.seen, ...(sweep?.asins ?? [])])].filter(
      (asin) => !storedAsked.has(asin),
    );
    for (const asin of wanted) storedAsked.add(asin);
    for (const piece of chunkList(wanted, STORED_CHUNK)) {
      api
        .stored(piece)
        .then((result) => apply(result, false))
        .catch((error) => fail(piece, error, NOT_LOADED))
        .finally(redraw);
    }
  }

  function checkSweep(): void {
    if (!sweep) return;
    const asins = stillToCheck(sweep.asins).slice(0, Math.max(0, sweep.cap - sweep.sent));
    sweep.sent += asins.length;
    void checkLive(asins, false);
  }

  async function checkLive(asins: string[], fresh: boolean): Promise<void> {
    if (asins.length === 0) return;
    for (const asin of asins) {
      inFlight.add(asin);
      liveTried.add(asin);
    }
    redraw();
    for (const piece of chunkList(asins)) {
      try {
        if (mayAsk()) apply(await api.check(piece, fresh), true);
      } catch (error) {
        fail(piece, error, NOT_ANSWERED);
        if (isGone) return;
      }
      for (const asin of piece) inFlight.delete(asin);
      redraw();
    }
  }

  function cell(asin: string): EligibilityCellInfo {
    if (inFlight.has(asin)) return CHECKING;
    if (connection.connected === false && !isKnown(asin)) return NOT_CONNECTED;
    if (isUnchecked(asin) && !liveTried.has(asin)) return CHECKING;
    return answers.get(asin) ?? LOADING;
  }

  function progressOf(asins: readonly string[]): EligibilitySweepProgress {
    const resting = asins.filter((asin) => !inFlight.has(asin));
    const isOff = connection.connected === false;
    const answered = isOff ? resting.length : resting.filter(isKnown).length;
    const unchecked = isOff ? 0 : resting.filter(isUnchecked).length;
    const isCapped = sweep !== null && sweep.sent >= sweep.cap && resting.length === asins.length;
    return {
      total: asins.length,
      answered,
      remaining: isCapped ? unchecked : 0,
      done: answered === asins.length,
      checkRest() {
        if (sweep) sweep.cap += unchecked;
        planSweep();
        redraw();
      },
    };
  }

  return {
    version,
    observe: rows.observe,
    cell,
    progressOf,
    status: () => ({
      connected: connection.connected,
      connectionReason: connection.reason,
      checking: inFlight.size > 0,
      checkingCount: inFlight.size,
    }),
    /** Leaves out products that were never checked, because those are checked automatically. */
    recheck: (asins: readonly string[]) =>
      checkLive(mayAsk() ? asins.filter((asin) => !inFlight.has(asin) && !isUnchecked(asin)) : [], true),
    /** If the list changes during a sweep, the products that were already checked still count toward the cap. */
    setSweep(asins: readonly string[] | null, cap: number): void {
      sweep = asins && { cap, sent: 0, ...sweep, asins };
      planStored();
      planSweep();
    },
    /**
     * Call this when the table mounts, and the returned function when it unmounts. In development, React mounts it
     * twice.
     */
    open(): () => void {
      isGone = false;
      planStored();
      return () => {
        isGone = true;
        rows.disconnect();
        for (const pause of Object.values(pauses)) pause.cancel();
      };
    },
  };
}
