/*
 * Renders the filter rail for choosing a best-seller category and the length of its list. Typed
 * text goes to the search hook, whose matches come back as buttons, while the selection and the
 * limit belong to the parent and change only through its callbacks.
 */
import { Search } from "lucide-react";
import { NAME_SEARCH_LIMIT } from "#core/api/limits.ts";
import type { KeepaCategoryMatch } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { Spinner } from "#ui/status/spinner.tsx";
import { ChoiceButton } from "../explorer/choice-button.tsx";
import { CountSelect, ExplorerFilterRail, FilterNote, RailField } from "../explorer/explorer-layout.tsx";
import { useCategorySearch } from "./use-category-search.ts";

/**
 * Limits the buttons, not the search: further matches are cut off in the order they arrived, and
 * the text above the buttons looks at the full result.
 */
const MAX_MATCHES = 12;

interface CategoryPanelProps {
  /** The selected category. If a category is already selected on mount, its name also fills the search field. */
  selected?: KeepaCategoryMatch;
  /**
   * Also called when the pressed category is clicked again, so the parent decides what a repeated
   * pick means.
   */
  onSelect: (category: KeepaCategoryMatch) => void;
  /**
   * The parent must pass the new value back after onLimitChange, as the panel keeps no copy of it.
   */
  limit: number;
  onLimitChange: (limit: number) => void;
}

export function CategoryPanel({ selected, onSelect, limit, onLimitChange }: CategoryPanelProps) {
  // Matches are undefined until there is something to list, and the section is then left out. An
  // empty array means a finished search without results and shows the "No Keepa category" text. A
  // failed search sets only the error message, so earlier matches stay visible below it. With a
  // category selected on mount, that category is the first match and appears pressed.
  const { text, setText, matches, isSearching, errorMessage } = useCategorySearch(selected);
  return (
    <ExplorerFilterRail
      title="Category"
      description="Type a name, pick a category; the list loads by itself."
    >
      <RailField
        className="@xl/main:@max-5xl/main:col-span-2"
        label="Category"
        hint="Matching categories appear as you type (1 Keepa token per name)."
      >
        <span className="relative">
          <Input
            aria-label="Category"
            placeholder="e.g. Home & Kitchen"
            autoComplete="off"
            maxLength={NAME_SEARCH_LIMIT}
            className="pr-9"
            value={text}
            onChange={({ target }) => setText(target.value)}
            {...PAGE_SEARCH_MARK}
          />
          <span className="pointer-events-none absolute inset-y-0 right-3 flex items-center text-ink-3">
            {isSearching ? <Spinner /> : <Search aria-hidden="true" className="size-4" />}
          </span>
        </span>
      </RailField>
      <RailField label="Top">
        <CountSelect aria-label="How many best sellers" value={limit} onChange={onLimitChange} />
      </RailField>
      {errorMessage && (
        <p role="alert" className="col-span-full text-label text-negative">
          Category search didn't run: {errorMessage}
        </p>
      )}
      {matches && (
        <section aria-label="Matching categories" className="col-span-full grid grid-cols-subgrid gap-y-0.5">
          <p className="col-span-full mb-1 text-ink-2 text-label">
            {matches.length > 0
              ? "Pick a category; its best sellers load."
              : "No Keepa category matches that name."}
          </p>
          {matches.slice(0, MAX_MATCHES).map((category) => (
            <ChoiceButton
              key={category.id}
              pressed={category.id === selected?.id}
              count={category.products ? formatInteger(category.products) : null}
              onClick={() => onSelect(category)}
            >
              {category.name}
            </ChoiceButton>
          ))}
        </section>
      )}
      <FilterNote>A best-seller list costs about 50 tokens plus product details.</FilterNote>
    </ExplorerFilterRail>
  );
}
