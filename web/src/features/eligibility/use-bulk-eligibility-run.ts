import { useQueryClient } from "@tanstack/react-query";
import { useMemo, useRef, useState } from "react";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { BulkCheckRequest, EligibilityBatchDetail } from "#core/api/records/eligibility.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { refresh } from "#ui/hooks/use-write.ts";
import { failureText, tellFailure } from "#ui/status/failure-toasts.ts";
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
  /** Saves the list as a new check, says so, and runs it. */
  start(request: BulkCheckRequest, onSaved?: () => void): Promise<void>;
  /** Runs what is left of a check. */
  resume(id: string): Promise<void>;
  /** Takes effect before the next chunk. */
  stop(): void;
  reset(): void;
}

const IDLE: BulkCheckRunState = { phase: "idle", batchId: null, label: null, total: 0, done: 0, note: null };

/** The bulk check of a page, one at a time. It goes on when the page is left, but not in another workspace. */
export function useBulkEligibilityRun(): BulkCheckRun {
  const cache = useQueryClient();
  const [state, setState] = useState(IDLE);
  /** Taken at once: a second click comes before the page is drawn again. */
  const latch = useRef<{ stopAsked: boolean }>(null);

  async function alone(work: (isSameSession: () => boolean) => Promise<void>): Promise<void> {
    if (latch.current) return;
    latch.current = { stopAsked: false };
    const isSameSession = rememberSession();
    try {
      await work(isSameSession);
    } finally {
      latch.current = null;
      if (isSameSession()) void refresh(cache, [ungatingKeys.inventory, ungatingKeys.batches]);
      else setState(IDLE);
    }
  }

  async function checkRest(batch: EligibilityBatchDetail, isSameSession: () => boolean): Promise<void> {
    const { id, label, total, checked, items } = batch;
    setState({ phase: "checking", batchId: id, label, total, done: checked, note: null });
    const asins = items.filter((item) => item.state === "not_checked").map((item) => item.asin);
    const end = await runChunks(id, asins, {
      shouldStop: () => latch.current?.stopAsked || !isSameSession(),
      onAnswer(answer) {
        if (!isSameSession()) return;
        writeInventoryEligibility(cache, answer.items);
        const done = answer.batch.checked;
        setState((now) => ({ ...now, done }));
      },
    });
    setState((now) => ({ ...now, ...end }));
  }

  const start = useLatestCallback(async (request: BulkCheckRequest, onSaved?: () => void) => {
    if (request.items.length === 0) return;
    await alone(async (isSameSession) => {
      setState({ ...IDLE, phase: "saving", label: request.label, total: request.items.length });
      try {
        const batch = await ungatingApi.createBatch(request);
        onSaved?.();
        await checkRest(batch, isSameSession);
      } catch (error) {
        setState((now) => ({ ...now, phase: "stopped", note: failureText(error, "Couldn't save the list") }));
      }
    });
  });

  const resume = useLatestCallback((id: string) =>
    alone(async (isSameSession) => {
      try {
        await checkRest(await ungatingApi.batch(id), isSameSession);
      } catch (error) {
        if (isSameSession()) tellFailure(error, failureText(error, "Couldn't continue the check"));
      }
    }),
  );

  return useMemo(
    () => ({
      state,
      busy: state.phase === "saving" || state.phase === "checking",
      start,
      resume,
      stop() {
        if (latch.current) latch.current.stopAsked = true;
      },
      reset: () => setState(IDLE),
    }),
    [state, start, resume],
  );
}
