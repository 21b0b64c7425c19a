/*
 * Draws one numbered entry of the setup list from a Step record. The state picks the label, its
 * color and the style of the number, and together with the action it decides whether the entry is
 * muted.
 */
import { type ReactNode, useId } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { StepNumber, type StepState } from "../tile-kit.tsx";

export interface Step {
  title: string;
  state: StepState;
  body: ReactNode;
  /**
   * An action keeps a waiting or unavailable step from being muted.
   */
  action?: ReactNode;
  /**
   * Left out while the step is muted.
   */
  extra?: ReactNode;
}

/**
 * A state without a label shows none, and one without a color falls back to the muted text color.
 */
const ONBOARDING_STEP_STATES: Record<StepState, { label?: string; color?: string }> = {
  done: { label: "Done", color: "text-positive" },
  now: { label: "Next step", color: "text-accent-text" },
  waiting: { label: "After step 1" },
  unavailable: { label: "Not offered here yet" },
  choice: {},
};

export function OnboardingStep({ number, title, state, body, action, extra }: Step & { number: number }) {
  const id = useId();
  const { label, color = "text-ink-3" } = ONBOARDING_STEP_STATES[state];
  // A muted body is cut to one line. Its full text moves to the tooltip, which works only for a
  // string, so a body made of elements gets no tooltip.
  const isMuted = (state === "waiting" || state === "unavailable") && !action;
  return (
    <li data-state={state} className="group/step flex gap-4">
      <div className="flex flex-col items-center">
        <StepNumber number={number} state={state} />
        <span className="my-1.5 w-px flex-1 bg-line group-last/step:hidden" />
      </div>
      <section aria-labelledby={id} className="grid flex-1 gap-1 pb-7 text-copy group-last/step:pb-0">
        <div className="flex min-h-6 flex-wrap items-baseline justify-between gap-x-4">
          <h2 id={id} className={mergeClasses("font-semibold text-section", isMuted && "text-ink-2")}>
            {title}
          </h2>
          {label && <span className={`font-medium text-label ${color}`}>{label}</span>}
        </div>
        <div
          title={isMuted && typeof body === "string" ? body : undefined}
          className={isMuted ? "truncate text-ink-3" : "max-w-[70ch] text-ink-2"}
        >
          {body}
        </div>
        {action && <div className="mt-2">{action}</div>}
        {!isMuted && extra}
      </section>
    </li>
  );
}
