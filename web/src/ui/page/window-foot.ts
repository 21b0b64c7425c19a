/**
 * What stands at the foot of the window. Bars stack in the order of the document, the last one lowest. Whatever
 * else sticks there stands on `--foot-occupied`, and messages on `--foot-clear`.
 */

import { isTypingTarget } from "../keyboard/page-keys.ts";

const GAP = 12;
/** A bar that ends higher above the window's edge than this leaves a message room below it. */
const MESSAGE_ROOM = 120;
/** How far messages reach from the window's right edge. */
const MESSAGE_WIDTH = 380;
/** How far older messages look out above the newest. */
const MESSAGE_PILE = 28;
/** What a field's label takes above it. */
const LABEL_ROOM = 20;

interface Standing {
  /** The free room below it, in pixels. */
  gap: number;
  /** Whether it is in the page's column, rather than beside or above it. */
  stacks: boolean;
  /** In the window's middle, where it only counts if a message would cover it. */
  isCentred?: boolean;
}

const standing = new Map<HTMLElement, Standing>();
/** How high the field reached that the messages gave way to. */
let fieldReach = 0;
let messages: HTMLElement | null = null;

const lowestFirst = ([a]: [Node, Standing], [b]: [Node, Standing]) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1;

/** How high it reaches where it rests above the edge, as at the page's end or in a side panel. */
function reachOf(element: HTMLElement, room = MESSAGE_ROOM): number {
  const { top, bottom } = element.getBoundingClientRect();
  const below = window.innerHeight - bottom;
  return below >= 0 && below < room ? Math.round(window.innerHeight - top) : 0;
}

function setLength({ style }: HTMLElement, name: string, pixels: number): void {
  if (style.getPropertyValue(name) !== `${pixels}px`) style.setProperty(name, `${pixels}px`);
}

function arrange(): void {
  let occupied = 0;
  let clear = fieldReach;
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
  setLength(document.documentElement, "--foot-occupied", occupied);
  // Set for the whole page, it would have all of it styled anew as a sheet opens.
  if (messages) setLength(messages, "--foot-clear", clear);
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
  // A bar that comes lifts the messages, perhaps onto the field that brought it.
  placeMessages();
  return () => {
    standing.delete(element);
    sizes.disconnect();
    if (standing.size === 0) for (const move of MOVES) window.removeEventListener(move, arrangeSoon);
    arrange();
  };
};

/** The `ref` of a `sticky` bar that lies on the window's edge, such as a save bar. It is given its `bottom`. */
export const footBar = refFor({ gap: 0, stacks: true });

/** The `ref` of a `sticky` bar that floats a little above what is below it, such as a tray or a bulk bar. */
export const floatingFootBar = refFor({ gap: GAP, stacks: true });

/** The `ref` of the foot of a side panel or a sheet: messages stand above it. */
export const panelFoot = refFor({ gap: GAP, stacks: false });

/** The `ref` of a dialog's buttons: messages stand above them where they come near the edge, in a small window. */
export const dialogFoot = refFor({ gap: 0, stacks: false, isCentred: true });

function placeMessages(): void {
  const isHeld = messages?.matches(":hover");
  if (!isHeld) fieldReach = 0;
  arrange();
  const newest = messages?.querySelector<HTMLElement>("[data-sonner-toast]");
  const focused = document.activeElement;
  if (isHeld || !newest || !focused || !isTypingTarget(focused)) return;
  // The message itself is still on its way in; its list is where it will stand.
  const corner = newest.parentElement!.getBoundingClientRect();
  const { top, right, bottom } = focused.getBoundingClientRect();
  const height = newest.offsetHeight + MESSAGE_PILE;
  const isCovered = right > corner.left && top < corner.bottom && bottom > corner.bottom - height;
  if (!isCovered || top < height + LABEL_ROOM) return;
  fieldReach = Math.round(window.innerHeight - top) + LABEL_ROOM;
  arrange();
}

/**
 * The `ref` of what holds the messages. One that would cover the field with the focus comes up above it, so the
 * page needn't move. That is settled as a message or a bar comes, and not while the pointer is on them.
 */
export function messageHolder(element: HTMLElement | null) {
  if (!element) return;
  messages = element;
  arrange();
  const changes = new MutationObserver(placeMessages);
  changes.observe(element, { childList: true, characterData: true, subtree: true });
  return () => {
    messages = null;
    changes.disconnect();
  };
}
