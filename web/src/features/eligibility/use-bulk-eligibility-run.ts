import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo } from "react";
import { toast } from "sonner";
import { after } from "#core/api/after.ts";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { BulkCheckRequest, EligibilityBatchDetail } from "#core/api/records/eligibility.ts";
import { sessionStore, workspaceInUse } from "#core/session/session-store.ts";
import { createStore } from "#core/session/store.ts";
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
  /** As the service counts them. */
  done: number;
  /** Why it stopped. */
  note: string | null;
  needsConnection?: boolean;
}

export interface BulkCheckRun {
  state: BulkCheckRunState;
  busy: boolean;
  /** Whether a check is under way, from this page or another. */
  isRunning(id: string): boolean;
  /** Saves the list as a new check, says so, and runs it. */
  start(request: BulkCheckRequest, onSaved?: () => void): Promise<void>;
  /** Runs what is left of a check. */
  resume(id: string): Promise<void>;
  /** Takes effect before the next chunk. */
  stop(): void;
  reset(): void;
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

interface Runner {
  state: BulkCheckRunState;
  /** While it works. Of a check that is continued, the id is known before the state tells of it. */
  work?: { batchId?: string; stopAsked?: true };
}

/** Where checks are run from. */
type Place = "inventory" | "history";

/** Each place of a workspace has one at a time, which goes on while the place or the workspace is left. */
const runners = createStore<Record<string, Runner>>({});
const runnerAt = (key: string): Runner => runners.get()[key] ?? { state: IDLE };

const signInNumber = () => sessionStore.get().host?.generation;
const keyOf = (place: Place) => [place, workspaceInUse(), signInNumber()].join();

const isBusy = ({ phase }: BulkCheckRunState) => phase === "saving" || phase === "checking";
const isRunning = (id: string) =>
  Object.values(runners.get()).some(({ state, work }) => work && (work.batchId ?? state.batchId) === id);

export function useBulkEligibilityRun(place: Place): BulkCheckRun {
  const cache = useQueryClient();
  const all = runners.use();
  sessionStore.use();
  const workspaceId = workspaceInUse();
  const key = keyOf(place);
  const { state } = runnerAt(key);

  const actions = useMemo(() => {
    const put = (runner: Runner) => runners.set({ ...runners.get(), [key]: runner });
    const reset = () => put({ ...runnerAt(key), state: IDLE });
    const isHere = () => keyOf(place) === key;

    type Show = (change: Partial<BulkCheckRunState>) => void;
    async function alone(
      batchId: string | undefined,
      run: (show: Show, shouldStop: () => boolean) => Promise<void>,
    ): Promise<void> {
      const before = runnerAt(key);
      if (before.work) return;
      if (batchId && isRunning(batchId)) return void toast.info("This check is running already");
      const work: Runner["work"] = { batchId };
      const begunIn = signInNumber();
      put({ ...before, work });
      try {
        await run(
          (change) => {
            const now = runnerAt(key);
            put({ ...now, state: { ...now.state, ...change } });
          },
          () => work.stopAsked === true || signInNumber() !== begunIn,
        );
      } finally {
        put({ ...runnerAt(key), work: undefined });
        if (isHere()) void refresh(cache, after.analysis);
      }
    }

    async function checkRest(saved: EligibilityBatchDetail, show: Show, shouldStop: () => boolean) {
      let batch = saved;
      const { id, label, total, checked, items } = batch;
      show({ ...IDLE, phase: "checking", batchId: id, label, total, done: checked });
      const asins = items.filter((item) => item.state === "not_checked").map((item) => item.asin);
      const end = await runChunks(id, asins, {
        workspaceId,
        shouldStop,
        onAnswer(answer) {
          batch = withAnswers(batch, answer);
          show({ done: batch.checked });
          if (!isHere()) return;
          writeInventoryEligibility(cache, answer.items);
          writeBatch(cache, batch);
        },
      });
      show(end);
    }

    return {
      isRunning,
      reset,
      async start(request: BulkCheckRequest, onSaved?: () => void) {
        if (request.items.length === 0) return;
        await alone(undefined, async (show, shouldStop) => {
          show({ ...IDLE, phase: "saving", label: request.label, total: request.items.length });
          try {
            const batch = await ungatingApi.createBatch(request);
            onSaved?.();
            if (isHere()) void refresh(cache, [{ queryKey: ungatingKeys.batches, exact: true }]);
            await checkRest(batch, show, shouldStop);
          } catch (error) {
            show({ phase: "stopped", note: failureText(error, "Couldn't save the list") });
          }
        });
      },
      resume: (id: string) =>
        alone(id, async (show, shouldStop) => {
          try {
            await checkRest(await ungatingApi.batch(id), show, shouldStop);
          } catch (error) {
            if (isHere()) tellFailure(error, failureText(error, "Couldn't continue the check"));
          }
        }),
      stop() {
        const { work } = runnerAt(key);
        if (work) work.stopAsked = true;
      },
    };
  }, [cache, place, workspaceId, key]);

  // How a run ended is told once.
  useEffect(
    () => () => {
      if (!runnerAt(key).work) actions.reset();
    },
    [actions, key],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: `isRunning` answers for all places
  return useMemo(() => ({ state, busy: isBusy(state), ...actions }), [all, state, actions]);
}
