/*
 * A text field for a brand name with a list of suggestions and a last entry that searches for the
 * text as typed. The parent owns the text, while this component owns whether the list is open and
 * which entry is highlighted. Typing updates the parent and opens the list, and after a short
 * pause suggestions are fetched. Enter or a click passes through one submit function, which closes
 * the list and reports the final name.
 */
import { useQuery } from "@tanstack/react-query";
import { type KeyboardEvent, useRef, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { NAME_SEARCH_LIMIT } from "#core/api/limits.ts";
import type { BrandSuggestion } from "#core/api/records/brands.ts";
import { formatInteger } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { MENU_ITEM, MENU_LABEL, MENU_PANEL } from "#ui/overlay/menu-styles.ts";

/**
 * Delays closing after the field loses focus. If the focus returns within this time, `setListOpen`
 * cancels the timer and the list stays open.
 */
const CLOSE_DELAY_MS = 150;
/** The last entry of the list, which searches for the typed text. */
const SEARCH_ENTRY_ID = Symbol();
/**
 * The keys must match the `source` values of a suggestion, because `describeSuggestion` looks the
 * label up directly.
 */
const SOURCE_LABELS = {
  researched: "Researched",
  watchlist: "On your watchlist",
  observed: "Observed by you",
};

const describeSuggestion = ({ source, products }: BrandSuggestion) =>
  SOURCE_LABELS[source] + (typeof products === "number" ? ` · ${formatInteger(products)} products` : "");

/** Returns no suggestions until those for the current text have loaded. */
function useSuggestions(text: string, isOpen: boolean): BrandSuggestion[] {
  // The request waits until the text has been unchanged for 250 ms, so typing "kitchen" quickly
  // asks once and not for each letter.
  const debouncedText = useDebouncedValue(text, 250);
  const { data = [] } = useQuery({
    queryKey: qk.brandAutocomplete(debouncedText),
    queryFn: () => endpoints.brandAutocomplete(debouncedText),
    enabled: isOpen && debouncedText.length >= 2,
    staleTime: 60_000,
  });
  // During the pause, `data` still belongs to the older text. With "so" loaded and "son" typed,
  // the list stays empty until the debounced text has caught up.
  return debouncedText === text ? data : [];
}

interface BrandNameSearchBoxProps {
  value: string;
  onChange: (text: string) => void;
  onSubmit: (text: string) => void;
  sourceLabel: string;
}

export function BrandNameSearchBox({ value, onChange, onSubmit, sourceLabel }: BrandNameSearchBoxProps) {
  // The trimmed text drives the suggestions and the length check, so a trailing space causes no
  // new request. The parent still gets the text untrimmed.
  const text = value.trim();
  const [isOpen, setOpen] = useState(false);
  /**
   * The brand of the highlighted suggestion, `SEARCH_ENTRY_ID`, or null. An index would be wrong once more suggestions
   * load.
   */
  const [highlightedId, setHighlightedId] = useState<string | symbol | null>(null);
  const closeTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const suggestions = useSuggestions(text, isOpen);
  const isListVisible = isOpen && text.length >= 2;
  // The search entry is always present, so the list is never empty and the remainder in
  // `highlight` never divides by zero.
  const entries = [
    ...suggestions.map((suggestion) => ({
      id: suggestion.brand,
      label: suggestion.brand,
      note: describeSuggestion(suggestion),
    })),
    { id: SEARCH_ENTRY_ID, label: `Search ${sourceLabel} for “${text}”`, note: null },
  ];
  // Is -1 when nothing is highlighted, and also when the highlighted brand is no longer among the
  // suggestions.
  const highlightedIndex = entries.findIndex(({ id }) => id === highlightedId);

  // Cancels a pending close first; otherwise a timer from an earlier blur could shut a list that
  // was just reopened. The highlight is cleared in both directions, so a reopened list starts
  // without one.
  function setListOpen(shouldOpen: boolean): void {
    clearTimeout(closeTimer.current);
    setOpen(shouldOpen);
    setHighlightedId(null);
  }

  // A string id is a chosen suggestion. The symbol and undefined both mean the typed text.
  function submitEntry(entryId: string | symbol | undefined): void {
    const brand = typeof entryId === "string" ? entryId : undefined;
    if (brand) onChange(brand);
    setListOpen(false);
    // The brand is passed on directly because `value` in this render still holds the old text,
    // even after `onChange`.
    onSubmit(brand ?? value);
  }

  function onKeyDown(event: KeyboardEvent): void {
    // While an input method is composing characters, Enter and the arrows belong to it and must
    // not submit or move the highlight.
    if (event.nativeEvent.isComposing) return;
    const { key } = event;
    const count = entries.length;
    // Without a highlighted entry, the index is -1. "Up" then starts at the last suggestion, above the search entry.
    const highlight = (index: number) => setHighlightedId(entries.at(index % count)!.id);
    // With the list hidden or nothing highlighted, Enter submits the typed text. With two
    // suggestions there are three entries: "Down" from index 2 gives 3 % 3 = 0, the first one, and
    // "Up" from index 0 gives -1, which `at` reads as the last.
    if (key === "Enter") submitEntry(isListVisible ? entries[highlightedIndex]?.id : undefined);
    else if (key === "Escape" && isListVisible) setListOpen(false);
    else if (key === "ArrowDown") highlight(highlightedIndex + 1);
    else if (key === "ArrowUp") highlight(highlightedIndex - 1);
    else return;
    // Uses `setOpen` and not `setListOpen`, which would clear the highlight that was just set.
    if (key.startsWith("Arrow")) setOpen(true);
    event.preventDefault();
  }

  return (
    <div className="relative">
      <Input
        role="combobox"
        aria-label="Brand name"
        aria-autocomplete="list"
        aria-expanded={isListVisible}
        aria-controls="brand-suggestions"
        aria-activedescendant={
          isListVisible && highlightedIndex >= 0 ? `brand-option-${highlightedIndex}` : undefined
        }
        placeholder="Any brand name, even one you've never seen"
        autoComplete="off"
        maxLength={NAME_SEARCH_LIMIT}
        className="h-9"
        value={value}
        onChange={({ target }) => {
          onChange(target.value);
          setListOpen(true);
        }}
        onFocus={() => setListOpen(true)}
        onBlur={() => {
          closeTimer.current = setTimeout(() => setListOpen(false), CLOSE_DELAY_MS);
        }}
        onKeyDown={onKeyDown}
        {...PAGE_SEARCH_MARK}
      />
      {isListVisible && (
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
              aria-selected={index === highlightedIndex}
              data-highlighted={index === highlightedIndex ? "" : undefined}
              className={`${MENU_ITEM} hover:bg-hover`}
              onClick={() => submitEntry(id)}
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
