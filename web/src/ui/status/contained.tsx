import { QueryClientContext } from "@tanstack/react-query";
import { type ReactNode, type RefObject, useContext, useEffect, useRef } from "react";
import { ErrorBoundary } from "react-error-boundary";
import { distrustAnswers } from "#core/page/recovery.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { StateBlock } from "./state-block.tsx";
import { TryAgainButton } from "./states.tsx";

interface ContainedProps {
  /** What stands here, such as "the assistant". */
  thing?: string;
  /** Leaves its place empty: for what has no room for a notice. */
  silent?: boolean;
  children?: ReactNode;
}

/** The next try that nobody asks for. Each waits twice as long, in case the fault is the part's own. */
interface Schedule {
  wait: number;
  at?: number;
}

const FIRST_WAIT_MS = 5000;
const LONGEST_WAIT_MS = 60_000;

/** What fails while it is drawn fails alone. It is tried again with new children, and from time to time. */
export function Contained({ children, ...notice }: ContainedProps) {
  const schedule = useRef<Schedule>({ wait: FIRST_WAIT_MS });
  return (
    <ErrorBoundary
      resetKeys={[children]}
      fallbackRender={({ resetErrorBoundary }) => (
        <Failure {...notice} schedule={schedule} redraw={resetErrorBoundary} />
      )}
    >
      {children}
    </ErrorBoundary>
  );
}

interface FailureProps extends Omit<ContainedProps, "children"> {
  schedule: RefObject<Schedule>;
  redraw: () => void;
}

function Failure({ thing = "this part", silent, schedule, redraw }: FailureProps) {
  const cache = useContext(QueryClientContext);
  const retry = useLatestCallback(async () => {
    if (cache) await distrustAnswers(cache);
    redraw();
  });

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const plan = () => {
      const { wait, at = Date.now() + wait } = schedule.current;
      schedule.current = { wait, at };
      timer = setTimeout(() => {
        schedule.current = { wait: Math.min(wait * 2, LONGEST_WAIT_MS) };
        plan();
        retry();
      }, at - Date.now());
    };
    // A try that was planned and never needed: the last failure is over, and this one is new.
    if ((schedule.current.at ?? 0) < Date.now()) schedule.current = { wait: FIRST_WAIT_MS };
    plan();
    return () => clearTimeout(timer);
  }, [schedule, retry]);

  if (silent) return null;
  return (
    <StateBlock
      title={`Couldn't show ${thing}`}
      tone="danger"
      role="alert"
      actions={<TryAgainButton onRetry={retry} />}
    >
      Your saved work is safe. Zanquill tries again in a moment.
    </StateBlock>
  );
}

/** Names a part by its heading, if that is plain text. */
export const thingTitled = (title: ReactNode) => (typeof title === "string" ? `“${title}”` : undefined);
