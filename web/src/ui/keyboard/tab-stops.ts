const CONTROLS =
  "a[href],button,input:not([type=hidden]),select,textarea,summary,[tabindex],[contenteditable=true]";

/** What Tab could stop at inside an element, without asking the layout whether it shows. */
export const controlsIn = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => control.getAttribute("tabindex") !== "-1",
  );

/** Where Tab stops inside an element. */
export const tabStops = (place: Element): HTMLElement[] =>
  controlsIn(place).filter(
    (control) =>
      !control.matches(":disabled") &&
      !control.closest("[inert],[aria-hidden=true]") &&
      control.checkVisibility(),
  );

/**
 * Lets Tab pass by some controls, until the returned function is called. They step aside just until the focus
 * has moved, so what draws them need not know of it.
 */
export function passByOnTab(passed: () => HTMLElement[]): () => void {
  /** With the tab index that each had. */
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
  // No timer: around the page's end the focus goes by way of the browser, and arrives later.
  window.addEventListener("focusin", putBack, options);
  return () => {
    listening.abort();
    putBack();
  };
}
