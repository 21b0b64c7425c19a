import { tabStops } from "./tab-stops.ts";

/** How long to wait before moving the focus, in ms, so that other code can move it to a better place first. */
const WAIT = 50;
/**
 * How long Enter and Space are ignored after the focus has moved, in ms. The user meant them for the control that
 * disappeared.
 */
const SECOND_PRESS = 400;

/**
 * The position of an element, described by all its ancestors up to `main`, with the closest first. `after` is the child
 * that comes before the element. Ancestors outside `main` aren't included, so the focus stays on the page.
 */
type Place = { holder: HTMLElement; after: Element | null }[];

function placeOf(element: Element): Place {
  const { parentElement: holder, previousElementSibling: after } = element;
  if (!holder || element.matches("main, body > *")) return [];
  return [{ holder, after }, ...placeOf(holder)];
}

/** The position of the element that last had the focus. `lastPlaceOnPage` ignores dialogs, menus and the frame. */
let lastPlace: Place = [];
let lastPlaceOnPage: Place = [];
let byKeyboard = false;

/**
 * Moves the focus when the focused control has disappeared. Prefers a later control with the same text, then the next
 * control, then the previous one, and finally the surrounding element.
 */
function focusNear(place: Place, words?: string): HTMLElement | null {
  const standing = place.find(({ holder }) => holder.isConnected && holder.checkVisibility());
  if (!standing) return null;
  const { holder, after } = standing;
  const follows = (stop: Element) =>
    !after?.isConnected || after.compareDocumentPosition(stop) === Node.DOCUMENT_POSITION_FOLLOWING;

  const isNewPage = holder.matches("main") && !after?.isConnected;
  const stops = isNewPage ? [] : tabStops(holder);
  const following = stops.filter(follows);
  const heir = following.find((stop) => words && stop.textContent === words) ?? following[0] ?? stops.at(-1);
  if (heir) ignoreSecondPress(heir);
  else if (!holder.hasAttribute("tabindex")) lendTabIndex(holder);
  (heir ?? holder).focus({ preventScroll: !heir });
  return heir ?? holder;
}

/** Moves a keyboard user's focus back to its last position on the page. Returns the element that now has the focus. */
export const resumeOnPage = (): HTMLElement | null => (byKeyboard ? focusNear(lastPlaceOnPage) : null);

function ignoreSecondPress(heir: HTMLElement): void {
  const since = performance.now();
  function judge(event: KeyboardEvent): void {
    const isEarly = event.repeat || event.timeStamp - since < SECOND_PRESS;
    if (isEarly && (event.key === "Enter" || event.key === " ")) {
      event.preventDefault();
      event.stopPropagation();
    } else heir.removeEventListener("keydown", judge);
  }
  heir.addEventListener("keydown", judge);
}

function lendTabIndex(holder: HTMLElement): void {
  holder.tabIndex = -1;
  holder.addEventListener("blur", () => holder.removeAttribute("tabindex"), { once: true });
}

/**
 * When the focused control disappears, moves a keyboard user's focus to the control next to it. Works until the
 * returned function is called.
 */
export function catchLostFocus(): () => void {
  let last: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isAround = (element: Element | null) =>
    lastPlace.some(({ holder }) => holder === element && holder.matches("[role$=dialog]"));

  function follow({ target }: Event): void {
    if (!(target instanceof Element)) return;
    // If the focused control disappears from a dialog, the dialog itself gets the focus. Treat this as a lost focus.
    if (last?.isConnected === false && isAround(target)) {
      checkSoon();
      return;
    }
    last = target;
    lastPlace = placeOf(target);
    if (target.matches("main *")) lastPlaceOnPage = lastPlace;
  }

  function check(): void {
    timer = undefined;
    const focused = document.activeElement;
    if (!last || (focused !== document.body && !isAround(focused))) return;
    const isGone = !last.isConnected || !last.checkVisibility() || last.matches(":disabled");
    const words = last.textContent;
    last = null;
    if (isGone && byKeyboard && !focusNear(lastPlace, words)) resumeOnPage();
  }
  function checkSoon(): void {
    if (last && byKeyboard) timer ??= setTimeout(check, WAIT);
  }

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  document.addEventListener("focusin", follow, options);
  document.addEventListener("focusout", checkSoon, options);
  for (const type of ["keydown", "pointerdown"])
    window.addEventListener(type, () => (byKeyboard = type === "keydown"), options);
  const changes = new MutationObserver(() => document.activeElement === document.body && checkSoon());
  changes.observe(document.body, { childList: true, subtree: true });
  return () => {
    listening.abort();
    changes.disconnect();
    clearTimeout(timer);
    byKeyboard = false;
  };
}
