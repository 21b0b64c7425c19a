/** The space above and below a bar that sticks below the app's header, in pixels. */
const BAR_MARGIN = 8;

/**
 * The `ref` for a bar that sticks below the app's header. It sets `--bar-room`, so that table headers in the
 * same container stick below the bar.
 */
export function trackBarHeight(bar: HTMLElement | null): (() => void) | undefined {
  const container = bar?.parentElement;
  if (!bar || !container) return;
  const observer = new ResizeObserver(() =>
    container.style.setProperty("--bar-room", `${bar.offsetHeight + 2 * BAR_MARGIN}px`),
  );
  observer.observe(bar);
  return () => {
    observer.disconnect();
    container.style.removeProperty("--bar-room");
  };
}

/** Returns the height of the sticky bar above an element, or 0 if there is none. */
export const getBarHeightAbove = (element: Element): number =>
  Number.parseFloat(getComputedStyle(element).getPropertyValue("--bar-room")) || 0;
