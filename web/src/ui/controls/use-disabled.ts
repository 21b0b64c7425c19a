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
 * Whether the fields below take nothing, as their form is being saved and then closes: what was changed now would be
 * lost. They can have the focus all the same, and buttons such as "Cancel" stay usable.
 */
export const Locked = createContext(false);

interface Control<Target> extends Pick<DOMAttributes<Target>, "onFocus" | "onBlur"> {
  disabled?: boolean;
  "aria-expanded"?: unknown;
}

function ignore(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Whether the key works the control, rather than the page around it. */
function isOwnKey({ key, currentTarget: control, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (key === "Enter" || key === " ") return true;
  if (control.matches("select, [role=combobox], [type=range], [type=radio]"))
    return key !== "Tab" && key !== "Escape" && !ctrlKey && !metaKey;
  return key === "ArrowDown" && control.matches("[aria-haspopup]");
}

/** Switches off what can't take the native attribute, or mustn't yet. */
export const IGNORES_PRESSES = {
  disabled: undefined,
  "aria-disabled": true,
  onClickCapture: ignore,
  onPointerDownCapture: ignore,
  onKeyDownCapture: (event: KeyboardEvent) => isOwnKey(event) && ignore(event),
};

/** `whileHeld` of a text field. It takes the focus, or what is typed would work the page as keys. */
export const TEXT_HELD = { readOnly: true, onPointerDownCapture: undefined };

/**
 * The attributes of a control that may be `disabled`. The native attribute would drop the focus, and with it
 * every key: until the control is left, it is only `aria-disabled`, ignores presses and has `whileHeld`.
 */
export function useDisabled<Target extends Element, Attributes>(
  attributes: Attributes & Control<Target>,
  whileHeld?: Partial<Attributes>,
  isLocked = use(Locked),
): Attributes {
  const { disabled, onFocus, onBlur } = attributes;
  const [hasFocus, setHasFocus] = useState(false);
  // What the control opened has borrowed the focus.
  if (attributes["aria-expanded"] === true && !hasFocus && !disabled) setHasFocus(true);
  return {
    ...attributes,
    onFocus(event: FocusEvent<Target>) {
      setHasFocus(true);
      onFocus?.(event);
    },
    onBlur(event: FocusEvent<Target>) {
      // It stays the active element when the whole window is left.
      setHasFocus(document.activeElement === event.target);
      onBlur?.(event);
    },
    ...((disabled ? hasFocus : isLocked) && { ...IGNORES_PRESSES, ...whileHeld }),
  };
}
