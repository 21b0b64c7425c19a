import { LoaderCircle } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { calcStatus } from "./answer.ts";
import type { Answer } from "./use-answer.ts";
import type { FormState } from "./use-calculator.ts";

/** Whether the results don't match the form's current values. */
export const isOutdated = (answer: Answer<unknown, unknown>, form: FormState) =>
  answer.outdated || form.typing || form.invalid;

/** Removes the colors from the results while they have `data-outdated`. They stay readable. */
export const GREY_WHEN_OUTDATED =
  "**:data-[slot=panel-body]:transition-[filter] data-outdated:**:data-[slot=panel-body]:grayscale";

interface StatusLineProps {
  answer: Answer<unknown, unknown>;
  form: FormState;
  role?: "status";
}

/** Says whether the results match the form. This is always a single line, so the content below doesn't move. */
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
