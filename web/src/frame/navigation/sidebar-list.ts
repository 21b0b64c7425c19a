import { type RefObject, useLayoutEffect } from "react";
import { flushSync } from "react-dom";

/** The height of the fade at each edge of the list. A row inside the fade counts as hidden. */
const FADE_HEIGHT = { top: 6, bottom: 20 };

/** If the current page's row is hidden, scrolls it to the middle of the list. */
export function useScrollToCurrentRow(
  ref: RefObject<HTMLElement | null>,
  currentHref: string | undefined,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the current page changes
  useLayoutEffect(() => {
    const list = ref.current;
    const row = list?.querySelector<HTMLElement>('[aria-current="page"]');
    if (!list || !row) return;
    // Runs immediately, and again when the list's height changes.
    const observer = new ResizeObserver(() => {
      const top = row.getBoundingClientRect().top - list.getBoundingClientRect().top;
      const isVisible =
        top >= FADE_HEIGHT.top && top + row.offsetHeight <= list.clientHeight - FADE_HEIGHT.bottom;
      if (!isVisible) list.scrollTop += top - (list.clientHeight - row.offsetHeight) / 2;
    });
    observer.observe(list);
    return () => observer.disconnect();
  }, [currentHref]);
}

/** Collapses or expands the sidebar. This replaces the toggle button, so the focus moves to the new one. */
export function toggleWithFocus(sidebar: HTMLElement | null, toggle: () => void): void {
  flushSync(toggle);
  sidebar?.querySelector<HTMLElement>("[data-sidebar-toggle]")?.focus({ preventScroll: true });
}

/** Fades the list out at its edges. */
export const FADING_LIST_STYLE =
  "min-h-0 flex-1 overflow-y-auto [mask-image:linear-gradient(to_bottom,transparent,black_6px,black_calc(100%-20px),transparent)] [scrollbar-width:none]";
