import { Search, X } from "lucide-react";
import { type KeyboardEvent as ReactKeyboardEvent, type RefObject, useRef } from "react";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { FILTER_SEARCH_MARK, findSearchField, isPageShortcut, useWindowKeys } from "../keyboard/page-keys.ts";

export interface FilterSearch {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
  /** The name for screen readers. By default, this is the placeholder. */
  label?: string;
  clearLabel?: string;
  /** Whether the "/" key focuses this field. */
  slash?: boolean;
}

/** The search box of a list. */
export function FilterSearch({
  value,
  onChange,
  placeholder,
  label = placeholder,
  clearLabel = "Clear the search",
  slash = true,
}: FilterSearch) {
  const field = useRef<HTMLInputElement>(null);
  useSlashKey(field, slash);

  const onKeyDown = (event: ReactKeyboardEvent) => {
    // Select the text, so that the next barcode scan replaces it.
    if (event.key === "Enter") field.current?.select();
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    if (value) onChange("");
    else field.current?.blur();
  };

  return (
    <div className="relative min-w-0 grow">
      <Search
        aria-hidden="true"
        className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-ink-3"
      />
      <Input
        ref={field}
        type="search"
        autoComplete="off"
        spellCheck={false}
        aria-label={label}
        placeholder={placeholder}
        className="h-8 text-ellipsis pr-9 pl-9 placeholder-shown:pr-2 [&::-webkit-search-cancel-button]:hidden"
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
        {...(slash && FILTER_SEARCH_MARK)}
      />
      {value && (
        <Button
          type="button"
          size="icon-xs"
          variant="plain"
          aria-label={clearLabel}
          className="absolute top-1 right-1"
          onClick={() => {
            onChange("");
            field.current?.focus();
          }}
        >
          <X aria-hidden="true" />
        </Button>
      )}
    </div>
  );
}

/** Focuses the field when the user presses "/". If the frame handles the key first, it focuses the same field. */
function useSlashKey(field: RefObject<HTMLInputElement | null>, isEnabled: boolean) {
  useWindowKeys((event) => {
    if (!isEnabled || event.key !== "/" || !isPageShortcut(event) || findSearchField() !== field.current)
      return;
    event.preventDefault();
    field.current?.focus();
  });
}
