/** Most systems treat two clicks within this time and distance as a double click. */
const MAX_INTERVAL_MS = 500;
const MAX_DISTANCE_PX = 8;

const EVENTS = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

function findControl(target: Element): Element {
  const control = target.closest(
    "a, button, input, label, select, summary, textarea, [role=option], [role^=menuitem], tr",
  );
  if (control instanceof HTMLLabelElement && control.control) return control.control;
  return control ?? target;
}

/**
 * Describes what a control does right now, to detect whether the first click has changed it. Returns undefined for
 * controls that always do the same thing, such as links.
 */
const describeAction = (control: Element) =>
  control.matches("button, summary, [role^=menuitem]")
    ? [
        control.textContent,
        control.ariaLabel,
        control.ariaExpanded,
        control.ariaChecked,
        control.ariaPressed,
        control.closest("details")?.open,
      ].join("\n")
    : undefined;

/**
 * Ignores the second click of a double click if it would hit something that the first click put under the pointer, such
 * as the next row's delete button or a dialog. Many people double-click everything.
 */
export function blockAccidentalClicks(): void {
  let firstPress: { event: PointerEvent; control: Element; action?: string } | undefined;
  let isAccidental = false;

  function recordPress(event: PointerEvent, target: Element) {
    const control = findControl(target);
    const action = describeAction(control);
    const isSecondPress =
      firstPress !== undefined &&
      event.timeStamp - firstPress.event.timeStamp < MAX_INTERVAL_MS &&
      Math.hypot(event.x - firstPress.event.x, event.y - firstPress.event.y) < MAX_DISTANCE_PX;
    const isSameAction = firstPress?.control === control && firstPress.action === action;
    isAccidental = isSecondPress && !isSameAction;
    if (!isSecondPress) firstPress = { event, control, action };
  }

  function filterEvent(event: Event) {
    // Ignore clicks from the keyboard or from a script, because they aren't double clicks.
    if (!event.isTrusted || !(event instanceof MouseEvent) || !(event.target instanceof Element)) return;
    if (event.type === "click" && event.detail === 0) return;
    if (event.type === "pointerdown") recordPress(event as PointerEvent, event.target);
    if (!isAccidental) return;
    event.preventDefault();
    event.stopPropagation();
  }
  // A key press between two clicks means that the user intended both, so the second one isn't ignored.
  window.addEventListener("keydown", () => (firstPress = undefined), { capture: true });
  for (const type of EVENTS) window.addEventListener(type, filterEvent, { capture: true });
}
