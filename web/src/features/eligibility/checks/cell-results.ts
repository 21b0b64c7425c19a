/*
 * Keeps the eligibility answers of a table in memory and decides which cell each product shows.
 * Stored results, live results and errors come in through separate methods, because they differ in
 * what they may overwrite. A check is bracketed by startCheck and endCheck, and between them the
 * product shows as checking whatever is known about it. Results are filed under uppercase ASINs,
 * so callers must ask with uppercase ones too.
 */
import type { EligibilityCheckResult, EligibilityItem } from "#core/api/records/eligibility.ts";
import type { EligibilityCellInfo, EligibilityCellStatus } from "../cell-status.ts";
import { eligibilityStateOf } from "../vocabulary.ts";

export const createCell = (
  status: EligibilityCellStatus,
  reason: string | null = null,
): EligibilityCellInfo => ({
  status,
  reason,
  approvalUrl: null,
  checkedAt: null,
});
/**
 * These cells are shared, so repeated reads return the same object. They must not be modified.
 */
const LOADING_CELL = createCell("loading");
const CHECKING_CELL = createCell("checking");
const NOT_CONNECTED_CELL = createCell("unknown", "Amazon not connected");

const toCell = (item: EligibilityItem): EligibilityCellInfo => ({
  status: eligibilityStateOf(item),
  reason: item.reason,
  approvalUrl: item.approval_url,
  checkedAt: item.checked_at,
});

interface Connection {
  /** Null until the first response. */
  connected: boolean | null;
  reason: string | null;
}

/** Stores what is known about the products of a table, and which of them are being checked. */
export function createCellResults() {
  const cellByAsin = new Map<string, EligibilityCellInfo>();
  // Products answered by a live check, whose cells stored results may no longer replace.
  const liveResultAsins = new Set<string>();
  /** Products that won't be checked automatically again, even if their check failed. */
  const attemptedAsins = new Set<string>();
  const checkingAsins = new Set<string>();
  let connection: Connection = { connected: null, reason: null };

  const isUnchecked = (asin: string) => cellByAsin.get(asin)?.status === "not_checked";
  // A stored "not_checked" answer has a cell but doesn't count as a result.
  const hasResult = (asin: string) => cellByAsin.has(asin) && !isUnchecked(asin);

  function setConnection({ amazon_connected, reason }: EligibilityCheckResult): void {
    connection = { connected: amazon_connected, reason };
  }

  return {
    getConnection: () => connection,
    isUnchecked,
    isChecking: (asin: string) => checkingAsins.has(asin),
    countChecking: () => checkingAsins.size,
    hasLiveResult: (asin: string) => liveResultAsins.has(asin),

    /** Returns the products to check automatically. */
    getUncheckedAsins: (asins: Iterable<string>): string[] =>
      connection.connected ? [...asins].filter((asin) => isUnchecked(asin) && !attemptedAsins.has(asin)) : [],

    startCheck(asins: readonly string[]): void {
      for (const asin of asins) {
        checkingAsins.add(asin);
        // Marked at the start and kept after endCheck, so a failed check isn't repeated
        // automatically.
        attemptedAsins.add(asin);
      }
    },
    endCheck(asins: readonly string[]): void {
      for (const asin of asins) checkingAsins.delete(asin);
    },

    /** Adds results that the service had stored. They never replace newer ones. */
    addStoredResult(result: EligibilityCheckResult): void {
      setConnection(result);
      for (const item of result.items) {
        const asin = item.asin.toUpperCase();
        const cell = toCell(item);
        // A stored response can arrive after a live one, and is then ignored for that product. A
        // "not_checked" answer also never erases an existing result or error.
        const isOutdated = liveResultAsins.has(asin) || (cell.status === "not_checked" && hasResult(asin));
        if (!isOutdated) cellByAsin.set(asin, cell);
      }
    },
    addLiveResult(result: EligibilityCheckResult): void {
      setConnection(result);
      for (const item of result.items) {
        const asin = item.asin.toUpperCase();
        attemptedAsins.add(asin);
        liveResultAsins.add(asin);
        cellByAsin.set(asin, toCell(item));
      }
    },
    addError(asins: readonly string[], errorCell: EligibilityCellInfo): void {
      for (const asin of asins) {
        attemptedAsins.add(asin);
        // A failed recheck keeps the earlier answer. Only products without a result show the
        // error.
        if (!hasResult(asin)) cellByAsin.set(asin, errorCell);
      }
    },

    getCell(asin: string): EligibilityCellInfo {
      if (checkingAsins.has(asin)) return CHECKING_CELL;
      if (connection.connected === false && !hasResult(asin)) return NOT_CONNECTED_CELL;
      // A product still waiting for its automatic check already shows as checking, so it doesn't
      // flash as unchecked first. Once attempted, it shows its own cell.
      if (isUnchecked(asin) && !attemptedAsins.has(asin)) return CHECKING_CELL;
      return cellByAsin.get(asin) ?? LOADING_CELL;
    },

    /** Without a connection, nothing can be checked, so every product counts as answered. */
    countCells(asins: readonly string[]) {
      // Products being checked are counted apart, even if they have an older result. Of 10
      // products with 2 being checked, 5 with results and 1 unchecked, the other 2 have no cell
      // yet and appear in none of the counts.
      const idleAsins = asins.filter((asin) => !checkingAsins.has(asin));
      const checking = asins.length - idleAsins.length;
      if (connection.connected === false) return { checking, answered: idleAsins.length, unchecked: 0 };
      return {
        checking,
        answered: idleAsins.filter(hasResult).length,
        unchecked: idleAsins.filter(isUnchecked).length,
      };
    },
  };
}
