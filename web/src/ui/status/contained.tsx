import { QueryClientContext } from "@tanstack/react-query";
import { type ReactNode, type RefObject, useContext, useEffect, useRef } from "react";
import { ErrorBoundary } from "react-error-boundary";
import { distrustAnswers } from "#core/page/recovery.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { StateBlock } from "./state-block.tsx";
import { TryAgainButton } from "./states.tsx";

interface ContainedProps {
  /** A name for the children in the error message, such as "the assistant". */
  thing?: string;
  /** Shows nothing instead of an error message, for parts without room for one. */
  silent?: boolean;
  children?: ReactNode;
}

/** The next automatic retry. The delay doubles each time, because the problem may persist. */
interface Schedule {
  wait: number;
  at?: number;
}

const FIRST_WAIT_MS = 5000;
const LONGEST_WAIT_MS = 60_000;

/**
 * Keeps the rest of the page working if the children crash while rendering, and shows an error in their place. Tries to
 * render them again when they change, and also automatically, with increasing delays.
 */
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
    // If the planned retry never ran, the children had already recovered from the last failure. Start with the shortest
    // delay again.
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
      Your saved work is safe. Zanquill will try again in a moment.
    </StateBlock>
  );
}

/**
 * Returns the name of a part of the page for error messages. This is its heading in quotes, if the heading is plain
 * text.
 */
export const thingTitled = (title: ReactNode) => (typeof title === "string" ? `“${title}”` : undefined);
