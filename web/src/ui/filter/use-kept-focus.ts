import { type FocusEvent, useEffect, useRef } from "react";

/** When a control goes away while it has the focus, the first one of the block takes it over. */
export function useKeptFocus<Block extends HTMLElement>() {
  const ref = useRef<Block>(null);
  const hasFocus = useRef(false);
  useEffect(() => {
    // A popover that closes hands the focus back a moment later by itself.
    const timer = setTimeout(() => {
      if (hasFocus.current && document.activeElement === document.body)
        ref.current?.querySelector<HTMLElement>("input, button")?.focus({ preventScroll: true });
    });
    return () => clearTimeout(timer);
  });
  return {
    ref,
    onFocus: ({ target }: FocusEvent) => {
      // A dialog that was opened from the block knows itself where the focus returns to.
      hasFocus.current = !target.closest("[data-slot=dialog-content]");
    },
    onBlur: () => {
      hasFocus.current = false;
    },
  };
}
