const ANCHORS = ["[data-scroll-anchor]", '[data-slot="panel"], .ui-panel', "section"];

/** After a list moved to another page of results: brings its top back below the app's top bar.
    `control` is what was pressed, as a rule a paging button inside the list's panel. */
export function scrollListToTop(control: Element | null | undefined): void {
  const container = ANCHORS.map((anchor) => control?.closest(anchor)).find(Boolean);
  if (!container) return;
  const target =
    container.querySelector<HTMLElement>('[data-slot="table-frame"]') ?? (container as HTMLElement);

  requestAnimationFrame(() => {
    const root = getComputedStyle(document.documentElement);
    const barHeight = Number.parseFloat(root.getPropertyValue("--app-header-h")) || 0;
    if (target.getBoundingClientRect().top >= barHeight) return;
    const still = matchMedia("(prefers-reduced-motion: reduce)").matches;
    target.style.scrollMarginTop = `${barHeight + 12}px`;
    target.scrollIntoView({ block: "start", behavior: still ? "auto" : "smooth" });
  });
}
