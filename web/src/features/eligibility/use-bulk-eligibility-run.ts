import { type QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo } from "react";
import { after } from "#core/api/after.ts";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { BulkCheckRequest, EligibilityBatchDetail } from "#core/api/records/eligibility.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import { refresh } from "#ui/hooks/use-write.ts";
import { failureText, tellFailure } from "#ui/status/failure-toasts.ts";
import { withAnswers, writeBatch } from "./checks/cached-batch.ts";
import { runChunks } from "./checks/run-chunks.ts";
import { writeInventoryEligibility } from "./use-inventory-eligibility.ts";

export interface BulkCheckRunState {
  phase: "idle" | "saving" | "checking" | "done" | "stopped";
  batchId: string | null;
  label: string | null;
  total: number;
  /** The number of checked products, as counted by the service. */
  done: number;
  /** Why the check stopped. */
  note: string | null;
  needsConnection?: boolean;
}

export interface BulkCheckRun extends Omit<ReturnType<typeof runnerOf>, "leave"> {
  state: BulkCheckRunState;
  busy: boolean;
  /** Whether a check is running, even if it was started on another page. */
  isRunning(id: string): boolean;
}

const IDLE: BulkCheckRunState = {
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
  work?: { stopAsked?: true };
}

const RESTING: Runner = { state: IDLE };

/** The pages that can run checks. */
type Place = "inventory" | "history";

/**
 * Each page runs one check at a time. The check continues while the user visits other pages, but stops when the user
 * switches workspaces.
 */
const runners = createSeatStore<Partial<Record<Place, Runner>>>({});

function runnerOf(place: Place, cache: QueryClient) {
  const get = () => runners.get()[place] ?? RESTING;
  const put = (changes: Partial<Runner>) =>
    runners.set({ ...runners.get(), [place]: { ...get(), ...changes } });

  interface Run {
    /** Whether the user is still in the workspace where the check started. */
    isHere(): boolean;
    show(change: Partial<BulkCheckRunState>): void;
    shouldStop(): boolean;
  }

  async function alone(task: (run: Run) => Promise<void>): Promise<void> {
    if (get().work) return;
    const work: Runner["work"] = {};
    const isHere = () => get().work === work;
    put({ work });
    await task({
      isHere,
      show: (change) => isHere() && put({ state: { ...get().state, ...change } }),
      shouldStop: () => !isHere() || work.stopAsked === true,
    });
    if (!isHere()) return;
    put({ work: undefined });
    void refresh(cache, after.analysis);
  }

  async function checkRest(saved: EligibilityBatchDetail, { isHere, show, shouldStop }: Run) {
    let batch = saved;
    const { id, label, total, checked, items } = batch;
    show({ ...IDLE, phase: "checking", batchId: id, label, total, done: checked });
    const asins = items.filter((item) => item.state === "not_checked").map((item) => item.asin);
    const end = await runChunks(id, asins, shouldStop, (answer) => {
      if (!isHere()) return;
      batch = withAnswers(batch, answer);
      show({ done: batch.checked });
      writeInventoryEligibility(cache, answer.items);
      writeBatch(cache, batch);
    });
    show(end);
  }

  return {
    /** Saves the list as a new check and runs it. */
    async start(request: BulkCheckRequest): Promise<void> {
      if (request.items.length === 0) return;
      await alone(async (run) => {
        run.show({ ...IDLE, phase: "saving", label: request.label, total: request.items.length });
        try {
          const batch = await ungatingApi.createBatch(request);
          void refresh(cache, [{ queryKey: ungatingKeys.batches, exact: true }]);
          await checkRest(batch, run);
        } catch (error) {
          run.show({ phase: "stopped", note: failureText(error, "Couldn't save the list") });
        }
      });
    },
    /** Checks the remaining products. */
    resume: (id: string) =>
      alone(async (run) => {
        try {
          await checkRest(await ungatingApi.batch(id), run);
        } catch (error) {
          if (run.isHere()) tellFailure(error, failureText(error, "Couldn't continue the check"));
        }
      }),
    /** Stops the check before its next chunk. */
    stop() {
      const { work } = get();
      if (work) work.stopAsked = true;
    },
    reset: () => put({ state: IDLE }),
    /** Clears the result when the user leaves the page. */
    leave() {
      if (!get().work) put({ state: IDLE });
    },
  };
}

export function useBulkEligibilityRun(place: Place): BulkCheckRun {
  const cache = useQueryClient();
  const all = runners.use();
  const runner = useMemo(() => runnerOf(place, cache), [place, cache]);
  useEffect(() => runner.leave, [runner]);
  const { state } = all[place] ?? RESTING;
  return {
    ...runner,
    state,
    busy: isBusy(state),
    isRunning: (id) => Object.values(all).some((it) => isBusy(it.state) && it.state.batchId === id),
  };
}
