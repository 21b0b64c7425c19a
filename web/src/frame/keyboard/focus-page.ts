import { type MouseEvent, useCallback, useEffect, useRef } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { mainElement } from "#ui/keyboard/focus.ts";

/** Moves the focus to the page if the focused element has disappeared. */
export function focusPage(): void {
  if (document.activeElement === document.body) mainElement()?.focus({ preventScroll: true });
}

/**
 * Remembers which table row had the focus on each page. The returned function focuses that row again if the focus was
 * lost. It finds the row by its key, because the order of the rows may have changed.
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

/**
 * Use this as `onCloseAutoFocus` for a dialog that leads to another page. It moves the focus to the new page instead of
 * back to where it was.
 */
export function closeToPage(closing: Event): void {
  closing.preventDefault();
  requestAnimationFrame(focusPage);
}

/** Props for a dialog with links. When the user follows a link, the focus moves to the new page. */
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

/**
 * Props for a dialog that closes when the page changes. The focus then moves to the new page instead of back to where
 * it was.
 */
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
