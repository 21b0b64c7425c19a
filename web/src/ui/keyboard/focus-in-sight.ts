/** A column that sticks follows the page only after some way. */
const MOST_TRIES = 8;
/** Milliseconds in which what Escape has closed gives the focus back. */
const RETURN_WITHIN = 500;

const staysInPlace = (element: Element) =>
  getComputedStyle(element).position === "sticky" || element.matches("[data-sonner-toast]");

/** The bar, head, pinned cell or message that lies over an element at a point. */
function coverAt(element: Element, x: number, y: number): Element | null {
  let above = document.elementFromPoint?.(x, y);
  for (; above && !above.contains(element); above = above.parentElement)
    if (!element.contains(above) && staysInPlace(above)) return above;
  return null;
}

/** To the browser, what has the focus is in view also under something that sticks. This scrolls it clear. */
export function revealFocus(): void {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || focused.offsetHeight > window.innerHeight / 2) return;
  // A dialog leads from its last stop to its first without scrolling.
  focused.scrollIntoView({ block: "nearest", inline: "nearest" });
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const { left, right, top, bottom } = focused.getBoundingClientRect();
    const x = (Math.max(left, 0) + Math.min(right, window.innerWidth)) / 2;
    const cover = [top + 1, (top + bottom) / 2, bottom - 1].map((y) => coverAt(focused, x, y)).find(Boolean);
    if (!cover && top > -1 && bottom < window.innerHeight + 1) return;
    const isPinnedCell = cover?.parentElement === focused.closest("tr");
    focused.scrollIntoView(isPinnedCell ? { block: "nearest", inline: "center" } : { block: "center" });
  }
}

/** Keeps what Tab leads to, and Escape back to, in sight, until the returned function is called. */
export function keepFocusInSight(): () => void {
  let returnsUntil = 0;
  function onKeyDown({ key }: KeyboardEvent): void {
    if (key === "Tab") setTimeout(revealFocus);
    returnsUntil = key === "Escape" ? performance.now() + RETURN_WITHIN : 0;
  }
  const onFocus = () => performance.now() < returnsUntil && setTimeout(revealFocus);

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  window.addEventListener("keydown", onKeyDown, options);
  window.addEventListener("focusin", onFocus, options);
  return () => listening.abort();
}
