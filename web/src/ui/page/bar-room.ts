/** The space above and below a bar that sticks under the app's header, in pixels. */
const SPACE = 8;

/** A ref for such a bar: the head of a table beside it sticks below the bar, by `--bar-room`. */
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

/** What such a bar covers above an element beside it; 0 without one. */
export const barRoomAt = (element: Element): number =>
  Number.parseFloat(getComputedStyle(element).getPropertyValue("--bar-room")) || 0;
