import type { ComponentProps } from "react";
import { Input } from "#ui/controls/input.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { mergeClasses } from "#ui/merge-classes.ts";

interface AsinInputProps extends Omit<ComponentProps<typeof Input>, "onChange"> {
  /** Receives the text in uppercase. */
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
      // Setting the value moves the cursor to the end, so restore its position.
      const { selectionStart, selectionEnd } = target;
      target.value = target.value.toUpperCase();
      target.setSelectionRange(selectionStart, selectionEnd);
      onChange(target.value);
    }}
    {...attributes}
  />
);
