import { revealFocus } from "./focus-in-sight.ts";
import { isFreeKey } from "./page-keys.ts";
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

/**
 * The `ref` of a list whose rows only hold links and buttons. Tab goes through one row and then leaves the list;
 * the arrows lead to the same place in the row above or below. Rows of fields stay a form, where Tab goes on.
 */
export function steppedRows(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return;
  let current: Element | undefined;
  const rows = () => [...list.children];
  const isForm = () =>
    list.matches("tbody") && list.querySelector("input:not([type=checkbox]), select, textarea") !== null;

  const stopPassing = passByOnTab(() => {
    if (isForm()) return [];
    const candidates = [current, list.querySelector(":scope > [aria-current]"), ...rows()];
    const entered = candidates.find((row) => row?.isConnected && stopsOf(row).length > 0);
    return controlsIn(list).filter((control) => !entered?.contains(control));
  });

  function follow({ target }: Event): void {
    current = rows().find((row) => row.contains(target as Node));
  }

  function step(event: KeyboardEvent): void {
    const by = STEPS[event.key];
    const control = event.target as HTMLElement;
    if (!by || !current?.contains(control) || !isFreeKey(event) || isForm()) return;
    const all = by > 0 ? rows() : rows().reverse();
    const next = all.slice(all.indexOf(current) + 1).find((row) => stopsOf(row).length > 0);
    if (!next) return;
    event.preventDefault();
    counterpartIn(next, control)?.focus();
    revealFocus();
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
