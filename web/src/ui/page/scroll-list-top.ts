import { isMotionAllowed } from "../hooks/use-motion.ts";
import { barRoomAt } from "./bar-room.ts";
import { headerHeight } from "./header-height.ts";

const ANCHORS = ["[data-scroll-anchor]", '[data-slot="panel"], .ui-panel', "section"];

/**
 * After a list moved to another page of results: brings its top back below the app's header and bars. `control` is what
 * was pressed, as a rule a paging button inside the list's panel.
 */
export function scrollListToTop(control: Element | null | undefined): void {
  const container = ANCHORS.map((anchor) => control?.closest(anchor)).find(Boolean);
  if (!container) return;
  const target =
    container.querySelector<HTMLElement>('[data-slot="table-frame"]') ?? (container as HTMLElement);

  scrollBelowBars(target, (top, bars) => top < bars);
}

/** Where `isOff` finds the target's top to be out of place, for the height that the app's header and bars take. */
export function scrollBelowBars(target: HTMLElement, isOff: (top: number, bars: number) => boolean): void {
  requestAnimationFrame(() => {
    const bars = headerHeight() + barRoomAt(target);
    if (!isOff(target.getBoundingClientRect().top, bars)) return;
    target.style.scrollMarginTop = `${bars + 12}px`;
    target.scrollIntoView({ block: "start", behavior: isMotionAllowed() ? "smooth" : "auto" });
  });
}
