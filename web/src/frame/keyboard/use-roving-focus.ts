/*
 * Keeps one item of a list reachable with Tab and moves the focus among the others with the arrow
 * keys, Home and End. The markup drives it through data attributes: items, rows, and a secondary
 * element that shares a row with its item. The tab stop is set again after every render and
 * whenever an item gets the focus. The returned ref must be attached when the component mounts,
 * because the listeners are added only once.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { hasModifier } from "#ui/keyboard/page-keys.ts";

const ITEM_SELECTOR = "[data-roving-item]";
const SECONDARY_SELECTOR = "[data-roving-secondary]";
const ROW_SELECTOR = "[data-roving-row]";

/**
 * Disabled items and those inside a hidden or aria-hidden element are left out, so neither Tab nor
 * an arrow key leads to them. The rest keep their document order.
 */
const getItems = (container: HTMLElement): HTMLElement[] =>
  [...container.querySelectorAll<HTMLElement>(ITEM_SELECTOR)].filter(
    (item) => !item.matches(":disabled") && !item.closest("[hidden], [aria-hidden=true]"),
  );

/**
 * Secondary elements always get -1, because only items are passed as the tab stop. With undefined,
 * nothing in the list can be reached with Tab.
 */
function setTabStop(container: HTMLElement, tabStop: HTMLElement | undefined): void {
  for (const element of container.querySelectorAll<HTMLElement>(`${ITEM_SELECTOR}, ${SECONDARY_SELECTOR}`))
    element.tabIndex = element === tabStop ? 0 : -1;
}

/** Focuses the item that the Tab key would reach. */
export const focusTabStop = (container: HTMLElement): void =>
  container.querySelector<HTMLElement>(`${ITEM_SELECTOR}[tabindex="0"]`)?.focus({ preventScroll: true });

/** Returns the element that a key moves the focus to. The arrow keys wrap around. */
function getDestination(
  key: string,
  focusedElement: HTMLElement,
  items: HTMLElement[],
): HTMLElement | null | undefined {
  const row = focusedElement.closest(ROW_SELECTOR);
  // From a secondary element, the position is that of the item in its row, so the up and down
  // arrows continue from that row.
  const item = focusedElement.matches(SECONDARY_SELECTOR)
    ? row?.querySelector<HTMLElement>(ITEM_SELECTOR)
    : focusedElement;
  const index = item ? items.indexOf(item) : -1;
  // This stops an index of -1 from being used below, for example when the focus is on something
  // that isn't an available item.
  if (index < 0) return null;
  switch (key) {
    case "ArrowDown":
      // With three items, index 2 gives (2 + 1) % 3 = 0, the first item. ArrowUp needs no
      // remainder, because at(-1) is already the last item.
      return items[(index + 1) % items.length];
    case "ArrowUp":
      return items.at(index - 1);
    case "Home":
      return items[0];
    case "End":
      return items.at(-1);
    case "ArrowRight":
      // The right arrow only leads from an item to its row's secondary element, and the left arrow
      // only leads back.
      return focusedElement === item ? row?.querySelector<HTMLElement>(SECONDARY_SELECTOR) : null;
    case "ArrowLeft":
      return focusedElement === item ? null : item;
  }
}

/** Makes a list a single Tab stop. The arrow keys move through its items. */
export function useRovingFocus<T extends HTMLElement>(): RefObject<T | null> {
  const ref = useRef<T>(null);
  const lastFocused = useRef<HTMLElement>(null);

  // Update the items after every render, because they can appear and disappear.
  useLayoutEffect(() => {
    if (!ref.current) return;
    const items = getItems(ref.current);
    const current = items.find((item) => item.getAttribute("aria-current") === "page");
    // The last focused item comes first if it is still available, then the item of the current
    // page, then the first item.
    setTabStop(ref.current, items.find((item) => item === lastFocused.current) ?? current ?? items[0]);
  });

  useEffect(() => {
    const container = ref.current;
    if (!container) return;
    const onFocusIn = ({ target }: FocusEvent) => {
      // A secondary element isn't among the items, so focusing it leaves the tab stop where it
      // was.
      const item = getItems(container).find((candidate) => candidate === target);
      if (!item) return;
      lastFocused.current = item;
      // Moving the focus doesn't render the component by itself, so the layout effect can't be
      // relied on to update the tab stop here.
      setTabStop(container, item);
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (hasModifier(event) || event.defaultPrevented) return;
      const destination = getDestination(event.key, event.target as HTMLElement, getItems(container));
      // Without a destination the event is left alone, so other keys keep their usual effect.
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
