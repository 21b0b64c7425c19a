import { LoaderCircle } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { calcStatus } from "./answer.ts";
import type { Answer } from "./use-answer.ts";
import type { FormState } from "./use-calculator.ts";

/** Whether the figures on display belong to other inputs than the form's. */
export const isOutdated = (answer: Answer<unknown, unknown>, form: FormState) =>
  answer.outdated || form.typing || form.invalid;

/** For what carries `data-outdated`: its figures lose their colours, and stay as readable as they were. */
export const GREY_WHEN_OUTDATED =
  "**:data-[slot=panel-body]:transition-[filter] data-outdated:**:data-[slot=panel-body]:grayscale";

interface StatusLineProps {
  answer: Answer<unknown, unknown>;
  form: FormState;
  role?: "status";
}

/** Whether an answer belongs to what is in the form. Always one line, so that nothing below moves. */
export function StatusLine({ answer, form, role }: StatusLineProps) {
  const { status, text } = calcStatus({
    ...form,
    fetching: answer.fetching || form.typing,
    error: answer.error,
    hasData: answer.last !== undefined,
  });
  const isPrevious = status !== "current" && status !== "updating";
  return (
    <span
      role={role}
      className={`flex min-h-[1.4em] items-center gap-1.5 ${isPrevious ? "text-warning" : ""}`}
    >
      {status === "updating" && (
        <LoaderCircle aria-hidden="true" className="size-3 shrink-0 motion-safe:animate-spin" />
      )}
      <span title={text} className="truncate">
        {text}
      </span>
      {status === "refresh_failed" && (
        <Button variant="link" onClick={answer.retry} className="text-label">
          Retry
        </Button>
      )}
    </span>
  );
}
