import { type RefObject, useEffect } from "react";
import { findTabStops } from "../keyboard/tab-stops.ts";

/** Makes everything outside the panel inert. Returns the elements that it has changed. */
function makeOutsideInert(panel: HTMLElement): HTMLElement[] {
  const inertElements: HTMLElement[] = [];
  let ancestor = panel;
  while (ancestor !== document.body && ancestor.parentElement) {
    for (const sibling of ancestor.parentElement.children) {
      if (sibling === ancestor || !canMakeInert(sibling)) continue;
      sibling.inert = true;
      inertElements.push(sibling);
    }
    ancestor = ancestor.parentElement;
  }
  return inertElements;
}

const canMakeInert = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement && !element.inert && !element.matches("script");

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
      if (event.shiftKey) stops.reverse();
      const firstStop = stops[0];
      const isAtEnd = focused === stops.at(-1) || focused === panel;
      if (firstStop && isInside && !isAtEnd) return;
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
