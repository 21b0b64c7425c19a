import { type MouseEvent, useCallback, useEffect, useRef } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { mainElement } from "#ui/keyboard/focus.ts";

/** Gives the page the focus that went away with what had it, unless something has taken it since. */
export function focusPage(): void {
  if (document.activeElement === document.body) mainElement()?.focus({ preventScroll: true });
}

/**
 * Remembers on which record of its list each page was left. The returned function gives that one's row a lost focus:
 * the list may have another order by now.
 */
export function useLeftRows(path: string): () => void {
  const rows = useRef(new Map<string, string | undefined>());
  useEffect(() => {
    const main = mainElement();
    const remember = ({ target }: Event) =>
      rows.current.set(path, (target as Element).closest<HTMLElement>("tr[data-row-key]")?.dataset.rowKey);
    main?.addEventListener("focusin", remember);
    return () => main?.removeEventListener("focusin", remember);
  }, [path]);
  return useCallback(() => {
    const key = rows.current.get(path);
    const row = key && mainElement()?.querySelector<HTMLElement>(`tr[data-row-key="${CSS.escape(key)}"]`);
    if (row && document.activeElement?.matches("body, main")) row.focus({ preventScroll: true });
  }, [path]);
}

/** For a dialog that led to another page: the focus doesn't go back. */
export function closeToPage(closing: Event): void {
  closing.preventDefault();
  requestAnimationFrame(focusPage);
}

/** For the content of a dialog that holds links: once one is followed, the focus goes to its page. */
export function useLinksToPages(onFollow?: () => void) {
  const isFollowed = useRef(false);
  return {
    onClick({ target }: MouseEvent) {
      isFollowed.current = (target as Element).closest("a") !== null;
      if (isFollowed.current) onFollow?.();
    },
    onCloseAutoFocus(event: Event) {
      if (isFollowed.current) closeToPage(event);
      isFollowed.current = false;
    },
  };
}

/** For a dialog that goes with its page: the focus doesn't go back to what opened it there. */
export function useFocusOnNewPage() {
  const path = usePathname();
  const hasLeft = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the page changes
  useEffect(() => {
    hasLeft.current = true;
  }, [path]);
  return {
    onOpenAutoFocus() {
      hasLeft.current = false;
    },
    onCloseAutoFocus(event: Event) {
      if (hasLeft.current) closeToPage(event);
    },
  };
}
