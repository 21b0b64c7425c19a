/**
 * What stands at the foot of the window. Bars stack in the order of the document, the last one lowest. Whatever
 * else sticks there stands on `--foot-occupied`, and messages on `--foot-clear`.
 */

const GAP = 12;
/** A bar that ends higher above the window's edge than this leaves a message room below it. */
const MESSAGE_ROOM = 120;
/** How far messages reach from the window's right edge. */
const MESSAGE_WIDTH = 380;

interface Standing {
  /** The free room below it, in pixels. */
  gap: number;
  /** Whether it is in the page's column, rather than beside or above it. */
  stacks: boolean;
  /** In the window's middle, where it only counts if a message would cover it. */
  isCentred?: boolean;
}

const standing = new Map<HTMLElement, Standing>();

const lowestFirst = ([a]: [Node, Standing], [b]: [Node, Standing]) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1;

/** How high it reaches where it rests above the edge, as at the page's end or in a side panel. */
function reachOf(element: HTMLElement, room = MESSAGE_ROOM): number {
  const { top, bottom } = element.getBoundingClientRect();
  const below = window.innerHeight - bottom;
  return below >= 0 && below < room ? Math.round(window.innerHeight - top) : 0;
}

function arrange(): void {
  let occupied = 0;
  let clear = 0;
  for (const [element, { gap, stacks, isCentred }] of [...standing].sort(lowestFirst)) {
    if (isCentred) continue;
    const height = element.offsetHeight && element.offsetHeight + gap;
    if (stacks) {
      element.style.bottom = `${occupied + gap}px`;
      occupied += height;
    }
    clear = Math.max(clear, occupied, height, reachOf(element));
  }
  for (const [element, { isCentred }] of standing)
    if (isCentred && element.getBoundingClientRect().right > window.innerWidth - MESSAGE_WIDTH)
      clear = Math.max(clear, reachOf(element, clear + MESSAGE_ROOM));
  const { style } = document.documentElement;
  style.setProperty("--foot-occupied", `${occupied}px`);
  style.setProperty("--foot-clear", `${clear}px`);
}

const MOVES = ["scroll", "resize"];
/** One listener for all that stand, so that they are measured once a frame. */
const arrangeSoon = () => requestAnimationFrame(arrange);

const refFor = (how: Standing) => (element: HTMLElement | null) => {
  if (!element) return;
  const sizes = new ResizeObserver(arrange);
  standing.set(element, how);
  for (const place of [element, element.closest("aside, [role$=dialog]") ?? document.body])
    sizes.observe(place);
  for (const move of MOVES) window.addEventListener(move, arrangeSoon, { passive: true });
  arrange();
  return () => {
    standing.delete(element);
    sizes.disconnect();
    if (standing.size === 0) for (const move of MOVES) window.removeEventListener(move, arrangeSoon);
    arrange();
  };
};

/** The `ref` of a `sticky` bar that lies on the window's edge, such as a save bar. It is given its `bottom`. */
export const footBar = refFor({ gap: 0, stacks: true });

/** The same for a bar that floats a little above what is below it, such as a tray or a bulk bar. */
export const floatingFootBar = refFor({ gap: GAP, stacks: true });

/** The `ref` of the foot of a side panel or a sheet: messages stand above it. */
export const panelFoot = refFor({ gap: GAP, stacks: false });

/** The same for the buttons of a dialog, which come near the edge in a small window. */
export const dialogFoot = refFor({ gap: 0, stacks: false, isCentred: true });
