import { type ReactNode, useLayoutEffect, useRef } from "react";

/**
 * Holds the current step. When `contentKey` changes, scrolls to the top and moves the keyboard focus to the new
 * content.
 */
export function StepPanel({ contentKey, children }: { contentKey: string; children: ReactNode }) {
  const panelRef = useRef<HTMLDivElement>(null);
  const shownKey = useRef(contentKey);

  useLayoutEffect(() => {
    if (shownKey.current === contentKey) return;
    shownKey.current = contentKey;
    document.documentElement.scrollTop = 0;
    // Focus the new content if the focused button was removed with the previous content.
    if (document.activeElement === document.body) panelRef.current?.focus({ preventScroll: true });
  }, [contentKey]);

  return (
    <div ref={panelRef} tabIndex={-1} className="grid gap-4 outline-none">
      {children}
    </div>
  );
}
