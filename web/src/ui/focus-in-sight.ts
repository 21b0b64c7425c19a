/** The bar, head or pinned cell that lies over an element at a point. */
function coverAt(element: Element, x: number, y: number): Element | null {
  let above = document.elementFromPoint?.(x, y);
  for (; above && !above.contains(element); above = above.parentElement)
    if (!element.contains(above) && /sticky|fixed/.test(getComputedStyle(above).position)) return above;
  return null;
}

/** To the browser, what has the focus is in view also under something that sticks. This scrolls it clear. */
export function revealFocus(): void {
  const focused = document.activeElement;
  if (!focused) return;
  const { left, right, top, bottom, height } = focused.getBoundingClientRect();
  if (height > window.innerHeight / 2) return;
  const x = (Math.max(left, 0) + Math.min(right, window.innerWidth)) / 2;
  const cover = coverAt(focused, x, top + 1) ?? coverAt(focused, x, bottom - 1);
  if (!cover) return;
  const isPinnedCell = cover.parentElement === focused.closest("tr");
  focused.scrollIntoView(isPinnedCell ? { block: "nearest", inline: "center" } : { block: "center" });
}

/** Keeps what Tab leads to in sight, until the returned function is called. */
export function keepFocusInSight(): () => void {
  const onKeyDown = ({ key }: KeyboardEvent) => key === "Tab" && setTimeout(revealFocus);
  window.addEventListener("keydown", onKeyDown, true);
  return () => window.removeEventListener("keydown", onKeyDown, true);
}
