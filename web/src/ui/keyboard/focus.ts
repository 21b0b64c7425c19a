import { type RefObject, useEffect, useRef } from "react";
import { restoreFocusOnPage } from "./lost-focus.ts";

const MENU_SELECTOR = "[data-radix-popper-content-wrapper]";
const MODAL_SELECTOR = "[data-slot=dialog-content], [data-slot=sheet-content]";

/** The element that last had the focus outside dialogs and menus. */
let lastOutsideFocus: Element | null = null;
/** The element that last had the focus in each dialog and sheet. */
const lastFocusByModal = new WeakMap<Element, Element>();

document.addEventListener(
  "focusin",
  ({ target }) => {
    if (!(target instanceof Element)) return;
    // For an element in a menu, use the button that opened the menu. If the user opened it with the mouse, the button
    // never got the focus.
    const menu = target.closest(MENU_SELECTOR)?.firstElementChild;
    const source = menu ? document.querySelector(`[aria-controls="${menu.id}"]`) : target;
    if (source && !source.closest(`[role=dialog], [role=alertdialog], ${MENU_SELECTOR}`))
      lastOutsideFocus = source;
    const modal = source?.closest(MODAL_SELECTOR);
    if (source && modal) lastFocusByModal.set(modal, source);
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

export const mainElement = (): HTMLElement | null => document.getElementById("main");

/**
 * Focuses the element. If it's gone, focuses the nearest remaining control for keyboard users, or else the main region.
 * Returns the element that got the focus.
 */
export function focusOrMain(element: Element | null): HTMLElement | null {
  let target: HTMLElement | null = null;
  if (isFocusable(element)) target = element;
  else if (element && element !== document.body) target = restoreFocusOnPage();
  target ??= mainElement();
  target?.focus({ preventScroll: true });
  return target;
}

/**
 * Whether the focus is in a dialog that doesn't contain the opener. If so, don't move it back to the opener. The dialog
 * would take the focus back and select its field's text, and the user's next key would replace that text.
 */
export const hasFocusMovedOn = (opener: Element | null): boolean =>
  document.activeElement?.closest("[role$=dialog]")?.contains(opener) === false;

/** Returns the focus to a dialog or sheet after the one above it has closed. */
function restoreFocusIn(modal: HTMLElement): void {
  const last = lastFocusByModal.get(modal) ?? null;
  (isFocusable(last) ? last : modal).focus({ preventScroll: true });
}

/** Moves the focus after a dialog or sheet has closed: to its opener, or to the dialog below it. */
function returnFocus(opener: Element | null): void {
  if (hasFocusMovedOn(opener)) return;
  const modalBelow = [...document.querySelectorAll<HTMLElement>(MODAL_SELECTOR)].at(-1);
  const isOpenerReachable = isFocusable(opener) && opener.closest("[role$=dialog]") !== null;
  if (modalBelow && !isOpenerReachable) {
    restoreFocusIn(modalBelow);
    return;
  }
  // If the opener was an item in a menu that has closed, focus the menu's button instead.
  const isOpenerGone = opener !== document.body && !isFocusable(opener);
  focusOrMain(isOpenerGone ? lastOutsideFocus : opener);
}

type FocusHandler = ((event: Event) => void) | undefined;

/**
 * Returns the focus handlers for a dialog or sheet. When it closes, the element that opened it gets the focus, or else
 * the main region.
 */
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
      const previousFocus = opener.current ?? lastOutsideFocus;
      opener.current = null;
      returnFocus(previousFocus);
    },
  };
}

/**
 * Scrolls to the control that Tab has reached. Browsers only show the first line of a text area, even if a footer covers
 * it. And after the last control of a dialog, the focus returns to the first one without scrolling.
 */
export function scrollToFocusAfterTab({ key }: { key: string }): void {
  if (key === "Tab") document.activeElement?.scrollIntoView({ block: "nearest" });
}

/** Closes a panel on Escape, and returns the focus to where it was before. */
export function useEscapeClose(panel: RefObject<HTMLElement | null>, onClose: () => void): void {
  const latestOnClose = useRef(onClose);
  useEffect(() => {
    latestOnClose.current = onClose;
  });
  useEffect(() => {
    const element = panel.current;
    if (!element) return;
    const previousFocus = document.activeElement;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented) return;
      event.preventDefault();
      latestOnClose.current();
    };
    element.addEventListener("keydown", onKeyDown);
    return () => {
      element.removeEventListener("keydown", onKeyDown);
      const focused = document.activeElement;
      if (!element.isConnected && (!focused || focused === document.body)) focusOrMain(previousFocus);
    };
  }, [panel]);
}

/** The direction of each arrow key, for rows or columns of controls in which all four keys work. */
export const ARROW_STEPS: Partial<Record<string, number>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
};
