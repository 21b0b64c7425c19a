import { type ReactNode, useLayoutEffect, useRef } from "react";

/**
 * Holds the current step. When `shows` changes, scrolls to the top and moves the keyboard focus to the new content.
 */
export function StepPanel({ shows, children }: { shows: string; children: ReactNode }) {
  const panel = useRef<HTMLDivElement>(null);
  const shown = useRef(shows);

  useLayoutEffect(() => {
    if (shown.current === shows) return;
    shown.current = shows;
    document.documentElement.scrollTop = 0;
    // Focus the new content if the focused button was removed with the previous content.
    if (document.activeElement === document.body) panel.current?.focus({ preventScroll: true });
  }, [shows]);

  return (
    <div ref={panel} tabIndex={-1} className="grid gap-4 outline-none">
      {children}
    </div>
  );
}
