import {
  createContext,
  type DOMAttributes,
  type FocusEvent,
  type KeyboardEvent,
  type SyntheticEvent,
  use,
  useState,
} from "react";

/**
 * Set by a form that closes after saving. It locks all fields inside during the save, because edits made in the
 * meantime would be lost. Locked fields can still get the focus, and buttons such as "Cancel" still work.
 */
export const LockedContext = createContext(false);

interface ControlAttributes<Target> extends Pick<DOMAttributes<Target>, "onFocus" | "onBlur"> {
  disabled?: boolean;
  "aria-expanded"?: unknown;
}

function ignoreEvent(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Whether the control itself uses this key, rather than the page. */
function isUsedByControl({ key, currentTarget: control, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (key === "Enter" || key === " ") return true;
  if (control.matches("select, [role=combobox], [type=range], [type=radio]"))
    return key !== "Tab" && key !== "Escape" && !ctrlKey && !metaKey;
  return key === "ArrowDown" && control.matches("[aria-haspopup]");
}

/**
 * Disables a control without the native `disabled` attribute, because links don't have one, and a focused button would
 * lose the focus.
 */
export const DISABLED_ATTRIBUTES = {
  disabled: undefined,
  "aria-disabled": true,
  onClickCapture: ignoreEvent,
  onPointerDownCapture: ignoreEvent,
  onKeyDownCapture: (event: KeyboardEvent) => isUsedByControl(event) && ignoreEvent(event),
};

/**
 * Use this as `overrides` for text fields. Users can still click into them, so that their typing doesn't trigger
 * shortcuts.
 */
export const DISABLED_TEXT_ATTRIBUTES = { readOnly: true, onPointerDownCapture: undefined };

interface DisabledOptions<Attributes> {
  /** Attributes that only a disabled control gets. */
  overrides?: Partial<Attributes>;
  /** Whether the form around the control locks it. */
  isLocked?: boolean;
}

/**
 * Returns the attributes for a control that can be `disabled`. The native attribute would take the focus away from a
 * focused control. Until the focus moves on, the control gets `aria-disabled` and the `overrides` instead, and ignores
 * input.
 */
export function useDisabled<Target extends Element, Attributes>(
  attributes: Attributes & ControlAttributes<Target>,
  { overrides, isLocked = use(LockedContext) }: DisabledOptions<Attributes> = {},
): Attributes {
  const { disabled, onFocus, onBlur } = attributes;
  const [hasFocus, setHasFocus] = useState(false);
  // If the focus has moved into the menu that this control opened, the control still counts as focused.
  if (attributes["aria-expanded"] === true && !hasFocus && !disabled) setHasFocus(true);
  const ignoresInput = disabled ? hasFocus : isLocked;
  return {
    ...attributes,
    onFocus(event: FocusEvent<Target>) {
      setHasFocus(true);
      onFocus?.(event);
    },
    onBlur(event: FocusEvent<Target>) {
      // If the whole window loses the focus, the control is still the active element, so it still counts as focused.
      setHasFocus(document.activeElement === event.target);
      onBlur?.(event);
    },
    ...(ignoresInput && { ...DISABLED_ATTRIBUTES, ...overrides }),
  };
}
