import { hasModifier, isFreeKey } from "./page-keys.ts";
import { controlsIn, passByOnTab, tabStops } from "./tab-stops.ts";

const STEPS: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** A row may be a button itself. */
const stopsOf = (row: Element) => (row instanceof HTMLButtonElement ? [row] : tabStops(row));

/** What reads the same in another row, or else stands most nearly in line. */
function counterpartIn(row: Element, control: HTMLElement): HTMLElement | undefined {
  const offset = (stop: Element) =>
    Math.abs(stop.getBoundingClientRect().left - control.getBoundingClientRect().left);
  const stops = stopsOf(row).sort((a, b) => offset(a) - offset(b));
  return stops.find(({ textContent }) => textContent && textContent === control.textContent) ?? stops[0];
}

/** Unlike a select, a date or a field with suggestions, it has no use for the arrows up and down. */
const PLAIN_FIELD = "input:is([type=text], :not([type])):not([list], [role=combobox])";

function isStepKey(event: KeyboardEvent, control: HTMLElement): boolean {
  if (!control.matches(PLAIN_FIELD)) return isFreeKey(event);
  return !(hasModifier(event) || event.shiftKey || event.isComposing || event.defaultPrevented);
}

/**
 * The `ref` of a list whose rows hold links, buttons and plain fields. Tab goes through one row and then leaves the
 * list; the arrows lead to the same place in the row above or below. Rows of selects want `TableRows`.
 */
export function steppedRows(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return;
  let current: Element | undefined;
  /** The field that the last key, Enter, has saved and left. */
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
    // Where the next row's costs are closed, a cost would be typed into its units.
    if (control.matches(PLAIN_FIELD) && field?.matches(PLAIN_FIELD) && field.inputMode !== control.inputMode)
      return;
    field?.focus();
    // As Tab does: what is typed takes the place of what stands there.
    if (field instanceof HTMLInputElement) field.select();
  }

  const listening = new AbortController();
  list.addEventListener("focusin", follow, listening);
  // On the window, so that a control with a use of its own for the key comes first.
  window.addEventListener("keydown", step, listening);
  return () => {
    stopPassing();
    listening.abort();
  };
}
