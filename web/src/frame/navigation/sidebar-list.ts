import { type RefObject, useLayoutEffect } from "react";
import { flushSync } from "react-dom";

/** The heights of the fade at the list's edges, in which a row is as good as cut. */
const FADE = { top: 6, bottom: 20 };

/** Keeps the current page's row visible: a row that isn't goes to the middle of the list. */
export function useCurrentRowInView(
  ref: RefObject<HTMLElement | null>,
  currentHref: string | undefined,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page has another row
  useLayoutEffect(() => {
    const list = ref.current;
    const row = list?.querySelector<HTMLElement>('[aria-current="page"]');
    if (!list || !row) return;
    // Calls at once, and again when what stands below the list takes room from it.
    const observer = new ResizeObserver(() => {
      const top = row.getBoundingClientRect().top - list.getBoundingClientRect().top;
      const isVisible = top >= FADE.top && top + row.offsetHeight <= list.clientHeight - FADE.bottom;
      if (!isVisible) list.scrollTop += top - (list.clientHeight - row.offsetHeight) / 2;
    });
    observer.observe(list);
    return () => observer.disconnect();
  }, [currentHref]);
}

/** Folding a sidebar puts one toggle in the place of another; the focus goes along. */
export function foldWithFocus(sidebar: HTMLElement | null, fold: () => void): void {
  flushSync(fold);
  sidebar?.querySelector<HTMLElement>("[data-sidebar-toggle]")?.focus({ preventScroll: true });
}

/** Fades a list out where it goes on below its edge. */
export const FADING_LIST =
  "min-h-0 flex-1 overflow-y-auto [mask-image:linear-gradient(to_bottom,transparent,black_6px,black_calc(100%-20px),transparent)] [scrollbar-width:none]";
