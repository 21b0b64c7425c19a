/*
 * Runs bulk eligibility checks and keeps their progress outside the components, in a workspace
 * store with one runner for each page. `start` saves a list as a batch and `resume` loads an
 * existing one; both then send the unchecked products through `runChunks`. Each response updates
 * the runner's state, the cached inventory and the cached batch, so open pages follow along. The
 * `currentRun` object in the runner admits one run at a time, carries the request to stop, and
 * shows after each wait whether the run still belongs to the store.
 */
import { type QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo } from "react";
import { affectedBy } from "#core/api/affected-by.ts";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { BulkCheckRequest, EligibilityBatchDetail } from "#core/api/records/eligibility.ts";
import { createWorkspaceStore } from "#core/session/workspace-store.ts";
import { refetchQueries } from "#ui/hooks/use-write.ts";
import { getServiceMessage, showErrorToast } from "#ui/status/failure-toasts.ts";
import { addResults, updateCachedBatch } from "./checks/cached-batch.ts";
import { runChunks } from "./checks/run-chunks.ts";
import { writeInventoryEligibility } from "./use-inventory-eligibility.ts";

export interface BulkCheckRunState {
  phase: "idle" | "saving" | "checking" | "done" | "stopped";
  batchId: string | null;
  label: string | null;
  /**
   * Counts the whole batch, not just this run: a resumed batch with 125 of 340 products checked
   * starts at 125 of 340.
   */
  total: number;
  /** The number of checked products, as counted by the service. */
  done: number;
  /** Why the check stopped. */
  note: string | null;
  needsConnection?: boolean;
}

export interface BulkCheckRun extends Omit<ReturnType<typeof createRunActions>, "resetIfIdle"> {
  state: BulkCheckRunState;
  busy: boolean;
  /** Whether a check is running, even if it was started on another page. */
  isRunning(id: string): boolean;
}

/**
 * Lists `needsConnection` explicitly, because updates are merged into the old state. Spreading
 * this object then also clears the flag of an earlier run.
 */
const IDLE_STATE: BulkCheckRunState = {
  phase: "idle",
  batchId: null,
  label: null,
  total: 0,
  done: 0,
  note: null,
  needsConnection: false,
};

const isBusy = ({ phase }: BulkCheckRunState) => phase === "saving" || phase === "checking";

interface Runner {
  state: BulkCheckRunState;
  /** Only set during a check. */
  currentRun?: { isStopRequested?: true };
}

const IDLE_RUNNER: Runner = { state: IDLE_STATE };

/** The pages that can run checks. */
type CheckPage = "inventory" | "history";

/**
 * Each page runs one check at a time. The check continues while the user visits other pages, but stops when the user
 * switches workspaces.
 */
const runners = createWorkspaceStore<Partial<Record<CheckPage, Runner>>>({});

