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

  requestAnimationFrame(() => {
    const top = headerHeight() + barRoomAt(target);
    if (target.getBoundingClientRect().top >= top) return;
    target.style.scrollMarginTop = `${top + 12}px`;
    target.scrollIntoView({ block: "start", behavior: isMotionAllowed() ? "smooth" : "auto" });
  });
}
