/**
 * Prevents bars and toast messages at the bottom of the window from covering each other. Bars stack in document order,
 * with the last one at the bottom. Other sticky elements use `--foot-occupied` as their distance from the bottom, and
 * messages use `--foot-clear`.
 */

import { isTypingTarget } from "../keyboard/page-keys.ts";

const GAP = 12;
/** If a bar is at least this far above the bottom edge, messages fit below it. */
const MESSAGE_ROOM = 120;
/** How far messages reach from the window's right edge. */
const MESSAGE_WIDTH = 380;
/** How much of the older messages is visible above the newest one. */
const MESSAGE_PILE = 28;
/** The height of the label above a field. */
const LABEL_ROOM = 20;

interface Standing {
  /** The space below the element, in pixels. */
  gap: number;
  /** Whether the element stacks with other bars. The footers of panels and dialogs don't stack. */
  stacks: boolean;
  /** Whether the element is in the middle of the window. Messages rarely cover it there. */
  isCentered?: boolean;
}

const standing = new Map<HTMLElement, Standing>();
/** How far above the bottom edge messages must be to keep the focused field visible. */
let fieldReach = 0;
let messages: HTMLElement | null = null;

const lowestFirst = ([a]: [Node, Standing], [b]: [Node, Standing]) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1;

/** Returns the distance from the bottom edge to the element's top, or 0 if messages fit below the element. */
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
  for (const [element, { gap, stacks, isCentered }] of [...standing].sort(lowestFirst)) {
    if (isCentered) continue;
    const height = element.offsetHeight && element.offsetHeight + gap;
    if (stacks) {
      element.style.bottom = `${occupied + gap}px`;
      occupied += height;
    }
    clear = Math.max(clear, occupied, height, reachOf(element));
  }
  for (const [element, { isCentered }] of standing)
    if (isCentered && element.getBoundingClientRect().right > window.innerWidth - MESSAGE_WIDTH)
      clear = Math.max(clear, reachOf(element, clear + MESSAGE_ROOM));
  setLength(document.documentElement, "--foot-occupied", occupied);
  // Set the property only on the messages, because setting it on the whole page would restyle everything when a sheet
  // opens.
  if (messages) setLength(messages, "--foot-clear", clear);
}

const MOVES = ["scroll", "resize"];
/** Use a single listener for all elements, so that they are measured together. */
const arrangeSoon = () => requestAnimationFrame(arrange);

const refFor = (how: Standing) => (element: HTMLElement | null) => {
  if (!element) return;
  const sizes = new ResizeObserver(arrange);
  standing.set(element, how);
  for (const place of [element, element.closest("aside, [role$=dialog]") ?? document.body])
    sizes.observe(place);
  for (const move of MOVES) window.addEventListener(move, arrangeSoon, { passive: true });
  // Place the messages again, because the new bar may have pushed them over the focused field.
  placeMessages();
  return () => {
    standing.delete(element);
    sizes.disconnect();
    if (standing.size === 0) for (const move of MOVES) window.removeEventListener(move, arrangeSoon);
    arrange();
  };
};

/** The `ref` for a sticky bar at the bottom edge of the window, such as a save bar. It sets the bar's `bottom`. */
export const footBar = refFor({ gap: 0, stacks: true });

/** The `ref` for a sticky bar that floats a little above the bottom, such as a tray or a bulk bar. */
export const floatingFootBar = refFor({ gap: GAP, stacks: true });

/** The `ref` for the footer of a side panel or sheet. Messages appear above it. */
export const panelFoot = refFor({ gap: GAP, stacks: false });

/** The `ref` for a dialog's buttons. In a small window, messages appear above the buttons instead of covering them. */
export const dialogFoot = refFor({ gap: 0, stacks: false, isCentered: true });

function placeMessages(): void {
  const isHeld = messages?.matches(":hover");
  if (!isHeld) fieldReach = 0;
  arrange();
  const newest = messages?.querySelector<HTMLElement>("[data-sonner-toast]");
  const focused = document.activeElement;
  if (isHeld || !newest || !focused || !isTypingTarget(focused)) return;
  // The message is still sliding in, so measure its list instead.
  const corner = newest.parentElement!.getBoundingClientRect();
  const { top, right, bottom } = focused.getBoundingClientRect();
  const height = newest.offsetHeight + MESSAGE_PILE;
  const isCovered = right > corner.left && top < corner.bottom && bottom > corner.bottom - height;
  if (!isCovered || top < height + LABEL_ROOM) return;
  fieldReach = Math.round(window.innerHeight - top) + LABEL_ROOM;
  arrange();
}

/**
 * The `ref` for the container of the toast messages. A message that would cover the focused field appears above the
 * field instead. Messages only move when a message or a bar appears, and never while the pointer is on them.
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
