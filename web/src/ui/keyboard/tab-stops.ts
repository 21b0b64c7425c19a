const CONTROLS =
  "a[href],button,input:not([type=hidden]),select,textarea,summary,[tabindex],[contenteditable=true]";

/** Returns the controls that Tab could stop at. Doesn't check whether they are visible, because that would be slow. */
export const controlsIn = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => control.getAttribute("tabindex") !== "-1",
  );

/** Returns the controls that Tab stops at. */
export const tabStops = (place: Element): HTMLElement[] =>
  controlsIn(place).filter(
    (control) =>
      !control.matches(":disabled") &&
      !control.closest("[inert],[aria-hidden=true]") &&
      control.checkVisibility(),
  );

/**
 * Makes Tab skip the controls that `passed` returns, until the returned function is called. Their tab index only
 * changes while the focus moves, so React doesn't notice.
 */
export function passByOnTab(passed: () => HTMLElement[]): () => void {
  /** The skipped controls, with their original tab index. */
  const aside = new Map<HTMLElement, string | null>();
  function putBack(): void {
    for (const [control, own] of aside)
      if (own === null) control.removeAttribute("tabindex");
      else control.setAttribute("tabindex", own);
    aside.clear();
  }

  function onKeyDown({ key }: KeyboardEvent): void {
    putBack();
    if (key !== "Tab") return;
    for (const control of passed()) {
      aside.set(control, control.getAttribute("tabindex"));
      control.tabIndex = -1;
    }
  }

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  window.addEventListener("keydown", onKeyDown, options);
  // Restore the tab indexes on the next focus event, not after a fixed time. After the page's last control, the focus
  // moves to the browser's own controls and only returns later.
  window.addEventListener("focusin", putBack, options);
  return () => {
    listening.abort();
    putBack();
  };
}
