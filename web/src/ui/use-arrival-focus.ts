import { type RefObject, useEffect, useState } from "react";
import { useNavigationType } from "react-router";
import { isCovered } from "./overlays.ts";

// The router calls the first page of a window a "POP" too.
let hasGoneBack = false;
const noteReturn = () => {
  hasGoneBack = true;
};
// Before the router, which draws the page at once.
window.addEventListener("popstate", noteReturn, { capture: true });

/** Whether Back or Forward led to the page. */
export const useIsReturn = (): boolean => useNavigationType() === "POP" && hasGoneBack;

/** A page's `autoFocus`: it scrolls nothing, and leaves the focus alone on a return. */
export function useArrivalFocus(field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>): void {
  const [isReturn] = useState(useIsReturn());
  useEffect(() => {
    if (isReturn || isCovered(field.current)) return;
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }, [field, isReturn]);
}
