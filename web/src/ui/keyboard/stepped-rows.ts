import { hasModifier, isFreeKey } from "./page-keys.ts";
import { controlsIn, passByOnTab, tabStops } from "./tab-stops.ts";

const STEPS: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** Returns the controls of a row. The row itself can be a button. */
const stopsOf = (row: Element) => (row instanceof HTMLButtonElement ? [row] : tabStops(row));

/**
 * Finds the corresponding control in another row: the one with the same text, or else the one that is closest
 * horizontally.
 */
function counterpartIn(row: Element, control: HTMLElement): HTMLElement | undefined {
  const offset = (stop: Element) =>
    Math.abs(stop.getBoundingClientRect().left - control.getBoundingClientRect().left);
  const stops = stopsOf(row).sort((a, b) => offset(a) - offset(b));
  return stops.find(({ textContent }) => textContent && textContent === control.textContent) ?? stops[0];
}

/**
 * Matches text fields that don't use the up and down arrow keys themselves, unlike date fields or fields with
 * suggestions.
 */
const PLAIN_FIELD = "input:is([type=text], :not([type])):not([list], [role=combobox])";

function isStepKey(event: KeyboardEvent, control: HTMLElement): boolean {
  if (!control.matches(PLAIN_FIELD)) return isFreeKey(event);
  return !(hasModifier(event) || event.shiftKey || event.isComposing || event.defaultPrevented);
}

/**
 * A `ref` for a list whose rows contain links, buttons or text fields. The up and down arrow keys move to the
 * corresponding control in the previous or next row. Tab goes through the current row and then leaves the list. For
 * rows with selects, use `TableRows`.
 */
export function steppedRows(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return;
  let current: Element | undefined;
  /** The field that just lost the focus because the user pressed Enter to save its value. */
  let left: HTMLElement | undefined;
  const rows = () => [...list.children];

  const stopPassing = passByOnTab(() => {
    const candidates = [current, list.querySelector(":scope > [aria-current]"), ...rows()];
    const entered = candidates.find((row) => row?.isConnected && stopsOf(row).length > 0);
    return controlsIn(list).filter((control) => !entered?.contains(control));
  });

  function follow({ target }: Event): void {
    current = rows().find((row) => row.contains(target as Node));
  }

  function step(event: KeyboardEvent): void {
    const by = STEPS[event.key];
    const isNowhere = document.activeElement === document.body;
    const control = (isNowhere && by && left) || (event.target as HTMLElement);
    left = isNowhere && event.key === "Enter" ? control : undefined;
    if (!by || !current?.contains(control) || !isStepKey(event, control)) return;
    const all = by > 0 ? rows() : rows().reverse();
    const next = all.slice(all.indexOf(current) + 1).find((row) => stopsOf(row).length > 0);
    if (!next) return;
    event.preventDefault();
    const field = counterpartIn(next, control);
    // Don't move to another kind of field. If the next row's costs are hidden, for example, the user would type a cost
    // into the field for units.
    if (control.matches(PLAIN_FIELD) && field?.matches(PLAIN_FIELD) && field.inputMode !== control.inputMode)
      return;
    field?.focus();
    // Select the text as Tab does, so that typing replaces it.
    if (field instanceof HTMLInputElement) field.select();
  }

  const listening = new AbortController();
  list.addEventListener("focusin", follow, listening);
  // Listen on the window, so that controls can handle the key first.
  window.addEventListener("keydown", step, listening);
  return () => {
    stopPassing();
    listening.abort();
  };
}
