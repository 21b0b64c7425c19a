import { isMotionAllowed } from "../hooks/use-motion.ts";
import { getBarHeightAbove } from "./bar-height.ts";
import { getHeaderHeight } from "./header-height.ts";

const LIST_SELECTORS = ["[data-scroll-anchor]", '[data-slot="panel"], .ui-panel', "section"];

/**
 * Scrolls to the top of a list after the user changes its page. `control` is the button that was pressed, inside the
 * list.
 */
export function scrollListToTop(control: Element | null | undefined): void {
  const container = LIST_SELECTORS.map((selector) => control?.closest(selector)).find(Boolean);
  if (!container) return;
  const target =
    container.querySelector<HTMLElement>('[data-slot="table-frame"]') ?? (container as HTMLElement);

  scrollBelowBars(target, (top, barsHeight) => top < barsHeight);
}

/**
 * Scrolls an element to just below the app's header and bars, if `shouldScroll` returns true. `top` is the element's
 * current position, and `barsHeight` is the height of the header and bars.
 */
export function scrollBelowBars(
  target: HTMLElement,
  shouldScroll: (top: number, barsHeight: number) => boolean,
): void {
  requestAnimationFrame(() => {
    const barsHeight = getHeaderHeight() + getBarHeightAbove(target);
    if (!shouldScroll(target.getBoundingClientRect().top, barsHeight)) return;
    target.style.scrollMarginTop = `${barsHeight + 12}px`;
    target.scrollIntoView({ block: "start", behavior: isMotionAllowed() ? "smooth" : "auto" });
  });
}
