import type { ComponentProps } from "react";
import { Input } from "#ui/controls/input.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { mergeClasses } from "#ui/merge-classes.ts";

interface AsinInputProps extends Omit<ComponentProps<typeof Input>, "onChange"> {
  /** Gets the text in capitals. */
  onChange: (text: string) => void;
}

export const AsinInput = ({ onChange, className, ...attributes }: AsinInputProps) => (
  <Input
    {...PAGE_SEARCH_MARK}
    placeholder="B0…"
    maxLength={10}
    autoComplete="off"
    spellCheck={false}
    className={mergeClasses("font-mono", className)}
    onChange={({ target }) => {
      // A value that is written anew sends the caret to the end.
      const { selectionStart, selectionEnd } = target;
      target.value = target.value.toUpperCase();
      target.setSelectionRange(selectionStart, selectionEnd);
      onChange(target.value);
    }}
    {...attributes}
  />
);
