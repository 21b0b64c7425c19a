import type { ComponentProps, KeyboardEvent, PointerEvent, ReactNode } from "react";
import { hasModifier } from "../keyboard/page-keys.ts";
import { mergeClasses } from "../merge-classes.ts";
import { FIELD_CLASS } from "./input.tsx";
import { useDisabled } from "./use-disabled.ts";

/** The look of a native select. */
export const SELECT_CLASS = `${FIELD_CLASS} ui-chevron h-field cursor-pointer truncate pr-9 pl-3`;

export const NativeSelect = ({ className, ...attributes }: ComponentProps<"select">) => (
  <select
    data-slot="native-select"
    className={mergeClasses(SELECT_CLASS, className)}
    {...useDisabled(attributes)}
  />
);

/**
 * A letter would choose from the closed list. In the open one it marks what begins with it. Space and the arrows open
 * the list by themselves.
 */
function openByLetter(event: KeyboardEvent<HTMLSelectElement>): void {
  if (event.target !== event.currentTarget || event.key.length > 1 || event.key === " ") return;
  if (!hasModifier(event)) event.currentTarget.showPicker();
}

/** As in every menu, the pointer marks what Enter would choose. */
function markByPointer({ target }: PointerEvent): void {
  if (target instanceof HTMLOptionElement && target !== document.activeElement)
    target.focus({ preventScroll: true });
}

/**
 * A select whose choice is sent or paid for at once. Its keys open the list, and only Enter or a click chooses: no
 * option takes effect because somebody passed it.
 */
export const InstantSelect = (attributes: ComponentProps<"select">) => (
  <NativeSelect data-instant="" onKeyDown={openByLetter} onPointerMove={markByPointer} {...attributes} />
);

interface Option {
  value: unknown;
  label: ReactNode;
  disabled?: boolean;
}

export const Options = ({ of }: { of: readonly Option[] }) =>
  of.map(({ value, label, disabled }) => (
    <option key={String(value)} value={String(value)} disabled={disabled}>
      {label}
    </option>
  ));
