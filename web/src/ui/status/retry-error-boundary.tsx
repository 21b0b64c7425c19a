import { QueryClientContext } from "@tanstack/react-query";
import { type ReactNode, type RefObject, useContext, useEffect, useRef } from "react";
import { ErrorBoundary } from "react-error-boundary";
import { refetchAllQueries } from "#core/page/recovery.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { StateBlock } from "./state-block.tsx";
import { TryAgainButton } from "./states.tsx";

interface RetryErrorBoundaryProps {
  /** A name for the children in the error message, such as "the assistant". */
  contentName?: string;
  /** Shows nothing instead of an error message, for parts without room for one. */
  silent?: boolean;
  children?: ReactNode;
}

/** The next automatic retry. The delay doubles each time, because the problem may persist. */
interface RetrySchedule {
  delay: number;
  retryAt?: number;
}

const FIRST_DELAY_MS = 5000;
const MAX_DELAY_MS = 60_000;

/**
 * Keeps the rest of the page working if the children crash while rendering, and shows an error in their place. Tries to
 * render them again when they change, and also automatically, with increasing delays.
 */
export function RetryErrorBoundary({ children, ...noticeProps }: RetryErrorBoundaryProps) {
  const schedule = useRef<RetrySchedule>({ delay: FIRST_DELAY_MS });
  return (
    <ErrorBoundary
      resetKeys={[children]}
      fallbackRender={({ resetErrorBoundary }) => (
        <ErrorNotice {...noticeProps} schedule={schedule} resetBoundary={resetErrorBoundary} />
      )}
    >
      {children}
    </ErrorBoundary>
  );
}

interface ErrorNoticeProps extends Omit<RetryErrorBoundaryProps, "children"> {
  schedule: RefObject<RetrySchedule>;
  resetBoundary: () => void;
}

function ErrorNotice({ contentName = "this part", silent, schedule, resetBoundary }: ErrorNoticeProps) {
  const queryClient = useContext(QueryClientContext);
  const retry = useLatestCallback(async () => {
    if (queryClient) await refetchAllQueries(queryClient);
    resetBoundary();
  });

  useAutomaticRetries(schedule, retry);

  if (silent) return null;
  return (
    <StateBlock
      title={`Couldn't show ${contentName}`}
      tone="danger"
      role="alert"
      actions={<TryAgainButton onRetry={retry} />}
    >
      Your saved work is safe. Zanquill will try again in a moment.
    </StateBlock>
  );
}

/** Retries for as long as the component is mounted. */
function useAutomaticRetries(schedule: RefObject<RetrySchedule>, retry: () => void): void {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const scheduleRetry = () => {
      const { delay, retryAt = Date.now() + delay } = schedule.current;
      schedule.current = { delay, retryAt };
      timer = setTimeout(() => {
        schedule.current = { delay: Math.min(delay * 2, MAX_DELAY_MS) };
        scheduleRetry();
        retry();
      }, retryAt - Date.now());
    };
    // If the planned retry never ran, the children had already recovered from the last failure. Start with the shortest
    // delay again.
    if ((schedule.current.retryAt ?? 0) < Date.now()) schedule.current = { delay: FIRST_DELAY_MS };
    scheduleRetry();
    return () => clearTimeout(timer);
  }, [schedule, retry]);
}

/**
 * Returns the name of a part of the page for error messages. This is its heading in quotes, if the heading is plain
 * text.
 */
export const getContentName = (title: ReactNode) => (typeof title === "string" ? `“${title}”` : undefined);
