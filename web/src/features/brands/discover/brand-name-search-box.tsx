import { useQuery } from "@tanstack/react-query";
import { type KeyboardEvent, useRef, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { BrandSuggestion } from "#core/api/records/brands.ts";
import { formatInteger } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { NAME_SEARCH_LIMIT } from "#ui/limits.ts";
import { MENU_ITEM, MENU_LABEL, MENU_PANEL } from "#ui/overlay/menu-styles.ts";

const CLOSE_MS = 150;
/** The last entry of the list, which searches for the typed text. */
const SEARCH = Symbol();
const SOURCE_LABELS = {
  researched: "Researched",
  watchlist: "On your watchlist",
  observed: "Observed by you",
};

const noteOf = ({ source, products }: BrandSuggestion) =>
  SOURCE_LABELS[source] + (typeof products === "number" ? ` · ${formatInteger(products)} products` : "");

/** Returns no suggestions until those for the current text have loaded. */
function useSuggestions(text: string, isOpen: boolean): BrandSuggestion[] {
  const asked = useDebouncedValue(text, 250);
  const { data = [] } = useQuery({
    queryKey: qk.brandAutocomplete(asked),
    queryFn: () => endpoints.brandAutocomplete(asked),
    enabled: isOpen && asked.length >= 2,
    staleTime: 60_000,
  });
  return asked === text ? data : [];
}

interface BrandNameSearchBoxProps {
  value: string;
  onChange: (text: string) => void;
  onSubmit: (text: string) => void;
  sourceLabel: string;
}

export function BrandNameSearchBox({ value, onChange, onSubmit, sourceLabel }: BrandNameSearchBoxProps) {
  const text = value.trim();
  const [isOpen, setOpen] = useState(false);
  /** The brand of the highlighted suggestion, `SEARCH`, or null. An index would be wrong once more suggestions load. */
  const [marked, setMarked] = useState<string | symbol | null>(null);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const suggestions = useSuggestions(text, isOpen);
  const isListed = isOpen && text.length >= 2;
  const entries = [
    ...suggestions.map((suggestion) => ({
      id: suggestion.brand,
      label: suggestion.brand,
      note: noteOf(suggestion),
    })),
    { id: SEARCH, label: `Search ${sourceLabel} for “${text}”`, note: null },
  ];
  const place = entries.findIndex(({ id }) => id === marked);

  function show(open: boolean): void {
    clearTimeout(closing.current);
    setOpen(open);
    setMarked(null);
  }

  function choose(entry: string | symbol | undefined): void {
    const brand = typeof entry === "string" ? entry : undefined;
    if (brand) onChange(brand);
    show(false);
    onSubmit(brand ?? value);
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return;
    const { key } = event;
    const count = entries.length;
    const mark = (index: number) => setMarked(entries[(index + count) % count]!.id);
    if (key === "Enter") choose(isListed ? entries[place]?.id : undefined);
    else if (key === "Escape" && isListed) show(false);
    else if (key === "ArrowDown") mark(place + 1);
    else if (key === "ArrowUp") mark(place < 0 ? count - 2 : place - 1);
    else return;
    if (key.startsWith("Arrow")) setOpen(true);
    event.preventDefault();
  }

  return (
    <div className="relative">
      <Input
        role="combobox"
        aria-label="Brand name"
        aria-autocomplete="list"
        aria-expanded={isListed}
        aria-controls="brand-suggestions"
        aria-activedescendant={isListed && place >= 0 ? `brand-option-${place}` : undefined}
        placeholder="Any brand name, even one you've never seen"
        autoComplete="off"
        maxLength={NAME_SEARCH_LIMIT}
        className="h-9"
        value={value}
        onChange={({ target }) => {
          onChange(target.value);
          show(true);
        }}
        onFocus={() => show(true)}
        onBlur={() => {
          closing.current = setTimeout(() => show(false), CLOSE_MS);
        }}
        onKeyDown={onKeyDown}
        {...PAGE_SEARCH_MARK}
      />
      {isListed && (
        <div
          id="brand-suggestions"
          role="listbox"
          aria-label="Brand suggestions"
          className={`${MENU_PANEL} absolute inset-x-0 top-full mt-1`}
          // Keeps the focus in the text field.
          onMouseDown={(event) => event.preventDefault()}
        >
          {suggestions.length > 0 && (
            <div aria-hidden="true" className={MENU_LABEL}>
              From brands you know
            </div>
          )}
          {entries.map(({ id, label, note }, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the box has the keys
            <div
              key={label}
              id={`brand-option-${index}`}
              role="option"
              tabIndex={-1}
              aria-selected={index === place}
              data-highlighted={index === place ? "" : undefined}
              className={`${MENU_ITEM} hover:bg-hover`}
              onClick={() => choose(id)}
            >
              <span className="truncate">{label}</span>{" "}
              {note && <span className="ml-auto shrink-0 text-ink-3 text-label">{note}</span>}
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
