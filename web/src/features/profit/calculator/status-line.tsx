import { LoaderCircle } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { calcStatus } from "./result-figures.ts";
import type { Calculation } from "./use-calculation.ts";
import type { FormState } from "./use-calculator.ts";

/** Whether the results don't match the form's current values. */
export const hasOutdatedResult = (calculation: Calculation<unknown, unknown>, form: FormState) =>
  calculation.isOutdated || form.isTyping || form.isInvalid;

/** Removes the colors from the results while they have `data-outdated`. They stay readable. */
export const GREY_WHEN_OUTDATED =
  "**:data-[slot=panel-body]:transition-[filter] data-outdated:**:data-[slot=panel-body]:grayscale";

interface StatusLineProps {
  calculation: Calculation<unknown, unknown>;
  form: FormState;
  role?: "status";
}

/** Says whether the results match the form. This is always a single line, so the content below doesn't move. */
export function StatusLine({ calculation, form, role }: StatusLineProps) {
  const { status, text } = calcStatus({
    ...form,
    isFetching: calculation.isFetching || form.isTyping,
    error: calculation.error,
    hasData: calculation.lastResponse !== undefined,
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
        <Button variant="link" onClick={calculation.retry} className="text-label">
          Retry
        </Button>
      )}
    </span>
  );
}
