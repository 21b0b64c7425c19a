import type { MutationKey } from "@tanstack/react-query";
import { Play } from "lucide-react";
import { useCallback, useRef, useState } from "react";
import { isAbortError } from "#core/api/api-error.ts";
import { keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { isSame } from "#ui/form/values.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { Dialog } from "#ui/overlay/dialog.tsx";
import { Question } from "#ui/overlay/question.tsx";

interface RequestRun<Args> {
  args: Args;
  isConfirmed: boolean;
}

/** These callbacks are called once for each run, even if the view that started it is gone. */
export interface KeepaRequest<Args, Data>
  extends Pick<
    WriteOptions<RequestRun<Args>, Data>,
    "invalidates" | "successMessage" | "errorMessage" | "onSuccess"
  > {
  /** If several views start the same run under the same key, it's only sent once. */
  key: MutationKey;
  send: (args: Args, isConfirmed: boolean) => Promise<Data>;
  isSameArgs?: (a: Args, b: Args) => boolean;
}

/**
 * Runs a request that costs Keepa tokens, and first asks the user to confirm if the service requires it. If several
 * runs overlap, only the latest one returns its result, shows its error or asks for confirmation. The caller must
 * render `dialog` once.
 */
export function useKeepaTokenConfirm<Args, Data>(
  { send, isSameArgs = isSame, ...writeOptions }: KeepaRequest<Args, Data>,
  onResult: (result: Data, args: Args) => void,
) {
  const { runAsync, pendingInputs } = useWrite<RequestRun<Args>, Data>({
    errorMessage: false,
    ...writeOptions,
    send: ({ args, isConfirmed }) => send(args, isConfirmed),
    isDuplicate: (current, next) => isSameArgs(current.args, next.args),
  });
  const [pending, setPending] = useState(false);
  const [error, setError] = useState<unknown>(null);
  const [pendingConfirmation, setPendingConfirmation] = useState<{ estimate: number; args: Args } | null>(
    null,
  );
  const runCount = useRef(0);
  const handleResult = useLatestCallback(onResult);

  const run = useLatestCallback(async (args: Args, { isConfirmed = false } = {}) => {
    const runNumber = ++runCount.current;
    const isLatest = () => runNumber === runCount.current;
    setPending(true);
    try {
      const result = await runAsync({ args, isConfirmed });
      if (!isLatest()) return;
      handleResult(result, args);
      setError(null);
      // Close an older prompt. If the user confirmed it now, its result would replace this one.
      setPendingConfirmation(null);
    } catch (failure) {
      if (!isLatest() || isAbortError(failure)) return;
      const estimate = keepaTokenEstimate(failure);
      if (estimate === null) setError(failure);
      else setPendingConfirmation({ estimate, args });
    } finally {
      if (isLatest()) setPending(false);
    }
  });
  const clearError = useCallback(() => setError(null), []);
  /** Clears everything, and ignores the result of a run that hasn't finished. */
  const reset = useCallback(() => {
    runCount.current++;
    setPending(false);
    setError(null);
    setPendingConfirmation(null);
  }, []);

  const dialog = pendingConfirmation && (
    <TokenConfirmDialog
      estimate={pendingConfirmation.estimate}
      onCancel={() => setPendingConfirmation(null)}
      onRun={() => {
        setPendingConfirmation(null);
        void run(pendingConfirmation.args, { isConfirmed: true });
      }}
    />
  );
  return {
    run,
    pending,
    /** Also true if another view started the run. */
    isRunning: (args: Args) => pendingInputs.some((other) => isSameArgs(other.args, args)),
    dialog,
    error,
    clearError,
    reset,
  };
}

interface TokenConfirmDialogProps {
  estimate: number;
  onCancel: () => void;
  onRun: () => void;
}

const TokenConfirmDialog = ({ estimate, onCancel, onRun }: TokenConfirmDialogProps) => (
  <Dialog open onOpenChange={onCancel}>
    <Question
      title={`Use about ${formatInteger(estimate)} Keepa tokens?`}
      description="This is an estimate from Keepa's published token costs; the actual charge is what Keepa reports and is recorded in your usage. Cached results cost nothing."
      action={
        <Button variant="keepa" onClick={onRun}>
          <Play aria-hidden="true" />
          Run
        </Button>
      }
    >
      <p className="flex items-baseline gap-2">
        <Figure size="hero" value={formatInteger(estimate)} />
        <span className="text-ink-3 text-label">Keepa tokens, estimated</span>
      </p>
    </Question>
  </Dialog>
);
