import { hasModifier, isShortcutKey } from "./page-keys.ts";
import { findControls, findTabStops, skipOnTab } from "./tab-stops.ts";

const DIRECTIONS: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** Returns the controls of a row. The row itself can be a button. */
const getRowStops = (row: Element) => (row instanceof HTMLButtonElement ? [row] : findTabStops(row));

/**
 * Finds the corresponding control in another row: the one with the same text, or else the one that is closest
 * horizontally.
 */
function findCounterpart(row: Element, control: HTMLElement): HTMLElement | undefined {
  const getDistance = (stop: Element) =>
    Math.abs(stop.getBoundingClientRect().left - control.getBoundingClientRect().left);
  const stops = getRowStops(row).sort((a, b) => getDistance(a) - getDistance(b));
  return stops.find(({ textContent }) => textContent && textContent === control.textContent) ?? stops[0];
}

/**
 * Matches text fields that don't use the up and down arrow keys themselves, unlike date fields or fields with
 * suggestions.
 */
const PLAIN_FIELD = "input:is([type=text], :not([type])):not([list], [role=combobox])";

function isNavigationKey(event: KeyboardEvent, control: HTMLElement): boolean {
  if (!control.matches(PLAIN_FIELD)) return isShortcutKey(event);
  return !(hasModifier(event) || event.shiftKey || event.isComposing || event.defaultPrevented);
}

/**
 * A `ref` for a list whose rows contain links, buttons or text fields. The up and down arrow keys move to the
 * corresponding control in the previous or next row. Tab goes through the current row and then leaves the list. For
 * rows with selects, use `TableRows`.
 */
export function enableRowNavigation(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return;
  let currentRow: Element | undefined;
  /** The field that just lost the focus because the user pressed Enter to save its value. */
  let blurredField: HTMLElement | undefined;
  const getRows = () => [...list.children];

  const stopSkipping = skipOnTab(() => {
    const candidates = [currentRow, list.querySelector(":scope > [aria-current]"), ...getRows()];
    const entryRow = candidates.find((row) => row?.isConnected && getRowStops(row).length > 0);
    return findControls(list).filter((control) => !entryRow?.contains(control));
  });

  function trackCurrentRow({ target }: Event): void {
    currentRow = getRows().find((row) => row.contains(target as Node));
  }

  /** Returns the control that a key belongs to. An arrow key right after Enter belongs to the field it blurred. */
  function findKeyControl(event: KeyboardEvent): HTMLElement {
    const target = event.target as HTMLElement;
    const previousField = blurredField;
    blurredField = undefined;
    if (document.activeElement !== document.body) return target;
    if (event.key === "Enter") blurredField = target;
    return previousField && DIRECTIONS[event.key] ? previousField : target;
  }

  function findNextRow(row: Element, direction: number): Element | undefined {
    const rows = direction > 0 ? getRows() : getRows().reverse();
    const followingRows = rows.slice(rows.indexOf(row) + 1);
    return followingRows.find((other) => getRowStops(other).length > 0);
  }

  function handleKeyDown(event: KeyboardEvent): void {
    const control = findKeyControl(event);
    const direction = DIRECTIONS[event.key];
    if (!direction || !currentRow?.contains(control) || !isNavigationKey(event, control)) return;
    const nextRow = findNextRow(currentRow, direction);
    if (!nextRow) return;
    event.preventDefault();
    const counterpart = findCounterpart(nextRow, control);
    // Don't move to another kind of field. If the next row's costs are hidden, for example, the user would type a cost
    // into the field for units.
    if (
      control.matches(PLAIN_FIELD) &&
      counterpart?.matches(PLAIN_FIELD) &&
      counterpart.inputMode !== control.inputMode
    )
      return;
    counterpart?.focus();
    // Select the text as Tab does, so that typing replaces it.
    if (counterpart instanceof HTMLInputElement) counterpart.select();
  }

  const controller = new AbortController();
  list.addEventListener("focusin", trackCurrentRow, controller);
  // Listen on the window, so that controls can handle the key first.
  window.addEventListener("keydown", handleKeyDown, controller);
  return () => {
    stopSkipping();
    controller.abort();
  };
}
