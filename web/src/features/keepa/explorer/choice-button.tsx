/*
 * Renders a toggle whose pressed state belongs to the caller; `aria-pressed` both announces that
 * state and switches the styling.
 */
import type { ReactNode } from "react";

interface ChoiceButtonProps {
  pressed: boolean;
  /**
   * A numeric 0 is falsy and shows no count, but the text "0" would appear.
   */
  count?: ReactNode;
  onClick: () => void;
  children: ReactNode;
}

export const ChoiceButton = ({ pressed, count, onClick, children }: ChoiceButtonProps) => (
  <button
    type="button"
    aria-pressed={pressed}
    onClick={onClick}
    className="flex min-h-8 items-center justify-between gap-3 rounded-ctl px-2.5 py-1 text-left text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-pressed:bg-row-on aria-pressed:font-medium aria-pressed:text-ink"
  >
    {children} {count ? <span className="text-label tabular-nums">{count}</span> : null}
  </button>
);
