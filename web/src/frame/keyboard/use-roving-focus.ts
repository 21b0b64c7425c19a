import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { hasModifier } from "#ui/keyboard/page-keys.ts";

const ITEM = "[data-roving-item]";
const SECONDARY = "[data-roving-secondary]";
const ROW = "[data-roving-row]";

const itemsOf = (container: HTMLElement): HTMLElement[] =>
  [...container.querySelectorAll<HTMLElement>(ITEM)].filter(
    (item) => !item.matches(":disabled") && !item.closest("[hidden], [aria-hidden=true]"),
  );

function setTabStop(container: HTMLElement, stop: HTMLElement | undefined): void {
  for (const element of container.querySelectorAll<HTMLElement>(`${ITEM}, ${SECONDARY}`))
    element.tabIndex = element === stop ? 0 : -1;
}

/** Focuses the item that the Tab key would reach. */
export const focusTabStop = (container: HTMLElement): void =>
  container.querySelector<HTMLElement>(`${ITEM}[tabindex="0"]`)?.focus({ preventScroll: true });

/** Returns the element that a key moves the focus to. The arrow keys wrap around. */
function destinationOf(key: string, from: HTMLElement, items: HTMLElement[]): HTMLElement | null | undefined {
  const row = from.closest(ROW);
  const item = from.matches(SECONDARY) ? row?.querySelector<HTMLElement>(ITEM) : from;
  const index = item ? items.indexOf(item) : -1;
  if (index < 0) return null;
  switch (key) {
    case "ArrowDown":
      return items[(index + 1) % items.length];
    case "ArrowUp":
      return items.at(index - 1);
    case "Home":
      return items[0];
    case "End":
      return items.at(-1);
    case "ArrowRight":
      return from === item ? row?.querySelector<HTMLElement>(SECONDARY) : null;
    case "ArrowLeft":
      return from === item ? null : item;
  }
}

/** Makes a list a single Tab stop. The arrow keys move through its items. */
export function useRovingFocus<T extends HTMLElement>(): RefObject<T | null> {
  const ref = useRef<T>(null);
  const last = useRef<HTMLElement>(null);

  // Update the items after every render, because they can appear and disappear.
  useLayoutEffect(() => {
    if (!ref.current) return;
    const items = itemsOf(ref.current);
    const current = items.find((item) => item.getAttribute("aria-current") === "page");
    setTabStop(ref.current, items.find((item) => item === last.current) ?? current ?? items[0]);
  });

  useEffect(() => {
    const container = ref.current;
    if (!container) return;
    const onFocusIn = ({ target }: FocusEvent) => {
      const item = itemsOf(container).find((candidate) => candidate === target);
      if (!item) return;
      last.current = item;
      setTabStop(container, item);
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (hasModifier(event) || event.defaultPrevented) return;
      const destination = destinationOf(event.key, event.target as HTMLElement, itemsOf(container));
      if (!destination) return;
      event.preventDefault();
      destination.focus();
    };
    container.addEventListener("focusin", onFocusIn);
    container.addEventListener("keydown", onKeyDown);
    return () => {
      container.removeEventListener("focusin", onFocusIn);
      container.removeEventListener("keydown", onKeyDown);
    };
  }, []);

  return ref;
}
