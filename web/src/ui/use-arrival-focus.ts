import { type RefObject, useEffect, useState } from "react";
import { useLocation, useNavigationType } from "react-router";
import { isCovered } from "./overlays.ts";

/** Whether Back or Forward led to the page. The first page of a window counts as "POP" too. */
export function useIsReturn(): boolean {
  const { key } = useLocation();
  return useNavigationType() === "POP" && key !== "default";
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
