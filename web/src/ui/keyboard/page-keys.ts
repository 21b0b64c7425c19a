import { type RefObject, useEffect, useEffectEvent } from "react";
import { isCovered } from "../overlay/overlays.ts";

const KEYLESS_INPUTS = ["checkbox", "radio", "button", "submit", "reset", "range", "color", "file"];

/** Whether keys pressed there are text, so that single-key shortcuts keep away. */
export function isTypingTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target.isContentEditable || target.matches("textarea, select")) return true;
  if (target instanceof HTMLInputElement) return !KEYLESS_INPUTS.includes(target.type);
  return target.closest("[role=combobox], [role=textbox]") !== null;
}

export const hasModifier = (event: Pick<KeyboardEvent, "metaKey" | "ctrlKey" | "altKey">) =>
  event.metaKey || event.ctrlKey || event.altKey;

/** Whether a key is pressed without a modifier, is nobody's text and hasn't been answered yet. */
export const isFreeKey = (event: KeyboardEvent): boolean =>
  !(hasModifier(event) || event.defaultPrevented || isTypingTarget(event.target));

/** Whether a key is free, and nothing lies above the page or the given place in it. */
export const isPageKey = (event: KeyboardEvent, place?: Element | null): boolean =>
  isFreeKey(event) && !isCovered(place);

/** Hears every key of the window: after the elements, or with `first` before them. */
export function useWindowKeys(listener: (event: KeyboardEvent) => void, { first = false } = {}): void {
  const onKeyDown = useEffectEvent(listener);
  useEffect(() => {
    const hear = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener("keydown", hear, first);
    return () => window.removeEventListener("keydown", hear, first);
  }, [first]);
}

/**
 * A page's own keys, such as `{ j: next, k: previous }`. They rest while somebody types or something lies above
 * the page. Keys of a dialog or sheet name a `place` in it.
 */
export function usePageKeys(
  keys: Record<string, (() => void) | undefined>,
  place?: RefObject<Element | null>,
): void {
  useWindowKeys((event) => {
    const action = keys[event.key];
    if (!action || !isPageKey(event, place?.current)) return;
    event.preventDefault();
    action();
  });
}

/** Marks a field that "/" leads to: the search box of a list's filters, or the main one of a page. */
export const FILTER_SEARCH_MARK = { "data-search-shortcut": "filter" };
export const PAGE_SEARCH_MARK = { "data-search-shortcut": "" };

/** Where "/" leads: a list's search box before any other, and never one behind a dialog. */
export function searchFieldOnScreen(): HTMLElement | undefined {
  const fields = [...document.querySelectorAll<HTMLElement>("[data-search-shortcut]:not(:disabled)")].filter(
    (field) => field.checkVisibility() && !field.closest("[inert], [aria-hidden=true]") && !isCovered(field),
  );
  return fields.find((field) => field.dataset.searchShortcut === "filter") ?? fields[0];
}