function createRunActions(page: CheckPage, queryClient: QueryClient) {
  // Reads the store at each call. A runner kept across an `await` could be out of date, and
  // writing it back would undo newer changes.
  const getRunner = () => runners.get()[page] ?? IDLE_RUNNER;
  const updateRunner = (changes: Partial<Runner>) =>
    runners.set({ ...runners.get(), [page]: { ...getRunner(), ...changes } });

  interface RunControls {
    /** False once the user has switched to another workspace, because the check stops then. */
    isCurrentRun(): boolean;
    updateState(change: Partial<BulkCheckRunState>): void;
    shouldStop(): boolean;
  }

  async function runExclusively(task: (run: RunControls) => Promise<void>): Promise<void> {
    // Nothing is awaited between this check and the write below, so of two calls in a row the
    // second already finds `currentRun` and returns.
    if (getRunner().currentRun) return;
    const currentRun: Runner["currentRun"] = {};
    const isCurrentRun = () => getRunner().currentRun === currentRun;
    updateRunner({ currentRun });
    // The task must handle its own errors. If it rejected, `currentRun` would stay set and block
    // later runs on this page, which is why both callers catch.
    await task({
      isCurrentRun,
      updateState: (change) => isCurrentRun() && updateRunner({ state: { ...getRunner().state, ...change } }),
      shouldStop: () => !isCurrentRun() || currentRun.isStopRequested === true,
    });
    // A run that is no longer current must not clear a `currentRun` that isn't its own.
    if (!isCurrentRun()) return;
    updateRunner({ currentRun: undefined });
    void refetchQueries(queryClient, affectedBy.analysis);
  }

  async function checkRemaining(
    savedBatch: EligibilityBatchDetail,
    { isCurrentRun, updateState, shouldStop }: RunControls,
  ) {
    let batch = savedBatch;
    const { id, label, total, checked, items } = batch;
    updateState({ ...IDLE_STATE, phase: "checking", batchId: id, label, total, done: checked });
    // Makes a batch resumable, since products with an answer are skipped. If 215 of 340 items are
    // unchecked, 9 requests follow (215 / 25, rounded up).
    const asins = items.filter((item) => item.state === "not_checked").map((item) => item.asin);
    const endState = await runChunks(id, asins, shouldStop, (response) => {
      // A response may still arrive after a workspace switch and mustn't reach the caches then.
      // After `stop`, the run is still current, so the last chunk's answers are kept.
      if (!isCurrentRun()) return;
      batch = addResults(batch, response);
      updateState({ done: batch.checked });
      writeInventoryEligibility(queryClient, response.items);
      updateCachedBatch(queryClient, batch);
    });
    updateState(endState);
  }

  return {
    /** Saves the list as a new check and runs it. */
    async start(request: BulkCheckRequest): Promise<void> {
      if (request.items.length === 0) return;
      await runExclusively(async (run) => {
        run.updateState({
          ...IDLE_STATE,
          phase: "saving",
          label: request.label,
          total: request.items.length,
        });
        try {
          const batch = await ungatingApi.createBatch(request);
          // `exact` leaves out queries whose keys merely begin with this one. The refetch isn't
          // awaited, so the check starts at once.
          void refetchQueries(queryClient, [{ queryKey: ungatingKeys.batches, exact: true }]);
          await checkRemaining(batch, run);
        } catch (error) {
          run.updateState({ phase: "stopped", note: getServiceMessage(error, "Couldn't save the list") });
        }
      });
    },
    /** Checks the remaining products. */
    resume: (id: string) =>
      runExclusively(async (run) => {
        try {
          await checkRemaining(await ungatingApi.batch(id), run);
        } catch (error) {
          // If loading the batch fails, the state hasn't been touched yet, so a toast reports the
          // error and the earlier result stays on the page.
          if (run.isCurrentRun())
            showErrorToast(error, getServiceMessage(error, "Couldn't continue the check"));
        }
      }),
    /** Stops the check before its next chunk. */
    stop() {
      const { currentRun } = getRunner();
      // Changes the object in place, because its identity marks the run. Storing a copy would make
      // the run look outdated, and its remaining updates would be dropped.
      if (currentRun) currentRun.isStopRequested = true;
    },
    reset: () => updateRunner({ state: IDLE_STATE }),
    /** Clears the result when the user leaves the page. */
    resetIfIdle() {
      if (!getRunner().currentRun) updateRunner({ state: IDLE_STATE });
    },
  };
}

export function useBulkEligibilityRun(page: CheckPage): BulkCheckRun {
  const queryClient = useQueryClient();
  const allRunners = runners.use();
  // Without the memo, `actions` would be new at every render, and the cleanup below would clear a
  // finished result right away.
  const actions = useMemo(() => createRunActions(page, queryClient), [page, queryClient]);
  useEffect(() => () => actions.resetIfIdle(), [actions]);
  const { state } = allRunners[page] ?? IDLE_RUNNER;
  return {
    ...actions,
    state,
    busy: isBusy(state),
    // Looks through the runners of all pages, so the history can mark a batch whose check was
    // started from the inventory.
    isRunning: (id) => Object.values(allRunners).some((it) => isBusy(it.state) && it.state.batchId === id),
  };
}
