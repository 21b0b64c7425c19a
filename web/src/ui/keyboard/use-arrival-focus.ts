import { type RefObject, useEffect, useState } from "react";
import { useLocation, useNavigationType } from "react-router";
import { isCovered } from "../overlay/overlays.ts";

/** Whether Back or Forward led to the page. */
export function useIsReturn(): boolean {
  // The router calls the first page of a window a "POP" too, also before it was ever left.
  const isStart = useLocation().key === "default" && !window.navigation?.canGoForward;
  return useNavigationType() === "POP" && !isStart;
}

/** A page's `autoFocus`: it scrolls nothing, and leaves the focus alone on a return. */
export function useArrivalFocus(field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>): void {
  const [isReturn] = useState(useIsReturn());
  useEffect(() => {
    if (isReturn || isCovered(field.current)) return;
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }, [field, isReturn]);
}
