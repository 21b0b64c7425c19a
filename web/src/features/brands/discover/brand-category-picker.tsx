/*
 * Lets the user search for a category by word and pick one of the matches. The typed text and the
 * search result live here, while the picked category belongs to the parent and comes back as
 * `value`. A search starts on Enter or a click, not while typing, and a pick passes on the id and
 * name without the product count.
 */
import { Search } from "lucide-react";
import { useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { SelectedCategory } from "#features/sellers/keepa-category-picker.tsx";
import { categoryName } from "#features/sellers/keepa-category-picker.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";

/**
 * Caps the buttons on screen: of 30 categories found, the first 12 are shown, in the order
 * received.
 */
const MAX_MATCHES = 12;

interface BrandCategoryPickerProps {
  value: SelectedCategory | null;
  onPick: (category: SelectedCategory) => void;
  disabled: boolean;
}

export function BrandCategoryPicker({ value, onPick, disabled }: BrandCategoryPickerProps) {
  const [text, setText] = useState("");
  // On failure, the message loses its final period before ". Try another word." is added, so
  // "Search failed." does not end up with two periods. An empty message falls back to a fixed
  // text.
  const search = useWrite({ send: (term: string) => endpoints.discoverCategories(term) });
  const term = text.trim();
  // A term that is still being searched cannot be sent again, but a different term can. The length
  // is checked after trimming, so "a " counts as one character and is refused.
  const canSearch = !disabled && term.length >= 2 && !search.pendingInputs.includes(term);
  // Checks `canSearch` itself because Enter in the text field does not pass through the button and
  // its disabled state.
  const searchCategories = () => canSearch && search.run(term);
  // Undefined until a search has returned data, which keeps the list away. An empty array means
  // that the search found nothing and shows the hint instead.
  const matches = search.data?.categories.slice(0, MAX_MATCHES);

  return (
    <div className="grid gap-2.5">
      <div className="flex gap-2">
        <Input
          aria-label="Find a category"
          placeholder="Category, e.g. Kitchen"
          className="h-9"
          disabled={disabled}
          value={text}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={({ key }) => key === "Enter" && searchCategories()}
          {...PAGE_SEARCH_MARK}
        />
        <Button size="lg" loading={search.pending} disabled={!canSearch} onClick={searchCategories}>
          <Search aria-hidden="true" />
          Find category
        </Button>
      </div>
      {value && (
        <p className="text-copy text-ink-3">
          Category: <span className="font-medium text-ink">{categoryName(value)}</span> (Keepa category{" "}
          {value.id})
        </p>
      )}
      {Boolean(search.error) && (
        <p role="alert" className="text-label text-negative">
          {(getServiceMessage(search.error, "") || "Category search failed").replace(/\.$/, "")}. Try another
          word.
        </p>
      )}
      {matches && (
        <ul aria-label="Matching categories" className="flex flex-wrap gap-1.5">
          {matches.map(({ id, name, products }) => (
            <li key={id}>
              <Button
                size="sm"
                variant={id === value?.id ? "primary" : "quiet"}
                aria-pressed={id === value?.id}
                onClick={() => onPick({ id, name })}
              >
                {categoryName({ id, name })}
                {typeof products === "number" && ` · ${formatInteger(products)}`}
              </Button>
            </li>
          ))}
          {matches.length === 0 && (
            <li className="text-ink-3 text-label">
              No categories match. Try a broader word, such as Kitchen or Toys.
            </li>
          )}
        </ul>
      )}
    </div>
  );
}
