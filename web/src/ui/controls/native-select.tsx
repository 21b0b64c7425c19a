import type { ComponentProps, KeyboardEvent, PointerEvent, ReactNode } from "react";
import { hasModifier } from "../keyboard/page-keys.ts";
import { mergeClasses } from "../merge-classes.ts";
import { FIELD_CLASS } from "./input.tsx";
import { useDisabled } from "./use-disabled.ts";

export const SELECT_CLASS = `${FIELD_CLASS} ui-chevron h-field cursor-pointer truncate pr-9 pl-3`;

export const NativeSelect = ({ className, ...attributes }: ComponentProps<"select">) => (
  <select
    data-slot="native-select"
    className={mergeClasses(SELECT_CLASS, className)}
    {...useDisabled(attributes)}
  />
);

/**
 * Opens the list when the user types a letter. Otherwise, the letter would change the value while the list is closed.
 * Space and the arrow keys already open the list.
 */
function openOnLetter(event: KeyboardEvent<HTMLSelectElement>): void {
  const isCharacter = event.key.length === 1 && event.key !== " ";
  if (event.target !== event.currentTarget || !isCharacter || hasModifier(event)) return;
  event.currentTarget.showPicker();
}

/** Highlights the option under the pointer, so that Enter chooses it, as in other menus. */
function focusHoveredOption({ target }: PointerEvent): void {
  if (target instanceof HTMLOptionElement && target !== document.activeElement)
    target.focus({ preventScroll: true });
}

/**
 * A select for choices that are saved or paid for immediately. The keys only highlight options. Nothing takes effect
 * until the user presses Enter or clicks an option.
 */
export const InstantSelect = (attributes: ComponentProps<"select">) => (
  <NativeSelect data-instant="" onKeyDown={openOnLetter} onPointerMove={focusHoveredOption} {...attributes} />
);

interface Option {
  value: unknown;
  label: ReactNode;
  disabled?: boolean;
}

export const SelectOptions = ({ options }: { options: readonly Option[] }) =>
  options.map(({ value, label, disabled }) => (
    <option key={String(value)} value={String(value)} disabled={disabled}>
      {label}
    </option>
  ));
