import { findTabStops } from "./tab-stops.ts";

/** How long to wait before moving the focus, in ms, so that other code can move it to a better place first. */
const REFOCUS_DELAY_MS = 50;
/**
 * How long Enter and Space are ignored after the focus has moved, in ms. The user meant them for the control that
 * disappeared.
 */
const IGNORED_PRESS_MS = 400;

/**
 * The position of an element, described by all its ancestors up to `main`, with the closest first. `previous` is the
 * child that comes before the element. Ancestors outside `main` aren't included, so the focus stays on the page.
 */
type ElementPath = { parent: HTMLElement; previous: Element | null }[];

function getElementPath(element: Element): ElementPath {
  const { parentElement: parent, previousElementSibling: previous } = element;
  if (!parent || element.matches("main, body > *")) return [];
  return [{ parent, previous }, ...getElementPath(parent)];
}

/** The position of the element that last had the focus. `lastFocusPathOnPage` ignores dialogs, menus and the frame. */
let lastFocusPath: ElementPath = [];
let lastFocusPathOnPage: ElementPath = [];
let isUsingKeyboard = false;

/**
 * Moves the focus when the focused control has disappeared, to a control nearby or else to the surrounding element.
 * Returns the element that got the focus.
 */
function focusNear(path: ElementPath, text?: string): HTMLElement | null {
  const nearest = path.find(({ parent }) => parent.isConnected && parent.checkVisibility());
  if (!nearest) return null;
  const replacement = findReplacement(nearest, text);
  if (replacement) {
    ignoreEarlyPresses(replacement);
    replacement.focus();
    return replacement;
  }
  const container = nearest.parent;
  if (!container.hasAttribute("tabindex")) makeTemporarilyFocusable(container);
  container.focus({ preventScroll: true });
  return container;
}

/**
 * Finds a later control with the same text, or else the next control, or else the last one. The last control of the
 * whole page has nothing to do with the lost one, so then there is no replacement.
 */
function findReplacement(
  { parent: container, previous }: ElementPath[number],
  text: string | undefined,
): HTMLElement | undefined {
  const isNewPage = container.matches("main") && !previous?.isConnected;
  if (isNewPage) return undefined;
  const isAfterPosition = (stop: Element) =>
    !previous?.isConnected || previous.compareDocumentPosition(stop) === Node.DOCUMENT_POSITION_FOLLOWING;
  const stops = findTabStops(container);
  const following = stops.filter(isAfterPosition);
  const lastStop = container.matches("main") ? undefined : stops.at(-1);
  return following.find((stop) => text && stop.textContent === text) ?? following[0] ?? lastStop;
}

/** Moves a keyboard user's focus back to its last position on the page. Returns the element that now has the focus. */
export const restoreFocusOnPage = (): HTMLElement | null =>
  isUsingKeyboard ? focusNear(lastFocusPathOnPage) : null;

function ignoreEarlyPresses(control: HTMLElement): void {
  const focusTime = performance.now();
  function handleKeyDown(event: KeyboardEvent): void {
    const isEarly = event.repeat || event.timeStamp - focusTime < IGNORED_PRESS_MS;
    if (isEarly && (event.key === "Enter" || event.key === " ")) {
      event.preventDefault();
      event.stopPropagation();
    } else control.removeEventListener("keydown", handleKeyDown);
  }
  control.addEventListener("keydown", handleKeyDown);
}

function makeTemporarilyFocusable(element: HTMLElement): void {
  element.tabIndex = -1;
  element.addEventListener("blur", () => element.removeAttribute("tabindex"), { once: true });
}

/**
 * When the focused control disappears, moves a keyboard user's focus to the control next to it. Works until the
 * returned function is called.
 */
export function recoverLostFocus(): () => void {
  let lastFocused: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isSurroundingDialog = (element: Element | null) =>
    lastFocusPath.some(({ parent }) => parent === element && parent.matches("[role$=dialog]"));

  function trackFocus({ target }: Event): void {
    if (!(target instanceof Element)) return;
    // If the focused control disappears from a dialog, the dialog itself gets the focus. Treat this as a lost focus.
    if (lastFocused?.isConnected === false && isSurroundingDialog(target)) {
      scheduleCheck();
      return;
    }
    lastFocused = target;
    lastFocusPath = getElementPath(target);
    if (target.matches("main *")) lastFocusPathOnPage = lastFocusPath;
  }

  function checkFocus(): void {
    timer = undefined;
    const focused = document.activeElement;
    if (!lastFocused || (focused !== document.body && !isSurroundingDialog(focused))) return;
    const isGone =
      !lastFocused.isConnected || !lastFocused.checkVisibility() || lastFocused.matches(":disabled");
    const text = lastFocused.textContent;
    lastFocused = null;
    if (isGone && isUsingKeyboard && !focusNear(lastFocusPath, text)) restoreFocusOnPage();
  }
  function scheduleCheck(): void {
    if (lastFocused && isUsingKeyboard) timer ??= setTimeout(checkFocus, REFOCUS_DELAY_MS);
  }

  const controller = new AbortController();
  const options = { capture: true, signal: controller.signal };
  document.addEventListener("focusin", trackFocus, options);
  document.addEventListener("focusout", scheduleCheck, options);
  for (const type of ["keydown", "pointerdown"])
    window.addEventListener(type, () => (isUsingKeyboard = type === "keydown"), options);
  const observer = new MutationObserver(() => document.activeElement === document.body && scheduleCheck());
  observer.observe(document.body, { childList: true, subtree: true });
  return () => {
    controller.abort();
    observer.disconnect();
    clearTimeout(timer);
    isUsingKeyboard = false;
  };
}
