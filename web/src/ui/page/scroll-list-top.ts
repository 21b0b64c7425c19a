import { isMotionAllowed } from "../hooks/use-motion.ts";
import { barRoomAt } from "./bar-room.ts";
import { headerHeight } from "./header-height.ts";

const ANCHORS = ["[data-scroll-anchor]", '[data-slot="panel"], .ui-panel', "section"];

/**
 * Scrolls to the top of a list after the user changes its page. `control` is the button that was pressed, inside the
 * list.
 */
export function scrollListToTop(control: Element | null | undefined): void {
  const container = ANCHORS.map((anchor) => control?.closest(anchor)).find(Boolean);
  if (!container) return;
  const target =
    container.querySelector<HTMLElement>('[data-slot="table-frame"]') ?? (container as HTMLElement);

  scrollBelowBars(target, (top, bars) => top < bars);
}

/**
 * Scrolls an element to just below the app's header and bars, if `isOff` returns true. `top` is the element's current
 * position, and `bars` is the height of the header and bars.
 */
export function scrollBelowBars(target: HTMLElement, isOff: (top: number, bars: number) => boolean): void {
  requestAnimationFrame(() => {
    const bars = headerHeight() + barRoomAt(target);
    if (!isOff(target.getBoundingClientRect().top, bars)) return;
    target.style.scrollMarginTop = `${bars + 12}px`;
    target.scrollIntoView({ block: "start", behavior: isMotionAllowed() ? "smooth" : "auto" });
  });
}
