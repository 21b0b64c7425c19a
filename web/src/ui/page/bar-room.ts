/** The space above and below a bar that sticks below the app's header, in pixels. */
const SPACE = 8;

/**
 * The `ref` for a bar that sticks below the app's header. It sets `--bar-room`, so that table headers in the
 * same container stick below the bar.
 */
export function keepBarRoom(bar: HTMLElement | null): (() => void) | undefined {
  const place = bar?.parentElement;
  if (!bar || !place) return;
  const observer = new ResizeObserver(() =>
    place.style.setProperty("--bar-room", `${bar.offsetHeight + 2 * SPACE}px`),
  );
  observer.observe(bar);
  return () => {
    observer.disconnect();
    place.style.removeProperty("--bar-room");
  };
}

/** Returns the height of the sticky bar above an element, or 0 if there is none. */
export const barRoomAt = (element: Element): number =>
  Number.parseFloat(getComputedStyle(element).getPropertyValue("--bar-room")) || 0;
