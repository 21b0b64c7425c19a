import { useEffect, useRef } from "react";

/**
 * For a panel whose controls go away when they are pressed: when `shown` changes and the focus has fallen to the
 * page, the panel takes it, so that Tab goes on from there.
 */
export function useCaughtFocus(shown: unknown) {
  const ref = useRef<HTMLElement>(null);
  const wasUsed = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `shown` is the occasion
  useEffect(() => {
    if (wasUsed.current && document.activeElement === document.body)
      ref.current?.focus({ preventScroll: true });
  }, [shown]);
  return {
    ref,
    tabIndex: -1,
    className: "outline-none",
    onFocus() {
      wasUsed.current = true;
    },
  };
}
