/** Most systems treat two clicks within this time and distance as a double click. */
const MOST_MS = 500;
const MOST_PIXELS = 8;

const EVENTS = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

function controlOf(target: Element): Element {
  const control = target.closest(
    "a, button, input, label, select, summary, textarea, [role=option], [role^=menuitem], tr",
  );
  return (control instanceof HTMLLabelElement && control.control) || (control ?? target);
}

/** Describes what a control does right now, to detect whether the first click has changed it. */
const actionOf = (control: Element) =>
  control.matches("button, summary, [role^=menuitem]") &&
  [
    control.textContent,
    control.ariaLabel,
    control.ariaExpanded,
    control.ariaChecked,
    control.ariaPressed,
    control.closest("details")?.open,
  ].join("\n");

/**
 * Ignores the second click of a double click if it would hit something that the first click put under the pointer, such
 * as the next row's delete button or a dialog. Many people double-click everything.
 */
export function holdBackSecondClicks(): void {
  let first: { event: PointerEvent; control: Element; action: unknown } | undefined;
  let isAstray = false;

  function press(event: PointerEvent, target: Element) {
    const control = controlOf(target);
    const isSecond =
      first !== undefined &&
      event.timeStamp - first.event.timeStamp < MOST_MS &&
      Math.hypot(event.x - first.event.x, event.y - first.event.y) < MOST_PIXELS;
    isAstray = isSecond && (first?.control !== control || first.action !== actionOf(control));
    if (!isSecond) first = { event, control, action: actionOf(control) };
  }

  function judge(event: Event) {
    // Ignore clicks from the keyboard or from a script, because they aren't double clicks.
    if (!event.isTrusted || !(event instanceof MouseEvent) || !(event.target instanceof Element)) return;
    if (event.type === "click" && event.detail === 0) return;
    if (event.type === "pointerdown") press(event as PointerEvent, event.target);
    if (!isAstray) return;
    event.preventDefault();
    event.stopPropagation();
  }
  // A key press between two clicks means that the user intended both, so the second one isn't ignored.
  window.addEventListener("keydown", () => (first = undefined), { capture: true });
  for (const type of EVENTS) window.addEventListener(type, judge, { capture: true });
}
