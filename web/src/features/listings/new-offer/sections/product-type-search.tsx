/*
 * Searches Amazon's product types by keyword and lets the user choose a suggestion. The keyword
 * text is the only state held here; the search itself, its results and the chosen type belong to
 * the parent, reached through `onSearch` and `onSelect`. A submit turns the text, or in one layout
 * the product's title, into a request, and the suggestions come back as props.
 */
import { useId, useState } from "react";
import type { ProductTypeSuggestions, ProductTypeSearch as Search } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Code } from "../../parts/badges.tsx";
import { Note } from "../../parts/notices.tsx";

const SEARCH_OPTIONS = byLayout<{
  /** How the title is used: its first words prefill the keywords, or the whole title is searched if there are none. */
  titleUse: "initial keywords" | "missing keywords";
  buttonLabel: string;
  placeholder: string;
  suggestionsLabel?: string;
  noSuggestionsText: string;
}>(
  {
    titleUse: "initial keywords",
    buttonLabel: "Search",
    placeholder: "e.g. water bottle",
    suggestionsLabel: "Amazon suggests (choose one):",
    noSuggestionsText: "Amazon suggested no product type for these words.",
  },
  {
    titleUse: "missing keywords",
    buttonLabel: "Search on Amazon",
    placeholder: "Keywords, e.g. water bottle",
    noSuggestionsText: "Amazon suggested no product types.",
  },
);

/**
 * Used as the limit of `split`, which drops the remaining words: "Steel Water Bottle 750 ml Blue"
 * prefills "Steel Water Bottle 750".
 */
const MAX_INITIAL_KEYWORDS = 4;

interface SearchProps {
  /** The product's stored title. */
  title: string | null;
  /** Why the search is disabled. */
  disabledReason: string | undefined;
  isSearching: boolean;
  /**
   * Undefined means there is no answer to show, so nothing is rendered. An empty list is an answer
   * without suggestions and gets the note.
   */
  suggestions: ProductTypeSuggestions["items"] | undefined;
  onSearch: (search: Search) => void;
  selectedName: string;
  /**
   * Receives the type's `name`, not its display name. The suggestion buttons are `type="button"`,
   * because they sit inside the form and would otherwise submit the search.
   */
  onSelect: (name: string) => void;
}

export function ProductTypeSearch({
  title,
  disabledReason,
  isSearching,
  suggestions,
  onSearch,
  selectedName,
  onSelect,
}: SearchProps) {
  const id = useId();
  // The initializer runs once, on mount, so a title that changes later doesn't overwrite what the
  // user has typed. A null title gives an empty string.
  const [text, setText] = useState(() => {
    const firstWords = title?.split(/\s+/, MAX_INITIAL_KEYWORDS).join(" ") ?? "";
    return SEARCH_OPTIONS.titleUse === "initial keywords" ? firstWords : "";
  });
  // Non-null just in the layout that searches by title, and then only if the title isn't empty. It
  // also switches the placeholder to say that the field may stay blank.
  const titleSearch = SEARCH_OPTIONS.titleUse === "missing keywords" && title ? { item_name: title } : null;
  // Typed words win over the title, and text made of spaces counts as blank. "  mug " gives `{
  // keywords: "mug" }`; a blank field gives the title search or null.
  const search = text.trim() ? { keywords: text.trim() } : titleSearch;
  const canSearch = search !== null && !isSearching && !disabledReason;

  return (
    <form
      className="grid gap-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Repeats the button's condition, which also tells TypeScript that `search` isn't null
        // here.
        if (canSearch) onSearch(search);
      }}
    >
      <FormField label="Search Amazon's product types" htmlFor={id}>
        <div className="flex gap-2">
          <Input
            id={id}
            value={text}
            onChange={({ target }) => setText(target.value)}
            placeholder={
              titleSearch ? "Keywords, or leave blank to use the title" : SEARCH_OPTIONS.placeholder
            }
          />
          <Button
            type="submit"
            variant="amazon"
            title={disabledReason}
            disabled={!canSearch}
            loading={isSearching}
            className="h-field"
          >
            {SEARCH_OPTIONS.buttonLabel}
          </Button>
        </div>
      </FormField>
      {suggestions?.length === 0 && <Note role="status">{SEARCH_OPTIONS.noSuggestionsText}</Note>}
      {suggestions && suggestions.length > 0 && (
        <>
          {SEARCH_OPTIONS.suggestionsLabel && <Note>{SEARCH_OPTIONS.suggestionsLabel}</Note>}
          <ul aria-label="Product type suggestions" className="flex flex-wrap gap-2">
            {suggestions.map(({ name, display_name }) => (
              <li key={name}>
                <Button
                  type="button"
                  size="sm"
                  aria-pressed={name === selectedName}
                  onClick={() => onSelect(name)}
                  className="aria-pressed:bg-accent-soft aria-pressed:text-accent-text"
                >
                  {display_name} <Code className="font-normal text-ink-2">{name}</Code>
                </Button>
              </li>
            ))}
          </ul>
        </>
      )}
    </form>
  );
}
