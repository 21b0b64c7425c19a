import { type RefObject, useEffect, useEffectEvent, useState } from "react";
import { useLocation, useNavigationType } from "react-router";
import { isCovered } from "../overlay/overlays.ts";

/** Whether Back or Forward led to the page. */
export function useIsReturn(): boolean {
  // The router calls the first page of a window a "POP" too, also before it was ever left.
  const isStart = useLocation().key === "default" && !window.navigation?.canGoForward;
  return useNavigationType() === "POP" && !isStart;
}

/** A page's `autoFocus`: it scrolls nothing, and leaves the focus alone on a return. */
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
