import { type RefObject, useEffect } from "react";
import { findTabStops } from "../keyboard/tab-stops.ts";

/** Makes everything outside the panel inert. Returns the elements that it has changed. */
function makeOutsideInert(panel: HTMLElement): HTMLElement[] {
  const inertElements: HTMLElement[] = [];
  for (
    let ancestor = panel;
    ancestor !== document.body && ancestor.parentElement;
    ancestor = ancestor.parentElement
  )
    for (const sibling of ancestor.parentElement.children) {
      if (
        sibling === ancestor ||
        !(sibling instanceof HTMLElement) ||
        sibling.inert ||
        sibling.matches("script")
      )
        continue;
      sibling.inert = true;
      inertElements.push(sibling);
    }
  return inertElements;
}

/** Turns a panel into a modal one: while `isModal` is true, the focus stays inside, and everything else is inert. */
export function useModalPanel(ref: RefObject<HTMLElement | null>, isModal: boolean): void {
  useEffect(() => {
    const panel = ref.current;
    if (!isModal || !panel) return;
    const previousFocus = document.activeElement;
    const inertElements = makeOutsideInert(panel);
    if (!panel.contains(previousFocus)) (findTabStops(panel)[0] ?? panel).focus();

    const keepFocus = (event: KeyboardEvent) => {
      if (event.key !== "Tab") return;
      const focused = document.activeElement;
      const isInside = panel.contains(focused);
      // Don't move the focus if it's in something that opened above the panel, such as a menu.
      if (!isInside && focused && focused !== document.body) return;
      const stops = findTabStops(panel);
      const [lastStop, firstStop] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
      if (firstStop && isInside && focused !== lastStop && focused !== panel) return;
      event.preventDefault();
      (firstStop ?? panel).focus();
    };
    document.addEventListener("keydown", keepFocus, true);
    return () => {
      document.removeEventListener("keydown", keepFocus, true);
      for (const element of inertElements) element.inert = false;
      if (previousFocus instanceof HTMLElement && previousFocus.isConnected && !panel.contains(previousFocus))
        previousFocus.focus();
    };
  }, [ref, isModal]);
}
