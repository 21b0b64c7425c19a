import { type RefObject, useEffect, useEffectEvent } from "react";
import { isCovered } from "../overlay/overlays.ts";

const NON_TEXT_INPUTS = ["checkbox", "radio", "button", "submit", "reset", "range", "color", "file"];

/** Whether users can type text into the element. Single-key shortcuts don't work there. */
export function isTypingTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target.isContentEditable || target.matches("textarea, select")) return true;
  if (target instanceof HTMLInputElement) return !NON_TEXT_INPUTS.includes(target.type);
  return target.closest("[role=combobox], [role=textbox]") !== null;
}

export const hasModifier = (event: Pick<KeyboardEvent, "metaKey" | "ctrlKey" | "altKey">) =>
  event.metaKey || event.ctrlKey || event.altKey;

/** Whether a key press can be a shortcut: it has no modifier, isn't typed text, and hasn't been handled yet. */
export const isShortcutKey = (event: KeyboardEvent): boolean =>
  !(hasModifier(event) || event.defaultPrevented || isTypingTarget(event.target));

/** Like `isShortcutKey`, but false if something such as a dialog covers the page or the given element. */
export const isPageShortcut = (event: KeyboardEvent, element?: Element | null): boolean =>
  isShortcutKey(event) && !isCovered(element);

/**
 * Calls `listener` for every key press in the window, after the elements have handled it. With `capture`, the listener
 * runs before the elements' own handlers.
 */
export function useWindowKeys(listener: (event: KeyboardEvent) => void, { capture = false } = {}): void {
  const onKeyDown = useEffectEvent(listener);
  useEffect(() => {
    const handleKeyDown = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener("keydown", handleKeyDown, capture);
    return () => window.removeEventListener("keydown", handleKeyDown, capture);
  }, [capture]);
}

/**
 * Adds single-key shortcuts to a page, such as `{ j: next, k: previous }`. They don't work while the user is typing or
 * a dialog is open. For shortcuts in a dialog or sheet, pass an element inside it as `elementRef`.
 */
export function usePageKeys(
  keys: Record<string, (() => void) | undefined>,
  elementRef?: RefObject<Element | null>,
): void {
  useWindowKeys((event) => {
    const action = keys[event.key];
    if (!action || !isPageShortcut(event, elementRef?.current)) return;
    event.preventDefault();
    action();
  });
}

/** Marks a field that "/" focuses: the search box of a list's filters, or the main search box of a page. */
export const FILTER_SEARCH_MARK = { "data-search-shortcut": "filter" };
export const PAGE_SEARCH_MARK = { "data-search-shortcut": "" };

/** Returns the field that "/" focuses. A list's search box takes precedence. Fields behind a dialog are ignored. */
export function findSearchField(): HTMLElement | undefined {
  const fields = [...document.querySelectorAll<HTMLElement>("[data-search-shortcut]:not(:disabled)")].filter(
    (field) => field.checkVisibility() && !field.closest("[inert], [aria-hidden=true]") && !isCovered(field),
  );
  return fields.find((field) => field.dataset.searchShortcut === "filter") ?? fields[0];
}
