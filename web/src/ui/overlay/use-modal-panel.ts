import { type RefObject, useEffect } from "react";
import { tabStops } from "../keyboard/tab-stops.ts";

/** Makes everything outside the panel inert. Returns the elements that it has changed. */
function closeOff(panel: HTMLElement): HTMLElement[] {
  const changed: HTMLElement[] = [];
  for (let inside = panel; inside !== document.body && inside.parentElement; inside = inside.parentElement)
    for (const other of inside.parentElement.children) {
      if (other === inside || !(other instanceof HTMLElement) || other.inert || other.matches("script"))
        continue;
      other.inert = true;
      changed.push(other);
    }
  return changed;
}

/** Turns a panel into a modal one: while `modal` is true, the focus stays inside, and everything else is inert. */
export function useModalPanel(ref: RefObject<HTMLElement | null>, modal: boolean): void {
  useEffect(() => {
    const panel = ref.current;
    if (!modal || !panel) return;
    const before = document.activeElement;
    const changed = closeOff(panel);
    if (!panel.contains(before)) (tabStops(panel)[0] ?? panel).focus();

    const keepFocus = (event: KeyboardEvent) => {
      if (event.key !== "Tab") return;
      const focused = document.activeElement;
      const isInside = panel.contains(focused);
      // Don't move the focus if it's in something that opened above the panel, such as a menu.
      if (!isInside && focused && focused !== document.body) return;
      const stops = tabStops(panel);
      const [edge, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
      if (next && isInside && focused !== edge && focused !== panel) return;
      event.preventDefault();
      (next ?? panel).focus();
    };
    document.addEventListener("keydown", keepFocus, true);
    return () => {
      document.removeEventListener("keydown", keepFocus, true);
      for (const element of changed) element.inert = false;
      if (before instanceof HTMLElement && before.isConnected && !panel.contains(before)) before.focus();
    };
  }, [ref, modal]);
}
