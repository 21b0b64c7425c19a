const CONTROL_SELECTOR =
  "a[href],button,input:not([type=hidden]),select,textarea,summary,[tabindex],[contenteditable=true]";

/** Returns the controls that Tab could stop at. Doesn't check whether they are visible, because that would be slow. */
export const findControls = (container: Element): HTMLElement[] =>
  [...container.querySelectorAll<HTMLElement>(CONTROL_SELECTOR)].filter(
    (control) => control.getAttribute("tabindex") !== "-1",
  );

/** Returns the controls that Tab stops at. */
export const findTabStops = (container: Element): HTMLElement[] =>
  findControls(container).filter(
    (control) =>
      !control.matches(":disabled") &&
      !control.closest("[inert],[aria-hidden=true]") &&
      control.checkVisibility(),
  );

/**
 * Makes Tab skip the controls that `getSkipped` returns, until the returned function is called. Their tab index only
 * changes while the focus moves, so React doesn't notice.
 */
export function skipOnTab(getSkipped: () => HTMLElement[]): () => void {
  /** The skipped controls, with their original tab index. */
  const originalTabIndexes = new Map<HTMLElement, string | null>();
  function restoreTabIndexes(): void {
    for (const [control, tabIndex] of originalTabIndexes)
      if (tabIndex === null) control.removeAttribute("tabindex");
      else control.setAttribute("tabindex", tabIndex);
    originalTabIndexes.clear();
  }

  function onKeyDown({ key }: KeyboardEvent): void {
    restoreTabIndexes();
    if (key !== "Tab") return;
    for (const control of getSkipped()) {
      originalTabIndexes.set(control, control.getAttribute("tabindex"));
      control.tabIndex = -1;
    }
  }

  const controller = new AbortController();
  const options = { capture: true, signal: controller.signal };
  window.addEventListener("keydown", onKeyDown, options);
  // Restore the tab indexes on the next focus event, not after a fixed time. After the page's last control, the focus
  // moves to the browser's own controls and only returns later.
  window.addEventListener("focusin", restoreTabIndexes, options);
  return () => {
    controller.abort();
    restoreTabIndexes();
  };
}
