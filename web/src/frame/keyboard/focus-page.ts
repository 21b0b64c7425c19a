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
export function useRestoreRowFocus(path: string): () => void {
  const rowKeyByPath = useRef(new Map<string, string | undefined>());
  useEffect(() => {
    const main = mainElement();
    const rememberRow = ({ target }: Event) =>
      rowKeyByPath.current.set(
        path,
        (target as Element).closest<HTMLElement>("tr[data-row-key]")?.dataset.rowKey,
      );
    main?.addEventListener("focusin", rememberRow);
    return () => main?.removeEventListener("focusin", rememberRow);
  }, [path]);
  return useCallback(() => {
    const key = rowKeyByPath.current.get(path);
    const row = key && mainElement()?.querySelector<HTMLElement>(`tr[data-row-key="${CSS.escape(key)}"]`);
    if (row && document.activeElement?.matches("body, main")) row.focus({ preventScroll: true });
  }, [path]);
}

/**
 * Use this as `onCloseAutoFocus` for a dialog that leads to another page. It moves the focus to the new page instead of
 * back to where it was.
 */
export function focusPageOnClose(event: Event): void {
  event.preventDefault();
  requestAnimationFrame(focusPage);
}

/** Props for a dialog with links. When the user follows a link, the focus moves to the new page. */
export function useDialogLinkProps(onFollow?: () => void) {
  const hasFollowedLink = useRef(false);
  return {
    onClick({ target }: MouseEvent) {
      hasFollowedLink.current = (target as Element).closest("a") !== null;
      if (hasFollowedLink.current) onFollow?.();
    },
    onCloseAutoFocus(event: Event) {
      if (hasFollowedLink.current) focusPageOnClose(event);
      hasFollowedLink.current = false;
    },
  };
}

/**
 * Props for a dialog that closes when the page changes. The focus then moves to the new page instead of back to where
 * it was.
 */
export function useDialogNavigationProps() {
  const path = usePathname();
  const hasNavigated = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the page changes
  useEffect(() => {
    hasNavigated.current = true;
  }, [path]);
  return {
    onOpenAutoFocus() {
      hasNavigated.current = false;
    },
    onCloseAutoFocus(event: Event) {
      if (hasNavigated.current) focusPageOnClose(event);
    },
  };
}
