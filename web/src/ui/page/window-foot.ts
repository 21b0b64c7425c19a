/**
 * Prevents bars and toast messages at the bottom of the window from covering each other. Bars stack in document order,
 * with the last one at the bottom. Other sticky elements use `--foot-occupied` as their distance from the bottom, and
 * messages use `--foot-clear`.
 */

import { isTypingTarget } from "../keyboard/page-keys.ts";

const GAP = 12;
/** If a bar is at least this far above the bottom edge, messages fit below it. */
const MIN_MESSAGE_SPACE = 120;
/** How far messages reach from the window's right edge. */
const MESSAGE_WIDTH = 380;
/** How much of the older messages is visible above the newest one. */
const OLDER_MESSAGES_HEIGHT = 28;
/** The height of the label above a field. */
const LABEL_HEIGHT = 20;

interface FootPlacement {
  /** The space below the element, in pixels. */
  gap: number;
  /** Whether the element stacks with other bars. The footers of panels and dialogs don't stack. */
  isStacked: boolean;
  /** Whether the element is in the middle of the window. Messages rarely cover it there. */
  isCentered?: boolean;
}

const placements = new Map<HTMLElement, FootPlacement>();
/** How far above the bottom edge messages must be to keep the focused field visible. */
let fieldClearance = 0;
let messageContainer: HTMLElement | null = null;

const compareFromBottom = ([a]: [Node, FootPlacement], [b]: [Node, FootPlacement]) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1;

/** Returns the distance from the bottom edge to the element's top, or 0 if messages fit below the element. */
function getClearance(element: HTMLElement, minSpace = MIN_MESSAGE_SPACE): number {
  const { top, bottom } = element.getBoundingClientRect();
  const spaceBelow = window.innerHeight - bottom;
  return spaceBelow >= 0 && spaceBelow < minSpace ? Math.round(window.innerHeight - top) : 0;
}

function setPixelProperty({ style }: HTMLElement, name: string, pixels: number): void {
  if (style.getPropertyValue(name) !== `${pixels}px`) style.setProperty(name, `${pixels}px`);
}

/** Stacks the bars at the bottom edge. Returns the height of the stack. */
function stackBars(): number {
  let stackHeight = 0;
  for (const [element, { gap, isStacked }] of [...placements].sort(compareFromBottom)) {
    if (!isStacked) continue;
    element.style.bottom = `${stackHeight + gap}px`;
    stackHeight += getHeightWithGap(element, gap);
  }
  return stackHeight;
}

/** Returns 0 for a hidden element. */
const getHeightWithGap = (element: HTMLElement, gap: number) =>
  element.offsetHeight && element.offsetHeight + gap;

/** Returns how far above the bottom edge messages must be, so that they don't cover a bar or the focused field. */
function getMessageClearance(stackHeight: number): number {
  let clearance = Math.max(fieldClearance, stackHeight);
  for (const [element, { gap, isCentered }] of placements)
    if (!isCentered) clearance = Math.max(clearance, getHeightWithGap(element, gap), getClearance(element));
  // Check centered elements last, because the messages may already be above them.
  for (const [element, { isCentered }] of placements) {
    const reachesMessages = element.getBoundingClientRect().right > window.innerWidth - MESSAGE_WIDTH;
    if (isCentered && reachesMessages)
      clearance = Math.max(clearance, getClearance(element, clearance + MIN_MESSAGE_SPACE));
  }
  return clearance;
}

function arrangeBars(): void {
  const stackHeight = stackBars();
  const clearance = getMessageClearance(stackHeight);
  setPixelProperty(document.documentElement, "--foot-occupied", stackHeight);
  // Set the property only on the messages, because setting it on the whole page would restyle everything when a sheet
  // opens.
  if (messageContainer) setPixelProperty(messageContainer, "--foot-clear", clearance);
}

const MOVE_EVENTS = ["scroll", "resize"];
/** Use a single listener for all elements, so that they are measured together. */
const scheduleArrange = () => requestAnimationFrame(arrangeBars);

const createFootRef = (placement: FootPlacement) => (element: HTMLElement | null) => {
  if (!element) return;
  const resizeObserver = new ResizeObserver(arrangeBars);
  placements.set(element, placement);
  for (const observed of [element, element.closest("aside, [role$=dialog]") ?? document.body])
    resizeObserver.observe(observed);
  for (const move of MOVE_EVENTS) window.addEventListener(move, scheduleArrange, { passive: true });
  // Place the messages again, because the new bar may have pushed them over the focused field.
  placeMessages();
  return () => {
    placements.delete(element);
    resizeObserver.disconnect();
    if (placements.size === 0)
      for (const move of MOVE_EVENTS) window.removeEventListener(move, scheduleArrange);
    arrangeBars();
  };
};

/** The `ref` for a sticky bar at the bottom edge of the window, such as a save bar. It sets the bar's `bottom`. */
export const footBarRef = createFootRef({ gap: 0, isStacked: true });

/** The `ref` for a sticky bar that floats a little above the bottom, such as a tray or a bulk bar. */
export const floatingFootBarRef = createFootRef({ gap: GAP, isStacked: true });

/** The `ref` for the footer of a side panel or sheet. Messages appear above it. */
export const panelFootRef = createFootRef({ gap: GAP, isStacked: false });

/** The `ref` for a dialog's buttons. In a small window, messages appear above the buttons instead of covering them. */
export const dialogFootRef = createFootRef({ gap: 0, isStacked: false, isCentered: true });

function placeMessages(): void {
  const isHovered = messageContainer?.matches(":hover");
  // Move the messages back to their usual place first, to find out whether they would cover the field there.
  if (!isHovered) fieldClearance = 0;
  arrangeBars();
  const coveredField = isHovered ? null : findCoveredField();
  if (!coveredField) return;
  const { top } = coveredField.getBoundingClientRect();
  fieldClearance = Math.round(window.innerHeight - top) + LABEL_HEIGHT;
  arrangeBars();
}

/** Returns the focused field if the newest message covers it, and there is room for the messages above it. */
function findCoveredField(): Element | null {
  const newestMessage = messageContainer?.querySelector<HTMLElement>("[data-sonner-toast]");
  const field = document.activeElement;
  if (!newestMessage || !field || !isTypingTarget(field)) return null;
  // The message is still sliding in, so measure its list instead.
  const listArea = newestMessage.parentElement!.getBoundingClientRect();
  const { top, right, bottom } = field.getBoundingClientRect();
  const height = newestMessage.offsetHeight + OLDER_MESSAGES_HEIGHT;
  const isCovered = right > listArea.left && top < listArea.bottom && bottom > listArea.bottom - height;
  const hasRoomAbove = top >= height + LABEL_HEIGHT;
  return isCovered && hasRoomAbove ? field : null;
}

/**
 * The `ref` for the container of the toast messages. A message that would cover the focused field appears above the
 * field instead. Messages only move when a message or a bar appears, and never while the pointer is on them.
 */
export function messageContainerRef(element: HTMLElement | null) {
  if (!element) return;
  messageContainer = element;
  arrangeBars();
  const observer = new MutationObserver(placeMessages);
  observer.observe(element, { childList: true, characterData: true, subtree: true });
  return () => {
    messageContainer = null;
    observer.disconnect();
  };
}
