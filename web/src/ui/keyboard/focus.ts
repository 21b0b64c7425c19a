import { type RefObject, useEffect, useRef } from "react";
import { resumeOnPage } from "./lost-focus.ts";

const MENU = "[data-radix-popper-content-wrapper]";
const MODAL = "[data-slot=dialog-content], [data-slot=sheet-content]";

/** Where the focus was last, apart from dialogs and what floats above the page. */
let lastOutsideFocus: Element | null = null;
/** Where the focus was last within each dialog and sheet. */
const lastFocusIn = new WeakMap<Element, Element>();

document.addEventListener(
  "focusin",
  ({ target }) => {
    if (!(target instanceof Element)) return;
    // The button of a menu opened with the pointer never has the focus itself.
    const menu = target.closest(MENU)?.firstElementChild;
    const place = menu ? document.querySelector(`[aria-controls="${menu.id}"]`) : target;
    if (place && !place.closest(`[role=dialog], [role=alertdialog], ${MENU}`)) lastOutsideFocus = place;
    const modal = place?.closest(MODAL);
    if (place && modal) lastFocusIn.set(modal, place);
  },
  true,
);

function isFocusable(element: Element | null): element is HTMLElement {
  return (
    element instanceof HTMLElement &&
    element.isConnected &&
    element !== document.body &&
    element !== document.documentElement &&
    !element.matches(":disabled, [aria-disabled=true]") &&
    !element.closest("[inert], [hidden]")
  );
}

/** The page's main region. */
export const mainElement = (): HTMLElement | null => document.getElementById("main");

/** Gives back what received the focus. For an element that has gone, the keyboard goes on from its place. */
export function focusOrMain(element: Element | null): HTMLElement | null {
  const neighbour = element && element !== document.body && !isFocusable(element) ? resumeOnPage() : null;
  const target = neighbour ?? (isFocusable(element) ? element : mainElement());
  target?.focus({ preventScroll: true });
  return target;
}

/**
 * Whether the focus is in a dialog that doesn't hold the opener of what has just closed. That dialog would take
 * it back and select its field's text, which the next key then replaces.
 */
export const hasFocusMovedOn = (opener: Element | null): boolean =>
  document.activeElement?.closest("[role$=dialog]")?.contains(opener) === false;

/** Gives the focus back to a dialog or sheet that another lay above. */
function resumeIn(modal: HTMLElement): void {
  const last = lastFocusIn.get(modal) ?? null;
  (isFocusable(last) ? last : modal).focus({ preventScroll: true });
}

type FocusHandler = ((event: Event) => void) | undefined;

/** After a modal surface closes, the focus returns to what opened it, or to the main region. */
export function useDialogFocusReturn(onOpenAutoFocus: FocusHandler, onCloseAutoFocus: FocusHandler) {
  const opener = useRef<Element | null>(null);
  return {
    onOpenAutoFocus: (event: Event) => {
      const focused = document.activeElement;
      const isInside = (event.currentTarget as Element).contains(focused);
      opener.current = isInside ? lastOutsideFocus : focused;
      onOpenAutoFocus?.(event);
    },
    onCloseAutoFocus: (event: Event) => {
      onCloseAutoFocus?.(event);
      if (event.defaultPrevented) return;
      event.preventDefault();
      const target = opener.current ?? lastOutsideFocus;
      opener.current = null;
      if (hasFocusMovedOn(target)) return;
      const below = [...document.querySelectorAll<HTMLElement>(MODAL)].at(-1);
      const isOpenerInReach = isFocusable(target) && target.closest("[role$=dialog]");
      if (below && !isOpenerInReach) return resumeIn(below);
      // The opener may have been an entry of a menu that has closed since; its button is still there.
      focusOrMain(target === document.body || isFocusable(target) ? target : lastOutsideFocus);
    },
  };
}

/** Closes a panel on Escape; the focus it had doesn't get lost with it. */
export function useEscapeClose(panel: RefObject<HTMLElement | null>, onClose: () => void): void {
  const close = useRef(onClose);
  useEffect(() => {
    close.current = onClose;
  });
  useEffect(() => {
    const element = panel.current;
    if (!element) return;
    const before = document.activeElement;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented) return;
      event.preventDefault();
      close.current();
    };
    element.addEventListener("keydown", onKeyDown);
    return () => {
      element.removeEventListener("keydown", onKeyDown);
      const focused = document.activeElement;
      if (!element.isConnected && (!focused || focused === document.body)) focusOrMain(before);
    };
  }, [panel]);
}

/** Where the arrows of both directions step through a row or a column. */
export const ARROW_STEPS: Partial<Record<string, number>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
};
