/*
 * Shows the state of a bulk eligibility run as a tinted box with a sentence, action buttons and a
 * progress bar. Everything comes from the run it is given: the state selects the wording and the
 * buttons, and clicks go back through the run's stop, resume and reset. It keeps no state of its
 * own, and renders nothing while the phase is idle.
 */
import { X } from "lucide-react";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { focusOrMain } from "#ui/keyboard/focus.ts";
import { getTintedBoxClasses } from "#ui/status/callout.tsx";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import type { BulkCheckRun, BulkCheckRunState } from "./use-bulk-eligibility-run.ts";

/**
 * Phases are tested one by one, and whatever is left gets the finished wording. An idle run would
 * land there too, but the component returns before calling this.
 */
function describeProgress({ phase, done, total, note }: BulkCheckRunState): string {
  const products = formatCount(total, "product");
  const progress = `${formatInteger(done)} of ${formatInteger(total)}`;
  if (phase === "saving") return `Saving the list of ${products}…`;
  if (phase === "checking")
    return `Checking with Amazon: ${progress} done. Requests are paced to Amazon's rate limit.`;
  return phase === "stopped"
    ? `Stopped after ${progress}. ${note}`
    : `Checked ${products} with your Amazon account.`;
}

export function BulkCheckProgress({ run }: { run: BulkCheckRun }) {
  const { state, busy } = run;
  const { phase, batchId, done, total } = state;
  if (phase === "idle") return null;
  const isStopped = phase === "stopped";
  const needsConnection = isStopped && state.needsConnection;
  // Resuming needs a saved batch and unfinished products: a run stopped at 50 of 120 can continue,
  // one stopped at 120 of 120 or without a batch ID can't.
  const canContinue = isStopped && batchId !== null && done < total;

  // A stopped run uses the alert role, so screen readers announce it at once, while ordinary
  // progress is announced politely.
  return (
    <div
      role={isStopped ? "alert" : "status"}
      className={`${getTintedBoxClasses(isStopped ? "caution" : "info")} grid gap-2.5 text-copy`}
    >
      <div className="flex flex-wrap items-center justify-end gap-2">
        {busy && <Spinner />}
        <p className="min-w-0 flex-[1_1_18rem]">{describeProgress(state)}</p>
        <div className="flex flex-wrap items-center justify-end gap-2">
          {needsConnection && (
            <Button asChild variant="primary" size="sm">
              <Link href="/integrations">Connect your Amazon seller account</Link>
            </Button>
          )}
          {/* This is a single button, so it keeps the focus when "Stop" changes to "Continue checking". */}
          {(busy || canContinue) && (
            <Button
              type="button"
              size="sm"
              variant={needsConnection ? "ghost" : "secondary"}
              onClick={({ detail: clicks }) => {
                // The second click of a double-click would undo the first.
                if (clicks > 1) return;
                // The same button serves both actions, so busy decides at the time of the click.
                // The batchId test also narrows the type, because resume is given an ID that isn't
                // null.
                if (busy) run.stop();
                else if (batchId) void run.resume(batchId);
              }}
            >
              {busy ? "Stop" : "Continue checking"}
            </Button>
          )}
          {!busy && (
            <>
              <Button asChild variant="ghost" size="sm">
                <Link href={{ pathname: "/ungating/batches", query: { batch: batchId } }}>Results</Link>
              </Button>
              <Button
                type="button"
                variant="ghost"
                size="icon-sm"
                aria-label="Dismiss"
                onClick={() => {
                  run.reset();
                  // Once the phase is idle, this box and its focused Dismiss button disappear, so
                  // the focus is moved explicitly.
                  focusOrMain(null);
                }}
              >
                <X aria-hidden="true" />
              </Button>
            </>
          )}
        </div>
      </div>
      {phase !== "done" && (
        <ProgressBar
          aria-label="Eligibility check progress"
          value={total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 0}
        />
      )}
    </div>
  );
}
