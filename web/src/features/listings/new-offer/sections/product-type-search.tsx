import { useId, useState } from "react";
import type { ProductTypeSuggestions, ProductTypeSearch as Search } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Code } from "../../parts/badges.tsx";
import { Note } from "../../parts/notices.tsx";

const SEARCH = byLayout<{
  usesTitle: "as start" | "for blank";
  button: string;
  placeholder: string;
  lead?: string;
  none: string;
}>(
  {
    usesTitle: "as start",
    button: "Search",
    placeholder: "e.g. water bottle",
    lead: "Amazon suggests (choose one):",
    none: "Amazon suggested no product type for these words.",
  },
  {
    usesTitle: "for blank",
    button: "Search on Amazon",
    placeholder: "Keywords, e.g. water bottle",
    none: "Amazon suggested no product types.",
  },
);

interface SearchProps {
  /** The product's stored title. */
  title: string | null;
  /** Why the search is disabled. */
  blockedBy: string | undefined;
  searching: boolean;
  suggestions: ProductTypeSuggestions["items"] | undefined;
  onSearch: (search: Search) => void;
  chosen: string;
  onChoose: (name: string) => void;
}

export function ProductTypeSearch({
  title,
  blockedBy,
  searching,
  suggestions,
  onSearch,
  chosen,
  onChoose,
}: SearchProps) {
  const id = useId();
  const [text, setText] = useState(
    SEARCH.usesTitle === "as start" && title ? title.split(/\s+/, 4).join(" ") : "",
  );
  const forBlank = SEARCH.usesTitle === "for blank" && title ? { item_name: title } : null;
  const search = text.trim() ? { keywords: text.trim() } : forBlank;
  const canSearch = search !== null && !searching && !blockedBy;

  return (
    <form
      className="grid gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (canSearch) onSearch(search);
      }}
    >
      <FormField label="Search Amazon's product types" htmlFor={id}>
        <div className="flex gap-2">
          <Input
            id={id}
            value={text}
            onChange={({ target }) => setText(target.value)}
            placeholder={forBlank ? "Keywords, or leave blank to use the title" : SEARCH.placeholder}
          />
          <Button
            type="submit"
            variant="amazon"
            title={blockedBy}
            disabled={!canSearch}
            loading={searching}
            className="h-field"
          >
            {SEARCH.button}
          </Button>
        </div>
      </FormField>
      {suggestions?.length === 0 && <Note role="status">{SEARCH.none}</Note>}
      {suggestions && suggestions.length > 0 && (
        <>
          {SEARCH.lead && <Note>{SEARCH.lead}</Note>}
          <ul aria-label="Product type suggestions" className="flex flex-wrap gap-2">
            {suggestions.map(({ name, display_name }) => (
              <li key={name}>
                <Button
                  type="button"
                  size="sm"
                  aria-pressed={name === chosen}
                  onClick={() => onChoose(name)}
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
