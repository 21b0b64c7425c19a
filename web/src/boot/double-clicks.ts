/** The time and way within which most systems take two clicks for one double click. */
const MOST_MS = 500;
const MOST_PIXELS = 8;

const EVENTS = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

function controlOf(target: Element): Element {
  const control = target.closest(
    "a, button, input, label, select, summary, textarea, [role=option], [role^=menuitem], tr",
  );
  return (control instanceof HTMLLabelElement && control.control) || (control ?? target);
}

/** What a control does, as far as it shows that: a press can open what it opened, or give it another meaning. */
const deedOf = (control: Element) =>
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
 * Many people double-click everything. The second half reaches only what the first has pressed, and not what that put
 * under the pointer: the next row's bin, a dialog's button, the ground that closes it.
 */
export function holdBackSecondClicks(): void {
  let first: { event: PointerEvent; control: Element; deed: unknown } | undefined;
  let isAstray = false;

  function press(event: PointerEvent, target: Element) {
    const control = controlOf(target);
    const isSecond =
      first !== undefined &&
      event.timeStamp - first.event.timeStamp < MOST_MS &&
      Math.hypot(event.x - first.event.x, event.y - first.event.y) < MOST_PIXELS;
    isAstray = isSecond && (first?.control !== control || first.deed !== deedOf(control));
    if (!isSecond) first = { event, control, deed: deedOf(control) };
  }

  function judge(event: Event) {
    // Neither a key's click nor a script's belongs to the pointer.
    if (!event.isTrusted || !(event instanceof MouseEvent) || !(event.target instanceof Element)) return;
    if (event.type === "click" && event.detail === 0) return;
    if (event.type === "pointerdown") press(event as PointerEvent, event.target);
    if (!isAstray) return;
    event.preventDefault();
    event.stopPropagation();
  }
  // Whoever types between two clicks means both.
  window.addEventListener("keydown", () => (first = undefined), { capture: true });
  for (const type of EVENTS) window.addEventListener(type, judge, { capture: true });
}
