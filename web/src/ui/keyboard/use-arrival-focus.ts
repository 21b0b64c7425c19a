import { type RefObject, useEffect, useEffectEvent, useState } from "react";
import { useLocation, useNavigationType } from "react-router";
import { isCovered } from "../overlay/overlays.ts";

/** Whether the user came to this page with Back or Forward. */
export function useIsReturn(): boolean {
  // The router also reports "POP" for the first page of a window, even if the user hasn't navigated yet.
  const isStart = useLocation().key === "default" && !window.navigation?.canGoForward;
  return useNavigationType() === "POP" && !isStart;
}

/**
 * Focuses a page's main field when the page opens. Unlike `autoFocus`, it never scrolls, and does nothing if the user
 * came with Back or Forward.
 */
export function useArrivalFocus(
  field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  isWanted: () => boolean = () => true,
): void {
  const [isReturn] = useState(useIsReturn());
  const arrive = useEffectEvent(() => {
    if (isReturn || isCovered(field.current) || !isWanted()) return;
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  });
  useEffect(() => arrive(), []);
}
