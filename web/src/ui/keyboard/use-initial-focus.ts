import { type RefObject, useEffect, useEffectEvent, useState } from "react";
import { useLocation, useNavigationType } from "react-router";
import { isCovered } from "../overlay/overlays.ts";

/** Whether the user came to this page with Back or Forward. */
export function useIsHistoryNavigation(): boolean {
  // The router also reports "POP" for the first page of a window, even if the user hasn't navigated yet.
  const isFirstPage = useLocation().key === "default" && !window.navigation?.canGoForward;
  return useNavigationType() === "POP" && !isFirstPage;
}

/**
 * Focuses a page's main field when the page opens. Unlike `autoFocus`, it never scrolls, and does nothing if the user
 * came with Back or Forward.
 */
export function useInitialFocus(
  field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  shouldFocus: () => boolean = () => true,
): void {
  const [isHistoryNavigation] = useState(useIsHistoryNavigation());
  const focusField = useEffectEvent(() => {
    if (isHistoryNavigation || isCovered(field.current) || !shouldFocus()) return;
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  });
  useEffect(() => focusField(), []);
}
