import type { MutationKey } from "@tanstack/react-query";
import { Play } from "lucide-react";
import { useCallback, useRef, useState } from "react";
import { isAbort } from "#core/api/api-error.ts";
import { keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { isSame } from "#ui/form/values.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { Dialog } from "#ui/overlay/dialog.tsx";
import { Question } from "#ui/overlay/question.tsx";

interface Run<Args> {
  args: Args;
  confirmed: boolean;
}

/** These callbacks are called once for each run, even if the view that started it is gone. */
export interface KeepaRequest<Args, Answer>
  extends Pick<WriteOptions<Run<Args>, Answer>, "refreshes" | "says" | "fails" | "onSuccess"> {
  /** If several views start the same run under the same key, it's only sent once. */
  key: MutationKey;
  send: (args: Args, confirmed: boolean) => Promise<Answer>;
  isSameThing?: (a: Args, b: Args) => boolean;
}

/**
 * Runs a request that costs Keepa tokens, and first asks the user to confirm if the service requires it. If several
 * runs overlap, only the latest one returns its result, shows its error or asks for confirmation. The caller must
 * render `dialog` once.
 */
export function useKeepaTokenConfirm<Args, Answer>(
  { send, isSameThing = isSame, ...reactions }: KeepaRequest<Args, Answer>,
  onResult: (answer: Answer, args: Args) => void,
) {
  const { runAsync, running } = useWrite<Run<Args>, Answer>({
    fails: false,
    ...reactions,
    send: ({ args, confirmed }) => send(args, confirmed),
    joins: (underWay, asked) => isSameThing(underWay.args, asked.args),
  });
  const [pending, setPending] = useState(false);
  const [error, setError] = useState<unknown>(null);
  const [question, setQuestion] = useState<{ estimate: number; args: Args } | null>(null);
  const runs = useRef(0);
  const deliver = useLatestCallback(onResult);

  const run = useLatestCallback(async (args: Args, confirmed: boolean = false) => {
    const number = ++runs.current;
    const isLatest = () => number === runs.current;
    setPending(true);
    try {
      const answer = await runAsync({ args, confirmed });
      if (!isLatest()) return;
      deliver(answer, args);
      setError(null);
      // Close an older prompt. If the user confirmed it now, its result would replace this one.
      setQuestion(null);
    } catch (failure) {
      if (!isLatest() || isAbort(failure)) return;
      const estimate = keepaTokenEstimate(failure);
      if (estimate === null) setError(failure);
      else setQuestion({ estimate, args });
    } finally {
      if (isLatest()) setPending(false);
    }
  });
  const clearError = useCallback(() => setError(null), []);
  /** Clears everything, and ignores the result of a run that hasn't finished. */
  const reset = useCallback(() => {
    runs.current++;
    setPending(false);
    setError(null);
    setQuestion(null);
  }, []);

  const dialog = question && (
    <TokenQuestion
      estimate={question.estimate}
      onCancel={() => setQuestion(null)}
      onRun={() => {
        setQuestion(null);
        void run(question.args, true);
      }}
    />
  );
  return {
    run,
    pending,
    /** Also true if another view started the run. */
    isRunning: (args: Args) => running.some((other) => isSameThing(other.args, args)),
    dialog,
    error,
    clearError,
    reset,
  };
}

interface TokenQuestionProps {
  estimate: number;
  onCancel: () => void;
  onRun: () => void;
}

const TokenQuestion = ({ estimate, onCancel, onRun }: TokenQuestionProps) => (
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
